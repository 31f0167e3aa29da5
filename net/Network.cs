using System.Net;
using Pelmora.Engine;

namespace Pelmora.Net;

/// One session with others: as their server or as a client of one.
public sealed class Network : Component
{
    /// What a client may send along when it knocks.
    public const int LongestData = 1100;

    readonly HashSet<string> complaints = [];
    NetLoop? loop;
    ITransport? closing;

    public Network()
    {
        Templates = new(this);
        Messages = new(this);
    }

    public NetSettings Settings { get; } = new();
    public NetTemplates Templates { get; }
    public NetMessages Messages { get; }
    public NetCounters Counters { get; } = new();

    public bool IsListening => Session is { Ended: false };
    public bool IsServer => Session is ServerSession;
    public bool IsClient => Session is ClientSession;
    public bool IsConnectedClient => Session is ClientSession { Ended: false, Welcomed: true };

    /// Until what was waiting has left and the port is free.
    public bool ShutdownInProgress => closing is { Released: false };

    /// The port that a server listens on.
    public int Port => Session?.Port ?? 0;

    /// Decides who comes in: connection data, client id and the answer to fill in. Without it nobody does.
    public Action<byte[], ulong, ApprovalResponse>? Approve { get; set; }

    /// On clients with the own id.
    public event Action<ulong>? ClientConnected, ClientDisconnected;

    /// In the order of their coming, without those who still wait; on a client only its own id.
    public IReadOnlyList<ulong> ConnectedClientIds => Session?.Connected ?? [];

    /// 0 on the server. Before the server has let the client in it is the largest number.
    public ulong LocalClientId { get; internal set; } = ulong.MaxValue;

    /// The other side's own words, if it said any. Stays until the next `StartClient`.
    public string? DisconnectReason { get; internal set; }
    public LinkEnd LastDisconnect { get; internal set; }

    public event Action<LinkEvent, ulong>? LinkChanged;
    public event Action? LinkFailed;
    public event Action<SceneEvent, ulong, string>? SceneChanged;

    /// In the order of their ids.
    public IReadOnlyList<NetObject> Spawned => Objects.All;
    public NetObject? LocalPlayerObject { get; internal set; }

    internal Session? Session { get; private set; }
    internal ServerSession? Server => Session as ServerSession;
    internal NetObjects Objects { get; } = new();

    /// The newest scene that the session has loaded; new objects go there.
    internal Scene? LoadedScene { get; set; }
    internal Scene ObjectScene => LoadedScene is { Loaded: true } loaded ? loaded : App.Scenes.Active ?? App.Scenes.Lasting;

    /// False when the port is taken.
    public bool StartServer(IPAddress address, ushort port)
    {
        if (Session is not null) throw new InvalidOperationException("A session is already running.");
        var transport = Settings.Transport ?? new UdpTransport(Settings, Counters);
        if (!transport.Listen(address, port))
        {
            transport.Dispose();
            return false;
        }
        Begin(new ServerSession(this, transport));
        LocalClientId = 0;
        return true;
    }

    /// Returns at once; whether it works shows later. The host is a name, an IPv4 or a bracketed IPv6 address.
    public bool StartClient(string host, ushort port, byte[] data)
    {
        if (Session is not null) throw new InvalidOperationException("A session is already running.");
        LocalClientId = ulong.MaxValue;
        DisconnectReason = null;
        LastDisconnect = LinkEnd.None;
        if (data.Length > LongestData) return false;
        var transport = Settings.Transport ?? new UdpTransport(Settings, Counters);
        if (!transport.Connect(host, port, [.. new NetWriter().UInt16(Settings.Protocol).Raw(data).Written]))
        {
            transport.Dispose();
            return false;
        }
        Begin(new ClientSession(this, transport));
        return true;
    }

    /// What waits in the reliable channels still leaves; callbacks about connections do not come any more.
    public void Shutdown()
    {
        if (Session is { } session) Finish(session);
    }

    /// Whether the client still waits for its answer.
    public bool IsPending(ulong client) => Server?.IsPending(client) ?? false;

    /// The callbacks come with the next frame.
    public void Disconnect(ulong client, string reason = "") => Server?.Kick(client, reason);

    public ulong RoundTripMs(ulong client) => Session?.RoundTripMs(client) ?? 0;

    /// Here and on all clients, on top of their other scenes. Says whether there is such a scene.
    public bool LoadScene(string name) => NeedServer().LoadScene(name);
    internal bool MayLoad(string name) => Settings.Scenes.Contains(name) && App.Scenes.Knows(name);

    public NetObject? PlayerObjectOf(ulong client) => Server?.PlayerObjectOf(client);

    protected override void OnWake() => Join();

    protected override void OnDestroy()
    {
        Shutdown();
        loop?.Leave(this);
    }

    internal ulong NextClientId() => ++Join().LastClientId;

    internal ServerSession NeedServer() => Server ?? throw new InvalidOperationException("Only a running server can do this.");

    internal void Finish(Session session)
    {
        if (session.Finished) return;
        session.Finish();
        foreach (var left in Objects.All.ToArray()) session.Despawn(left);
        LocalPlayerObject = null;
        LoadedScene = null;
        Session = null;
        closing = session.Transport;
        Join().Close(session.Transport);
    }

    internal void Tell(LinkEvent change, ulong client) => App.Log.Tell(LinkChanged, handler => handler(change, client));
    internal void TellFailure() => App.Log.Tell(LinkFailed, static handler => handler());
    internal void TellConnected(ulong client) => App.Log.Tell(ClientConnected, handler => handler(client));
    internal void TellDisconnected(ulong client) => App.Log.Tell(ClientDisconnected, handler => handler(client));
    internal void Tell(SceneEvent change, string scene) => App.Log.Tell(SceneChanged, handler => handler(change, LocalClientId, scene));

    /// A mistake of our own code, named once in a session.
    internal void Complain(string text)
    {
        if (complaints.Add(text)) App.Log.Error(text);
    }

    /// A callback that fails ends only itself.
    internal static void Guard<T>(T component, Action<T> call) where T : Component
    {
        try { call(component); }
        catch (Exception error) { component.App.Log.Exception(error); }
    }

    void Begin(Session session)
    {
        Join();
        complaints.Clear();
        Session = session;
    }

    NetLoop Join()
    {
        if (loop is not null) return loop;
        loop = App.State<NetLoop>();
        loop.Join(this);
        return loop;
    }

    /// The frame step in which clients put their objects in place. Others put theirs before it.
    public sealed class PreUpdate;
}
