using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Net;

/// The side that decides: who comes in, what exists, and who may have it.
sealed partial class ServerSession(Network network, ITransport transport) : Session(network, transport)
{
    const int MostHeld = 256;

    readonly Dictionary<int, RemoteClient> byLink = [];
    readonly Dictionary<ulong, RemoteClient> byId = [];
    readonly List<RemoteClient> held = [];
    readonly List<RemoteClient> admitted = [];
    readonly List<RemoteClient> leaving = [];
    readonly List<Scene> scenes = [];

    public bool IsPending(ulong client) => byId.TryGetValue(client, out var found) && !found.Admitted && !found.Leaving;

    public NetObject? PlayerObjectOf(ulong client) => byId.GetValueOrDefault(client)?.PlayerObject is { IsSpawned: true } found ? found : null;

    public override ulong RoundTripMs(ulong client) => Reach(client) is { } found ? (ulong)Transport.RoundTripMs(found.Link) : 0;

    public override void Receive()
    {
        // Whoever was sent away, then the answers that were given since the last frame, then what has arrived:
        // a client that vanishes right after a late answer still comes and goes in order.
        for (var count = leaving.Count; count > 0 && !Ended; count--)
        {
            var gone = leaving[0];
            leaving.RemoveAt(0);
            Forget(gone);
        }
        for (var i = 0; i < held.Count; i++)
            if (Answer(held[i])) held.RemoveAt(i--);
        if (!Ended) base.Receive();
    }

    protected override void Requested(int link, ReadOnlySpan<byte> request)
    {
        var reader = new NetReader(request);
        if (Ended) return;
        if (!reader.UInt16(out var protocol) || reader.Remaining > Network.LongestData) Refuse(Drop.Malformed);
        else if (protocol != Network.Settings.Protocol) Refuse(Drop.WrongProtocol);
        else if (held.Count >= MostHeld) Refuse(Drop.TooManyWaiting, null);
        else
        {
            var client = new RemoteClient(link, Network.NextClientId(), Network.App.Clock.RealTime);
            byLink.Add(link, client);
            byId.Add(client.Id, client);
            Network.Tell(LinkEvent.Connect, client.Id);
            Ask(client, reader.Rest().ToArray());
            if (!Answer(client)) held.Add(client);
        }

        void Refuse(Drop reason, string? answer = "")
        {
            Counters.Count(reason);
            Transport.Close(link, answer);
        }
    }

    protected override void Closed(int link, LinkEnd end, string reason)
    {
        if (Ended || !byLink.TryGetValue(link, out var client) || client.Leaving) return;
        client.End = end;
        held.Remove(client);
        Forget(client);
    }

    public void Kick(ulong id, string reason)
    {
        if (!byId.TryGetValue(id, out var client) || client.Leaving) return;
        client.Leaving = true;
        client.End = LinkEnd.Kicked;
        leaving.Add(client);
        Transport.Close(client.Link, reason);
    }

    public bool LoadScene(string name)
    {
        if (!Network.MayLoad(name)) return false;
        Network.Tell(SceneEvent.LoadStarted, name);
        Network.App.Scenes.Load(name, onTop: true);
        var loaded = Network.App.Scenes.Open.Last(each => each.Name == name);
        scenes.Add(loaded);
        Network.LoadedScene = loaded;
        foreach (var client in admitted) TellScene(client, name);
        Network.Tell(SceneEvent.LoadCompleted, name);
        return true;
    }

    void Ask(RemoteClient client, byte[] data)
    {
        try { Network.Approve?.Invoke(data, client.Id, client.Response); }
        catch (Exception error)
        {
            Network.App.Log.Exception(error);
            client.Response = new();
        }
    }

    /// Says whether the waiting is over.
    bool Answer(RemoteClient client)
    {
        if (client.Leaving || Ended) return true;
        var response = client.Response;
        if (response.Pending)
        {
            if (Network.App.Clock.RealTime - client.Since < Network.Settings.PendingLimit.TotalSeconds) return false;
            Counters.Count(Drop.PendingTooLong);
            Refuse("");
        }
        else if (response.Approved) Admit(client);
        else Refuse(response.Reason);
        return true;

        void Refuse(string reason)
        {
            client.End = LinkEnd.Refused;
            Transport.Close(client.Link, reason);
            Forget(client);
        }
    }

    void Admit(RemoteClient client)
    {
        client.Admitted = true;
        admitted.Add(client);
        Connected.Add(client.Id);
        Post(client, Scratch.Clear().Byte((byte)MessageKind.Welcome).UInt64(client.Id).Written);
        foreach (var scene in scenes)
            if (scene.Loaded) TellScene(client, scene.Name);
        foreach (var each in Network.Objects.All)
            if (Decide(each, client.Id, each.SpawnsHidden)) Show(each, client.Id);
        if (client.Response.CreatePlayerObject) MakePlayer(client);
        Network.TellConnected(client.Id);
    }

    void MakePlayer(RemoteClient client)
    {
        var response = client.Response;
        try
        {
            client.PlayerObject = Network.Templates.TryMake(NetTemplates.Player, response.Position ?? Vector3.Zero, response.Rotation ?? Quaternion.Identity);
            if (client.PlayerObject is { } made) Spawn(made, client.Id, isPlayer: true);
            else Network.Complain($"There is no template \"{NetTemplates.Player}\".");
        }
        catch (Exception error) { Network.App.Log.Exception(error); }
    }

    void TellScene(RemoteClient client, string name) => Post(client, Scratch.Clear().Byte((byte)MessageKind.Scene).Text(name).Written);

    /// The end of a client, of an approved one with its callback and once only.
    void Forget(RemoteClient client)
    {
        if (!byLink.Remove(client.Link)) return;
        byId.Remove(client.Id);
        admitted.Remove(client);
        Connected.Remove(client.Id);
        foreach (var each in Network.Objects.All) each.Observers.Remove(client.Id);
        Network.LastDisconnect = client.End;
        Network.Tell(LinkEvent.Disconnect, client.Id);
        if (!client.Admitted) return;
        Network.TellDisconnected(client.Id);
        foreach (var each in Network.Objects.All.ToArray())
            if (each.OwnerClientId == client.Id && !each.StaysWithoutOwner) Despawn(each);
    }

    RemoteClient? Reach(ulong id) => byId.TryGetValue(id, out var client) && client is { Admitted: true, Leaving: false } ? client : null;
}
