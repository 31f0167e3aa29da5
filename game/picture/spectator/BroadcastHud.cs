/*
 * Lays three text panels over the spectator's picture and reports which of their texts can really
 * be read. DrawPublicView fills them from one frame and remembers that frame and its facts;
 * VisibleFacts and RosterVisible later check the laid-out labels against them, and StateVisible
 * checks the state panel. Lose drops what was remembered and HideRoster drops the frame, so that
 * hidden text does not pass as shown. The verdict is kept across frames to time how long a result
 * is news.
 */
using System.Globalization;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// What a spectator reads around the picture: the state of the match, what was noticed, and whom the camera can follow.
public sealed class BroadcastHud
{
    const int Notes = 3;

    /// Three gaps of 16; what they and the left panel leave belongs to the notes, as far as their sheet permits.
    const float Gaps = 48, LeastNotes = 180;

    /// So long a ballot's result is news. Then it stands with the votes.
    const long VerdictMs = 15_000;

    readonly Element layer, hud, notesHud, rosterHud;
    readonly Label watchingLabel, publicState, news, details, rosterLabel;
    readonly Label[] factLabels = new Label[Notes];
    IReadOnlyList<BroadcastEditorialFact> displayedFacts = [];
    BroadcastView? drawn;
    (string Meeting, long At) verdict = ("", 0);

    public BroadcastHud(Element layer)
    {
        this.layer = layer;
        hud = Panel("broadcast-state");
        watchingLabel = PelmoraUI.Text("", "heading", hud);
        publicState = PelmoraUI.Text("", "", hud);
        news = PelmoraUI.Text("", "broadcast-news", hud);
        details = PelmoraUI.Text("", "", hud);
        notesHud = Panel("broadcast-notes");
        for (var i = 0; i < Notes; i++) factLabels[i] = PelmoraUI.Text("", "", notesHud);
        rosterHud = Panel("broadcast-roster");
        rosterLabel = PelmoraUI.Text("", "", rosterHud);

        Element Panel(string kind) => PelmoraUI.Element("panel broadcast " + kind, layer);
    }

    /// The state of the match stands there in full.
    public bool StateVisible => FullyVisible(watchingLabel) && FullyVisible(publicState) && IsRead(news) && IsRead(details);

    /// The facts that can be read in full.
    public IEnumerable<BroadcastEditorialFact> VisibleFacts => displayedFacts.Where((_, i) => FullyVisible(factLabels[i]));

    /// <summary>
    /// With nothing drawn the scope is null and the sequence 0, so the rule is given no earlier
    /// frame to match.
    /// </summary>
    public bool RosterVisible(BroadcastView frame) =>
        BroadcastPresentationRules.CameraTargetsWerePresented(frame, drawn?.Scope, drawn?.Sequence ?? 0, rosterLabel.Text, FullyVisible(rosterLabel));

    /// <summary>
    /// The i-th fact goes into the i-th label, and VisibleFacts relies on that, so facts should
    /// hold at most Notes entries.
    /// </summary>
    public void DrawPublicView(BroadcastView frame, IReadOnlyList<BroadcastEditorialFact> facts)
    {
        (drawn, displayedFacts) = (frame, facts);
        PelmoraUI.Show(watchingLabel, true);
        PelmoraUI.Show(rosterHud, frame.CameraTargets.Count > 0);
        rosterLabel.Text = BroadcastPresentationRules.CameraTargetsText(frame);
        PelmoraUI.Show(notesHud, facts.Count > 0);
        // A layer 1280 wide with a state panel of 300 leaves 932; one of 500 would leave 152, so
        // the least width of 180 holds.
        notesHud.Style.Width = Math.Max(LeastNotes, layer.ContentRect.Width - hud.WorldRect.Width - Gaps);
        watchingLabel.Text = WatchingText(frame);
        publicState.Text = StateText(frame);
        // The time is taken once per meeting, at the first frame that brings its result, and later
        // frames of that meeting leave it alone.
        if (frame.Meeting is { Resolution.Length: > 0 } decided && decided.MeetingId != verdict.Meeting) verdict = (decided.MeetingId, frame.ObservedAtUnixMs);
        // A result first seen at 100,000 is news up to 115,000 and stands with the votes from
        // 115,001. Both texts below get the same flag, so the result appears in one of them and
        // not in both.
        var known = frame.ObservedAtUnixMs - verdict.At > VerdictMs;
        Write(news, NewsText(frame, known));
        Write(details, DetailsText(frame, known));
        hud.Classes.Set("over", frame.Terminal);
        // Undoes the class that Lose set; the parts it hid have been shown again above wherever
        // they have something to say.
        hud.Classes.Set("lost", false);
        for (var i = 0; i < Notes; i++)
        {
            PelmoraUI.Show(factLabels[i], i < facts.Count);
            if (i >= facts.Count) continue;
            factLabels[i].Text = FactText(frame, facts[i]);
            // The phase pattern reads as one: a player's claim, during either Discussion or
            // Voting.
            factLabels[i].Classes.Set("broadcast-claim", facts[i].Kind == BroadcastFactKind.PlayerClaim && frame.Phase is SocialPhase.Discussion or SocialPhase.Voting);
        }
    }

    /// Nothing of the last view stays on the screen.
    public void Lose()
    {
        (drawn, displayedFacts) = (null, []);
        // This is the one text left standing. The verdict is kept, so a view that returns does not
        // make an old result news again.
        publicState.Text = "Broadcast · connection unavailable";
        hud.Classes.Set("lost", true);
        foreach (var part in (Element[])[watchingLabel, news, details, notesHud, rosterHud]) PelmoraUI.Show(part, false);
    }

    public void HideRoster()
    {
        drawn = null;
        PelmoraUI.Show(rosterHud, false);
    }

    public void Remove()
    {
        foreach (var panel in (Element[])[hud, notesHud, rosterHud]) panel.Remove();
    }

    static void Write(Label label, string text)
    {
        label.Text = text;
        PelmoraUI.Show(label, text.Length > 0);
    }

    /// <summary>
    /// Write hides an empty label, so there is nothing to miss in it.
    /// </summary>
    static bool IsRead(Label label) => label.Text.Length == 0 || FullyVisible(label);

    /// On the screen as a whole, with every letter of its text.
    public static bool FullyVisible(Label? label)
    {
        if (label is not { Displayed: true, Tree: { } tree }) return false;
        var (at, all) = (label.WorldRect, tree.Root.WorldRect);
        // The sum is finite only if no part of it is infinite or NaN, so one test covers all four.
        // The text, wrapped to the label's width, may need at most one unit more height than the
        // label has; beyond that some of it counts as cut off.
        return float.IsFinite(at.X + at.Y + at.EndX + at.EndY) && at.Width > 0 && at.Height > 0
            && at.X >= all.X && at.Y >= all.Y && at.EndX < all.EndX && at.EndY < all.EndY
            && label.Measure(label.ContentRect.Width).Y <= label.ContentRect.Height + 1;
    }

    public static string WatchingText(BroadcastView frame)
    {
        var focus = frame.Camera.FocusHobrinId;
        // The camera targets are asked first, then the figures in view. Whoever is in neither
        // leaves null, and the anchor or the plain title is used.
        var followed = focus.Length == 0 ? null
            : frame.CameraTargets.FirstOrDefault(target => target.HobrinId == focus)?.DisplayName ?? frame.Hobrins.FirstOrDefault(each => each.HobrinId == focus)?.DisplayName;
        return followed is not null ? "Watching · " + followed : frame.Camera.AnchorId.Length > 0 ? "View · " + frame.Camera.AnchorId : "Broadcast view";
    }

    /// How far the match is.
    public static string StateText(BroadcastView frame) =>
        $"Broadcast · {frame.Phase}\nTasks {frame.CrewTasksCompleted}/{frame.TaskThreshold}" + (frame.PhaseEndsAtUnixMs > 0 ? $" · {Left(frame, frame.PhaseEndsAtUnixMs)}s" : "");

    /// What everybody should notice.
    static string NewsText(BroadcastView frame, bool resultKnown)
    {
        // If nothing is added, the join gives an empty text and Write hides the label.
        List<string> lines = [];
        if (frame.Terminal) lines.Add($"GameOver · {frame.WinningSide} · {frame.WinReason}");
        if (frame.EmergencyActive) lines.Add($"Emergency · {frame.EmergencyRoomId} · {Left(frame, frame.EmergencyEndsAtUnixMs)}s");
        if (!resultKnown) AddResult(lines, frame);
        lines.AddRange(frame.Bodies.Select(body => "Body · " + body.VictimDisplayName));
        return string.Join('\n', lines);
    }

    /// Who is still there, who was voted for, and in the end who everybody was.
    static string DetailsText(BroadcastView frame, bool resultKnown)
    {
        List<string> lines = [];
        if (resultKnown) AddResult(lines, frame);
        if (frame.Meeting is { } meeting)
        {
            lines.AddRange(meeting.Participants.Select(each => $"Roll call · {each.DisplayName} · {each.Life}"));
            lines.AddRange(meeting.Result.Select(tally => $"Votes · {(tally.CandidateHobrinId.Length > 0 ? Name(frame, tally.CandidateHobrinId) : "Skip")} · {tally.Votes}"));
        }
        lines.AddRange(frame.FinalPlayers.Select(player => $"{player.DisplayName} · {player.Alignment} · {player.Life}"));
        return string.Join('\n', lines);
    }

    static void AddResult(List<string> lines, BroadcastView frame)
    {
        if (frame.Meeting is { Resolution: { Length: > 0 } resolution, EjectedHobrinId: var ejected })
            lines.Add("Result · " + resolution + (ejected.Length > 0 ? " · " + Name(frame, ejected) : ""));
    }

    /// <summary>
    /// Measured against the frame's own time, not this machine's clock. Whole seconds, rounded
    /// down: 1,999 ms left gives 1, and an end already past gives 0.
    /// </summary>
    static long Left(BroadcastView frame, long end) => Math.Max(0, (end - frame.ObservedAtUnixMs) / 1000);

    /// <summary>
    /// The switch binds tighter than +, so it works on the predicate alone and the time stands
    /// before each kind of line. A predicate without a case of its own reads as public state.
    /// </summary>
    public static string FactText(BroadcastView frame, BroadcastEditorialFact fact) =>
        DateTimeOffset.FromUnixTimeMilliseconds(fact.ObservedAtUnixMs).ToString("HH:mm:ss", CultureInfo.InvariantCulture) + " UTC · " + fact.Predicate switch
        {
            "discussion-claim" => $"{(fact.Label.Length > 0 ? fact.Label : "Player")} claims: {InOneLine(fact.Text)}",
            "attack-witnessed" => $"Visible attack · {Name(frame, fact.HobrinId)} → {Name(frame, fact.TargetHobrinId)}",
            "activity-seen" => $"{Name(frame, fact.HobrinId)} · console activity {fact.Label}",
            "hobrin-seen" => $"Observed · {fact.Label} · {fact.RoomId}",
            "movement-seen" => $"Observed motion · {fact.Label} · {MovementText(fact.Value)} · {fact.RoomId}",
            "body-seen" => "Observed body · " + fact.Label,
            _ => $"Public state · {fact.Label} · tasks {fact.Value}",
        };

    /// Nobody's line breaks push away what others say.
    static string InOneLine(string text) => string.Join(' ', text.Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries));

    /// <summary>
    /// The eight directions run clockwise from north, and 9 is standing still. Zero, like any other
    /// number outside 1 to 9, is unavailable.
    /// </summary>
    static string MovementText(long value) => value switch
    {
        1 => "north", 2 => "northeast", 3 => "east", 4 => "southeast", 5 => "south", 6 => "southwest", 7 => "west", 8 => "northwest", 9 => "stationary", _ => "unavailable",
    };

    /// Also of somebody who has left the view: what was noticed of him still stands there.
    static string Name(BroadcastView frame, string id) =>
        frame.CameraTargets.FirstOrDefault(each => each.HobrinId == id)?.DisplayName
        ?? frame.Hobrins.FirstOrDefault(each => each.HobrinId == id)?.DisplayName
        ?? frame.Bodies.FirstOrDefault(each => each.VictimHobrinId == id)?.VictimDisplayName
        ?? frame.Meeting?.Participants.FirstOrDefault(each => each.HobrinId == id)?.DisplayName
        ?? frame.FinalPlayers.FirstOrDefault(each => each.HobrinId == id)?.DisplayName
        ?? "Participant " + id[..Math.Min(6, id.Length)];
}
