/*
 * Ties a village to the network session and decides in each frame who runs it. OnlineFrame
 * attaches to a session when one is online, then runs the authority's frame and sends states, runs
 * the guest's frame, or shows the waiting screen; false leaves the frame to the village alone.
 * Session events feed the seats, commands and snapshots, which share this object's round and its
 * marks for urgent sending.
 */
namespace Pelmora.Village;

/// A village that several people share. The room server runs the rules for everybody who is seated; a guest draws what it
/// is told, walks ahead of the answer, and sends wishes.
public sealed partial class VillageOnline : IVillageOnline
{
    /// <summary>
    /// In seconds: a regular state goes out eight times a second, an urgent one at most twenty
    /// times a second per peer, and a guest calls the village silent after 1.5 without news.
    /// </summary>
    const double StateEvery = 0.125, HurryEvery = 0.05, Silence = 1.5;

    readonly QuarnVillage village;
    readonly NetSeats seats;
    readonly NetMovement movement;
    readonly NetSnapshots snapshots;
    readonly NetCommands commands;
    readonly RoomMenu menu;
    readonly CraftProof crafts;
    readonly HashSet<int> netUrgent = [];
    /// <summary>
    /// Indexed by the peer number itself, hence one more than the highest peer.
    /// </summary>
    readonly double[] netLastSent = new double[NetSeats.MostPeers + 1];
    double netNextState;
    int netSerial;

    /// This village has been part of a session; without one it begins anew.
    bool netStartedHere;

    /// The shared village is gone. The picture of this frame stays until the own one has been built.
    bool over;

    public VillageOnline(QuarnVillage village)
    {
        this.village = village;
        seats = new(village, this);
        movement = new(village, this);
        snapshots = new(village, this);
        commands = new(village, this);
        menu = new(village, this);
        crafts = new(village, this);
        var kept = village.App.State<CarryOver>();
        // Read once and cleared at once, so the menu opens by itself only in the first village
        // after a loss. The menu has to exist by now.
        if (kept.lostVillage) menu.Show();
        kept.lostVillage = false;
    }

    /// The session that this village is attached to.
    public QuarnNetSession? net { get; private set; }
    public NetSeats Seats => seats;
    public NetMovement Movement => movement;
    public NetSnapshots Snapshots => snapshots;
    public RoomMenu Menu => menu;

    /// The number of the watch: what belongs to another one is dropped.
    public int netRound { get; set; }

    /// <summary>
    /// The session the application has now, which may already be gone or replaced while net still
    /// holds the one attached here.
    /// </summary>
    QuarnNetSession? Session => QuarnNetSession.Of(village.App);

    /// <summary>
    /// A guest counts as one only after his first state. Until then he is neither guest nor
    /// authority, and OnlineFrame keeps him waiting.
    /// </summary>
    public bool NetGuest => net is { IsAuthority: false } && snapshots.netReceived;
    public bool NetAuthority => net is { IsAuthority: true };

    public bool VillageSilent => NetGuest && village.Clock.Now > snapshots.HeardAt + Silence;

    /// <summary>
    /// True for a guest who is connected but has no state yet, for one who is still connecting or
    /// holds a room code, and after the shared village is over, until the scene has been rebuilt.
    /// </summary>
    public bool WaitingForOnlineWorld => over || Session is { IsAuthority: false } session
        && (session.IsClientReady ? !snapshots.netReceived : session.Busy || session.RoomCode.Length > 0);

    public string WaitingLine => Session switch
    {
        { IsClientReady: true } => "Ждём деревню…",
        { Status.Length: > 0 } session => session.Status,
        _ when over => "",
        _ => "Открываем ворота…",
    };

    public string? CallFromAfar => snapshots.CallFromAfar;
    public bool netHasWeather => snapshots.netHasWeather;
    public int OwnerPeer => net?.OwnerPeer ?? 0;
    public int NetLocalPeer => net?.LocalPeer ?? 0;
    public IReadOnlyList<int> Peers => net?.Peers ?? [];
    public bool WorksByItself => crafts.Works;
    public int ActingPeer => seats.netActingPeer;
    public Resident? ResidentOf(int peer) => seats.netSeats.GetValueOrDefault(peer);
    public bool InSight(Resident person) => !NetGuest || snapshots.netInSight.Contains(person);
    public int NetPeerOf(Resident person) => seats.NetPeerOf(person);
    public string GetName(int peer) => Session?.GetName(peer) ?? "";
    public int NetHobrinTrade(Resident person) => seats.NetHobrinTrade(person);
    public bool NetMayAct(int peer) => seats.NetMayAct(peer);
    public void WithNetPeer(int peer, Action rule) => seats.WithNetPeer(peer, rule);
    public bool NetOwnsResidentPose(Resident person) => movement.NetOwnsResidentPose(person);
    public bool NetResidentMoving(Resident person) => movement.NetResidentMoving(person);
    public void NetSendCommand(NetCommand command, ReadOnlySpan<byte> payload) => commands.NetSendCommand(command, payload);
    public void Ask(NetCommand command) => commands.Ask(command);
    public void NetNotice(int peer, string text, double until) => snapshots.netNotices[peer] = (text, until);
    public void Hurry(int peer) => netUrgent.Add(peer);
    /// <summary>
    /// Zero lies behind every frame's time, so the next SendStates serves all seats without waiting
    /// for its turn.
    /// </summary>
    public void HurryAll() => netNextState = 0;
    public int LastCommand(int peer) => commands.LastOf(peer);
    public void EnsureFor(Scene scene) => QuarnNetSession.EnsureFor(scene);

    public bool OnlineMenuOpen => menu.OnlineMenuOpen;
    public void CloseMenu() => menu.Close();
    public bool HandleOnlineMenu(VillageHud hud, Engine.Input.Keyboard? keys, Engine.Input.Mouse? mouse, float w, float h) => menu.HandleOnlineMenu(Session, hud, keys, mouse, w, h);
    public void DrawOnlineMenu(VillageHud hud, float w, float h) => menu.DrawOnlineMenu(Session, hud, w, h);
    public void DrawLobbyTab(VillageHud hud, float w)
    {
        if (Session is not null) menu.DrawLobbyTab(hud);
    }

    public bool OnlineFrame(double time, double dt)
    {
        var session = Session;
        if (session is { IsOnline: true })
        {
            // A new session object, for instance after joining another room, is attached before
            // its first frame is run.
            if (net != session) Attach(session);
            if (session.IsAuthority)
            {
                NetAuthorityFrame(session, time, dt);
                SendStates(session, time);
                return true;
            }
            if (snapshots.netReceived)
            {
                NetClientFrame(time, dt);
                return true;
            }
        }
        else if (!WaitingForOnlineWorld)
        {
            // Never attached here, so the village is simply a single player's and runs its own
            // frame.
            if (!netStartedHere) return false;
            // Nothing of the shared village stays. Whoever did not leave it himself reads in the room menu what happened.
            village.App.State<CarryOver>().lostVillage = Session is { Status.Length: > 0 };
            NetForget();
            // Set so that the following frames count as waiting. They would otherwise come back to
            // this branch before the reload has happened.
            over = true;
            village.App.Scenes.Reload(village.Scene);
            return true;
        }
        else if (snapshots.netReceived)
        {
            // The connection is down but the session still tries. The old state is dropped, so the
            // guest waits for a fresh one instead of playing on with the last.
            snapshots.Forget();
            movement.NetStopMovement();
        }
        village.Hud.WaitForVillage(village.App.Input.Keyboard, village.App.Input.Mouse);
        return true;
    }

    /// <summary>
    /// Can be called without a session and more than once. The events must come off the old
    /// session, or it would go on calling this village.
    /// </summary>
    public void NetForget()
    {
        if (net is { } session)
        {
            session.PeerJoined -= PeerJoined;
            session.PeerLeft -= PeerLeft;
            session.PeerExpired -= PeerExpired;
            session.Command -= Command;
            session.State -= State;
        }
        movement.NetStopMovement();
        snapshots.Forget();
        net = null;
        netStartedHere = false;
    }

    void Attach(QuarnNetSession session)
    {
        NetForget();
        net = session;
        netStartedHere = true;
        // The seats are made ready before the loop below fills them through PeerJoined.
        seats.Begin();
        session.PeerJoined += PeerJoined;
        session.PeerLeft += PeerLeft;
        session.PeerExpired += PeerExpired;
        session.Command += Command;
        session.State += State;
        if (!session.IsAuthority) return;
        // Peers who were in the room before the subscription raised no event here, so each is
        // announced by hand.
        foreach (var peer in session.Peers) PeerJoined(peer, session.GetName(peer));
    }

    // Messages come before the village's frame: its clock has to be set first.

    void PeerJoined(int peer, string name)
    {
        if (!NetAuthority) return;
        village.ReadClock();
        // A connection that takes over a held seat counts its inputs from 1 again.
        movement.ForgetMotionPeer(peer);
        village.Benches.NetReleaseBench(peer);
        commands.Forget(peer);
        // Seating comes after the old motion, bench and command records are gone, so the new
        // connection starts without them.
        seats.NetJoin(peer);
        HurryAll();
    }

    /// <summary>
    /// Only the bench is freed. The seat stays held for a return until PeerExpired gives it up.
    /// </summary>
    void PeerLeft(int peer)
    {
        if (NetAuthority) village.Benches.NetReleaseBench(peer);
    }

    void PeerExpired(int peer)
    {
        if (!NetAuthority) return;
        village.ReadClock();
        commands.Forget(peer);
        netUrgent.Remove(peer);
        snapshots.netNotices.Remove(peer);
        seats.NetExpire(peer);
        HurryAll();
    }

    void Command(int peer, ReadOnlySpan<byte> data)
    {
        village.ReadClock();
        commands.NetReceiveCommand(peer, data);
    }

    void State(ReadOnlySpan<byte> data)
    {
        village.ReadClock();
        snapshots.NetReceiveState(data);
    }

    void SendStates(QuarnNetSession session, double time)
    {
        var all = time >= netNextState;
        if (all) netNextState = time + StateEvery;
        else if (netUrgent.Count == 0) return;
        // One number for all states of this sending, whichever peers receive them.
        netSerial++;
        for (var i = 0; i < session.Peers.Count; i++)
        {
            var peer = session.Peers[i];
            // On a regular turn every seated peer is served; between turns only the urgent ones,
            // and not within 0.05 s of their last state. Sent at 10.00 and urgent at 10.03, a peer
            // waits until about 10.05; his mark stays until the state has gone.
            if (!seats.netSeats.ContainsKey(peer) || !all && !(netUrgent.Contains(peer) && time >= netLastSent[peer] + HurryEvery)) continue;
            session.SendState(peer, snapshots.NetWriteState(peer, netSerial));
            netLastSent[peer] = time;
            netUrgent.Remove(peer);
        }
    }
}
