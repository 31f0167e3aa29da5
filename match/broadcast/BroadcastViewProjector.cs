/*
 * Builds numbered, short-lived views of one match for one spectator and tracks which of them he
 * has reported as drawn. Build checks match, clock and list sizes, updates roster and camera, adds
 * the players and bodies that pass Permits, then collects the facts and stores the view in a ring.
 * ConfirmPresented finds a view in that ring again, and SeenHobrinRecently and Witnesses judge by
 * the confirmed view, not by the latest built. The order in Build matters: the camera must be set
 * before anything is filtered, and `last` must stay the previous view until the end.
 */
using System.Diagnostics;
using Hobrin;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules;

namespace Pelmora.Match;

/// Makes one spectator's views of a social match: only what his camera may see, and what everybody may know.
public sealed partial class BroadcastViewProjector
{
    public const int PreparedCapacity = 32;
    public const long PresentationReceiptMaxAgeMs = 1000;
    /// <summary>
    /// Serves twice: as the lifetime of a new view, and as the greatest age at which a confirmed
    /// view still proves that somebody was seen.
    /// </summary>
    const long FreshMs = 500;

    static int MostPlayers => GameMode.Social.MostPlayers;

    public sealed record Hobrin(string Id, string Name, string Room, float X, float Y, float VelocityX, float VelocityY, uint Facing, uint Cosmetic, bool Alive);
    public sealed record Body(string Id, string Victim, string Name, float X, float Y, uint Cosmetic);

    readonly BroadcastScope scope;
    readonly Func<float, float, float, float, bool> sight;
    readonly Func<double> monotonic;

    /// In the order of their ids, and shared by all views.
    readonly List<BroadcastCameraTarget> cameraTargets = [];
    readonly Dictionary<string, (float X, float Y)> currentPoses = new(StringComparer.Ordinal);
    /// <summary>
    /// Rooms of the players in the previous view only, so whoever leaves the view and comes back
    /// counts as newly seen.
    /// </summary>
    readonly Dictionary<string, string> lastRooms = new(StringComparer.Ordinal);
    readonly List<Hobrin> shown = [];

    /// The latest views, each at the place of its sequence.
    readonly BroadcastView?[] prepared = new BroadcastView?[PreparedCapacity];
    /// <summary>
    /// Starting at -1 lets a first clock reading of 0 pass.
    /// </summary>
    double lastClock = -1, worldAt = -1;
    long worldObservedAt, now;
    ulong sequence;
    BroadcastView? last, presented;
    bool targetsPresented;

    /// The sight function tells whether nothing stands between two points. Times in Unix milliseconds, the clock's in seconds.
    public BroadcastViewProjector(BroadcastScope identity, Func<float, float, float, float, bool> lineOfSight, long at, Func<double>? monotonicClock = null)
    {
        if (!BroadcastObserverRules.ValidScope(identity)) throw new ArgumentException("Invalid observer scope.");
        ArgumentNullException.ThrowIfNull(lineOfSight);
        (scope, sight, switchedAt) = (identity.Clone(), lineOfSight, at);
        // The cast keeps the fraction: 1,500,000 ticks at 1,000,000 a second give 1.5, where
        // integer division would give 1.
        monotonic = monotonicClock ?? (static () => Stopwatch.GetTimestamp() / (double)Stopwatch.Frequency);
    }

    public BroadcastScope Scope => scope.Clone();
    public BroadcastView? Last => last?.Clone();

    /// The view stays the projector's own: read it, send it, do not change it.
    public BroadcastView Build(SocialMatchStateObservation? state, SocialEmergencyStateObservation? emergency, SocialMeetingObservation? meeting,
        IReadOnlyList<Hobrin> hobrinInputs, IReadOnlyList<Body> bodyInputs, SocialMatchSummary? terminal, long at)
    {
        if (state is null || state.MatchId != scope.MatchId) throw new ArgumentException("Wrong match.");
        if (!TryClock(out var clock)) throw new ArgumentException("Invalid observer clock.");
        // Time never runs back here: after 1000, a call with 900 still works at 1000, so the
        // observation and expiry times of later views don't fall.
        now = Math.Max(now, at);
        Trim(now);
        // Lists that are too long are refused whole, not cut, and before a sequence number is
        // spent.
        if (hobrinInputs.Count > MostPlayers || bodyInputs.Count > MostPlayers) throw new ArgumentException("Observer world bound.");

        Locate(hobrinInputs);
        (worldAt, worldObservedAt) = (clock, now);
        FollowCurrentTarget(clock);
        // Must be set before ShowPlayers and ShowBodies, because Permits reads it. 0.2 becomes 1
        // and 20 becomes 8; NaN would pass through Clamp, so it is replaced by the usual radius.
        camera.VisibilityRadius = float.IsFinite(state.VisibilityRadius) ? Math.Clamp(state.VisibilityRadius, 1, 8) : SocialVisibilitySystem.UsualRadius;

        // The camera is cloned because the projector's own goes on moving, while this view may be
        // confirmed later. The first view has sequence 1.
        var view = new BroadcastView
        {
            Scope = scope.Clone(),
            Sequence = ++sequence,
            ObservedAtUnixMs = now,
            ExpiresAtUnixMs = now + FreshMs,
            Camera = camera.Clone(),
            Phase = state.Phase,
            PhaseRevision = state.PhaseRevision,
            PhaseEndsAtUnixMs = state.PhaseEndsAtUnixMs,
            CrewTasksCompleted = state.CrewTasksCompleted,
            TaskThreshold = state.TaskThreshold,
            Terminal = state.Phase == SocialPhase.GameOver,
        };
        view.CameraTargets.Add(cameraTargets);
        ShowPlayers(view, hobrinInputs);
        ObserveMovement(view);
        ShowBodies(view, bodyInputs);
        // A missing observation gives a null id, which equals no match, so the emergency fields
        // keep their defaults.
        if (emergency?.MatchId == scope.MatchId)
        {
            view.EmergencyActive = emergency.Active;
            view.EmergencyEndsAtUnixMs = emergency.EndsAtUnixMs;
            if (emergency.Active) view.EmergencyRoomId = emergency.RoomId;
        }
        if (meeting?.MatchId == scope.MatchId) view.Meeting = PublicSide(meeting, state.Phase);
        // The summary reveals alignments, so it needs both the GameOver phase and the right match.
        if (view.Terminal && terminal?.MatchId == scope.MatchId) ShowOutcome(view, terminal);
        ObservePublicState(view);
        DropStaleFacts(view);
        view.SemanticRevision = semantic;
        view.Facts.Add(facts);
        view.RevokedEvidenceIds.Add(revoked);

        // View 33 takes slot 1 from view 1. `last` is replaced only here, after ShowBodies has
        // compared against the previous view.
        return last = prepared[view.Sequence % PreparedCapacity] = view;
    }

    /// <summary>
    /// A point must lie in the visibility circle, in the camera's rectangle and in free sight,
    /// edges included. With radius 5, size 3 and aspect 2, offset (4, 2) passes the first two tests
    /// (20 &lt;= 25, 4 &lt;= 6, 2 &lt;= 3), but (3, 4) fails on height. The sight function runs
    /// last, only for points that are left.
    /// </summary>
    public bool Permits(float x, float y)
    {
        if (!float.IsFinite(x) || !float.IsFinite(y)) return false;
        var (dx, dy) = (x - camera.X, y - camera.Y);
        return dx * dx + dy * dy <= camera.VisibilityRadius * camera.VisibilityRadius
            && Math.Abs(dx) <= camera.OrthographicSize * camera.Aspect && Math.Abs(dy) <= camera.OrthographicSize && sight(camera.X, camera.Y, x, y);
    }

    /// The spectator has drawn one of the latest views. Its facts stay from now on, whatever the camera sees.
    public bool ConfirmPresented(BroadcastPresentationAck? ack, long at)
    {
        // A refusal changes nothing. Once view 7 is confirmed, 6 and 7 are refused, so `presented`
        // only moves forward; with none confirmed yet, that comparison is false and the first can
        // pass.
        if (ack is null || prepared[ack.RenderedSequence % PreparedCapacity] is not { } view || !BroadcastObserverRules.SameScope(scope, ack.Scope)
            || at - view.ObservedAtUnixMs > PresentationReceiptMaxAgeMs || presented?.Sequence >= view.Sequence
            || !BroadcastPresentationRules.CanAcknowledge(view, ack, false)) return false;
        (presented, targetsPresented) = (view, ack.CameraTargetsPresented);
        // A fact is committed only if it hasn't expired, isn't committed yet, and the
        // acknowledgement shows it; confirming the view alone is not enough.
        foreach (var fact in view.Facts)
            if (fact.RetentionExpiresAtUnixMs > at && !committed.Contains(fact.EvidenceId) && BroadcastPresentationRules.Shows(ack, fact)) committed.Add(fact.EvidenceId);
        return true;
    }

    /// <summary>
    /// Age counts from when the view was built, not from when its acknowledgement came.
    /// </summary>
    public bool SeenHobrinRecently(string hobrin, long at) => presented is not null && at - presented.ObservedAtUnixMs <= FreshMs && Shows(presented, hobrin);

    /// <summary>
    /// Both must appear in the confirmed view, and both given positions must also pass the camera
    /// as it stands now.
    /// </summary>
    public bool Witnesses(string attacker, string victim, float ax, float ay, float vx, float vy, long at) =>
        SeenHobrinRecently(attacker, at) && SeenHobrinRecently(victim, at) && Permits(ax, ay) && Permits(vx, vy);

    /// <summary>
    /// False when the clock throws or gives a negative, non-finite or earlier value. After 5.0,
    /// another 5.0 passes and 4.9 fails; a failure leaves `lastClock` alone.
    /// </summary>
    public bool TryClock(out double value)
    {
        try { value = monotonic(); }
        catch (Exception)
        {
            value = -1;
            return false;
        }
        if (!double.IsFinite(value) || value < 0 || value < lastClock) return false;
        lastClock = value;
        return true;
    }

    /// Everybody belongs to the roster and has a place, also who is dead or out of sight.
    void Locate(IReadOnlyList<Hobrin> players)
    {
        // Only the poses start anew; camera targets stay, so a player missing from this list can
        // still be chosen.
        currentPoses.Clear();
        foreach (var each in players)
        {
            if (!Valid(each)) continue;
            if (cameraTargets.Count < MostPlayers) AddTarget(each);
            // A player without a finite position remains a target but gets no pose. Of two entries
            // with one id, the first counts.
            if (float.IsFinite(each.X) && float.IsFinite(each.Y)) currentPoses.TryAdd(each.Id, (each.X, each.Y));
        }
    }

    void AddTarget(Hobrin player)
    {
        // Finds the sorted place by ordinal order: with a and c present, b goes to place 1. A
        // known id is left as it is, with its first name.
        var place = 0;
        while (place < cameraTargets.Count && string.CompareOrdinal(cameraTargets[place].HobrinId, player.Id) < 0) place++;
        if (place == cameraTargets.Count || cameraTargets[place].HobrinId != player.Id)
            cameraTargets.Insert(place, new() { HobrinId = player.Id, DisplayName = player.Name });
    }

    void ShowPlayers(BroadcastView view, IReadOnlyList<Hobrin> players)
    {
        shown.Clear();
        // Position needs no test of its own here, as Permits refuses what isn't finite.
        foreach (var each in players)
            if (each.Alive && Valid(each) && float.IsFinite(each.VelocityX) && float.IsFinite(each.VelocityY) && Permits(each.X, each.Y)) shown.Add(each);
        shown.Sort(static (one, other) => string.CompareOrdinal(one.Id, other.Id));
        foreach (var each in shown)
        {
            view.Hobrins.Add(new BroadcastHobrin
            {
                HobrinId = each.Id, DisplayName = each.Name, X = each.X, Y = each.Y, VelocityX = each.VelocityX, VelocityY = each.VelocityY,
                Facing = Math.Min(each.Facing, 7), CosmeticIndex = Math.Min(each.Cosmetic, (uint)MostPlayers - 1),
            });
            // Noted on entering the view or changing rooms, not for every view in which the player
            // stays.
            if (!lastRooms.TryGetValue(each.Id, out var room) || room != each.Room)
                Note("hobrin-seen", Ids.New(), each.Id, "", "", each.Room ?? "", now, 2, each.Name, 0);
        }
        lastRooms.Clear();
        foreach (var each in shown) lastRooms.TryAdd(each.Id, each.Room);
    }

    void ShowBodies(BroadcastView view, IReadOnlyList<Body> bodies)
    {
        if (bodies.Count == 0) return;
        foreach (var each in bodies.Where(each => Permits(each.X, each.Y)).OrderBy(each => each.Id, StringComparer.Ordinal))
        {
            if (!BroadcastObserverRules.Id(each.Id) || !BroadcastObserverRules.Id(each.Victim)) continue;
            view.Bodies.Add(new BroadcastBody
            {
                BodyId = each.Id, VictimHobrinId = each.Victim, VictimDisplayName = each.Name ?? "", X = each.X, Y = each.Y, CosmeticIndex = Math.Min(each.Cosmetic, (uint)MostPlayers - 1),
            });
            // Compared with the previous view only: a body seen in view 4, hidden in 5 and back in
            // 6 is noted again.
            if (last is null || !last.Bodies.Any(known => known.BodyId == each.Id))
                Note("body-seen", Ids.New(), each.Victim, "", "", "", now, 1, each.Name ?? "", 0);
        }
    }

    static bool Shows(BroadcastView view, string hobrin)
    {
        foreach (var each in view.Hobrins)
            if (each.HobrinId == hobrin) return true;
        return false;
    }

    static BroadcastMeeting PublicSide(SocialMeetingObservation meeting, SocialPhase phase)
    {
        var shown = new BroadcastMeeting { MeetingId = meeting.MeetingId, EjectedHobrinId = meeting.EjectedHobrinId, Resolution = meeting.Resolution };
        // Participants are listed only while the meeting is discussed or voted on. Clones keep the
        // view independent of the caller's observation.
        if (phase is SocialPhase.Discussion or SocialPhase.Voting) shown.Participants.Add(meeting.Participants.Take(MostPlayers).Select(each => each.Clone()));
        shown.Result.Add(meeting.Result.Take(MostPlayers + 1).Select(each => each.Clone()));
        return shown;
    }

    static void ShowOutcome(BroadcastView view, SocialMatchSummary summary)
    {
        (view.WinningSide, view.WinReason) = (summary.WinningSide, summary.WinReason);
        foreach (var each in summary.Players.Take(MostPlayers))
            view.FinalPlayers.Add(new BroadcastFinalPlayer { HobrinId = each.HobrinId, DisplayName = each.DisplayName, Alignment = each.Alignment, Life = each.Life });
    }

    static bool Valid(Hobrin each) => BroadcastObserverRules.Id(each.Id) && JoinTicketCodec.IsPlayerNameValid(each.Name);
}
