using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Net;
using Pelmora.Rules;
using Pelmora.Rules.Station;

namespace Pelmora.Match;

/// What both sessions of a sandbox match do on the server: four times a second they see who is there and where,
/// and what their rules say then goes to the players' channels. Nothing of it happens in a social match.
public abstract class SandboxSession<TChannel> : Component where TChannel : NetComponent
{
    const double RefreshSeconds = 0.25;

    Network? network;
    double nextRefresh;

    protected List<Participant> People { get; } = [];

    /// The channels of those people, by participant and in their order.
    protected OrderedDictionary<string, TChannel> Endpoints { get; private set; } = new(StringComparer.Ordinal);

    protected long Now => App.MatchTime;

    /// The match that this program serves; none on clients and in social matches.
    protected MatchSession? Served
    {
        get
        {
            if (network is not { Exists: true }) network = App.Scenes.First<Network>();
            return network is { IsServer: true } && network.SceneObject.Get<MatchSession>() is { IsSocial: false, MatchId.Length: > 0 } match ? match : null;
        }
    }

    /// Missed ones are not made up for.
    protected override void OnUpdate()
    {
        if (App.Clock.RealTime < nextRefresh) return;
        nextRefresh = App.Clock.RealTime + RefreshSeconds;
        if (Served is { } match) Refresh(match);
    }

    protected abstract void Refresh(MatchSession match);

    protected void SeeWhoIsThere(MatchSession match)
    {
        People.Clear();
        Endpoints = new(StringComparer.Ordinal);
        foreach (var character in match.ApprovedPlayers)
        {
            if (character.SceneObject.Get<TChannel>() is not { IsSpawned: true } channel) continue;
            var (id, at) = (character.AuthoritativeHobrinId, character.SceneObject.Get<CapsuleCollider>()!.Bounds.Center);
            People.Add(new() { Id = id, Name = character.PlayerName, Room = character.SceneObject.Get<NetworkRoomMembership>()!.CurrentRoomId, X = at.X, Y = at.Y });
            Endpoints.Add(id, channel);
        }
    }

    /// In their order. What is for somebody who has gone is dropped.
    protected void Dispatch(IReadOnlyList<MatchRules.Delivery> deliveries)
    {
        foreach (var (recipient, message) in deliveries)
            if (Endpoints.TryGetValue(recipient, out var channel) && channel is { Exists: true, IsSpawned: true }) Deliver(recipient, channel, message);
    }

    protected abstract void Deliver(string recipient, TChannel channel, IMessage message);

    protected override void OnDisable()
    {
        People.Clear();
        Endpoints.Clear();
    }

    /// The last terminal of a kind counts.
    protected TTerminal? Find<TTerminal>(Predicate<TTerminal> kind) where TTerminal : SandboxTerminal =>
        App.Scenes.All<TTerminal>().FindLast(terminal => terminal.Works && kind(terminal));
}
