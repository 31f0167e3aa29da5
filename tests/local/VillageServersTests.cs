/*
 * Drives the village rooms through HTTP requests to a platform whose servers are delegates in the
 * test. One test follows a room from its creation, through the start of its server, to its end
 * after the only player leaves. The other sends bad requests and compares the status and the error
 * sentence.
 */
namespace Pelmora.Local;

/// Villages over HTTP, and the programs that serve them.
public class VillageServersTests
{
    static object Wish(int capacity = 4) => new { protocol = 3, capacity, name = "Вечер", playerName = "Анна", resumeToken = "", ticket = "" };

    [Fact]
    public async Task RoomServerIsStartedAndEndsWithItsLastPlayer()
    {
        var ended = new TaskCompletionSource();
        await using var platform = Platform.With(async server =>
        {
            // The delay never ends by itself, only through the Killed token. SuppressThrowing lets
            // the method go on after the cancellation, so that it can report its end and return a
            // code.
            await Task.Delay(Timeout.Infinite, server.Killed).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            ended.TrySetResult();
            return 137;
        });
        var (status, grant) = await platform.Post("/quarn-api/rooms", Wish());
        Assert.Equal((200, 1, 3), (status, grant.GetProperty("peer").GetInt32(), grant.GetProperty("protocol").GetInt32()));
        // The answer can arrive before the server has been started, hence the wait before its
        // options are compared.
        var code = grant.GetProperty("code").GetString()!;
        while (platform.Servers.Count == 0) await Task.Delay(10);
        Assert.Equal((code, "4", grant.GetProperty("port").GetInt32().ToString()), (platform.Servers[0].Option("--quarn-code"), platform.Servers[0].Option("--quarn-capacity"), platform.Servers[0].Option("--quarn-port")));

        await platform.Post($"/quarn-api/rooms/{code}/leave", new { protocol = 3, resumeToken = grant.GetProperty("resumeToken").GetString() });
        // That the server has ended does not yet mean that the room is gone, so the room is asked
        // for until the answer is 404.
        await ended.Task;
        while ((await platform.Get($"/quarn-api/rooms/{code}")).Status != 404) await Task.Delay(10);
    }

    [Fact]
    public async Task ErrorsAreOneSentenceForThePlayer()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        // Each row holds path, body, expected status and expected sentence. The first two fail on
        // the body, the last two on a room that nobody has created.
        foreach (var (path, body, status, text) in new (string, object, int, string)[]
        {
            ("/quarn-api/rooms", Wish(9), 400, "Неверные данные комнаты"),
            ("/quarn-api/rooms", "no JSON", 400, "Неверные данные комнаты"),
            ("/quarn-api/rooms/ABC234/join", Wish(), 404, "Такой комнаты нет"),
            ("/quarn-worker/ABC234/beat", new { }, 404, "Такой комнаты нет"),
        })
        {
            var (answered, problem) = await platform.Post(path, body);
            Assert.Equal((status, text), (answered, problem.GetProperty("error").GetString()));
        }
    }
}
