using System.Globalization;
using System.Text;
using Pelmora.Net;

namespace Pelmora.Village;

public delegate void PeerMessage(int peer, ReadOnlySpan<byte> data);
public delegate void ServerMessage(ReadOnlySpan<byte> data);

/// The village's one session with others: as their room server, or as a guest of one. It moves bytes and says who is
/// there; what they mean is decided elsewhere. It outlives a reload of the village, and ends with another scene.
[Priority(-900)]
public sealed partial class QuarnNetSession : Component
{
    public const string RosterTag = "quarn/r", CommandTag = "quarn/c", InputTag = "quarn/i", StateTag = "quarn/s", MotionTag = "quarn/m";
    public const int RoomProtocol = 3;
    public const int LargestReliable = 32_768, LargestUnreliable = 1100;
    const int LargestRoster = 4096, LastWordsMs = 500;

    readonly Dictionary<int, string> names = [];
    Network manager = null!;
    bool quitting;

    public static QuarnNetSession? Active => Of(App.Current);
    public static QuarnNetSession? Of(App app) => app.State<Place>().Session;

    public bool IsAuthority { get; private set; }
    public bool IsClientReady { get; private set; }
    public bool IsOnline => IsAuthority || IsClientReady;

    /// The watch has begun: only who has been in may come back.
    public bool RoundStarted { get; private set; }
    public int OwnerPeer { get; private set; }
    public int LocalPeer { get; private set; }
    public IReadOnlyList<int> Peers { get; private set; } = [];
    public string RoomCode { get; private set; } = "";

    /// One line for the player.
    public string Status { get; private set; } = "";
    public ulong RttMs => IsClientReady ? manager.RoundTripMs(0) : 0;

    public event Action<int, string>? PeerJoined;
    public event Action<int>? PeerLeft, PeerExpired;
    public event PeerMessage? Command, MoveInput;
    public event ServerMessage? State, MoveState;

    /// Makes the session of a village, if there is none yet.
    public static void EnsureFor(Scene scene)
    {
        if (Active is not null || scene.Name != StartScenes.Flat) return;
        var thing = scene.App.Scenes.Lasting.Create("Quarn village network");
        scene.App.Scenes.Lasting.Build(_ =>
        {
            thing.Add<Network>();
            return thing.Add<QuarnNetSession>();
        });
    }

    public string GetName(int peer) => names.GetValueOrDefault(peer, "");

    public void SendCommand(ReadOnlySpan<byte> data)
    {
        if (IsClientReady) Send(CommandTag, 0, data, reliable: true);
    }

    public void SendMove(ReadOnlySpan<byte> data)
    {
        if (IsClientReady) Send(InputTag, 0, data, reliable: false);
    }

    protected override void OnWake()
    {
        App.State<Place>().Session ??= this;
        App.Scenes.Loaded += SceneLoaded;
        manager = SceneObject.Get<Network>()!;
        manager.Settings.Protocol = RoomProtocol;
        manager.Settings.ConnectAttempts = 12;
        manager.Settings.QueueLimit = 262_144;
        manager.Settings.Transport = Service.Transport;
        manager.ClientConnected += Connected;
        manager.ClientDisconnected += Disconnected;
    }

    protected override void OnStart()
    {
        if (App.Arguments.Has("--quarn-server")) StartAuthority();
        else
        {
            StartRoutine(ProofEntry.Guard(App, this));
            StartRoutine(Launch());
        }
    }

    protected override void OnUpdate()
    {
        if (IsAuthority) KeepBeating();
    }

    /// A guest's way back is forgotten with his program, so nobody need wait for him. The service gets a moment to hear of it.
    protected override void OnQuit()
    {
        quitting = true;
        if (IsAuthority || resumeToken is null) return;
        Discard(RoomCode, resumeToken);
        SpinWait.SpinUntil(() => App.Http.Open == 0, LastWordsMs);
    }

    protected override void OnDestroy()
    {
        quitting = true;
        App.Scenes.Loaded -= SceneLoaded;
        if (App.State<Place>().Session == this) App.State<Place>().Session = null;
        manager.ClientConnected -= Connected;
        manager.ClientDisconnected -= Disconnected;
    }

    void SceneLoaded(Scene scene, bool onTop)
    {
        if (!onTop && scene.Name != StartScenes.Flat) SceneObject.Destroy();
    }

    string Arg(string name, string fallback = "") => App.Arguments.Value(name) ?? fallback;

    /// What the command line asks for; else the room menu does.
    IEnumerator<IWait> Launch()
    {
        if (Arg("--quarn-screen-proof") is { Length: > 0 } pictures) StartRoutine(ScreenProof.CaptureOnlineViews(App, Path.GetFullPath(pictures)));
        yield return Wait.Frame;
        var (code, room, name) = (Arg("--quarn-join"), Arg("--quarn-create"), Readable(Arg("--quarn-name", "Путник")));
        if (code.Length > 0) JoinRoom(code, name);
        else if (room.Length > 0)
            CreateRoom(room, name, int.TryParse(Arg("--quarn-capacity"), NumberStyles.Integer, CultureInfo.InvariantCulture, out var seats) ? seats : 8);
        yield return Wait.Until(() => !Busy);
        // Without a window nobody reads the menu.
        if (!IsClientReady && Status.Length > 0) App.Log.Warning("The village cannot be entered: " + Status);
    }

    /// Like the menu, which takes only letters that the village can write.
    string Readable(string text) => App.Scenes.First<QuarnVillage>() is { } village ? string.Concat(text.Where(village.Hud.Kit.Knows)) : text;

    void Connected(ulong client)
    {
        if (IsAuthority) Link(client);
    }

    void Disconnected(ulong client)
    {
        if (quitting) return;
        if (IsAuthority) Unlink(client);
        else if (IsClientReady) LoseServer();
    }

    void RegisterMessages()
    {
        var messages = manager.Messages;
        messages.Register(RosterTag, ReceiveRoster);
        messages.Register(CommandTag, (sender, data) => ClientMessage(sender, data, motion: false));
        messages.Register(InputTag, (sender, data) => ClientMessage(sender, data, motion: true));
        messages.Register(StateTag, (sender, data) => AuthorityMessage(sender, data, motion: false));
        messages.Register(MotionTag, (sender, data) => AuthorityMessage(sender, data, motion: true));
    }

    /// False when it is too long to be sent.
    bool Send(string tag, ulong client, ReadOnlySpan<byte> data, bool reliable)
    {
        if (!manager.IsListening || data.IsEmpty) return true;
        if (data.Length > (reliable ? LargestReliable : LargestUnreliable)) return false;
        manager.Messages.Send(tag, client, data, reliable ? Delivery.Reliable : Delivery.UnreliableSequenced);
        return true;
    }

    void RebuildPeers()
    {
        Peers = [.. names.Keys.Order()];
        if (IsAuthority && !formerlyAdmitted.Contains(1) && !creatorReleased) OwnerPeer = 1;
        else if (!names.ContainsKey(OwnerPeer)) OwnerPeer = Peers.Count > 0 ? Peers[0] : 0;
    }

    static string Utf8(ReadOnlySpan<byte> data) => Encoding.UTF8.GetString(data);

    /// The App's session.
    sealed class Place
    {
        public QuarnNetSession? Session;
    }
}
