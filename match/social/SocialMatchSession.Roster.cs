/*
 * Translates scene objects into the plain values that the rules work with. With each refresh
 * SeeWhoIsThere rebuilds `endpoints` and `clients` from the approved players, Participant and
 * Listener turn the entries into input for the social and the chat rules, and SetWorld passes on
 * the terminals and their tasks. Sight, chat and delivery read the two maps until the next
 * refresh.
 */
using System.Numerics;
using Pelmora.Engine.Collision;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules.Social;
using Pelmora.Rules.Station;

namespace Pelmora.Match;

// Who is there and where, and what the station has to offer, as the rules want to know it.
partial class SocialMatchSession
{
    /// A connected player with all that the session asks of him.
    sealed record Player(NetworkSocialMatch Channel, NetworkCooperation Chat, NetworkCharacter Character, CapsuleCollider Capsule, NetworkRoomMembership Room)
    {
        /// <summary>
        /// The map is a snapshot: a channel can despawn before the next refresh, so this is asked
        /// again before something is delivered.
        /// </summary>
        public bool IsThere => Channel is { Exists: true, IsSpawned: true };
        public Vector2 Center => Capsule.Bounds.Center;
    }

    /// <summary>
    /// Keeps the order in which the match lists its players, and the rules are handed them in that
    /// order.
    /// </summary>
    readonly OrderedDictionary<string, Player> endpoints = new(StringComparer.Ordinal);
    readonly Dictionary<ulong, string> clients = [];
    readonly List<SocialTerminal2D> terminals = [];

    void SeeWhoIsThere(MatchSession match)
    {
        endpoints.Clear();
        clients.Clear();
        foreach (var character in match.ApprovedPlayers)
        {
            var thing = character.SceneObject;
            // Without a spawned channel nothing can be delivered to him, so he isn't taken as
            // connected yet.
            if (thing.Get<NetworkSocialMatch>() is not { IsSpawned: true } channel) continue;
            endpoints[channel.Self] = new(channel, thing.Get<NetworkCooperation>()!, character, thing.Get<CapsuleCollider>()!, thing.Get<NetworkRoomMembership>()!);
            clients[character.OwnerClientId] = channel.Self;
        }
    }

    static SocialMatchAuthority.Participant Participant(Player player, MatchSession match)
    {
        var (character, client) = (player.Character, player.Character.OwnerClientId);
        match.TryGetApprovedPlayer(client, out var claims);
        // The capsule's center, which Sees uses too, so rules and sight measure from the same
        // point.
        var (at, velocity) = (player.Center, character.AuthoritativeVelocity);
        return new()
        {
            Id = player.Channel.Self,
            Name = character.PlayerName,
            Room = player.Room.CurrentRoomId,
            X = at.X,
            Y = at.Y,
            VelocityX = velocity.X,
            VelocityY = velocity.Y,
            PoseFresh = true,
            ConnectionEpoch = client + 1,
            JoinOrder = match.ApprovedJoinOrder(client),
            ResumeEligible = true,
            ConnectionGeneration = claims.connectionGeneration,
            AuthenticatedResume = claims.resume,
        };
    }

    /// <summary>
    /// Gives id, place and room; the rest keeps the defaults of the type. All of it comes from the
    /// character, so no entry in `endpoints` is needed.
    /// </summary>
    static SocialMatchAuthority.Participant Suspended(NetworkCharacter character)
    {
        var at = character.SceneObject.Get<CapsuleCollider>()!.Bounds.Center;
        return new() { Id = character.AuthoritativeHobrinId, X = at.X, Y = at.Y, Room = character.SceneObject.Get<NetworkRoomMembership>()!.CurrentRoomId };
    }

    static Rules.Station.Participant Listener(Player player) =>
        new() { Id = player.Channel.Self, Name = player.Character.PlayerName, Room = player.Room.CurrentRoomId, X = player.Center.X, Y = player.Center.Y };

    /// <summary>
    /// Repeated with every refresh, since a terminal may have been switched on or off.
    /// </summary>
    void SetWorld(SocialMatchAuthority rules)
    {
        terminals.Clear();
        App.Scenes.All(terminals);
        // The smaller radius wins: a terminal of 3 under a limit of 2 gets 2, and a limit of 5
        // leaves it at 3. The mechanic of a task follows from its room, with calibration for rooms
        // not named.
        rules.SetWorld(terminals.Select(terminal => new SocialMatchAuthority.Terminal
        {
            Id = terminal.EntityId,
            Room = terminal.RoomId,
            Kind = terminal.Kind,
            X = terminal.InteractionPoint.X,
            Y = terminal.InteractionPoint.Y,
            ApproachX = terminal.ApproachPoint.X,
            ApproachY = terminal.ApproachPoint.Y,
            Radius = Math.Min(terminal.Radius, configuration.InteractionRadius),
            Available = terminal.ActiveAndEnabled,
        }), terminals.Where(terminal => terminal.Kind == SocialTerminal2D.Task).Select(terminal => new SocialMatchAuthority.TaskDefinition
        {
            Id = terminal.TaskId,
            TerminalId = terminal.EntityId,
            Mechanic = terminal.RoomId switch
            {
                RoomId.Engineering => SocialTaskMechanic.MaintenanceHold,
                RoomId.Security => SocialTaskMechanic.SensorObservation,
                _ => SocialTaskMechanic.CircuitCalibration,
            },
        }));
    }
}
