using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Local;

/// Turns a spectator's camera. It stays where people are together; from whoever is alone it goes on to the one who has been out of sight
/// the longest. It lingers at each new body and goes to each alarm, and in a meeting, where nobody moves, to whoever speaks.
/// All it knows is what the spectator was shown.
public sealed class Director
{
    const long Patience = 12_000, Pause = 1_000, Valid = 3_000;

    /// The match lets nobody turn a camera sooner again.
    const long Rest = 8_000;

    readonly Dictionary<string, long> seen = [];
    readonly HashSet<string> gone = [];
    ulong epoch;
    long mayTurn, lively;
    bool alarmed;

    public static async Task Play(AgentSession session)
    {
        await session.Accept();
        _ = session.KeepAlive();
        var director = new Director();
        while (await session.Hear() is { } heard)
            if (heard.Observation?.Observations.FirstOrDefault(each => each.CapabilityId == "pelmora.broadcast-presented-view") is { } shown
                && director.Turn(shown.Payload.Unpack<BroadcastPresentedViewObservation>().View) is { } turn)
                await session.Command("pelmora.broadcast-select-view", turn);
    }

    /// What to ask for after this view; none while it is best to stay.
    public BroadcastSelectViewCommand? Turn(BroadcastView view)
    {
        var (now, camera) = (view.ObservedAtUnixMs, view.Camera);
        var (exploring, meeting) = (view.Phase == SocialPhase.Exploration, view.Phase is SocialPhase.Discussion or SocialPhase.Voting);
        if (epoch != view.Scope.ViewEpoch) (epoch, mayTurn, lively) = (view.Scope.ViewEpoch, now + Rest, now);

        var atAlarm = view.EmergencyActive && camera.AnchorId == view.EmergencyRoomId;
        alarmed = view.EmergencyActive && (alarmed || atAlarm);
        if (!exploring && !meeting || view.Hobrins.Count > (atAlarm ? 0 : 1)) lively = now;
        foreach (var each in view.Bodies)
            if (gone.Add(each.VictimHobrinId)) lively = now;
        if (view.Meeting is { } last)
            gone.UnionWith(last.Participants.Where(each => each.Life != SocialLife.Alive).Select(each => each.HobrinId).Append(last.EjectedHobrinId));
        foreach (var each in view.Hobrins) seen[each.HobrinId] = now;
        // The living are in view as long as they are followed.
        if (seen.GetValueOrDefault(camera.FocusHobrinId) < now) gone.Add(camera.FocusHobrinId);

        if (now < mayTurn || view.Terminal) return null;
        if (exploring && view.EmergencyActive && !alarmed) return Wish(view.EmergencyRoomId, "");
        if (meeting && view.Facts.LastOrDefault(fact => fact.Predicate == "discussion-claim" && now - fact.ObservedAtUnixMs < Patience) is { HobrinId: var speaker })
            return view.Hobrins.Any(each => each.HobrinId == speaker) ? null : Follow(speaker);
        if (now - lively >= Patience || view.Hobrins.Count + view.Bodies.Count == 0)
            return Follow(view.CameraTargets.Select(each => each.HobrinId).Except(gone).MinBy(each => seen.GetValueOrDefault(each)));
        // From a fixed place people are often seen at the edge only, and soon not at all.
        return exploring && !atAlarm && camera.AnchorId.Length > 0 ? Follow(view.Hobrins.FirstOrDefault()?.HobrinId) : null;

        BroadcastSelectViewCommand? Follow(string? somebody) => somebody is null || somebody == camera.FocusHobrinId ? null : Wish("", somebody);

        BroadcastSelectViewCommand Wish(string anchor, string focus)
        {
            mayTurn = now + Pause;
            return new() { Scope = view.Scope, CorrelationId = Guid.NewGuid().ToString("N"), AnchorId = anchor, FocusHobrinId = focus, ExpiresAtUnixMs = now + Valid };
        }
    }
}
