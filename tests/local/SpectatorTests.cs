/*
 * Runs Spectator.Watch, and once the separate program pelmora-local, against a platform of fake
 * servers, with a shell script in place of the game. Command writes that script into the test's
 * own temporary folder; the script notes its arguments and two environment variables in the file
 * "told" there and ends with a chosen exit code. The tests read "told" to learn how the game was
 * called, and compare the exit code, which the watcher hands on as its own result. Tests that need
 * the script to run return early on Windows.
 */
using System.Diagnostics;
using Hobrin;

namespace Pelmora.Local;

public sealed class SpectatorTests : IDisposable
{
    readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("pelmora-local-");

    public void Dispose() => folder.Delete(recursive: true);

    [Fact]
    public async Task CommandOpensTheGameWithATicket()
    {
        if (OperatingSystem.IsWindows()) return;
        await using var platform = Platform.With(FakeServer.Serve);
        var room = await platform.Open("SocialDeduction");
        // 5 is the exit code of the script's usual last line, so this shows that the game ran to
        // its end and its code came back.
        Assert.Equal(5, await Spectator.Watch(Command(platform), room));

        var server = platform.Servers[0];
        var told = File.ReadAllLines(Path.Combine(folder.FullName, "told"));
        Assert.Matches($"^--end-with-input --broadcast-observer --auto-room {room} --api-url {platform.Address} --hobrin-endpoint http://127.0.0.1:[0-9]+ --data x$", told[0]);
        // The ticket must verify with the secret of the very server that runs the room, and its
        // claims must fit that server's match id at the present time.
        Assert.True(ObserverTicketCodec.TryVerify(told[1], server.Secret, out var payload));
        Assert.True(ObserverTicketCodec.ClaimsMatch(TicketClaims.Read<ObserverTicketClaims>(payload), server.Option("--match-id"), Platform.Version, Platform.Protocol, DateTimeOffset.UtcNow.ToUnixTimeSeconds()));
        Assert.Matches("^[!-~]{32,1024}$", told[2]);
    }

    [Fact]
    public async Task WhoBringsAnAgentKeepsTheCamera()
    {
        if (OperatingSystem.IsWindows()) return;
        await using var platform = Platform.With(FakeServer.Serve);
        var room = await platform.Open("SocialDeduction");
        // "with" replaces the whole list, so "--data x" is gone. The noted line must then end with
        // the caller's endpoint straight after the address, which leaves no room for a second one.
        Assert.Equal(5, await Spectator.Watch(Command(platform) with { GameOptions = ["--hobrin-endpoint", "own"] }, room));
        Assert.EndsWith($"{platform.Address} --hobrin-endpoint own", File.ReadLines(Path.Combine(folder.FullName, "told")).First());
    }

    [Fact]
    public async Task NothingIsOpenedForOtherRooms()
    {
        // Declared outside the block because it is used once more after the platform is disposed,
        // when its port no longer has a service behind it.
        Settings command;
        await using (var platform = Platform.With(FakeServer.Serve))
        {
            command = Command(platform);
            Assert.Equal(1, await Spectator.Watch(command, await platform.Open()));
            Assert.Equal(1, await Spectator.Watch(command, "../x"));
        }
        Assert.Equal(1, await Spectator.Watch(command, "AAAAAA"));
        Assert.Empty(folder.GetFiles("told"));
    }

    [Fact]
    public async Task TerminationIsPassedOnToTheGame()
    {
        if (OperatingSystem.IsWindows()) return;
        await using var platform = Platform.With(FakeServer.Serve);
        // "read end" holds the script until its input brings a line or closes. Code 6 can
        // therefore only come from a game that went on to its last line by itself.
        var command = Command(platform, "read end; exit 6");
        using var watching = Process.Start(Path.Combine(Path.GetDirectoryName(PlayTests.Game)!, "local", "pelmora-local"),
            ["--watch", await platform.Open("SocialDeduction"), "--port", command.Port.ToString()!, "--game", command.Game]);
        while (!File.Exists(Path.Combine(folder.FullName, "told"))) await Task.Delay(10);
        // Without a signal name, kill sends SIGTERM. It is sent only after "told" exists, since
        // before that the game might not be running yet.
        using var end = Process.Start("kill", [watching.Id.ToString()]);
        await watching.WaitForExitAsync().WaitAsync(TimeSpan.FromSeconds(20));
        Assert.Equal(6, watching.ExitCode);
    }

    [Fact]
    public async Task WithoutAPortTheOwnServiceIsFound()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        // Further down another test's service may answer first.
        Assert.Equal(platform.Address, (await RunningService.Find(null, new Uri(platform.Address).Port - 1)).Address);
    }

    /// The game is a script that notes what it is given.
    Settings Command(Platform platform, string end = "exit 5")
    {
        var game = Path.Combine(folder.FullName, "game");
        // printf repeats its format for each argument, so "told" gets one line each: all arguments
        // joined by spaces, the ticket, the token. The tests index the lines in this order.
        File.WriteAllText(game, $"#!/bin/sh\nprintf '%s\\n' \"$*\" \"$HOBRIN_OBSERVER_TICKET\" \"$HOBRIN_BRIDGE_TOKEN\" > '{folder.FullName}/told'\n{end}\n");
        if (!OperatingSystem.IsWindows()) File.SetUnixFileMode(game, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        return new() { Port = new Uri(platform.Address).Port, Game = game, GameOptions = ["--data", "x"] };
    }
}
