/*
 * Judges broadcast views and the acknowledgements that spectators send for them, without keeping
 * any state. ValidView checks a view by itself. CanAcknowledge checks an acknowledgement against
 * its view and guards PresentedSubset, which cuts the view down to what was drawn; ForCognition
 * narrows that further for the agent. SemanticSignature stands apart and tells whether two views
 * differ in more than movement.
 */
using Google.Protobuf;
using Hobrin;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules;

namespace Pelmora.Match;

/// What makes a view sound and a drawn frame count. Server and spectator ask the same rules.
public static partial class BroadcastPresentationRules
{
    const int MostFacts = 96, MostHudFacts = 3, MostHudBytes = 512;
    /// <summary>
    /// In milliseconds, from observation to expiry.
    /// </summary>
    const long LongestLife = 1000;

    static int MostPlayers => GameMode.Social.MostPlayers;

    /// The same spectator of the same match, whatever its camera has been told since.
    public static bool SameIdentity(BroadcastScope? a, BroadcastScope? b) =>
        a is not null && b is not null && a.MatchId == b.MatchId && a.BroadcastSessionId == b.BroadcastSessionId
        && a.ObserverId == b.ObserverId && a.ConnectionGeneration == b.ConnectionGeneration;

    /// <summary>
    /// Checks the view against the scope that the caller expects; the first broken rule makes it
    /// false. It doesn't look at the current time, so an expired view can still be valid.
    /// </summary>
    public static bool ValidView(BroadcastView? value, BroadcastScope? expected)
    {
        // The view epoch may be ahead of the expected one but not behind it. Sequence and revision
        // start at 1, since zero is what an unset field holds.
        if (value is null || expected is null || !BroadcastObserverRules.ValidScope(value.Scope) || !SameIdentity(value.Scope, expected)
            || value.Scope.ViewEpoch < expected.ViewEpoch || value.Sequence == 0 || value.SemanticRevision == 0) return false;
        // Compared this way around no number can overflow.
        if (value.ObservedAtUnixMs <= 0 || value.ExpiresAtUnixMs <= value.ObservedAtUnixMs
            || value.ExpiresAtUnixMs - value.ObservedAtUnixMs > LongestLife) return false;
        // Written as "is not" a range, these tests also turn away NaN, which lies in no range.
        if (value.Camera is not { } camera || !Finite(camera.X, camera.Y) || camera.VisibilityRadius is not (>= 1 and <= 8)
            || camera.OrthographicSize is not (>= 1 and <= 5) || camera.Aspect is not (>= 0.75f and <= 2)) return false;
        if (value.Hobrins.Count > MostPlayers || value.Bodies.Count > MostPlayers || value.Facts.Count > MostFacts
            || value.RevokedEvidenceIds.Count > MostFacts || !ValidCameraTargets(value)) return false;
        // Terminal and the GameOver phase must come together; either one alone is refused.
        if (value.Terminal != (value.Phase == SocialPhase.GameOver)) return false;
        // Before the end a view must not carry any part of the result.
        if (!value.Terminal && (value.FinalPlayers.Count > 0 || value.WinningSide != SocialAlignment.Unspecified || value.WinReason.Length > 0)) return false;
        foreach (var each in value.Hobrins)
            if (!ValidPlayer(each.HobrinId, each.DisplayName) || !Finite(each.X, each.Y) || !Finite(each.VelocityX, each.VelocityY)
                || each.CosmeticIndex >= MostPlayers || each.Facing > 7) return false;
        // A body needs two sound ids, its own and its victim's, but carries no name to check.
        foreach (var each in value.Bodies)
            if (!BroadcastObserverRules.Id(each.BodyId) || !BroadcastObserverRules.Id(each.VictimHobrinId) || !Finite(each.X, each.Y) || each.CosmeticIndex >= MostPlayers) return false;
        return true;
    }

    /// <summary>
    /// An empty list is valid. Ids must differ, while display names may repeat; comparing every
    /// pair stays cheap because the count is bounded first.
    /// </summary>
    public static bool ValidCameraTargets(BroadcastView view)
    {
        var targets = view.CameraTargets;
        if (targets.Count > MostPlayers) return false;
        for (var i = 0; i < targets.Count; i++)
        {
            if (!ValidPlayer(targets[i].HobrinId, targets[i].DisplayName)) return false;
            for (var j = 0; j < i; j++)
                if (targets[j].HobrinId == targets[i].HobrinId) return false;
        }
        return true;
    }

    /// <summary>
    /// One bad reference spoils the whole acknowledgement. If the view holds a fact at version 3,
    /// naming it at version 2 fails, and so does naming it twice. Naming none is fine.
    /// </summary>
    public static bool ValidReferences(BroadcastView view, BroadcastPresentationAck ack)
    {
        if (ack.PresentedEvidence.Count > MostFacts) return false;
        var named = new HashSet<string>(StringComparer.Ordinal);
        foreach (var each in ack.PresentedEvidence)
            if (!BroadcastObserverRules.Id(each.EvidenceId) || each.Version == 0 || !named.Add(each.EvidenceId)
                || !view.Facts.Any(fact => fact.EvidenceId == each.EvidenceId && fact.Version == each.Version)) return false;
        return true;
    }

    /// <summary>
    /// The scope and sequence must be exactly those of the view, so an acknowledgement for view 7
    /// doesn't count for view 8. Camera targets can be claimed as shown only if the view has some.
    /// </summary>
    public static bool CanAcknowledge(BroadcastView? view, BroadcastPresentationAck? ack, bool headless) =>
        view is not null && ack is not null && !headless && BroadcastObserverRules.SameScope(view.Scope, ack.Scope)
        && ack.RenderedSequence == view.Sequence && ack.FrameCounter != 0
        && double.IsFinite(ack.PresentedAtMonotonicMs) && ack.PresentedAtMonotonicMs >= 0
        && ack.Width is >= 320 and <= 7680 && ack.Height is >= 180 and <= 4320
        && ValidReferences(view, ack) && ValidCameraTargets(view) && (!ack.CameraTargetsPresented || view.CameraTargets.Count > 0);

    /// Whether the spectator says that it has drawn this fact.
    public static bool Shows(BroadcastPresentationAck ack, BroadcastEditorialFact fact)
    {
        foreach (var each in ack.PresentedEvidence)
            if (each.EvidenceId == fact.EvidenceId && each.Version == fact.Version) return true;
        return false;
    }

    /// What of a view was really shown; none when the acknowledgement doesn't fit.
    public static BroadcastView? PresentedSubset(BroadcastView? source, BroadcastPresentationAck? ack)
    {
        // This also turns away a null view or acknowledgement, so both can be used below without a
        // check.
        if (!CanAcknowledge(source, ack, false)) return null;
        // Work goes on in a copy, because the caller's view must keep its facts.
        var shown = source!.Clone();
        shown.Facts.Clear();
        shown.Facts.Add(source.Facts.Where(fact => Shows(ack!, fact)).Select(fact => fact.Clone()));
        if (!ack!.CameraTargetsPresented) shown.CameraTargets.Clear();
        return shown;
    }

    /// What the spectator's agent may know. It hears only of the end of facts that it was shown before.
    public static BroadcastView? ForCognition(BroadcastView? source, BroadcastPresentationAck? ack, IReadOnlyDictionary<string, ulong> known)
    {
        // The subset still carries all revoked ids of the source, so they are replaced below by
        // those found among the keys of `known`.
        if (PresentedSubset(source, ack) is not { } shown) return null;
        shown.RevokedEvidenceIds.Clear();
        shown.RevokedEvidenceIds.Add(source!.RevokedEvidenceIds.Where(known.ContainsKey));
        return shown;
    }

    /// Stays the same while things only move.
    public static string SemanticSignature(BroadcastView source)
    {
        // Clears on a copy what changes with time and movement, then encodes the rest. A player
        // who walks from x 1 to x 2 leaves the signature alone; a new body, another phase or a
        // different camera size changes it. The scope counts too, so signatures of different
        // spectators differ.
        var still = source.Clone();
        (still.Sequence, still.SemanticRevision, still.ObservedAtUnixMs, still.ExpiresAtUnixMs) = (0, 0, 0, 0);
        if (still.Camera is { } camera) (camera.X, camera.Y) = (0, 0);
        foreach (var each in still.Hobrins) (each.X, each.Y, each.VelocityX, each.VelocityY, each.Facing) = (0, 0, 0, 0, 0);
        foreach (var each in still.Bodies) (each.X, each.Y) = (0, 0);
        return still.ToByteString().ToBase64();
    }

    static bool ValidPlayer(string id, string name) => BroadcastObserverRules.Id(id) && JoinTicketCodec.IsPlayerNameValid(name);
    static bool Finite(float x, float y) => float.IsFinite(x) && float.IsFinite(y);
}
