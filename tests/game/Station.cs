/*
 * Runs a match server and any number of clients inside the test's own process. Station owns what
 * they share: the moved clock, the memory network and the web stub. Each Side holds one App with
 * its own data folder, output and clock offset. Nothing advances by itself: Tick moves the clock
 * and gives each living side one frame, the server first, and Seconds, Until and Join are built on
 * it. The static claims and admissions also serve tests that start real processes.
 */
using System.Numerics;
using Hobrin;
using Pelmora.Engine;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Game;

/// A match server and its clients, each a program of its own, on one moved clock and a network in memory.
sealed class Station : IDisposable
{
    public const ushort Port = 7777;
    public static readonly string Version = new LobbyClientSettings().gameVersion, Protocol = new LobbyClientSettings().protocolVersion;
    public static readonly string MatchId = new('a', 32);
    public static readonly byte[] Secret = [.. Enumerable.Range(1, 32).Select(each => (byte)each)];

    readonly List<Side> sides = [];
    int tickets;

    /// Options and variables stand where the test does not give others.
    public Station(string mode = MatchSession.Sandbox, int players = 8, Dictionary<string, string?>? instead = null, bool start = true)
    {
        // Must come before the server is made, because the constructor of Side builds its
        // transport from it.
        Medium = new(Time);
        var options = new Dictionary<string, string?>
        {
            ["--match-id"] = MatchId, ["--room-code"] = "K7Q2MD", ["--game-version"] = Version, ["--protocol-version"] = Protocol,
            ["--game-mode"] = mode, ["--port"] = Port.ToString(), ["--max-players"] = players.ToString(),
            ["HOBRIN_INTERNAL_API_URL"] = Web.Url + "/", ["HOBRIN_MATCH_SECRET"] = Convert.ToBase64String(Secret),
        };
        // A given value replaces the default and null leaves the entry out: ["--room-code"] = null
        // starts a server without a room code. Names with "--" become arguments, the others
        // environment variables.
        foreach (var (name, value) in instead ?? []) options[name] = value;
        Server = Add(new(this, StartScenes.MatchServer,
            ["--batch", "--no-graphics", "--dedicated-server", .. options.Where(each => each.Key.StartsWith("--") && each.Value is not null).SelectMany(each => new[] { each.Key, each.Value! })],
            options.Where(each => !each.Key.StartsWith("--") && each.Value is not null).ToDictionary(each => each.Key, each => each.Value!)));
        // With start false no frame has run yet, and the test ticks for itself.
        if (start) Until(() => Server.Log.Contains("HOBRIN_READY"));
    }

    public MovedTime Time { get; } = new();
    public MemoryNet Medium { get; }
    public WebStub Web { get; } = new();
    public Side Server { get; }

    /// <summary>
    /// Takes now in seconds and lets the ticket live for 60 of them. Number 1 gives a nonce ending
    /// in 1 and the id of 1001, which ends in 3e9 in hexadecimal; a number used twice would repeat
    /// both.
    /// </summary>
    public static JoinTicketClaims Claims(string name, int number, long now) => new()
    {
        lobbyId = MatchId, playerName = name, gameVersion = Version, protocolVersion = Protocol, expiresAt = now + 60,
        nonce = number.ToString("x32"), hobrinId = (1000 + number).ToString("x32"), connectionGeneration = 1,
    };

    public static JoinInfo Admission(JoinTicketClaims claims, string mode = MatchSession.Sandbox) => new()
    {
        lobbyId = MatchId, roomCode = "K7Q2MD", host = "127.0.0.1", port = Port, gameMode = mode,
        joinTicket = JoinTicketCodec.Sign(TicketClaims.Write(claims), Secret),
    };

    /// <summary>
    /// Each call uses up a number, so no two tickets of one station share a nonce. The moved clock
    /// gives milliseconds, the claims want seconds.
    /// </summary>
    public JoinTicketClaims Claims(string name = "Ada") => Claims(name, ++tickets, Time.UtcMs / 1000);
    public JoinInfo Admission() => Admission(Claims(), Server.Session.GameMode);

    public Side Client(params string[] arguments) => Add(new(this, StartScenes.Lobby, ["--batch", "--no-graphics", "--api-url", Web.Url, .. arguments],
        new() { ["HOBRIN_BRIDGE_TOKEN"] = new('t', 32) }));

    /// With a picture, though no window opens.
    public Side DrawnClient(params string[] arguments) => Add(new(this, StartScenes.Lobby, ["--api-url", Web.Url, .. arguments], []));

    /// With a window, pictures or neither.
    public Side Client(Look look, params string[] arguments) => Client(new Dictionary<string, string>(), look, arguments);

    /// A client that finds these variables in its environment.
    public Side Client(Dictionary<string, string> variables, params string[] arguments) => Client(variables, null, arguments);
    public Side Client(Dictionary<string, string> variables, Look? look, params string[] arguments) =>
        Add(new(this, StartScenes.Lobby, ["--api-url", Web.Url, .. arguments, .. look?.Arguments ?? []], variables, look));

    /// With an interface that can be used but not seen.
    public Side Unseen(params string[] arguments) => DrawnClient(["--no-graphics", .. arguments]);

    /// A client whose character stands in the hall.
    public Side Joined(string name = "Ada") => Join(Client(), name);

    /// <summary>
    /// Goes round the web stub: the admission is signed here and handed straight to the session.
    /// Returns once the client has its own character.
    /// </summary>
    public Side Join(Side client, string name)
    {
        client.App.Do(() => client.Session.Connect(Admission(Claims(name), Server.Session.GameMode)));
        Until(() => client.Own is not null);
        return client;
    }

    /// The web answers in real time, however busy this machine is: the moved clock waits for it.
    public void Tick(int frames = 1, double delta = 1.0 / 60)
    {
        for (var i = 0; i < frames; i++)
        {
            // Time moves before the frames, and once for all, so every side sees the same instant.
            // Sides that were killed or are quitting get no frame, while the clock goes on.
            Time.Move(delta);
            foreach (var side in sides) if (!side.App.Quitting && !side.Killed) side.App.Tick();
            // Waits about 20 seconds at least before it gives up and goes on with requests still
            // open.
            for (var patience = 20_000; patience > 0 && sides.Exists(static side => side.App.Http.Open > 0); patience--) Thread.Sleep(1);
        }
    }

    /// <summary>
    /// Half a second is 30 frames.
    /// </summary>
    public void Seconds(double seconds) => Tick((int)Math.Round(seconds * 60));

    /// <summary>
    /// The limit counts moved time, not real time: 100 seconds are about 6000 frames. The test is
    /// asked before each frame, so nothing ticks if it already holds.
    /// </summary>
    public void Until(Func<bool> test, double seconds = 100, double delta = 1.0 / 60)
    {
        for (var left = seconds; left > 0; left -= delta)
        {
            if (test()) return;
            Tick(1, delta);
            Thread.Sleep(1);
        }
        throw new TimeoutException("It did not happen. " + string.Concat(sides.Select(side => side.Log)));
    }

    public void Dispose()
    {
        // The sides close first, so that the search below also covers what they log while closing.
        // A find throws out of the test's using and fails even a test that had passed.
        foreach (var side in sides) side.Dispose();
        Web.Dispose();
        // The beginnings of a secret, a ticket and a credential.
        foreach (var word in (string[])[Convert.ToBase64String(Secret), "eyJ", "ar1."])
            if (sides.Exists(side => side.Log.Contains(word))) throw new InvalidOperationException("A log tells what is private.");
    }

    Side Add(Side side)
    {
        // The order of this list is the order of frames in Tick.
        sides.Add(side);
        return side;
    }
}

/// One program.
sealed class Side : IDisposable
{
    readonly StringWriter output = new() { NewLine = "\n" };
    /// <summary>
    /// A new name for each side, so that programs of one test do not share their data.
    /// </summary>
    readonly string folder = Path.Combine(Path.GetTempPath(), "pelmora-side-" + Guid.NewGuid().ToString("N"));

    public Side(Station station, string scene, IReadOnlyList<string> arguments, Dictionary<string, string> variables, Look? look = null)
    {
        // Without a look, or with one that is not in a window, the app draws offscreen.
        var inWindow = look is { InWindow: true };
        App = new(new()
        {
            Arguments = ["--data", folder, .. arguments],
            Environment = variables, Time = Machine = new(station.Time), Output = output, Offscreen = !inWindow, LeavesWindow = inWindow,
        });
        if (look is not null)
        {
            App.Preferences.Set("Pelmora.UIScale", look.Scale);
            App.Graphics.Paused = true;
        }
        // Scenes must be registered before one can start, and the start scene must hold a
        // MatchSession and a Network, or the lines below fail.
        StartScenes.Register(App);
        App.Start(scene);
        Session = App.Scenes.First<MatchSession>()!;
        Network = App.Scenes.First<Network>()!;
        // Replaced before the station gives this side its first frame, so that its traffic runs
        // through the shared medium.
        Network.Settings.Transport = new MemoryTransport(station.Medium);
        Session.Connected += () => Heard.Add("connected");
        Session.Disconnected += reason => Heard.Add(reason);
    }

    public App App { get; }
    public OwnTime Machine { get; }
    public MatchSession Session { get; }
    public Network Network { get; }
    /// <summary>
    /// "connected" and the reasons for each disconnection, in the order in which they came.
    /// </summary>
    public List<string> Heard { get; } = [];

    /// Its process has gone without a word. The others notice by the silence.
    public bool Killed { get; private set; }
    public string Log => output.ToString();

    /// <summary>
    /// Expects this side's own transport. Once Killed is set Tick passes the app over, but the
    /// station still disposes it at the end.
    /// </summary>
    public void Kill(MemoryTransport line)
    {
        line.Cut();
        Killed = true;
    }

    public void Dispose()
    {
        // The app closes before its folder is deleted, and the folder may never have been made.
        App.Dispose();
        if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
    }

    /// <summary>
    /// Null until the network has a player object for this client.
    /// </summary>
    public NetworkCharacter? Own => Network.LocalPlayerObject?.SceneObject.Get<NetworkCharacter>();
    public NetworkCharacter? Character(ulong client) => Network.Spawned.FirstOrDefault(each => each.OwnerClientId == client)?.SceneObject.Get<NetworkCharacter>();
}

/// One machine's clock, which may be wrong.
sealed class OwnTime(TimeSource right) : TimeSource
{
    /// <summary>
    /// In milliseconds, and only for the time of day: with 5000 UtcMs runs five seconds early,
    /// while Ticks and Sleep stay with the shared clock.
    /// </summary>
    public long Ahead;

    public override long Ticks => right.Ticks;
    public override long UtcMs => right.UtcMs + Ahead;
    public override void Sleep(TimeSpan time, WaitHandle wake) => right.Sleep(time, wake);
}

/// <summary>
/// Gives the value a test has set at every reading until the test changes it; at first that is no
/// movement.
/// </summary>
sealed class Steering : IMovementInputSource
{
    public Vector2 Value;
    public Vector2 ReadMovement() => Value;
}
