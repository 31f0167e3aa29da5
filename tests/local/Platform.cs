/*
 * Starts a real LocalService for one test and talks to it over HTTP. The test passes a function
 * that the service calls wherever it would start a match server; the overload for scripts wraps
 * each call in a FakeServer and collects them in Servers. Get and Post return status and body
 * without throwing on refusals, and Open, Until and Status build on them. Disposing ends the
 * service and removes its log.
 */
using System.Net.Http.Json;
using System.Text;
using System.Text.Json;

namespace Pelmora.Local;

/// A running service whose match servers are what the test says.
sealed class Platform : IAsyncDisposable
{
    readonly LocalService service;
    readonly HttpClient web = new();
    /// <summary>
    /// Each platform has a log of its own, as tests may run side by side.
    /// </summary>
    readonly string log = Path.Combine(Path.GetTempPath(), $"pelmora-local-{Guid.NewGuid():N}.log");

    Platform(RunGame run, Settings settings)
    {
        // Port 0 lets the system choose a free one, which Address then tells. Port and log given
        // in the settings are replaced here. A constructor can't await, hence Result.
        service = LocalService.Start(settings with { Port = 0, Log = log }, run).Result;
        web.BaseAddress = new(service.Address);
    }

    public static Platform With(RunGame run, Settings? settings = null) => new(run, settings ?? new());

    public static Platform With(Func<FakeServer, Task<int>> script, Settings? settings = null)
    {
        var servers = new List<FakeServer>();
        return new(async (options, variables, said, kill) =>
        {
            var server = new FakeServer(options, variables, said, kill);
            // The service may start servers from several threads. They stand in the order of their
            // start, so Servers[0] is the first.
            lock (servers) servers.Add(server);
            return await script(server);
        }, settings ?? new()) { Servers = servers };
    }

    public LocalService Service => service;
    public string Address => service.Address;
    public IReadOnlyList<FakeServer> Servers { get; private init; } = [];
    public string Log => File.Exists(log) ? File.ReadAllText(log) : "";

    /// <summary>
    /// Taken from the game's own defaults, so the tests go along when the version changes.
    /// </summary>
    public static readonly string Version = new Match.LobbyClientSettings().gameVersion, Protocol = new Match.LobbyClientSettings().protocolVersion;

    public static object Wish(string mode = "Sandbox", int places = 8, string name = "Night shift", string? version = null) =>
        new { displayName = name, gameVersion = version ?? Version, protocolVersion = Protocol, gameMode = mode, maxPlayers = places };

    public static object Player(string name = "Ada", string? version = null) => new { playerName = name, gameVersion = version ?? Version, protocolVersion = Protocol };

    public async Task<(int Status, JsonElement Body)> Get(string path) => await Read(await web.GetAsync(path));

    /// <summary>
    /// Content is sent as it is, a string as raw JSON text, which lets a test send broken bodies,
    /// and anything else is serialised. Null becomes an empty object.
    /// </summary>
    public async Task<(int Status, JsonElement Body)> Post(string path, object? body = null) =>
        await Read(await web.PostAsync(path, body as HttpContent ?? (body is string text ? new StringContent(text, Encoding.UTF8, "application/json") : (HttpContent)JsonContent.Create(body ?? new { }))));

    /// The code of a room that has just been opened.
    public async Task<string> Open(string mode = "Sandbox", int places = 4)
    {
        var code = Code(await Post("/api/v1/lobbies", Wish(mode, places)));
        await Until(code, "Ready");
        return code;
    }

    public async Task Until(string code, string status)
    {
        // 500 tries with 10 milliseconds between them make at least five seconds. Then the test
        // fails and shows the log.
        for (var tries = 0; tries < 500; tries++, await Task.Delay(10))
            if (await Status(code) == status) return;
        Assert.Fail($"{code} is {await Status(code)}, not {status}. {Log}");
    }

    /// The room's status, or why there is none.
    public async Task<string> Status(string code)
    {
        var (status, body) = await Get("/api/v1/lobbies/" + code);
        // An error code stands in the status's place, so Until can also wait for "room_not_found".
        return status == 200 ? body.GetProperty("status").GetString()! : Error(body);
    }

    public static string Code((int Status, JsonElement Body) created) => created.Body.GetProperty("roomCode").GetString()!;

    public static string Error(JsonElement body) => body.GetProperty("error").GetProperty("code").GetString()!;

    /// <summary>
    /// The service must have ended before its log is deleted, because it may write until then.
    /// </summary>
    public async ValueTask DisposeAsync()
    {
        web.Dispose();
        await service.DisposeAsync();
        File.Delete(log);
    }

    static async Task<(int, JsonElement)> Read(HttpResponseMessage answer)
    {
        var text = await answer.Content.ReadAsStringAsync();
        // An empty body gives a default element, which has no properties to ask for.
        return ((int)answer.StatusCode, text.Length == 0 ? default : JsonDocument.Parse(text).RootElement);
    }
}
