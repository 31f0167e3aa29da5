/*
 * Runs servers as child processes of this same program and plays their clients from the parent.
 * The variable named by Role tells a child which server to be; the parent finds it unset. A child
 * prints its port, ticks sixty times a second, and takes two orders on its input: "begin" starts
 * the measured time, "end" makes it print its numbers and leave. Clients.Play lets all clients
 * join, warms up, and puts both readings around the same rounds. Traffic fixes what is sent in
 * which frame, so that MatchServer and BareServer carry a like load.
 */
using System.Diagnostics;
using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Numerics;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using LiteNetLib;
using Pelmora.Engine;
using Pelmora.Net;
using Pelmora.Net.Dtls;

namespace Pelmora.Bench;

/// What a match costs its server. The server is a process of its own, so that its processor time is its own, too.
/// Beside it runs one that sends the same bytes with the bare UDP library; both serve the same clients at the same time.
static class Net
{
    /// <summary>
    /// Holds "ours", "bare", "walk" or "walk dtls" in a child.
    /// </summary>
    const string Role = "PELMORA_BENCH_SERVER";
    const int Players = 16;
    const int Spectators = 2;
    const double WarmUp = 4;
    const double Measured = 8;

    public static void Run(Report report)
    {
        // A child is started with the argument "net" and so comes through here again. Without this
        // branch it would start children of its own.
        if (Environment.GetEnvironmentVariable(Role) is { } role)
        {
            Server.Run(role);
            return;
        }
        // Made before the servers start, so that they inherit it.
        _ = Proof.Client;
        // Start returns once the child has printed its port, so both servers can be reached from
        // here on.
        var (ours, bare) = (Server.Start("ours"), Server.Start("bare"));
        var match = Clients.Play([ours, bare]);
        // The order of the array is the order of the costs: 0 is the match server, 1 the bare one.
        report.Add("match-traffic", match[0].Processor, "processor ms a second", match[0].Processor / match[1].Processor);
        // These are bytes, not a count of datagrams. The ratio is bytes on the wire for a byte of
        // message: 1.2 would mean a fifth on top.
        report.Add("datagrams", match[0].Datagrams, "bytes a second", match[0].Datagrams / match[0].Messages);

        // Neither role is "ours", so both leave out the world, the observations and the views.
        // They differ in encryption alone, which makes their ratio the price of it.
        var (walking, secure) = (Server.Start("walk"), Server.Start("walk dtls"));
        var walk = Clients.Play([walking, secure]);
        report.Add("allocation", walk[0].Allocated, "bytes a second");
        report.Add("dtls", walk[1].Processor, "processor ms a second", walk[1].Processor / walk[0].Processor);
        report.Add("dtls-allocation", walk[1].Allocated, "bytes a second");
    }

    /// For one second of play.
    sealed record Cost(double Processor, double Allocated, double Datagrams, double Messages);

    /// What a match sends, frame by frame. Both servers follow it.
    static class Traffic
    {
        /// <summary>
        /// Sizes in bytes. Frames are counted at sixty a second by both servers.
        /// </summary>
        public const int Snapshot = 27, World = 1400, Observation = 600, View = 6000;

        public static bool MovesNow(int frame) => frame % 2 == 0;
        /// <summary>
        /// Ten times a second for each player, spread so that not all fall on one frame: player 8
        /// has his turn in frames 2, 8 and 14.
        /// </summary>
        public static bool WorldNow(int frame, int player) => frame % 6 == player % 6;
        /// <summary>
        /// Four times a second: player 8 in frames 8, 23 and 38.
        /// </summary>
        public static bool ObservedNow(int frame, int player) => frame % 15 == player % 15;

        /// Whether a figure changes its velocity: five times a second.
        public static bool TurnsNow(int frame, int player) => frame % 12 == player % 12;
    }

    /// <summary>
    /// The parent's hold on a child. Call Begin once and then End once; the child is gone after
    /// that.
    /// </summary>
    sealed class Server(Process process, int port)
    {
        public int Port => port;
        public bool Secure { get; private init; }

        public static Server Start(string role)
        {
            var start = new ProcessStartInfo(Environment.ProcessPath!, "net") { RedirectStandardOutput = true, RedirectStandardInput = true };
            // Set for the child alone. The parent's own environment keeps this variable unset, as
            // Run relies on it.
            start.Environment[Role] = role;
            var process = Process.Start(start)!;
            // Waits for the child's first line, which must be the port. Secure makes the clients
            // shake hands before they connect.
            return new(process, int.Parse(process.StandardOutput.ReadLine()!, CultureInfo.InvariantCulture)) { Secure = role.EndsWith("dtls") };
        }

        public void Begin() => process.StandardInput.WriteLine("begin");

        public (double Processor, double Allocated) End()
        {
            // The answer is one line of two numbers, processor milliseconds a second and bytes a
            // second, written and read in the invariant culture so that a decimal comma cannot
            // break it.
            process.StandardInput.WriteLine("end");
            var numbers = process.StandardOutput.ReadLine()!.Split(' ').Select(number => double.Parse(number, CultureInfo.InvariantCulture)).ToArray();
            process.WaitForExit();
            return (numbers[0], numbers[1]);
        }

        /// <summary>
        /// The child's side. Its output belongs to the exchange with the parent: the port first,
        /// then the one line of numbers. Anything else printed there would be read as one of them.
        /// </summary>
        public static void Run(string role)
        {
            using var served = role == "bare" ? new BareServer() : (IServer)new MatchServer(role);
            Console.WriteLine(served.Port);
            // Reading blocks, so it is done on another thread while the frames go on; the loop
            // only asks whether a line has come.
            var orders = Task.Run(Console.ReadLine);
            var clock = Stopwatch.StartNew();
            var (processor, since, allocated) = (TimeSpan.Zero, 0.0, 0L);
            // Room for a hundred entries, so that the list does not grow while memory is counted.
            var seconds = new List<long>(100);
            for (var frame = 0; ; frame++)
            {
                served.Tick(frame);
                if (frame % 60 == 0)
                {
                    // Once a second, the bytes allocated by all threads since the last look. The
                    // first entry also holds everything from before the loop, but "begin" clears
                    // it.
                    var total = GC.GetTotalAllocatedBytes(true);
                    seconds.Add(total - allocated);
                    allocated = total;
                }
                if (orders.IsCompleted)
                {
                    var now = Environment.CpuUsage.TotalTime;
                    // Whatever is not "begin" ends the run, also the null of a closed input, so a
                    // server does not outlive its orders. The numbers divide by the server's own
                    // clock: 400 milliseconds over 8 seconds print as 50. The average needs at
                    // least two entries since "begin", as the first is skipped and an empty list
                    // throws.
                    if (orders.Result != "begin")
                    {
                        // The first second has read an order, which takes memory of its own.
                        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{(now - processor).TotalMilliseconds / (clock.Elapsed.TotalSeconds - since)} {seconds.Skip(1).Average()}"));
                        return;
                    }
                    orders = Task.Run(Console.ReadLine);
                    seconds.Clear();
                    (processor, since) = (now, clock.Elapsed.TotalSeconds);
                }
                // Deadlines count from the start of the clock: frame 59 is due to end at 1.0
                // seconds. A late frame therefore does not shift the later ones; they run without
                // sleep until the time is caught up.
                var rest = (frame + 1) / 60.0 - clock.Elapsed.TotalSeconds;
                if (rest > 0) Thread.Sleep(TimeSpan.FromSeconds(rest));
            }
        }
    }

    interface IServer : IDisposable
    {
        int Port { get; }
        void Tick(int frame);
    }

    sealed class MatchServer : IServer
    {
        readonly App app = new(new() { Arguments = ["--batch", "--no-graphics"] });
        /// <summary>
        /// True for "ours": the full match instead of walking alone.
        /// </summary>
        readonly bool whole;
        readonly byte[] view = new byte[Traffic.View];
        Network network = null!;

        public MatchServer(string role)
        {
            whole = role == "ours";
            // The scene's builder sets the network field, so nothing may touch it before app.Start
            // has run.
            app.Scenes.Register("match", scene => network = scene.Create("network").Add<Network>());
            app.Start("match");
            // Has to be set before StartServer below.
            if (role.EndsWith("dtls")) network.Settings.Server = Proof.Server;
            network.Templates.Add(NetTemplates.Player, static scene =>
            {
                var made = scene.Create("player");
                var result = made.Add<NetObject>();
                made.Add<ReplicatedPlace>();
                made.Add<Walker>();
                return result;
            });
            // Everybody is let in, but only who sends no data gets a player object. Spectators
            // knock with one byte and so have none.
            network.Approve = static (data, _, response) => (response.Approved, response.CreatePlayerObject) = (true, data.Length == 0);
            network.Messages.Register("view", static (_, _) => { });
            // Port 0 lets the system choose a free one, which Port then reads and Run prints.
            if (!network.StartServer(IPAddress.Loopback, 0)) throw new InvalidOperationException("No port is free.");
        }

        public int Port => network.Port;

        public void Tick(int frame)
        {
            for (var i = 0; i < network.ConnectedClientIds.Count; i++)
            {
                var id = network.ConnectedClientIds[i];
                // Having a Walker decides who is a player, not the index. The index i only spreads
                // the sending over the frames.
                if (network.PlayerObjectOf(id)?.SceneObject.Get<Walker>() is { } walker) walker.Step(frame, i, whole);
                else if (whole && Traffic.MovesNow(frame)) network.Messages.Send("view", id, view, Delivery.Reliable);
            }
            app.Tick();
        }

        public void Dispose() => app.Dispose();
    }

    sealed class Walker : NetComponent
    {
        readonly byte[] world = new byte[Traffic.World];
        readonly byte[] observation = new byte[Traffic.Observation];
        Replicated<Vector2> velocity = null!;
        Call snapshot = null!, see = null!, observe = null!;

        protected override void OnWake()
        {
            velocity = Value("velocity", Formats.Vector2);
            // Reads what the clients send and drops it, so that the server still pays for taking
            // the message apart. The order of the fields must match what Clients.Step writes.
            ToServer(Delivery.Unreliable, static (ulong _, ref NetReader input) => { input.Vector2(out var _); input.Packed32(out var _); });
            snapshot = ToOwner(Delivery.Unreliable, static (ulong _, ref NetReader _) => { });
            see = ToOwner(Delivery.Unreliable, static (ulong _, ref NetReader _) => { });
            observe = ToOwner(Delivery.Reliable, static (ulong _, ref NetReader _) => { });
        }

        public void Step(int frame, int player, bool whole)
        {
            SceneObject.Position += new Vector3(0.05f, 0, 0);
            // The frame is part of the value, so each assignment differs from the one before and
            // there is a change to send.
            if (Traffic.TurnsNow(frame, player)) velocity.Value = new(frame, player);
            if (Traffic.MovesNow(frame)) snapshot.Send(snapshot.Begin().Packed((ulong)frame).Packed((ulong)frame).Float(0.1f).Vector2(default).Vector2(default).Byte(3));
            // What follows belongs to the full match; "walk" and "walk dtls" stop here.
            if (!whole) return;
            if (Traffic.WorldNow(frame, player)) see.Send(see.Begin().Raw(world));
            if (Traffic.ObservedNow(frame, player)) observe.Send(observe.Begin().Raw(observation));
        }
    }

    /// The same messages in the same sizes, without anything that decides what they are.
    sealed class BareServer : IServer, INetEventListener
    {
        readonly NetManager manager;
        readonly List<NetPeer> peers = [];
        /// <summary>
        /// One buffer for all messages, of which only the length counts. The view is the longest
        /// with 6005 bytes; a longer message would need more room here.
        /// </summary>
        readonly byte[] data = new byte[Traffic.View + 5];

        public BareServer()
        {
            // Three channels, 0 to 2, are used below. Clients sets up its manager with the same
            // channels, datagram size and number of fragments.
            manager = new(this) { ChannelsCount = 3, MtuOverride = ITransport.Datagram, MaxFragmentsCount = 80, AutoRecycle = true };
            manager.Start(IPAddress.Loopback, IPAddress.IPv6Loopback, 0);
        }

        public int Port => manager.LocalPort;

        public void Tick(int frame)
        {
            // Callbacks run inside this call, so the list of peers changes here and not during the
            // loop below.
            manager.PollEvents();
            // Everybody hears of each turn, 14 bytes apiece. Sixteen players share twelve slots:
            // in frame 1 players 1 and 13 turn, which makes 28 bytes.
            var turning = Enumerable.Range(0, Players).Count(player => Traffic.TurnsNow(frame, player));
            for (var i = 0; i < peers.Count; i++)
            {
                var stream = turning * 14;
                // Goes by the order of joining: the first sixteen peers are the players, because
                // Play creates them before the spectators.
                if (i < Players)
                {
                    if (Traffic.MovesNow(frame)) Loose(i, 4 + Traffic.Snapshot);
                    if (Traffic.WorldNow(frame, i))
                    {
                        // The world with its 4 bytes is 1404 long and goes out in two datagrams:
                        // 1174 and 230, each with 5 bytes more.
                        Loose(i, 1179);
                        Loose(i, Traffic.World + 4 - 1174 + 5);
                    }
                    // Joins the turns in one reliable message: 28 + 606 bytes at the most.
                    if (Traffic.ObservedNow(frame, i)) stream += Traffic.Observation + 6;
                }
                else if (Traffic.MovesNow(frame)) peers[i].Send(data.AsSpan(0, Traffic.View + 5), 1, DeliveryMethod.ReliableOrdered);
                if (Traffic.MovesNow(frame)) peers[i].Send(data.AsSpan(0, 5 + Players * 9), 2, DeliveryMethod.Sequenced);
                if (stream > 0) peers[i].Send(data.AsSpan(0, stream), 0, DeliveryMethod.ReliableOrdered);
            }
            // Wakes the library's own thread, so that what was queued goes out now and not at its
            // next regular update.
            manager.TriggerUpdate();
        }

        void Loose(int peer, int size) => peers[peer].Send(data.AsSpan(0, size), 0, DeliveryMethod.Unreliable);

        public void Dispose() => manager.Stop();
        /// <summary>
        /// Takes everybody at once, without the stamp. The byte sent back is what the client waits
        /// for: its first reliable message on the stream sets welcome.
        /// </summary>
        public void OnConnectionRequest(ConnectionRequest request)
        {
            peers.Add(request.Accept());
            peers[^1].Send([1], 0, DeliveryMethod.ReliableOrdered);
        }

        public void OnPeerConnected(NetPeer peer) { }
        /// <summary>
        /// Later peers move up by one, and their index decides what they are sent. During a
        /// measurement nobody leaves.
        /// </summary>
        public void OnPeerDisconnected(NetPeer peer, DisconnectInfo info) => peers.Remove(peer);
        public void OnNetworkError(IPEndPoint from, SocketError error) { }
        public void OnNetworkReceive(NetPeer peer, NetPacketReader reader, byte channel, DeliveryMethod method) { }
        public void OnNetworkReceiveUnconnected(IPEndPoint from, NetPacketReader reader, UnconnectedMessageType type) { }
        public void OnNetworkLatencyUpdate(NetPeer peer, int latency) { }
    }

    /// Sixteen who walk and two who watch, for each server. They speak the wire format by hand and cost the servers nothing.
    sealed class Clients : INetEventListener
    {
        static readonly TimeSpan Patience = TimeSpan.FromSeconds(20);

        readonly NetManager manager;
        readonly NetWriter writer = new();
        /// <summary>
        /// Kept, because a server that sends the client away expects the same bytes again with a
        /// stamp at their head.
        /// </summary>
        readonly byte[] knock;
        NetPeer server;
        ulong own;
        bool welcome;

        /// <summary>
        /// Returns once the server has let this client in, so clients join strictly in the order in
        /// which they are made.
        /// </summary>
        Clients(Server to, bool watches)
        {
            var layer = to.Secure ? new DtlsClientLayer(ClientTrust.Read(Proof.Client, "")!, new()) : null;
            manager = new(this, layer) { ChannelsCount = 3, MtuOverride = ITransport.Datagram, MaxFragmentsCount = 80, AutoRecycle = true, EnableStatistics = true };
            // The manager needs the layer to be built and the layer needs the manager, hence the
            // second step. It must come before the handshake.
            if (layer is not null) layer.Manager = manager;
            manager.Start();
            var address = new IPEndPoint(IPAddress.Loopback, to.Port);
            if (layer is not null && !layer.ShakeHands(address).Result) throw new InvalidOperationException("The handshake failed.");
            // Room for the stamp, then a 16-bit 1, then the one byte that marks a spectator. A
            // player ends after the number.
            knock = [.. new byte[PlainLayer.Stamp], .. writer.Clear().UInt16(1).Raw(watches ? [1] : []).Written];
            server = manager.Connect(address, knock);
            // Callbacks run inside PollEvents on this thread, so welcome, own and server need no
            // lock. A refusal or silence ends in the exception after twenty seconds.
            for (var waited = Stopwatch.StartNew(); !welcome; Thread.Sleep(1))
            {
                if (waited.Elapsed > Patience) throw new TimeoutException("A server lets nobody in.");
                manager.PollEvents();
            }
        }

        /// <summary>
        /// Bytes of messages, sent and received, since the client was made.
        /// </summary>
        long Messages { get; set; }

        public static Cost[] Play(Server[] servers)
        {
            var clients = servers.Select(server => Enumerable.Range(0, Players + Spectators).Select(i => new Clients(server, i >= Players)).ToArray()).ToArray();
            Rounds(clients, WarmUp);
            foreach (var server in servers) server.Begin();
            // The counters run from the first datagram on; taking them twice and subtracting
            // leaves out joining and warm-up.
            var before = clients.Select(Sum).ToArray();
            Rounds(clients, Measured);
            var after = clients.Select(Sum).ToArray();
            // Before the clients stop, or the servers would spend measured time on their leaving.
            var costs = servers.Select(server => server.End()).ToArray();
            foreach (var client in clients.SelectMany(each => each)) client.manager.Stop();
            return [.. costs.Select((cost, i) => new Cost(cost.Processor, cost.Allocated,
                (after[i].Datagrams - before[i].Datagrams) / Measured, (after[i].Messages - before[i].Messages) / Measured))];
        }

        static (long Datagrams, long Messages) Sum(Clients[] clients) =>
            (clients.Sum(client => client.manager.Statistics.BytesReceived + client.manager.Statistics.BytesSent), clients.Sum(client => client.Messages));

        /// <summary>
        /// Thirty rounds a second, in which all clients of all servers take a step, so that the
        /// servers are loaded alike and at the same time. The deadlines count from the start, as in
        /// Server.Run.
        /// </summary>
        static void Rounds(Clients[][] clients, double seconds)
        {
            var clock = Stopwatch.StartNew();
            for (var round = 0u; clock.Elapsed.TotalSeconds < seconds; round++)
            {
                foreach (var group in clients)
                    for (var i = 0; i < group.Length; i++) group[i].Step(i, round);
                var rest = (round + 1) / 30.0 - clock.Elapsed.TotalSeconds;
                if (rest > 0) Thread.Sleep(TimeSpan.FromSeconds(rest));
            }
        }

        /// Players come first.
        void Step(int index, uint round)
        {
            manager.PollEvents();
            // A call on the client's own object, whose body is the Vector2 and the packed number
            // that Walker reads. A spectator sends eight bytes under a name instead.
            if (index < Players) writer.Clear().Byte((byte)MessageKind.Call).Packed(own).Byte(1).Byte(0).Vector2(new(1, 0)).Packed(round);
            else writer.Clear().Byte((byte)MessageKind.Named).UInt32(0).UInt64(round);
            server.Send(writer.Written, 1, index < Players ? DeliveryMethod.Unreliable : DeliveryMethod.ReliableOrdered);
            Messages += writer.Length;
        }

        public void OnNetworkReceive(NetPeer peer, NetPacketReader reader, byte channel, DeliveryMethod method)
        {
            // The span is good only until this method returns, since the manager takes its readers
            // back.
            var data = reader.GetRemainingBytesSpan();
            // Comes before the early return, so that later messages count although nobody reads
            // them.
            Messages += data.Length;
            if (welcome || (method, channel) != (DeliveryMethod.ReliableOrdered, (byte)Channel.Stream)) return;
            welcome = true;
            // The first words name all that is there; what the client owns was made last.
            for (var messages = new NetReader(data); messages.Bytes(out var message);)
                if (message[0] == (byte)MessageKind.Spawn) new NetReader(message[1..]).Packed(out own);
        }

        /// An open server sends whoever knocks for the first time away with a stamp, to come back with.
        public void OnPeerDisconnected(NetPeer peer, DisconnectInfo info)
        {
            // Only an answer of exactly this length holds a stamp. Any other disconnection is left
            // alone.
            if (info.AdditionalData is not { AvailableBytes: PlainLayer.Stamp + 1 } answer) return;
            // Skips the first byte and overwrites the head of the knock; the number and the
            // spectator's mark behind it stay as they were.
            answer.GetRemainingBytesSpan()[1..].CopyTo(knock);
            server = manager.Connect(new IPEndPoint(peer.Address, peer.Port), knock);
        }

        public void OnConnectionRequest(ConnectionRequest request) => request.Reject();
        public void OnPeerConnected(NetPeer peer) { }
        public void OnNetworkError(IPEndPoint from, SocketError error) { }
        public void OnNetworkReceiveUnconnected(IPEndPoint from, NetPacketReader reader, UnconnectedMessageType type) { }
        public void OnNetworkLatencyUpdate(NetPeer peer, int latency) { }
    }

    /// A certificate that signs itself, the same for server and clients of a run.
    static class Proof
    {
        const string Variable = "PELMORA_BENCH_PROOF";

        public static DtlsServer Server
        {
            get
            {
                // A PEM text has no bar in it, so the first part is the whole certificate and the
                // second its key.
                var parts = Text.Split('|');
                return new() { CertificatePem = parts[0], KeyPem = parts[1] };
            }
        }

        /// <summary>
        /// The certificate signed itself, so it serves as its own authority. The name must be one
        /// of those in the certificate.
        /// </summary>
        public static DtlsClient Client => new() { ServerName = "bench.test", CaPem = Text.Split('|')[0] };

        /// Servers inherit it.
        static string Text
        {
            get
            {
                // Makes the certificate once in the parent. A child finds the text in its
                // environment and gets the same pair, without which the clients would refuse it.
                if (Environment.GetEnvironmentVariable(Variable) is { } known) return known;
                using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
                var request = new CertificateRequest("CN=bench.test", key, HashAlgorithmName.SHA256);
                var names = new SubjectAlternativeNameBuilder();
                names.AddDnsName("bench.test");
                request.CertificateExtensions.Add(names.Build());
                using var made = request.CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(-1), DateTimeOffset.UtcNow.AddDays(1));
                var text = made.ExportCertificatePem() + "|" + key.ExportPkcs8PrivateKeyPem();
                Environment.SetEnvironmentVariable(Variable, text);
                return text;
            }
        }
    }
}
