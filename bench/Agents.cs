using System.Diagnostics;
using System.Net.Http.Json;
using System.Text.Json;
using Hobrin;
using Pelmora.Game;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Bench;

/// What it costs a game that an agent plays it. The runtime is a process of its own, as it is for players.
static class Agents
{
    const int Players = 6, Frames = 5000, Warm = 2000, Rounds = 3;

    /// In its first seconds a game mostly compiles what it runs. The script walks for 16 seconds.
    static readonly TimeSpan Settling = TimeSpan.FromSeconds(7), Measured = TimeSpan.FromSeconds(8);

    public static void Run(Report report)
    {
        Observation(report);
        Client(report);
    }

    /// One observation of a social match with everybody in sight, from the channels to the stream.
    static void Observation(Report report)
    {
        using var runtime = new Runtime("fall-silent");
        using var station = new Station(MatchSession.Social, Players);
        var players = Enumerable.Range(0, Players).Select(number => station.Joined($"Player {number}")).ToArray();
        station.Until(() => Array.TrueForAll(players, player => Of(player).HasOwnState));
        foreach (var player in players) player.App.Do(() => Of(player).Submit(new SocialReadyCommand { Context = Of(player).Context(), Ready = true }));
        station.Until(() => Of(players[0]).State.Phase == SocialPhase.Exploration);
        for (var i = 0; i < Players; i++) station.Server.App.Do(() => station.Server.Character(players[i].Network.LocalClientId)!.SceneObject.Position = new(i * 0.5f - 1.5f, -2, 0));
        station.Until(() => Of(players[0]).World.Hobrins.Count == Players - 1);

        var own = players[0].Own!;
        players[0].App.Do(() =>
        {
            using var sent = new SemaphoreSlim(0);
            using var adapter = new PelmoraGameAdapter(own, own.SceneObject.Get<AgentInputSource>()!, "bench", () => true);
            using var client = new HobrinBridgeClient(adapter, () => new Bridge.Watched(sent), new() { ObservationRateHz = 60, PeerTimeoutSeconds = 3600 });
            client.StartAsync(new(runtime.Address, Runtime.Token)).Wait();
            var now = 0.0;
            while (client.State != HobrinConnectionState.Connected) Thread.Sleep(1);
            var times = new double[Frames];
            var (bytes, allocated) = (0L, 0L);
            for (var frame = -Warm; frame < Frames; frame++)
            {
                if (frame == 0) (bytes, allocated) = (client.Diagnostics.BytesSent, GC.GetTotalAllocatedBytes(precise: true));
                var began = Stopwatch.GetTimestamp();
                client.Pump(now += 0.0167);
                if (frame >= 0) times[frame] = Stopwatch.GetElapsedTime(began).TotalMilliseconds;
                sent.Wait();
            }
            Array.Sort(times);
            report.Add("observation", times[Frames / 2], "ms of the game's frame");
            report.Add("observation-bytes", (client.Diagnostics.BytesSent - bytes) / (double)Frames, "bytes");
            report.Add("observation-allocated", (GC.GetTotalAllocatedBytes(precise: true) - allocated) / (double)Frames, "managed bytes");
        });
    }

    static NetworkSocialMatch Of(Side player) => player.Own!.SceneObject.Get<NetworkSocialMatch>()!;

    /// Two clients walk in one room at the same time: an agent steers the one, the self-test's script the other.
    static void Client(Report report)
    {
        using var runtime = new Runtime("stroll");
        var (times, ratios) = (new double[Rounds], new double[Rounds]);
        for (var round = 0; round < Rounds; round++)
        {
            var room = runtime.Room();
            var folder = Directory.CreateTempSubdirectory("pelmora-bench-").FullName;
            using var steered = runtime.Play(room, folder, "Agent", "--control-mode", "hobrin", "--hobrin-endpoint", runtime.Address);
            runtime.Await(room, players: 1);
            using var scripted = runtime.Play(room, folder, "Script", "--probe-role", "P", "--probe-output", Path.Combine(folder, "report.json"));
            runtime.Await(room, players: 2);
            Thread.Sleep(Settling);
            var before = (Agent: steered.TotalProcessorTime, Script: scripted.TotalProcessorTime);
            Thread.Sleep(Measured);
            steered.Refresh();
            scripted.Refresh();
            times[round] = (steered.TotalProcessorTime - before.Agent) / Measured;
            ratios[round] = (steered.TotalProcessorTime - before.Agent) / (scripted.TotalProcessorTime - before.Script);
            Runtime.End(steered);
            Runtime.End(scripted);
            Directory.Delete(folder, recursive: true);
        }
        Array.Sort(times);
        Array.Sort(ratios);
        report.Add("agent-client", times[Rounds / 2], "share of one core", ratios[Rounds / 2]);
    }

    /// The local services with their agent runtime, and games that use them.
    sealed class Runtime : IDisposable
    {
        public const string Token = "0123456789abcdef0123456789abcdef";

        static readonly string game = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "..", "..", "app",
            Path.GetFileName(Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory)), "pelmora"));

        readonly HttpClient web = new(new SocketsHttpHandler { UseProxy = false });
        readonly Process process;

        public Runtime(string agent)
        {
            process = Start(Path.Combine(Path.GetDirectoryName(game)!, "local", "pelmora-local"), "--port", "0", "--agent", agent, "--agent-port", "0");
            Address = Said("Agent runtime");
            web.BaseAddress = new(Said("Serving"));
            _ = process.StandardOutput.BaseStream.CopyToAsync(Stream.Null);
        }

        public string Address { get; }

        public string Room()
        {
            using var made = web.PostAsJsonAsync("/api/v1/lobbies", new { displayName = "Bench", gameVersion = Station.Version, protocolVersion = Station.Protocol, gameMode = MatchSession.Sandbox, maxPlayers = 4 }).Result;
            return made.EnsureSuccessStatusCode().Content.ReadFromJsonAsync<JsonElement>().Result.GetProperty("roomCode").GetString()!;
        }

        public void Await(string room, int players)
        {
            for (var tries = 600; web.GetFromJsonAsync<JsonElement>("/api/v1/lobbies/" + room).Result.GetProperty("currentPlayers").GetInt32() < players; tries--)
            {
                if (tries == 0) throw new InvalidOperationException("A client has not come into its room.");
                Thread.Sleep(100);
            }
        }

        public Process Play(string room, string folder, string name, params string[] options)
        {
            var playing = Start(game, ["--batch", "--no-graphics", "--api-url", web.BaseAddress!.ToString().TrimEnd('/'), "--auto-room", room, "--player-name", name,
                "--data", Path.Combine(folder, name), .. options]);
            _ = playing.StandardOutput.BaseStream.CopyToAsync(Stream.Null);
            return playing;
        }

        public void Dispose()
        {
            End(process);
            process.Dispose();
            web.Dispose();
        }

        public static void End(Process process)
        {
            process.Kill(entireProcessTree: true);
            process.WaitForExit();
        }

        static Process Start(string program, params string[] options)
        {
            var start = new ProcessStartInfo(program, options) { RedirectStandardOutput = true };
            start.Environment["HOBRIN_BRIDGE_TOKEN"] = Token;
            start.Environment["DOTNET_TieredPGO"] = "0";        // as the crew's games
            return Process.Start(start)!;
        }

        /// The address in the next line, which begins so.
        string Said(string beginning) =>
            process.StandardOutput.ReadLine() is { } line && line.StartsWith(beginning) ? line[(line.LastIndexOf(' ') + 1)..] : throw new InvalidOperationException("The local services have not started.");
    }
}
