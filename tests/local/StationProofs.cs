using System.Text.Json;
using Pelmora.Net;

namespace Pelmora.Local;

/// The station game's own audits with real programs in real time. They take minutes: `./prove` runs one by its name.
/// Reports, pictures and logs stay in the folder that PROOF names.
public sealed class StationProofs : IAsyncDisposable
{
    static readonly string[] names = ["Anna", "Boris", "Clara", "Dmitri"];

    readonly string folder = Directory.CreateDirectory(Environment.GetEnvironmentVariable("PROOF") ?? Path.Combine(Path.GetTempPath(), "pelmora-proof")).FullName;
    readonly CancellationTokenSource end = new();
    readonly List<Task> clients = [];
    Platform? platform;
    ushort port;

    public async ValueTask DisposeAsync()
    {
        end.Cancel();
        await Task.WhenAll(clients);
        if (platform is not null) await platform.DisposeAsync();
    }

    /// A player who loses his line in the middle of a match comes back to his seat.
    [Fact(Explicit = true)]
    public async Task Return()
    {
        var room = await Open("""{"KillCooldownMs":120000}""");
        using var line = new Relay(port);
        foreach (var name in names)
            Play(room, name, "--batch", "--no-graphics", "--social-resume-report", PathOf(name), "--resume-probe-proxy-port", name == names[0] ? line.Port.ToString() : "");
        await Until(() => Says("stage", "ready_for_udp_blackhole"), 60);
        line.Cut = true;
        await Until(() => Says("stage", "transport_disconnected"), 60);
        line.Cut = false;
        await Until(() => Report(names[0])?.GetProperty("completed").GetBoolean() == true, 60);
        Assert.True(Report(names[0])?.GetProperty("passed").GetBoolean(), Report(names[0]).ToString());

        bool Says(string key, string value) => Report(names[0])?.GetProperty(key).GetString() == value;
    }

    async Task<string> Open(string rules)
    {
        var game = GameProgram.At(PlayTests.Game);
        platform = Platform.With((options, variables, said, kill) =>
        {
            port = ushort.Parse(options[options.ToList().IndexOf("--port") + 1]);
            return game(options, new Dictionary<string, string>(variables) { ["HOBRIN_SOCIAL_CONFIG"] = rules }, said, kill);
        });
        return await platform.Open("SocialDeduction");
    }

    void Play(string room, string name, params string[] options)
    {
        var log = TextWriter.Synchronized(new StreamWriter(Path.Combine(folder, name + ".log")) { AutoFlush = true });
        clients.Add(GameProgram.At(PlayTests.Game)(
            ["--data", Path.Combine(folder, "data", name), "--api-url", platform!.Address, "--auto-room", room, "--player-name", name, .. options],
            new Dictionary<string, string>(), log.WriteLine, end.Token));
    }

    string PathOf(string name) => Path.Combine(folder, name + ".json");

    JsonElement? Report(string name) => File.Exists(PathOf(name)) ? JsonDocument.Parse(File.ReadAllText(PathOf(name))).RootElement : null;

    async Task Until(Func<bool> test, double seconds)
    {
        for (; !test(); seconds -= 0.1)
        {
            Assert.True(seconds > 0, $"It did not happen; see {folder}. {platform!.Log}");
            await Task.Delay(100);
        }
    }
}
