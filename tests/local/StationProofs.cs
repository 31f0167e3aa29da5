/*
 * Plays matches with the game program as server and as clients, and judges them by the JSON
 * reports that the clients write. Open must come first: it sets the platform, and its launch
 * delegate sets the port. Play then starts one client per player and keeps its task, Until polls
 * the reports against a time limit, and Passed checks the verdict in a report. DisposeAsync
 * cancels the token that the clients share, waits for them and only then takes the platform down.
 */
using System.Text.Json;
using Pelmora.Net;

namespace Pelmora.Local;

/// The station game's own audits with real programs in real time. They take minutes: `./prove` runs one by its name.
/// Reports, pictures and logs stay in the folder that PROOF names.
public sealed class StationProofs : IAsyncDisposable
{
    /// <summary>
    /// The first name has the special part: in Return he loses his line, in Match he is the
    /// impostor. The order therefore matters.
    /// </summary>
    static readonly string[] names = ["Anna", "Boris", "Clara", "Dmitri"];

    readonly string folder = Directory.CreateDirectory(Environment.GetEnvironmentVariable("PROOF") ?? Path.Combine(Path.GetTempPath(), "pelmora-proof")).FullName;
    readonly CancellationTokenSource end = new();
    readonly List<Task> clients = [];
    Platform? platform;
    ushort port;

    public async ValueTask DisposeAsync()
    {
        // The games hold this token. Cancelling has to come before the wait, which would otherwise
        // last until they ended by themselves.
        end.Cancel();
        await Task.WhenAll(clients);
        if (platform is not null) await platform.DisposeAsync();
    }

    /// A player who loses his line in the middle of a match comes back to his seat.
    [Fact(Explicit = true)]
    public async Task Return()
    {
        var room = await Open("""{"KillCooldownMs":120000}""");
        // Only the first player is given the relay's port; the others get an empty value. Cutting
        // the relay thus hits one client and leaves the rest of the match alone.
        using var line = new Relay(port);
        foreach (var name in names)
            Play(room, name, [], "--batch", "--no-graphics", "--social-resume-report", PathOf(name), "--resume-probe-proxy-port", name == names[0] ? line.Port.ToString() : "");
        await Until(() => Says("stage", "ready_for_udp_blackhole"), 60);
        // The line is cut only when the client reports that it is ready, and mended only when it
        // has noticed the loss itself. Mended earlier, it could pass for a short gap, and no
        // return would be tested.
        line.Cut = true;
        await Until(() => Says("stage", "transport_disconnected"), 60);
        line.Cut = false;
        await Until(() => Report(names[0])?.GetProperty("completed").GetBoolean() == true, 60);
        Passed(names[0]);

        bool Says(string key, string value) => Report(names[0])?.GetProperty(key).GetString() == value;
    }

    /// Agents play a whole match. All games watch what they are told; the impostor's also asks for what must be refused, and keeps pictures.
    [Fact(Explicit = true)]
    public async Task Match()
    {
        // The runtime and every client must be given the same token, here through the runtime's
        // options and the variable HOBRIN_BRIDGE_TOKEN.
        var token = new string('t', 32);
        var (runtime, address) = await AgentRuntime.Start(new(token, session => new SocialPlayer(session).Play()));
        await using var _ = runtime;
        // The work takes so long that the crew can't win before the first kill.
        var room = await Open("""{"DiscussionDurationMs":15000,"VotingDurationMs":15000,"KillCooldownMs":90000,"WorkDurationMs":30000,"CalibrationStepMs":10000,"SensorSampleDelayMs":30000,"TaskThreshold":12}""");
        var (impostor, killing, pictures) = (names[0], names[0] + "-kill", Path.Combine(folder, "pictures"));
        Join(impostor, "-screen-width", "800", "-screen-height", "600", "--social-out-of-sight-kill-report", PathOf(killing),
            "--ui-evidence", pictures, "--ui-capture-phases", "--ui-capture-presentations", "--ui-capture-audio-metrics");
        // The first to join becomes the impostor, so the others may start only after the
        // platform's log shows a connected player.
        await Until(() => platform!.Log.Contains("HOBRIN_PLAYER_CONNECTED"), 60);
        foreach (var name in names[1..]) Join(name, "--batch", "--no-graphics");

        await Until(() => Array.TrueForAll(names, name => Report(name)?.GetProperty("completed").GetBoolean() == true), 600);
        // The wait above looks only at the four players' own reports. The kill report and the
        // pictures get one more second before they are read.
        await Task.Delay(1000);
        foreach (var name in (string[])[.. names, killing]) Passed(name);
        var kill = JsonDocument.Parse(File.ReadAllText(Path.Combine(pictures, "presentation-01.json"))).RootElement;
        Assert.Equal(("completed", 5), (kill.GetProperty("status").GetString(), kill.GetProperty("frames").GetArrayLength()));

        void Join(string name, params string[] options) => Play(room, name, new() { ["HOBRIN_BRIDGE_TOKEN"] = token, ["SDL_VIDEO_DRIVER"] = "offscreen", ["SDL_AUDIO_DRIVER"] = "dummy" },
            ["--control-mode", "hobrin", "--hobrin-endpoint", address, "--social-privacy-report", PathOf(name), .. options]);
    }

    /// The first who joins is the impostor.
    async Task<string> Open(string rules)
    {
        var fixtures = Directory.CreateDirectory(Path.Combine(folder, "fixtures")).FullName;
        var game = GameProgram.At(PlayTests.Game);
        // Wraps the real launcher. The match id is known only from the options of the launch, so
        // the fixture file named after it is written here, just before the server starts.
        platform = Platform.With((options, variables, said, kill) =>
        {
            port = ushort.Parse(Option("--port"));
            File.WriteAllText(Path.Combine(fixtures, Option("--match-id") + ".json"), """{"seed":0}""");
            // The variables are copied and the two entries set in the copy, so the caller's
            // dictionary stays as it was.
            return game(options, new Dictionary<string, string>(variables) { ["HOBRIN_SOCIAL_CONFIG"] = rules, ["HOBRIN_SOCIAL_FIXTURE_DIRECTORY"] = fixtures }, said, kill);

            // Gives the word after the name; the name must be among the options and have a value
            // behind it.
            string Option(string name) => options[options.ToList().IndexOf(name) + 1];
        });
        return await platform.Open("SocialDeduction");
    }

    void Play(string room, string name, Dictionary<string, string> variables, params string[] options)
    {
        // A data folder for each player keeps the clients on this machine from sharing
        // preferences, which must be there before the game starts.
        var data = Directory.CreateDirectory(Path.Combine(folder, "data", name)).FullName;
        File.WriteAllText(Path.Combine(data, "preferences.json"), """{"Pelmora.TutorialSeen":1}""");
        // Synchronized lets lines arrive from several threads, and AutoFlush puts each line on
        // disk at once, so the log can be read while the game runs.
        var log = TextWriter.Synchronized(new StreamWriter(Path.Combine(folder, name + ".log")) { AutoFlush = true });
        // The task is kept and not awaited, because the test goes on while the game runs;
        // DisposeAsync waits for it.
        clients.Add(GameProgram.At(PlayTests.Game)(
            ["--data", data, "--api-url", platform!.Address, "--auto-room", room, "--player-name", name, .. options],
            variables, log.WriteLine, end.Token));
    }

    string PathOf(string name) => Path.Combine(folder, name + ".json");

    /// <summary>
    /// Read anew at each call, as the game goes on writing. Null means that there is no report yet,
    /// which the waiting tests take as "not so far".
    /// </summary>
    JsonElement? Report(string name) => File.Exists(PathOf(name)) ? JsonDocument.Parse(File.ReadAllText(PathOf(name))).RootElement : null;

    /// <summary>
    /// A missing report gives null, which fails just as "passed": false does; the report's text
    /// becomes the message.
    /// </summary>
    void Passed(string name) => Assert.True(Report(name)?.GetProperty("passed").GetBoolean(), Report(name).ToString());

    async Task Until(Func<bool> test, double seconds)
    {
        // The time left shrinks by 0.1 for each pause of 100 ms, so 60 allows about 600 tries.
        // Time spent in the test itself is not counted.
        for (; !test(); seconds -= 0.1)
        {
            Assert.True(seconds > 0, $"It did not happen; see {folder}. {platform!.Log}");
            await Task.Delay(100);
        }
    }
}
