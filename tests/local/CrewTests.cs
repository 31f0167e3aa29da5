/*
 * Checks how Crew sends three agents' games into a room, and how GameProgram ends a game. The
 * constructor turns Console.Error into a string that the tests read, and Dispose puts the usual
 * one back. The game is a shell script in a temporary folder, which adds a line to the file "told"
 * at each start, so the lines there count the games started. Platform runs the service that the
 * crew asks.
 */
namespace Pelmora.Local;

public sealed class CrewTests : IDisposable
{
    readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("pelmora-local-");
    readonly TextWriter usual = Console.Error;
    readonly StringWriter said = new();

    /// <summary>
    /// Several games may report at once, and a StringWriter alone is not made for that.
    /// </summary>
    public CrewTests() => Console.SetError(TextWriter.Synchronized(said));

    public void Dispose()
    {
        Console.SetError(usual);
        folder.Delete(recursive: true);
    }

    [Fact]
    public async Task WhereAgentsCanNotPlayTheySayWhy()
    {
        Settings command;
        string room;
        // The platform ends with this block, while the command keeps its port. So the last refusal
        // below comes from a port where the service has stopped.
        await using (var platform = Platform.With(FakeServer.Serve))
        {
            command = Command(platform, "exit 0");
            await Refused("../x", "There is no room with this code. It may have ended.");
            await Refused("AAAAAA", "There is no room with this code. It may have ended.");
            await Refused(await platform.Open(), "The agents play social deduction only.");
            room = await platform.Open("SocialDeduction");
            // Open gives four places by default. Two are taken by this heartbeat, and the two left
            // are too few for three agents.
            await platform.Servers[^1].Beat("a", "b");
            await Refused(room, $"Room {room} has 2 free places, and the agents are 3.");
        }
        await Refused(room, "No lobby service answers at ");
        // Each refusal came before a game was started, as the script would have left this file.
        Assert.Empty(folder.GetFiles("told"));

        async Task Refused(string code, string why)
        {
            said.GetStringBuilder().Clear();
            Assert.Equal(1, await Crew.Join(command, code));
            Assert.Contains(why, said.ToString());
        }
    }

    [Fact]
    public async Task NoAgentIsCalledAsSomebodyElseInTheRoom()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        var room = await platform.Open("SocialDeduction", places: 6);
        await platform.Post($"/api/v1/lobbies/{room}/join", Platform.Player("Vera"));
        HashSet<string> names = ["Vera"];
        // Add is false for a name already there, so a repeat fails at once. Vera and two crews of
        // three make the seven names.
        for (var crews = 0; crews < 2; crews++)
            Assert.All((await platform.Post(Crew.Path + room)).Body.GetProperty("names").EnumerateArray(), name => Assert.True(names.Add(name.GetString()!)));
        Assert.Equal(7, names.Count);
    }

    /// The game is a script. It notes how it was started, and here it never gets into the match.
    [Fact]
    public async Task AGameThatEndsBeforeItPlaysIsNoSuccess()
    {
        if (OperatingSystem.IsWindows()) return;
        await using var platform = Platform.With(FakeServer.Serve);
        var room = await platform.Open("SocialDeduction");
        Assert.Equal(1, await Crew.Join(Command(platform, "echo No way in."), room));
        var told = File.ReadAllLines(Path.Combine(folder.FullName, "told"));
        Assert.Equal(3, told.Length);
        Assert.All(told, line => Assert.Contains("--control-mode hobrin", line));
        Assert.Contains("has not got into the match. The last word was: No way in.", said.ToString());
    }

    /// An agent's game leaves its match, so that no place is kept for it. One that hangs is not waited for.
    [Theory]
    [InlineData("read end; echo Goodbye.", 10, 0, "Goodbye.")]
    [InlineData("exec sleep 60", 0.1, 137, "")]
    public async Task GamesMaySayGoodbye(string script, double farewell, int code, string lastWord)
    {
        if (OperatingSystem.IsWindows()) return;
        using var end = new CancellationTokenSource();
        var heard = "";
        // In the first row "read" returns once its input brings a line or ends, and the script has
        // ten seconds to finish with 0. In the second "exec" puts sleep in the shell's place, so
        // that the kill meets sleep itself, and 137 is 128 plus signal 9.
        var game = GameProgram.At(Game(script), farewell)([], new Dictionary<string, string>(), line => heard = line, end.Token);
        end.Cancel();
        Assert.Equal(code, await game.WaitAsync(TimeSpan.FromSeconds(20)));
        Assert.Equal(lastWord, heard);
    }

    Settings Command(Platform platform, string end) => new() { Port = new Uri(platform.Address).Port, Game = Game(end) };

    string Game(string end)
    {
        var game = Path.Combine(folder.FullName, "game");
        // "$*" puts the arguments of one start on one line, and ">>" keeps the lines of earlier
        // starts. Each call writes the same file anew with another ending.
        File.WriteAllText(game, $"#!/bin/sh\necho \"$*\" >> '{folder.FullName}/told'\n{end}\n");
        // A newly written file may not be executed on Unix until its mode says so, and Windows
        // doesn't support this call.
        if (!OperatingSystem.IsWindows()) File.SetUnixFileMode(game, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        return game;
    }
}
