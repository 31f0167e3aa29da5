/*
 * Plays a match server towards the real service, over HTTP. Report builds the address from the
 * match id on the command line and the URL in the environment, and proves itself with the match
 * secret. Serve is the usual script: it reports ready and then waits for End, whose result the
 * service gets as the exit code.
 */
using System.Net.Http.Json;

namespace Pelmora.Local;

/// Reports as a match server does, from what the service gave it on the command line and in its environment.
sealed class FakeServer(IReadOnlyList<string> options, IReadOnlyDictionary<string, string> variables, Action<string> said, CancellationToken killed)
{
    static readonly HttpClient web = new();

    public IReadOnlyList<string> Options => options;
    public byte[] Secret => Convert.FromBase64String(variables["HOBRIN_MATCH_SECRET"]);
    public CancellationToken Killed => killed;
    public TaskCompletionSource<int> End { get; } = new();

    /// <summary>
    /// The value is the word after the name: "--port", "7000" gives "7000".
    /// </summary>
    public string Option(string name) => options[options.ToList().IndexOf(name) + 1];

    public void Say(string line) => said(line);

    /// <summary>
    /// Without a secret of the test's choice it sends its own. A refusal comes back as a status and
    /// is not thrown.
    /// </summary>
    public async Task<(int Status, string Body)> Report(string operation, object? body = null, string? secret = null)
    {
        using var request = new HttpRequestMessage(HttpMethod.Post, $"{variables["HOBRIN_INTERNAL_API_URL"]}/internal/game-servers/{Option("--match-id")}/{operation}");
        request.Content = JsonContent.Create(body ?? new { });
        request.Headers.Add("X-Hobrin-Match-Secret", secret ?? variables["HOBRIN_MATCH_SECRET"]);
        using var answer = await web.SendAsync(request);
        return ((int)answer.StatusCode, await answer.Content.ReadAsStringAsync());
    }

    /// <summary>
    /// Each string serves as nonce and as player id alike. Beat("a", "b") reports two players and
    /// Running, and Beat() reports none and Ready.
    /// </summary>
    public Task<(int Status, string Body)> Beat(params string[] players) => Report("heartbeat", new
    {
        currentPlayers = players.Length,
        serverState = players.Length > 0 ? "Running" : "Ready",
        connectedNonces = players,
        connectedHobrinIds = players,
        connectedObserverSessions = Array.Empty<object>(),
    });

    /// Gets ready and reports until the test ends it.
    public static async Task<int> Serve(FakeServer server)
    {
        await server.Report("ready");
        return await server.End.Task;
    }
}
