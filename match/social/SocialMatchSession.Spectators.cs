using System.Numerics;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

// What the broadcast gets to know. Its own cameras decide what of this a spectator sees.
partial class SocialMatchSession
{
    readonly List<BroadcastViewProjector.Hobrin> watched = [];

    BroadcastSession? Broadcast => network is { Exists: true } ? network.SceneObject.Get<BroadcastSession>() : null;

    void PublishBroadcastViews(MatchSession match)
    {
        if (refreshing || authority is not { } rules || Broadcast is not { } broadcast || !broadcast.BeginObserverTick() || rules.MatchId != match.MatchId) return;
        // A view falls between two steps and shows where everybody was 0.02 s before. By their last step alone, people would tremble as they walk.
        var ahead = (float)(Clock.FixedStep - (App.Clock.FrameTime - App.Clock.StepTime));
        watched.Clear();
        foreach (var player in endpoints.Values)
            if (player.IsThere) Watch(player.Character);
        foreach (var character in match.RetainedSocialPlayers) Watch(character);
        var bodies = rules.BodyStates().Select(Lying).ToArray();
        broadcast.Publish(rules.State(), rules.Emergency(), rules.Meeting(""), watched, bodies, rules.IsTerminal ? rules.Summary() : null, Now);

        BroadcastViewProjector.Body Lying(SocialVisibleBody body) =>
            new(body.BodyId, body.VictimHobrinId, body.VictimDisplayName, body.X, body.Y, (uint)match.CosmeticIndexForHobrin(body.VictimHobrinId));

        void Watch(NetworkCharacter character)
        {
            var id = character.AuthoritativeHobrinId;
            if (character.Feet is not { } capsule || watched.Exists(each => each.Id == id)) return;
            var velocity = character.AuthoritativeVelocity;
            var at = capsule.Bounds.Center - velocity * ahead;
            watched.Add(new(id, character.PlayerName, character.SceneObject.Get<NetworkRoomMembership>()?.CurrentRoomId ?? "", at.X, at.Y, velocity.X, velocity.Y,
                (uint)character.AuthoritativeFacing, (uint)match.CosmeticIndexForHobrin(id), rules.Life(id) == SocialLife.Alive));
        }
    }

    /// Whoever watches is found before the deed; what this returns tells them, once there is a new body.
    Action? Witness(string attacker, string victim)
    {
        if (Broadcast is not { } broadcast || PlaceOf(attacker) is not { } from || PlaceOf(victim) is not { } to) return null;
        var witnesses = broadcast.AttackWitnesses(from.X, from.Y, to.X, to.Y, attacker, victim, Now);
        if (witnesses.Length == 0) return null;
        var before = authority!.BodyStates();
        return () =>
        {
            if (authority.BodyStates().FirstOrDefault(body => body.VictimHobrinId == victim && !before.Any(known => known.BodyId == body.BodyId)) is { } made)
                broadcast.AttackCompleted(witnesses, attacker, victim, made.BodyId, Now);
        };
    }

    /// Whoever has lost the connection still stands there for a while.
    Vector2? PlaceOf(string hobrin) => endpoints.TryGetValue(hobrin, out var player) && player.IsThere ? player.Center
        : Served?.RetainedSocialPlayers.FirstOrDefault(character => character.AuthoritativeHobrinId == hobrin)?.Feet?.Bounds.Center;

    /// Once for each listener; the broadcast knows a message by its id.
    void TellSpectators(MessageReceivedEvent claim) =>
        Broadcast?.PublicDiscussion(claim.MessageId, claim.SenderHobrinId, NameOf(claim.SenderHobrinId), claim.Text, claim.ServerUnixMs);

    string NameOf(string hobrin) => endpoints.TryGetValue(hobrin, out var player) ? player.Character.PlayerName : "Player";
}
