using System.Diagnostics;

namespace Pelmora.Local;

/// The whole way with the game itself: a room, its match server, and somebody who comes and goes.
public class PlayTests
{
    public static readonly string Game = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "..", "..", "app",
        Path.GetFileName(Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory)), "pelmora"));

    [Fact]
    public async Task PlayerEntersAndLeavesAMatch()
    {
        var ended = new TaskCompletionSource<int>();
        var platform = Platform.With(async (options, variables, said, kill) =>
        {
            var code = await GameProgram.At(Game)(options, variables, said, kill);
            // With 3 somebody else was quicker at its port, and it is started again at another one.
            if (code != 3) ended.SetResult(code);
            return code;
        });
        var folder = Directory.CreateTempSubdirectory("pelmora-local-");
        await using (platform)
        {
            var room = await platform.Open();
            using var player = Process.Start(new ProcessStartInfo(Game, ["--batch", "--no-graphics", "--end-with-input", "--data", folder.FullName, "--api-url", platform.Address,
                "--auto-room", room, "--player-name", "Ada", "--probe-role", "P", "--probe-output", Path.Combine(folder.FullName, "report.json")]) { RedirectStandardInput = true, RedirectStandardOutput = true })!;
            try
            {
                await platform.Until(room, "Running");
                Assert.Contains("HOBRIN_PLAYER_CONNECTED client=1 players=1", platform.Log);
                player.StandardInput.Close();
                await player.WaitForExitAsync().WaitAsync(TimeSpan.FromSeconds(10));
            }
            finally { player.Kill(); }
            await platform.Until(room, "Ready");
        }
        folder.Delete(recursive: true);
        // Nobody hears its reports any more.
        Assert.Equal(7, await ended.Task.WaitAsync(TimeSpan.FromSeconds(60)));
    }
}
