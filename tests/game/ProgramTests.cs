/*
 * Starts the built program as real processes, in real time, and judges them by exit code, standard
 * output and the JSON reports they write. Play first brings a server process to readiness, with a
 * web stub to answer its calls, then puts a relay before the server's port; clients started later
 * get the relay's port. Running wraps one process and gathers its output on another thread. Tests
 * wait by polling Play.Until, and disposing Play ends whatever still runs.
 */
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text;
using System.Text.Json;
using Pelmora.Engine;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Game;

/// The program itself, as the platform and people start it: a match server, and clients beyond a bad line.
public class ProgramTests
{
    /// <summary>
    /// The client goes first, so that the server, still running, can log the departure. Terminate
    /// has waited for the process by then, which is why ExitCode can be read.
    /// </summary>
    [Fact]
    public void HeadlessServerLetsAHeadlessClientIn()
    {
        using var play = new Play();
        var client = play.Client("P");
        play.Until(() => play.Report("P") is { } report && report.GetProperty("peers").GetArrayLength() == 1);
        Assert.Contains("HOBRIN_PLAYER_CONNECTED client=1 players=1", play.Server.Log);
        client.Terminate();
        play.Until(() => play.Server.Log.Contains("HOBRIN_PLAYER_DISCONNECTED client=1 players=0"));
        Assert.Equal(0, client.ExitCode);
        play.Server.Terminate();
        Assert.Equal(0, play.Server.ExitCode);
    }

    /// <summary>
    /// Only the switch is given, without match options or variables, so the program has to refuse
    /// by itself with exit code 2.
    /// </summary>
    [Fact]
    public void MatchServerNeedsNoDisplay()
    {
        using var server = new Running(["--dedicated-server"], []);
        Assert.Equal(2, server.WaitForEnd());
        Assert.StartsWith("HOBRIN: invalid dedicated server configuration.", server.Log);
    }

    /// The whole self-test in real time. It measures how fast things answer, so it wants a quiet machine: ask for it by name.
    [Theory(Explicit = true)]
    [InlineData("P")]
    [InlineData("A", "B")]
    public void SelfTestPassesOnABadLine(params string[] roles)
    {
        using var play = new Play();
        var clients = roles.Select(play.Client).ToArray();
        play.Until(() => clients.All(client => client.Log.Contains("HOBRIN_PROBE_COMPLETE")));
        Assert.Empty(roles.SelectMany(role => play.Report(role)!.Value.GetProperty("checks").EnumerateArray())
            .Where(check => !check.GetProperty("passed").GetBoolean()).Select(check => check.ToString()));
    }

    sealed class Play : IDisposable
    {
        const int PortTaken = 3;

        readonly WebStub web = new();
        readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("pelmora-program-");
        readonly List<Running> running = [];
        readonly Relay relay;
        int tickets;

        public Play()
        {
            // The stub calls this on its own task, hence the interlocked count; each number gives
            // a ticket its own nonce and player id. The admission names Station.Port, not the port
            // found below: clients are told the relay's port on their command line.
            web.Answer = request => request.Path.EndsWith("/join")
                ? (200, Json.Write(Station.Admission(Station.Claims("Probe", Interlocked.Increment(ref tickets), DateTimeOffset.UtcNow.ToUnixTimeSeconds())))) : (200, "");
            // Before the server has it, another program may have taken the free port.
            int port;
            // Only exit code 3 leads to another try with a new port. Any other early end leaves
            // the loop and fails the assertion below, with the server's log as its message.
            do
            {
                port = FreePort();
                Server = Start("--dedicated-server", "--match-id", Station.MatchId, "--room-code", "K7Q2MD", "--game-version", Station.Version,
                    "--protocol-version", Station.Protocol, "--port", port.ToString(), "--max-players", "8");
                Until(() => Server.Log.Contains("HOBRIN_READY") || Server.HasEnded);
            }
            while (Server.HasEnded && Server.ExitCode == PortTaken);
            Assert.False(Server.HasEnded, Server.Log);
            // Made only now, because it needs the port on which the loop has settled.
            relay = new((ushort)port) { Delay = 80, Loss = 0.02 };
        }

        public Running Server { get; }

        public Running Client(string role) => Start("--api-url", web.Url, "--auto-room", "K7Q2MD", "--player-name", "Probe " + role,
            "--probe-role", role, "--probe-output", PathOf(role), "--probe-relay-port", relay.Port.ToString());

        /// None while the file is being written.
        public JsonElement? Report(string role)
        {
            // A file that does not exist yet ends here too, as an IOException; half a document
            // gives a JsonException. Callers therefore poll until they get a value.
            try { return JsonDocument.Parse(File.ReadAllText(PathOf(role))).RootElement; }
            catch (Exception unfinished) when (unfinished is IOException or JsonException) { return null; }
        }

        /// <summary>
        /// Counts real seconds, and tests once before it looks at the watch. On a timeout the
        /// message carries the output of all processes started so far.
        /// </summary>
        public void Until(Func<bool> test, double seconds = 60)
        {
            for (var watch = Stopwatch.StartNew(); !test(); Thread.Sleep(20))
                if (watch.Elapsed.TotalSeconds > seconds) throw new TimeoutException("It did not happen. " + string.Concat(running.Select(each => each.Log)));
        }

        public void Dispose()
        {
            // The processes end first, since they use the relay, the stub and the folder.
            foreach (var each in running) each.Dispose();
            relay.Dispose();
            web.Dispose();
            folder.Delete(recursive: true);
        }

        static int FreePort()
        {
            using var free = new UdpClient(new IPEndPoint(IPAddress.Any, 0));
            return ((IPEndPoint)free.Client.LocalEndPoint!).Port;
        }

        string PathOf(string role) => Path.Combine(folder.FullName, role + ".json");

        Running Start(params string[] arguments)
        {
            // Kept in the list at once, so that Dispose and the timeout message find it. The
            // secret is the one that signs the stub's tickets.
            running.Add(new(["--batch", "--no-graphics", "--data", folder.FullName, .. arguments], new()
            {
                ["HOBRIN_INTERNAL_API_URL"] = web.Url, ["HOBRIN_MATCH_SECRET"] = Convert.ToBase64String(Station.Secret),
            }));
            return running[^1];
        }
    }

    sealed class Running : IDisposable
    {
        /// <summary>
        /// Tests in out/tests/debug/ find out/app/debug/pelmora. The slash at the end must be
        /// trimmed, or GetFileName would give an empty name.
        /// </summary>
        static readonly string program = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "..", "..", "app",
            Path.GetFileName(Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory)), "pelmora"));

        readonly StringBuilder log = new();
        readonly Process process;

        public Running(string[] arguments, Dictionary<string, string> variables)
        {
            var start = new ProcessStartInfo(program, arguments) { RedirectStandardOutput = true };
            foreach (var (name, value) in variables) start.Environment[name] = value;
            process = Process.Start(start)!;
            // Comes on another thread, so writing and reading share a lock. Standard error is not
            // redirected and never appears in Log.
            process.OutputDataReceived += (_, line) => { lock (log) log.AppendLine(line.Data); };
            process.BeginOutputReadLine();
        }

        public string Log { get { lock (log) return log.ToString(); } }
        public bool HasEnded => process.HasExited;
        public int ExitCode => process.ExitCode;

        public int WaitForEnd()
        {
            // Without a time limit this also waits for the end of the redirected output, so Log is
            // complete afterwards.
            process.WaitForExit();
            return process.ExitCode;
        }

        /// As a supervisor asks it to end.
        public void Terminate()
        {
            // Plain kill sends SIGTERM, which lets the program close down and choose its exit
            // code; Process.Kill in Dispose gives it no such chance.
            using (var kill = Process.Start("kill", [process.Id.ToString()])) kill.WaitForExit();
            Assert.True(process.WaitForExit(5000));
        }

        public void Dispose()
        {
            if (!process.HasExited) process.Kill();
            process.Dispose();
        }
    }
}
