/*
 * Measures the processor time of a real match server with six players and two spectators, beside a
 * second process that sends messages of the same sizes over plain LiteNetLib. Run first plays a
 * match in memory, records who sent how many bytes in which frame and channel, and writes that to
 * a temporary file. It then starts its own executable again with the file's path in an environment
 * variable, by which Serve knows that it is to be the bare server. One loop drives the clients of
 * both servers, and their processor times over the same span give the ratio.
 */
using System.Diagnostics;
using System.Globalization;
using System.Net;
using System.Net.Sockets;
using Google.Protobuf;
using Hobrin;
using LiteNetLib;
using Pelmora.Engine;
using Pelmora.Game;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Bench;

/// What a social match costs its server, a process as the platform starts it. Beside it runs one that sends the same messages
/// with the bare UDP library: those of some seconds of such a match, again and again.
static class SocialServer
{
    const string Variable = "PELMORA_BENCH_TRAFFIC";
    const int Players = 6, Spectators = 2, Rate = 60;
    /// <summary>
    /// All in seconds. Boarding gives the clients time to connect and get the match going before
    /// anything is recorded. Recorded times Rate makes the 600 frames that the bare ends repeat.
    /// </summary>
    const double Boarding = 5, Recorded = 10, Measured = 20;

    /// Until then the compiler is at work: after a minute it still looks at what runs once with each heartbeat.
    const double Settling = 75;

    /// What one client hears or says in one frame of the record.
    sealed record Said(int Frame, int Client, bool ByServer, Channel Channel, int Size)
    {
        /// <summary>
        /// One line of whole numbers, in the order in which Read takes them apart: frame 12, client
        /// 3, said by the server, channel 1 and 40 bytes become "12 3 1 1 40".
        /// </summary>
        public override string ToString() => string.Create(CultureInfo.InvariantCulture, $"{Frame} {Client} {(ByServer ? 1 : 0)} {(int)Channel} {Size}");

        public static Said Read(string line)
        {
            var parts = line.Split(' ').Select(part => int.Parse(part, CultureInfo.InvariantCulture)).ToArray();
            return new(parts[0], parts[1], parts[2] == 1, (Channel)parts[3], parts[4]);
        }
    }

    /// Whether this process is the bare server.
    public static bool Serve()
    {
        // Without the variable the caller goes on as usual. With it, this call stays in the frame
        // loop until the process ends.
        if (Environment.GetEnvironmentVariable(Variable) is not { } file) return false;
        var server = new Bare(File.ReadLines(file).Select(Said.Read));
        // The program that measures it holds the other end of its input, and may be gone without having said a word.
        _ = Task.Run(static () => { Console.ReadLine(); Environment.Exit(0); });
        // The system has picked the port, and this line is how Run learns it. Nothing else may be
        // printed before it, since Run parses the first line as a number.
        Console.WriteLine(server.Listen());
        Every(frame => server.Tick(frame), double.PositiveInfinity);
        return true;
    }

    public static void Run(Report report)
    {
        var record = Record();
        var file = Path.GetTempFileName();
        File.WriteAllLines(file, record.Select(said => said.ToString()));

        using var web = new WebStub();
        const ushort port = 27800;
        using var real = Server.Start(web, port, MatchSession.Social, Players);
        // A redirected pipe that nobody empties can fill up and block the server, so its lines are
        // read and dropped.
        real.OutputDataReceived += static (_, _) => { };
        real.BeginOutputReadLine();
        while (!web.To("/ready").Any()) Thread.Sleep(10);
        var start = new ProcessStartInfo(Environment.ProcessPath!, "match") { RedirectStandardInput = true, RedirectStandardOutput = true };
        start.Environment[Variable] = file;
        using var bare = Process.Start(start)!;
        var bareAt = int.Parse(bare.StandardOutput.ReadLine()!, CultureInfo.InvariantCulture);

        Guest[] guests = [.. Enumerable.Range(0, Players + Spectators).Select(number => Guest.Of(web, number, port))];
        Bare[] others = [.. Enumerable.Range(0, guests.Length).Select(number => new Bare(record, number, bareAt))];
        long heard = 0;
        foreach (var guest in guests) guest.Tap.In = (_, data) => heard += data.Length;

        Play(Boarding + Settling);
        // Bytes and processor times start only here, so that starting, boarding and compiling stay
        // out of the figures.
        heard = 0;
        var before = (Processor(real), Processor(bare));
        var watch = Stopwatch.StartNew();
        Play(Measured);
        // Processor time for each second of real time: 0.6 s within 20 s is 0.03, reported as 30
        // ms a second.
        var (ours, theirs) = ((Processor(real) - before.Item1) / watch.Elapsed, (Processor(bare) - before.Item2) / watch.Elapsed);
        // A match that never got going would look cheap, so without all guests in play there is no
        // figure.
        if (!Array.TrueForAll(guests, guest => guest.Plays)) throw new InvalidOperationException("The match is not under way.");

        report.Add("social-server", ours * 1000, "processor ms a second", ours / theirs);
        // The ratio sets the bytes heard each second against those the server said each second in
        // the record. With 200,000 heard, and 2,000,000 recorded over 10 s, it is 1.
        report.Add("social-server-bytes", heard / Measured, "bytes a second", heard / Measured / (record.Where(said => said.ByServer).Sum(said => said.Size) / Recorded));
        Server.End(real);
        Server.End(bare);
        File.Delete(file);
        foreach (var guest in guests) guest.App.Dispose();
        foreach (var other in others) other.Dispose();

        // Frames count from 0 again with each call, so the bare clients begin the record anew when
        // the measured span starts. The bare server keeps its own count in its own process.
        void Play(double seconds) => Every(frame =>
        {
            // One of each in turn, so that both servers hear their clients one after the other.
            foreach (var (guest, other) in guests.Zip(others))
            {
                guest.Act(frame);
                guest.App.Tick();
                other.Tick(frame);
            }
        }, seconds);
    }

    /// Plays without a real clock, so that a busy machine does not heap up the messages of several frames.
    static List<Said> Record()
    {
        using var station = new Station(MatchSession.Social, Players);
        Guest[] guests = [.. Enumerable.Range(0, Players + Spectators).Select(number => new Guest(station.Client().App, number, Station.Port))];
        var record = new List<Said>();
        // Frames -300 to -1 are for boarding and leave no trace; 0 to 599 are recorded.
        for (var frame = -(int)(Boarding * Rate); frame < Recorded * Rate; frame++)
        {
            if (frame == 0)
                foreach (var guest in guests)
                {
                    // A for loop has one variable for all its rounds, so these handlers, set once
                    // at frame 0, still note the frame that is current when a message passes.
                    guest.Tap.In = (channel, data) => record.Add(new(frame, guest.Number, true, channel, data.Length));
                    guest.Tap.Out = (channel, data) => record.Add(new(frame, guest.Number, false, channel, data.Length));
                }
            foreach (var guest in guests) guest.Act(frame);
            station.Tick();
        }
        if (!Array.TrueForAll(guests, guest => guest.Plays)) throw new InvalidOperationException("The match is not under way.");
        return record;
    }

    static TimeSpan Processor(Process process)
    {
        // A Process keeps the values it has read. Without this the second reading could repeat the
        // first.
        process.Refresh();
        return process.TotalProcessorTime;
    }

    /// <summary>
    /// Runs the work 60 times a second by one clock that is not reset. Frame n is due to end at (n
    /// + 1) / 60 s, so frame 59 ends at 1 s, and after a slow frame the next ones follow without
    /// sleep until they have caught up. The time is checked before a frame, so the last one may end
    /// a little late.
    /// </summary>
    static void Every(Action<int> work, double seconds)
    {
        var clock = Stopwatch.StartNew();
        for (var frame = 0; clock.Elapsed.TotalSeconds < seconds; frame++)
        {
            work(frame);
            var rest = (frame + 1.0) / Rate - clock.Elapsed.TotalSeconds;
            if (rest > 0) Thread.Sleep(TimeSpan.FromSeconds(rest));
        }
    }

    /// A player who is ready and walks about, or a spectator who looks at every view.
    sealed class Guest
    {
        readonly Network network;
        readonly Steering steering = new();
        /// <summary>
        /// Sequence of the view confirmed last. Plays takes 0 as none so far.
        /// </summary>
        ulong shown;
        bool ready;

        public Guest(App app, int number, ushort port)
        {
            (App, Number) = (app, number);
            network = app.Scenes.First<Network>()!;
            // The tap goes around the transport that is already set, as with a station's client,
            // or around a new UDP one. It has to be in place before the session connects below.
            network.Settings.Transport = Tap = new(network.Settings.Transport ?? new UdpTransport(network.Settings, network.Counters));
            var now = app.Clock.UtcMs / 1000;
            var admission = Station.Admission(Station.Claims($"Player {number}", number, now), MatchSession.Social);
            admission.port = port;
            var session = app.Scenes.First<MatchSession>()!;
            app.Do(() =>
            {
                // Numbers 0 to 5 are players, 6 and 7 spectators. The same border decides in Plays
                // and Act.
                if (number < Players) session.Connect(admission);
                else session.ConnectObserver(admission, Observer(admission, number, now));
            });
        }

        /// <summary>
        /// A client without graphics for the server in the other process. Record takes its apps
        /// from the station instead and calls the constructor directly.
        /// </summary>
        public static Guest Of(WebStub web, int number, ushort port)
        {
            var app = new App(new()
            {
                Arguments = ["--batch", "--no-graphics", "--api-url", web.Url, "--data", Path.Combine(Path.GetTempPath(), "pelmora-bench-none")],
                Environment = new Dictionary<string, string>(), Output = new StringWriter(),
            });
            StartScenes.Register(app);
            app.Start(StartScenes.Lobby);
            return new(app, number, port);
        }

        public App App { get; }
        public int Number { get; }
        public Tap Tap { get; }
        public bool Plays => Number >= Players ? shown > 0 : Channel?.State.Phase == SocialPhase.Exploration;

        /// <summary>
        /// Looked up anew each time, since there is no player object until the server has made one.
        /// Until then it is null, and Plays is false for a player.
        /// </summary>
        NetworkSocialMatch? Channel => network.LocalPlayerObject?.SceneObject.Get<NetworkSocialMatch>();

        public void Act(int frame)
        {
            if (Number >= Players) Look();
            else if (Channel is { HasOwnState: true } channel && frame % 30 == 0) Walk(channel, frame / 30);
        }

        void Walk(NetworkSocialMatch channel, int turn)
        {
            var (sin, cos) = MathF.SinCos(Number * 2.4f + turn * 1.9f);
            steering.Value = new(cos, sin);
            channel.SceneObject.Get<NetworkCharacter>()!.SetLocalInputSource(steering);
            // Tried again at each turn, every 30 frames, until Submit returns true, and not sent
            // after that.
            if (!ready) ready = App.Do(() => channel.Submit(new SocialReadyCommand { Context = channel.Context(), Ready = true }));
        }

        void Look()
        {
            // Leaves when no view has come yet or the current one is already confirmed, so a view
            // is confirmed once however many frames it stays.
            if (network.SceneObject.Get<BroadcastSession>() is not { Received: { } view } || view.Sequence == shown) return;
            shown = view.Sequence;
            var seen = new BroadcastPresentationAck { Scope = view.Scope, RenderedSequence = shown, FrameCounter = shown, Width = 800, Height = 600 }.ToByteArray();
            // Four bytes of length go before the message itself, so an acknowledgement of 20 bytes
            // travels as 24.
            App.Do(() => network.Messages.Send(BroadcastSession.PresentedMessage, 0, [.. BitConverter.GetBytes(seen.Length), .. seen], Delivery.Reliable));
        }

        static ObserverTicketClaims Observer(JoinInfo admission, int number, long now)
        {
            var claims = new ObserverTicketClaims
            {
                audience = ObserverTicketCodec.Audience, lobbyId = Station.MatchId, broadcastSessionId = number.ToString("x32"), observerId = number.ToString("x32"),
                gameVersion = Station.Version, protocolVersion = Station.Protocol, expiresAt = now + 60, nonce = number.ToString("x32"), connectionGeneration = 1,
            };
            // The observer's signed ticket takes the place of the player's in the admission, while
            // the caller gets the same claims unsigned.
            admission.joinTicket = ObserverTicketCodec.Sign(TicketClaims.Write(claims), Station.Secret);
            return claims;
        }
    }

    /// One end of the bare library's links: the server, or one of its clients.
    sealed class Bare : INetEventListener, IDisposable
    {
        readonly NetManager manager;
        /// <summary>
        /// The record knows sizes but no content, so each message is a slice from the start of this
        /// buffer. A size above its length makes AsSpan throw.
        /// </summary>
        readonly byte[] data = new byte[100_000];
        readonly Dictionary<int, NetPeer> peers = [];
        readonly Said[][] frames;

        public Bare(IEnumerable<Said> record, int? client = null, int port = 0)
        {
            // The server takes what was said to any client, a client only what it said itself. The
            // record is read to its end here, and a lookup gives an empty sequence for a silent
            // frame, so every frame gets an array.
            var own = record.Where(said => client is null ? said.ByServer : !said.ByServer && said.Client == client).ToLookup(said => said.Frame);
            frames = [.. Enumerable.Range(0, (int)(Recorded * Rate)).Select(frame => own[frame].ToArray())];
            manager = new(this) { ChannelsCount = 3, MtuOverride = ITransport.Datagram, MaxFragmentsCount = 80, AutoRecycle = true };
            // The server waits for Listen. A client starts and connects at once, and sends its
            // number as the single byte that OnConnectionRequest reads.
            if (client is not { } number) return;
            manager.Start();
            peers[number] = manager.Connect(new IPEndPoint(IPAddress.Loopback, port), [(byte)number]);
        }

        public int Listen()
        {
            manager.Start(IPAddress.Loopback, IPAddress.IPv6Loopback, 0);
            return manager.LocalPort;
        }

        public void Tick(int frame)
        {
            manager.PollEvents();
            // The record starts over after 600 frames: frame 725 sends what was said in frame 125.
            foreach (var said in frames[frame % frames.Length])
            {
                // The server meets messages for clients that have not connected yet; those are
                // left out.
                if (!peers.TryGetValue(said.Client, out var peer)) continue;
                var (channel, method) = said.Channel switch
                {
                    Channel.Loose => ((byte)0, DeliveryMethod.Unreliable),
                    Channel.Motion => ((byte)said.Channel, DeliveryMethod.Sequenced),
                    _ => ((byte)said.Channel, DeliveryMethod.ReliableOrdered),
                };
                peer.Send(data.AsSpan(0, said.Size), channel, method);
            }
            // Wakes the library's own thread, so that a frame's messages need not wait for its
            // next regular update.
            manager.TriggerUpdate();
        }

        public void Dispose() => manager.Stop();
        /// <summary>
        /// The library calls this from PollEvents within Tick, so the peers are touched by one
        /// thread only.
        /// </summary>
        public void OnConnectionRequest(ConnectionRequest request)
        {
            var number = request.Data.GetByte();
            peers[number] = request.Accept();
        }

        public void OnPeerConnected(NetPeer peer) { }
        public void OnPeerDisconnected(NetPeer peer, DisconnectInfo info) { }
        public void OnNetworkError(IPEndPoint from, SocketError error) { }
        /// <summary>
        /// AutoRecycle takes the packet back after this call, so an empty body leaks nothing. Code
        /// added here may not keep the reader.
        /// </summary>
        public void OnNetworkReceive(NetPeer peer, NetPacketReader reader, byte channel, DeliveryMethod method) { }
        public void OnNetworkReceiveUnconnected(IPEndPoint from, NetPacketReader reader, UnconnectedMessageType type) { }
        public void OnNetworkLatencyUpdate(NetPeer peer, int latency) { }
    }
}
