using System.Text;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

// What has to be on the screen for a view to count as drawn.
partial class BroadcastPresentationRules
{
    const double Near = 1e-4;

    public static string CameraTargetsText(BroadcastView view) => "Players · " + string.Join(" · ", view.CameraTargets.Select(each => each.DisplayName));

    public static bool CameraTargetsWerePresented(BroadcastView view, BroadcastScope? drawnScope, ulong drawnSequence, string drawnText, bool fullyVisible) =>
        fullyVisible && view.CameraTargets.Count > 0 && ValidCameraTargets(view) && BroadcastObserverRules.SameScope(drawnScope, view.Scope)
        && drawnSequence == view.Sequence && drawnText == CameraTargetsText(view);

    /// The camera looks straight on from a depth of -10. A number that is none is near nothing.
    public static bool CameraPoseMatches(BroadcastCamera? expected, bool orthographic, float x, float y, float z, float orthographicSize, float aspect,
        float rotationX, float rotationY, float rotationZ, float rotationW) =>
        expected is not null && orthographic && IsNear(rotationX, 0) && IsNear(rotationY, 0) && IsNear(rotationZ, 0) && IsNear(Math.Abs(rotationW), 1)
        && IsNear(x, expected.X) && IsNear(y, expected.Y) && IsNear(z, -10)
        && IsNear(orthographicSize, expected.OrthographicSize) && IsNear(aspect, expected.Aspect);

    /// The picture fills the screen but for bars above and below, or left and right.
    public static bool CameraViewportMatches(float aspect, int width, int height, float x, float y, float w, float h)
    {
        if (width <= 0 || height <= 0 || !(aspect > 0) || !float.IsFinite(aspect)) return false;
        var screen = (double)width / height;
        var (wide, high) = aspect >= screen ? (1.0, screen / aspect) : (aspect / screen, 1.0);
        return IsNear(x, (1 - wide) / 2) && IsNear(y, (1 - high) / 2) && IsNear(w, wide) && IsNear(h, high);
    }

    /// The next facts to show, the weightiest first: as many as can be read at once.
    public static IReadOnlyList<BroadcastEditorialFact> SelectHudFacts(IEnumerable<BroadcastEditorialFact> facts, IReadOnlyDictionary<string, ulong> confirmed)
    {
        var chosen = new List<BroadcastEditorialFact>(MostHudFacts);
        var bytes = 0;
        foreach (var fact in facts.Where(fact => !Holds(confirmed, fact))
            .OrderBy(fact => fact.Priority).ThenBy(fact => fact.ObservedAtUnixMs).ThenBy(fact => fact.EvidenceId, StringComparer.Ordinal))
        {
            bytes += BytesOf(fact);
            if (chosen.Count == MostHudFacts || chosen.Count > 0 && bytes > MostHudBytes) break;
            chosen.Add(fact);
        }
        return chosen;
    }

    /// The next facts, and in the room they leave the latest ones that were shown before: a note must stay long enough to be read.
    /// Once somebody speaks in a meeting, nothing else is worth a note.
    public static IReadOnlyList<BroadcastEditorialFact> FactsToShow(BroadcastView view, IReadOnlyDictionary<string, ulong> confirmed)
    {
        IReadOnlyList<BroadcastEditorialFact> facts = Said(view) is { Length: > 0 } said ? said : view.Facts;
        List<BroadcastEditorialFact> shown = [.. SelectHudFacts(facts, confirmed)];
        var bytes = shown.Sum(BytesOf);
        // In the order in which they were new, or they would change places as soon as they are confirmed.
        foreach (var fact in facts.Where(fact => Holds(confirmed, fact))
            .OrderByDescending(fact => fact.ObservedAtUnixMs).ThenBy(fact => fact.Priority).ThenBy(fact => fact.EvidenceId, StringComparer.Ordinal))
        {
            if (shown.Count == MostHudFacts) break;
            if (shown.Exists(other => Topic(other) == Topic(fact))) continue;
            bytes += BytesOf(fact);
            if (shown.Count > 0 && bytes > MostHudBytes) break;
            shown.Add(fact);
        }
        return shown;

        // What was observed of somebody before is old news; what was said stays said.
        static string Topic(BroadcastEditorialFact fact) => fact.Kind == BroadcastFactKind.PlayerClaim ? fact.EvidenceId : fact.TopicKey;
    }

    /// In the meeting that goes on. Facts stand in the order in which they were noted, so it begins after the last one of another phase.
    static BroadcastEditorialFact[] Said(BroadcastView view) => view.Phase is not (SocialPhase.Discussion or SocialPhase.Voting) ? [] :
    [
        .. view.Facts.Reverse().TakeWhile(fact => fact.Predicate != "public-state" || fact.Label is nameof(SocialPhase.Discussion) or nameof(SocialPhase.Voting))
            .Where(fact => fact.Kind == BroadcastFactKind.PlayerClaim),
    ];

    /// Whether the fog on the screen belongs to the eye of the view.
    public static bool FogMatches(ulong appliedEpoch, float appliedX, float appliedY, ulong wantedEpoch, float wantedX, float wantedY, bool ready) =>
        ready && appliedEpoch == wantedEpoch && IsNear(appliedX, wantedX) && IsNear(appliedY, wantedY);

    static bool Holds(IReadOnlyDictionary<string, ulong> confirmed, BroadcastEditorialFact fact) =>
        confirmed.TryGetValue(fact.EvidenceId, out var version) && version == fact.Version;

    static int BytesOf(BroadcastEditorialFact fact) =>
        Encoding.UTF8.GetByteCount(fact.Text) + Encoding.UTF8.GetByteCount(fact.Label) + Encoding.UTF8.GetByteCount(fact.RoomId);

    static bool IsNear(double value, double wanted) => Math.Abs(value - wanted) < Near;
}
