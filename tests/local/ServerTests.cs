/*
 * Checks how the service copes with match servers that crash, fall silent or find their port
 * taken, and when it ends itself. Each test gives Platform a script that misbehaves in one way,
 * then watches the room's status, the log or the task from Quiet. Where minutes matter, FastTime
 * shortens them, or StandingTime leaves the clock to the test. The service works in the
 * background, so most results are polled for.
 */
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;

namespace Pelmora.Local;

/// What becomes of the service and its rooms when match servers don't do as they should.
public class ServerTests
{
    [Fact]
    public async Task PlacesForServersAreCounted()
    {
        await using var platform = Platform.With(FakeServer.Serve, new() { Servers = 2 });
        await platform.Open();
        await platform.Open();
        var (status, refusal) = await platform.Post("/api/v1/lobbies", Platform.Wish());
        Assert.Equal((503, "server_capacity_reached"), (status, Platform.Error(refusal)));

        // The room has gone, but the process still needs its place.
        await platform.Servers[0].Report("finished");
        Assert.Equal(503, (await platform.Post("/api/v1/lobbies", Platform.Wish())).Status);
        // Only the end of the process frees the place. The service hears of it a little later, so
        // the loop asks until a room opens.
        platform.Servers[0].End.SetResult(0);
        while ((await platform.Post("/api/v1/lobbies", Platform.Wish())).Status != 200) await Task.Delay(10);
    }

    [Fact]
    public async Task TakenPortIsTriedAgainElsewhere()
    {
        var ports = new HashSet<string>();
        // The first two starts see a new port and fewer than three in all, so they end with 3, the
        // sign for a taken port. The third makes the count 3 and serves. If a port came twice, Add
        // would be false, that start would serve, and the count would stay too low.
        await using var platform = Platform.With(server => ports.Add(server.Option("--port")) && ports.Count < 3 ? Task.FromResult(3) : FakeServer.Serve(server));
        await platform.Open();
        Assert.Equal(3, ports.Count);
    }

    [Fact]
    public async Task CrashedServerTakesItsRoomAlong()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        var code = await platform.Open();
        platform.Servers[0].End.SetResult(7);
        await platform.Until(code, "room_not_found");
    }

    [Theory]
    [InlineData(2)]
    [InlineData(null)]
    public async Task ServerThatNeverGetsReadyIsToldForAMinute(int? exitCode)
    {
        // A number makes the process end with that code at once, and null makes the start itself
        // throw. Both must lead to a failed room. FastTime shortens the minute for which it is
        // remembered.
        await using var platform = Platform.With(server => exitCode is { } code ? Task.FromResult(code) : throw new InvalidOperationException("No such program."), new() { Time = new FastTime() });
        var room = Platform.Code(await platform.Post("/api/v1/lobbies", Platform.Wish()));
        await platform.Until(room, "Failed");
        // A failed room is no longer listed, but whoever has its code still hears why he can't
        // join.
        Assert.Equal(0, (await platform.Get("/api/v1/lobbies")).Body.GetProperty("lobbies").GetArrayLength());
        Assert.Equal("room_failed", Platform.Error((await platform.Post($"/api/v1/lobbies/{room}/join", Platform.Player())).Body));
        await platform.Until(room, "room_not_found");
        Assert.Contains(exitCode is null ? $"Room {room}: No such program." : $"Room {room}: its server has ended with code 2.", platform.Log);
    }

    /// A server may take its time to start, but not to report.
    [Fact]
    public async Task SilentServersAreKilled()
    {
        var time = new StandingTime();
        await using var platform = Platform.With(async server =>
        {
            // The number of places tells the two servers apart: the one with 2 gets ready and then
            // falls silent, the other never reports at all.
            if (server.Option("--max-players") == "2") await server.Report("ready");
            // Waits for the kill. The empty continuation swallows the cancellation, so that the
            // script goes on to return 137.
            await Task.Delay(-1, server.Killed).ContinueWith(_ => { });
            return 137;
        }, new() { Time = time });
        var starting = Platform.Code(await platform.Post("/api/v1/lobbies", Platform.Wish()));
        var serving = await platform.Open(places: 2);
        // After 31 seconds without a report the serving room is gone, while the starting one is
        // still allowed its time. With 61 more, 92 in all, that is over too.
        time.Move(31);
        await platform.Until(serving, "room_not_found");
        await platform.Until(starting, "Starting");
        time.Move(61);
        await platform.Until(starting, "Failed");
    }

    [Fact]
    public async Task NoSecretReachesTheLog()
    {
        await using var platform = Platform.With(async server =>
        {
            server.Say("HOBRIN_READY");
            return await FakeServer.Serve(server);
        });
        var code = await platform.Open("SocialDeduction");
        var ticket = (await platform.Post($"/api/v1/lobbies/{code}/join", Platform.Player())).Body.GetProperty("joinTicket").GetString()!;
        // A join ticket is sent where a resume credential belongs. Whatever the answer is, the
        // ticket must not turn up in the log.
        await platform.Post($"/api/v1/lobbies/{code}/resume", new { resumeCredential = ticket, gameVersion = Platform.Version, protocolVersion = Platform.Protocol });
        platform.Servers[0].End.SetResult(1);
        await platform.Until(code, "room_not_found");
        // The whole log is compared, so any further line would fail the test, with a secret in it
        // or not.
        Assert.Equal($"Serving at {platform.Address}\nRoom {code}: HOBRIN_READY\nRoom {code}: its server has ended with code 1.\n", platform.Log);
    }

    [Fact]
    public void LogFillsNoDisk()
    {
        var folder = Directory.CreateTempSubdirectory("pelmora-local-");
        var file = Path.Combine(folder.FullName, "local.log");
        // One character more than the longest log. The next write moves the old file to ".last"
        // and begins a new one.
        File.WriteAllText(file, new('x', Log.Longest + 1));
        new Log(file).Write("Go on.");
        Assert.Equal("Go on.\n", File.ReadAllText(file));
        Assert.Equal(Log.Longest + 1, new FileInfo(file + ".last").Length);
        folder.Delete(recursive: true);
    }

    [Fact]
    public async Task ServiceEndsWhenNobodyAsks()
    {
        var time = new StandingTime();
        await using var platform = Platform.With(FakeServer.Serve, new() { Time = time });
        var quiet = platform.Service.Quiet();
        // The request between the two moves starts the minute again. At 100 seconds only 50 have
        // passed since it, so the service stays. Ten more make the 60 after which it ends.
        time.Move(50);
        await platform.Get("/api/v1/lobbies");
        time.Move(50);
        // Its first minute is over, and it looks thirty times a second.
        await Task.Delay(500);
        Assert.False(quiet.IsCompleted);
        time.Move(10);
        await quiet.WaitAsync(TimeSpan.FromSeconds(20));
    }

    [Fact]
    public async Task ServiceEndsWithItsLastGameUnlessSomebodyPlays()
    {
        if (OperatingSystem.IsWindows()) return;
        // The clock never moves here, so a quiet minute can't be what ends the service.
        await using var platform = Platform.With(FakeServer.Serve, new() { Time = new StandingTime() });
        await platform.Open();
        var quiet = platform.Service.Quiet();
        using Process first = Process.Start("sleep", "60"), last = Process.Start("sleep", "60");
        // Each process makes itself known as a game of the service's own build, by its process id.
        // The service then watches whether it still runs.
        foreach (var game in (Process[])[first, last]) await platform.Get($"/about?build={LocalService.Us.Build}&user={game.Id}");
        await End(first);
        // The player must be reported before the last game ends. He alone keeps the service going
        // then, until the empty heartbeat below.
        await platform.Servers[0].Beat("somebody");
        await End(last);
        await platform.Servers[0].Beat();
        await quiet.WaitAsync(TimeSpan.FromSeconds(20));
        // A game that comes now would lose it.
        Assert.Equal(503, (await platform.Get("/about")).Status);

        async Task End(Process game)
        {
            game.Kill();
            await game.WaitForExitAsync();
            // Gives the service time to notice the end. Without the wait, the check could pass
            // before it had looked.
            await Task.Delay(500);
            Assert.False(quiet.IsCompleted);
        }
    }

    /// Games of another build look every few seconds who serves here.
    [Fact]
    public async Task OthersWhoLookAroundDontKeepItAwake()
    {
        await using var platform = Platform.With(FakeServer.Serve, new() { Time = new FastTime() });
        var quiet = platform.Service.Quiet();
        // 200 rounds of 50 milliseconds are ten seconds, or five minutes in FastTime. That is far
        // more than the quiet minute, though a request comes in every round.
        for (var left = 200; left > 0 && !quiet.IsCompleted; left--)
        {
            await platform.Get("/about?build=1");
            await Task.Delay(50);
        }
        Assert.True(quiet.IsCompleted);
    }

    [Fact]
    public async Task NobodyReadsAnEndlessAnswer()
    {
        using var other = new TcpListener(IPAddress.Loopback, 0);
        other.Start();
        var told = Task.Run(() =>
        {
            using var talk = other.AcceptSocket();
            talk.Receive(new byte[4096]);
            talk.Send("HTTP/1.1 200 OK\r\n\r\n"u8);
            var sent = 0L;
            // Sends up to 1 GiB in pieces of 64 KiB, and stops with a SocketException when the
            // reader hangs up.
            try { while (sent < 1 << 30) sent += talk.Send(new byte[1 << 16]); }
            catch (SocketException) { }
            return sent;
        });
        using var web = About.Web(TimeSpan.FromSeconds(10));
        await LocalService.Us.Find(web, ((IPEndPoint)other.LocalEndpoint).Port);
        // At most 64 MiB may have gone out. That leaves room for what the system's buffers take
        // before the hang-up is felt.
        Assert.InRange(await told, 0, 1 << 26);
    }

    [Fact]
    public async Task SecondCopyEndsQuietly()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        // The port belongs to the running platform, so the second copy has to give way with 0. If
        // it served instead, Run would not return and the ten seconds would end the test.
        Assert.Equal(0, await LocalService.Run(new() { Port = new Uri(platform.Service.Address).Port }).WaitAsync(TimeSpan.FromSeconds(10)));
    }
}
