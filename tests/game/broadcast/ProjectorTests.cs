/*
 * Exercises BroadcastViewProjector, which turns match state into what one observer may see,
 * without network or screen. One clock, now, drives it all: View moves it on and builds, Drawn
 * makes the acknowledgement a screen would send, ConfirmPresented hands that back, and Select asks
 * for another camera. Facts, witnessing and focus depend on what was confirmed, so the order of
 * these calls matters. Tests change the players, bodies, open and state fields between views;
 * xUnit creates a new instance for each test, so nothing carries over.
 */
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using Someone = Pelmora.Match.BroadcastViewProjector.Hobrin;

namespace Pelmora.Game;

public class ProjectorTests
{
    const long Start = 1_800_000_000_000;
    static readonly string Match = Id(99), Ada = Id(1), Ben = Id(2), Cy = Id(3);

    readonly BroadcastViewProjector projector;
    readonly SocialMatchStateObservation state = new() { MatchId = Match, Phase = SocialPhase.Exploration, PhaseRevision = 2, VisibilityRadius = 3.5f };
    Someone[] players = [Player(Ada, "Ada", 0), Player(Ben, "Ben", 1), Player(Cy, "Cy", 30)];
    BroadcastViewProjector.Body[] bodies = [];
    /// <summary>
    /// Answers whether the point at this x can be seen. The constructor's lambda reads the field at
    /// each call, so a test can put up a wall between two views.
    /// </summary>
    Func<float, bool> open = _ => true;
    long now = Start;

    /// <summary>
    /// The elapsed seconds are worked out from the same now as the timestamps, so moving that one
    /// field advances both.
    /// </summary>
    public ProjectorTests() =>
        projector = new(new() { MatchId = Match, BroadcastSessionId = Id(7), ObserverId = Id(8), ConnectionGeneration = 1, ViewEpoch = 1 },
            (_, _, x, _) => open(x), Start, () => (now - Start) / 1000.0);

    static string Id(int number) => number.ToString("x32");
    /// <summary>
    /// The 12 and the 9 are both above the highest facing: the first test reads back 7, so a number
    /// too large is brought down to the limit and the player is still shown.
    /// </summary>
    static Someone Player(string id, string name, float x, float speed = 0, bool alive = true) => new(id, name, "main-hall", x, -0.94f, speed, 0, 12, 9, alive);

    BroadcastView View(long later = 33)
    {
        now += later;
        return projector.Build(state, null, null, players, bodies, null, now);
    }

    static BroadcastPresentationAck Drawn(BroadcastView view) => new()
    {
        Scope = view.Scope.Clone(), RenderedSequence = view.Sequence, FrameCounter = 1, Width = 800, Height = 600, CameraTargetsPresented = true,
        PresentedEvidence = { view.Facts.Select(fact => new BroadcastEvidenceRef { EvidenceId = fact.EvidenceId, Version = fact.Version }) },
    };

    /// <summary>
    /// The default life of 5000 ms is the longest that is accepted; the camera test has 5001
    /// refused.
    /// </summary>
    BroadcastViewSelectionResultEvent Select(string anchor = "", string focus = "", long life = 5000) => projector.Select(new()
    {
        Scope = projector.Scope, CorrelationId = Id(50), AnchorId = anchor, FocusHobrinId = focus, ExpiresAtUnixMs = now + life,
    }, now);

    static IEnumerable<string> Facts(BroadcastView view, string predicate) => view.Facts.Where(fact => fact.Predicate == predicate).Select(fact => fact.HobrinId);

    [Fact]
    public void ShowsOnlyWhoLivesAndIsInSight()
    {
        // With a radius of 3.5 just Ada and Ben are shown: Cy is dead, Dee stands at 3.6, Eve's id
        // is malformed and Flo has no usable position. The camera targets are looser: they leave
        // out Eve alone, and come in order of id although the array is not.
        players = [Player(Ben, "Ben", 3), Player(Ada, "Ada", 0.5f), Player(Cy, "Cy", 0, alive: false), Player(Id(4), "Dee", 3.6f), Player("x", "Eve", 0), Player(Id(5), "Flo", float.NaN)];
        bodies = [new(Id(20), Cy, "Cy", 1, -0.94f, 99), new(Id(21), Cy, "Cy", 9, 0, 0)];
        var view = View();
        Assert.Equal([Ada, Ben], view.Hobrins.Select(each => each.HobrinId));
        Assert.Equal((7u, (uint)Rules.GameMode.Social.MostPlayers - 1), (view.Hobrins[0].Facing, view.Hobrins[0].CosmeticIndex));
        Assert.Equal([Id(20)], view.Bodies.Select(each => each.BodyId));
        Assert.Equal([Ada, Ben, Cy, Id(4), Id(5)], view.CameraTargets.Select(each => each.HobrinId));
        Assert.True(BroadcastPresentationRules.ValidView(view, projector.Scope));

        open = x => x < 2;   // a wall
        Assert.Equal([Ada], View().Hobrins.Select(each => each.HobrinId));
        players = [.. Enumerable.Range(1, Rules.GameMode.Social.MostPlayers + 1).Select(each => Player(Id(each), "Ada", 0))];
        Assert.Equal("Observer world bound.", Assert.Throws<ArgumentException>(() => View()).Message);
        // The list of players is still too long here, so getting this message shows that the match
        // is checked before the count.
        state.MatchId = Id(98);
        Assert.Equal("Wrong match.", Assert.Throws<ArgumentException>(() => View()).Message);
    }

    [Fact]
    public void FactsStayOnceTheyWereDrawn()
    {
        var first = View();
        Assert.Equal([Ada, Ben], Facts(first, "hobrin-seen"));
        var ack = Drawn(first);
        // Takes Ben's fact out of the acknowledgement. Once nobody is in sight, Ada's confirmed
        // fact stays and Ben's unconfirmed one goes.
        ack.PresentedEvidence.Remove(ack.PresentedEvidence.Single(each => first.Facts.Single(fact => fact.EvidenceId == each.EvidenceId).HobrinId == Ben));
        Assert.True(projector.ConfirmPresented(ack, now));
        Assert.False(projector.ConfirmPresented(ack, now));
        players = [];
        var empty = View();
        Assert.Equal([Ada], Facts(empty, "hobrin-seen"));
        Assert.Empty(empty.RevokedEvidenceIds);
        // Confirmation doesn't keep a fact forever: 300 seconds later Ada's is gone, and the view
        // names the evidence it has revoked.
        var late = View(300_000);
        Assert.Empty(Facts(late, "hobrin-seen"));
        Assert.Contains(first.Facts[0].EvidenceId, late.RevokedEvidenceIds);
    }

    [Fact]
    public void OldestFactsGoWhenThereAreTooMany()
    {
        // The length is in UTF-8 bytes: ä takes two, so 514 makes 257 characters. That text is
        // refused and one of 512 bytes is taken, so the limit counts bytes and not characters.
        void Say(int number, int length) => projector.Note("discussion-claim", Id(number), Ada, "", new('ä', length / 2), "", now, 2, "Ada", 0);
        Say(100, 514);
        Assert.Empty(Facts(View(), "discussion-claim"));
        // Sixty texts of 512 bytes are 30,720 bytes before ids and other fields are added;
        // together they pass 32,768, so the oldest, 200, is dropped. Number 259 is the last of the
        // loop, and noting it again must not make a second fact.
        for (var i = 0; i < 60; i++) Say(200 + i, 512);
        Say(259, 512);
        var view = View();
        Assert.Equal(BroadcastFactKind.PlayerClaim, view.Facts.First(fact => fact.Text.Length > 0).Kind);
        Assert.InRange(view.Facts.Sum(fact => fact.CalculateSize()), 30_000, 32_768);
        Assert.Contains(Id(200), view.RevokedEvidenceIds);
        Assert.Single(view.Facts, fact => fact.EvidenceId == Id(259));
    }

    [Fact]
    public void AcknowledgementsCountForASecondAndInOrder()
    {
        var (one, two) = (View(), View());
        // A refused acknowledgement uses nothing up: the same view is still taken at exactly 1000
        // ms. The earlier view then fails because of its order, not its age, as it is just 33 ms
        // old at now.
        Assert.False(projector.ConfirmPresented(Drawn(two), two.ObservedAtUnixMs + 1001));
        Assert.True(projector.ConfirmPresented(Drawn(two), two.ObservedAtUnixMs + 1000));
        Assert.False(projector.ConfirmPresented(Drawn(one), now));
    }

    [Fact]
    public void WitnessHasJustSeenBoth()
    {
        bool Witness(string victim, float at = 1) => projector.Witnesses(Ada, victim, 0, -0.94f, at, -0.94f, now);
        var view = View();
        Assert.False(Witness(Ben));   // not drawn yet
        projector.ConfirmPresented(Drawn(view), now);
        Assert.True(Witness(Ben));
        Assert.False(Witness(Cy));
        Assert.False(Witness(Ben, 8));
        // The picture was built and confirmed at the previous now, so at 501 ms it is too old to
        // make a witness.
        now += 501;
        Assert.False(Witness(Ben));
    }

    [Fact]
    public void CameraChangesEveryEightSecondsAndOnlyToWhatIsKnown()
    {
        // One millisecond short of eight seconds after Start, so the camera may not turn yet; the
        // now++ below completes them.
        View(7_999);
        Assert.False(Select("engineering").Accepted);
        now++;
        // Refused in turn: the anchor "bridge", no target, two targets at once, a life of 0, a
        // life of 5001 ms, and Cy, whom no confirmed view has named so far. Each answer carries
        // the old epoch 1, so a refusal leaves the scope as it was.
        foreach (var refused in new[] { Select("bridge"), Select(), Select("storage", Ada), Select("storage", life: 0), Select("storage", life: 5001), Select(focus: Cy) })
            Assert.Equal((false, "view_unavailable", 1ul), (refused.Accepted, refused.ReasonCode, refused.Scope.ViewEpoch));
        var before = View();
        projector.ConfirmPresented(Drawn(before), now);
        var granted = Select(focus: Cy);   // out of sight, but in the roster
        Assert.Equal((true, "view_selected", 2ul), (granted.Accepted, granted.ReasonCode, granted.Scope.ViewEpoch));
        var view = View();
        Assert.Equal((Cy, "", 30f), (view.Camera.FocusHobrinId, view.Camera.AnchorId, view.Camera.X));
        Assert.False(projector.ConfirmPresented(Drawn(before), now));
        Assert.False(Select("storage").Accepted);

        players[2] = Player(Cy, "Cy", 31);
        // The camera glides: a step of 33 ms closes 1 - exp(-0.275), about 0.24, of the gap, which
        // takes it from 30 to 30.24. The next gap is about 2.36, too wide to glide over, so the
        // camera jumps.
        Assert.Equal(30 + (1 - Math.Exp(-0.033 / 0.12)), View().Camera.X, 4);
        players[2] = Player(Cy, "Cy", 32.6f);
        Assert.Equal(32.6f, View().Camera.X);
    }

    [Fact]
    public void TellsWhenTheFollowedOneSetsOutAndStops()
    {
        // Eight seconds must have passed and Ada must have been in a confirmed view before she can
        // be followed.
        projector.ConfirmPresented(Drawn(View(8_000)), now);
        Assert.True(Select(focus: Ada).Accepted);
        long[] Step(float x, float speed, long later = 33)
        {
            players[0] = Player(Ada, "Ada", x, speed);
            return [.. View(later).Facts.Where(fact => fact.Predicate == "movement-seen").Select(fact => fact.Value)];
        }
        Assert.Empty(Step(0, 0));
        Assert.Empty(Step(0.6f, 0.06f));   // too slow to set out
        Assert.Equal([3], Step(0.6f, 1));
        // The speed of 0.06 that was too slow to set out is enough to keep going, so a walker near
        // the limit doesn't flicker between the two.
        Assert.Equal([3], Step(1.2f, 0.06f));
        Assert.Empty(Step(1.2f, 0));       // no longer true, and nobody has read it
        // The halt is not told in the view 33 ms after the walk, but in the one eight seconds
        // later.
        Assert.Equal([9], Step(1.2f, 0, 8_000));
    }

    [Fact]
    public void NobodyLearnsTheRolesBeforeTheEnd()
    {
        var summary = new SocialMatchSummary { MatchId = Match, WinningSide = SocialAlignment.Crew, WinReason = "tasks", Players = { new SocialFinalPlayer { HobrinId = Ada, DisplayName = "Ada", Alignment = SocialAlignment.Impostor } } };
        // Built directly, because View passes no summary. The same summary is held back during
        // Exploration and given out once the phase is GameOver.
        var running = projector.Build(state, null, null, players, bodies, summary, ++now);
        Assert.Equal((SocialAlignment.Unspecified, 0), (running.WinningSide, running.FinalPlayers.Count));
        state.Phase = SocialPhase.GameOver;
        var over = projector.Build(state, null, null, players, bodies, summary, ++now);
        Assert.Equal((SocialAlignment.Crew, SocialAlignment.Impostor), (over.WinningSide, over.FinalPlayers.Single().Alignment));
        Assert.Equal(["GameOver"], over.Facts.Where(fact => fact.Predicate == "public-state").Select(fact => fact.Label));
        Assert.True(BroadcastPresentationRules.ValidView(over, projector.Scope));
    }
}
