/*
 * Checks the rules between a broadcast and its spectator: which views are accepted, which receipts
 * count, which facts are shown and in what order. View and Ack build a matching, valid pair anew
 * on each call. The fault tests change one thing on a new copy, so a refusal can be put down to
 * that change alone.
 */
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

public class BroadcastRulesTests
{
    static string Id(int number) => number.ToString("x32");

    /// <summary>
    /// Observed at 1000 and expiring at 2000, the view has exactly the longest life allowed, since
    /// 2001 is tested as a fault. The facts are out of order on purpose, with priorities 2, 0 and
    /// 1.
    /// </summary>
    static BroadcastView View() => new()
    {
        Scope = new() { MatchId = Id(1), BroadcastSessionId = Id(2), ObserverId = Id(3), ConnectionGeneration = 1, ViewEpoch = 2 },
        Sequence = 5, SemanticRevision = 1, ObservedAtUnixMs = 1000, ExpiresAtUnixMs = 2000, Phase = SocialPhase.Voting,
        Camera = new() { VisibilityRadius = 3.5f, OrthographicSize = 3.4f, Aspect = 4 / 3f },
        Hobrins = { new BroadcastHobrin { HobrinId = Id(4), DisplayName = "Ada" } },
        CameraTargets = { new BroadcastCameraTarget { HobrinId = Id(4), DisplayName = "Ada" } },
        Facts = { Fact(10, 2), Fact(11, 0), Fact(12, 1) },
    };

    /// <summary>
    /// A smaller priority number weighs more, so 0 comes first.
    /// </summary>
    static BroadcastEditorialFact Fact(int id, uint priority, string text = "") => new() { EvidenceId = Id(id), Version = 1, Priority = priority, Text = text };

    /// <summary>
    /// Matches View in scope and sequence, and names only fact 11 as presented. The width of 320 is
    /// the smallest accepted, as 319 is among the faults.
    /// </summary>
    static BroadcastPresentationAck Ack() => new()
    {
        Scope = View().Scope, RenderedSequence = 5, FrameCounter = 1, Width = 320, Height = 180, PresentedEvidence = { new BroadcastEvidenceRef { EvidenceId = Id(11), Version = 1 } },
    };

    [Fact]
    public void SpectatorTakesOnlySoundViews()
    {
        // Taken from a view of its own, so the faults that change a scope don't change the
        // expected one with it.
        var expected = View().Scope;
        Assert.True(BroadcastPresentationRules.ValidView(View(), expected));
        // Each entry breaks one rule. The expiry of long.MinValue lies where a plain subtraction
        // would wrap around to a large positive number, and the NaN entries matter because every
        // ordered comparison with NaN is false.
        Action<BroadcastView>[] faults =
        [
            view => view.Scope.ViewEpoch = 1, view => view.Scope.MatchId = Id(9), view => view.Sequence = 0, view => view.ExpiresAtUnixMs = 2001, view => view.ExpiresAtUnixMs = long.MinValue,
            view => view.Camera = null, view => view.Camera.X = float.NaN, view => view.Camera.VisibilityRadius = float.NaN, view => view.Terminal = true, view => view.WinReason = "tasks",
            view => view.Hobrins[0].Facing = 8, view => view.Hobrins[0].CosmeticIndex = 99, view => view.Hobrins[0].X = float.PositiveInfinity,
            view => view.Hobrins.Add(Enumerable.Repeat(view.Hobrins[0], 99)), view => view.CameraTargets.Add(view.CameraTargets[0]), view => view.Bodies.Add(new BroadcastBody()),
        ];
        for (var i = 0; i < faults.Length; i++)
        {
            var view = View();
            faults[i](view);
            // The number in the message is the index in the list above, as the lambdas have no
            // names to show.
            Assert.False(BroadcastPresentationRules.ValidView(view, expected), "fault " + i);
        }
    }

    [Fact]
    public void OnlyWhatWasDrawnCounts()
    {
        // Fact 11 is the only one the receipt names. Facts 10 and 12 and the camera target are
        // dropped, although the view holds them.
        var shown = BroadcastPresentationRules.PresentedSubset(View(), Ack())!;
        Assert.Equal([Id(11)], shown.Facts.Select(fact => fact.EvidenceId));
        Assert.Empty(shown.CameraTargets);
        Action<BroadcastPresentationAck>[] faults =
        [
            ack => ack.Scope = null, ack => ack.Scope.ViewEpoch++, ack => ack.RenderedSequence++, ack => ack.FrameCounter = 0, ack => ack.PresentedAtMonotonicMs = double.NaN,
            ack => ack.Width = 319, ack => ack.Height = 4321, ack => ack.PresentedEvidence[0].Version = 2, ack => ack.PresentedEvidence.Add(ack.PresentedEvidence[0]),
        ];
        for (var i = 0; i < faults.Length; i++)
        {
            var ack = Ack();
            faults[i](ack);
            Assert.False(BroadcastPresentationRules.CanAcknowledge(View(), ack, false), "fault " + i);
        }
        // The same receipt without any fault is refused once the last argument is true.
        Assert.False(BroadcastPresentationRules.CanAcknowledge(View(), Ack(), true));
    }

    [Fact]
    public void MotionAloneChangesNoMeaning()
    {
        // Sequence, time, camera place, position and facing may all change without changing the
        // signature, while one more fact changes it.
        var moved = View();
        (moved.Sequence, moved.ObservedAtUnixMs, moved.Camera.X, moved.Hobrins[0].X, moved.Hobrins[0].Facing) = (6, 1033, 1, 2, 3);
        Assert.Equal(BroadcastPresentationRules.SemanticSignature(View()), BroadcastPresentationRules.SemanticSignature(moved));
        moved.Facts.Add(Fact(13, 1));
        Assert.NotEqual(BroadcastPresentationRules.SemanticSignature(View()), BroadcastPresentationRules.SemanticSignature(moved));
    }

    [Fact]
    public void WeightiestFactsComeFirstAndFit()
    {
        // Each confirmed id is mapped to version 1, the version that Fact gives.
        string[] Shown(BroadcastView view, params string[] confirmed) =>
            [.. BroadcastPresentationRules.SelectHudFacts(view.Facts, confirmed.ToDictionary(id => id, _ => 1ul)).Select(fact => fact.EvidenceId)];
        Assert.Equal([Id(11), Id(12), Id(10)], Shown(View()));
        Assert.Equal([Id(12), Id(10)], Shown(View(), Id(11)));
        var lengthy = View();
        (lengthy.Facts[1].Text, lengthy.Facts[2].Text) = (new('x', 500), new('y', 13));
        Assert.Equal([Id(11)], Shown(lengthy));
    }

    /// A note is confirmed within a frame, and nobody reads that fast.
    [Fact]
    public void ConfirmedFactsStayWhileThereIsRoom()
    {
        var view = View();
        // Facts 10, 11 and 12 are observed at 100, 101 and 102, each with its own topic, so the
        // order by time differs from the order by priority.
        for (var i = 0; i < 3; i++) (view.Facts[i].ObservedAtUnixMs, view.Facts[i].TopicKey) = (100 + i, "topic " + i);
        string[] Shown(params string[] confirmed) =>
            [.. BroadcastPresentationRules.FactsToShow(view, confirmed.ToDictionary(id => id, _ => 1ul)).Select(fact => fact.EvidenceId)];
        // Fact 12 isn't confirmed and leads. The confirmed ones fill the remaining room, latest
        // first.
        Assert.Equal([Id(12), Id(11), Id(10)], Shown(Id(10), Id(11)));
        Assert.Equal([Id(12), Id(11), Id(10)], Shown(Id(10), Id(11), Id(12)));
        // Facts 11 and 12 now share a topic, and only the later one, 12 from time 102, is kept.
        view.Facts[1].TopicKey = "topic 2";      // what was noticed of the same thing before
        Assert.Equal([Id(12), Id(10)], Shown(Id(10), Id(11), Id(12)));
        // With 513 characters fact 10 no longer fits after fact 12 and falls out.
        view.Facts[0].Text = new('x', 513);
        Assert.Equal([Id(12)], Shown(Id(10), Id(11), Id(12)));
        // Time 103 makes fact 10 the latest, so it comes first and is shown despite its length,
        // and fact 12 finds no room after it.
        view.Facts[0].ObservedAtUnixMs = 103;      // the longest one stays, too, when it is the latest
        Assert.Equal([Id(10)], Shown(Id(10), Id(11), Id(12)));
    }

    /// The camera goes to whoever speaks, and each time there is much to note of the room there.
    [Fact]
    public void NothingComesBetweenWhatIsSaidInAMeeting()
    {
        var view = View();
        view.Phase = SocialPhase.Discussion;
        view.Facts.Clear();
        view.Facts.Add([Claim(20), State("Exploration"), State("Discussion"), Claim(21), Claim(22), State("Discussion"), Fact(23, 0)]);
        // Claim 20 lies before the change from Exploration to Discussion and is left out. The
        // second Discussion state starts nothing new, so 21 and 22 both stay, the later one first.
        // Fact 23 is missing in spite of its priority 0, because only claims are shown here.
        Assert.Equal([Id(22), Id(21)], BroadcastPresentationRules.FactsToShow(view, new Dictionary<string, ulong> { [Id(21)] = 1 }).Select(fact => fact.EvidenceId));
        view.Phase = SocialPhase.Exploration;
        // Outside the discussion the priority decides again, and fact 23 leads.
        Assert.Equal(Id(23), BroadcastPresentationRules.FactsToShow(view, new Dictionary<string, ulong>())[0].EvidenceId);

        BroadcastEditorialFact Claim(int id) => new(Fact(id, 2)) { Kind = BroadcastFactKind.PlayerClaim };
        BroadcastEditorialFact State(string phase) => new(Fact(30, 2)) { Predicate = "public-state", Label = phase };
    }

    /// <summary>
    /// A 4:3 picture at 1080 high is 1440 wide, which is 0.75 of 1920 and leaves 0.125 on each
    /// side. In the square window it is 768 of 1024 high, with the same margins above and below.
    /// </summary>
    [Theory]
    [InlineData(1920, 1080, 0.125f, 0, 0.75f, 1)]
    [InlineData(1024, 1024, 0, 0.125f, 1, 0.75f)]
    public void PictureKeepsItsShape(int width, int height, float x, float y, float w, float h)
    {
        Assert.True(BroadcastPresentationRules.CameraViewportMatches(4 / 3f, width, height, x, y, w, h));
        Assert.False(BroadcastPresentationRules.CameraViewportMatches(4 / 3f, width, height, 0, 0, 1, 1));
    }
}
