/*
 * Starts the built program as a separate process and judges it by its exit code and its error
 * output. One test gives bad options and expects a single sentence and code 2; the other sends
 * termination signals to a running program and expects it to close in order with code 0. The
 * program must have been built in the same configuration as the tests.
 */
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Pelmora.Engine;

/// The built program as a person or a supervisor starts it.
public class ProgramTests
{
    static Process Start(params string[] arguments)
    {
        // The last folder of the test output is named after the configuration, and the program
        // lies under app in a folder of the same name.
        var configuration = Path.GetFileName(Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory));
        var program = Path.Combine(AppContext.BaseDirectory, "..", "..", "app", configuration, "pelmora");
        return Process.Start(new ProcessStartInfo(program, ["--batch", "--no-graphics", .. arguments]) { RedirectStandardOutput = true, RedirectStandardError = true })!;
    }

    [Theory]
    [InlineData("--scene needs a value.", "--scene")]
    [InlineData("There is no scene \"Nowhere\". The scenes are Empty, ", "--scene", "Nowhere")]
    [InlineData("-screen-width needs a number of pixels from 64 to 16384.", "-screen-width", "wide")]
    [InlineData("-screen-fullscreen needs 0 or 1.", "-screen-fullscreen", "yes")]
    public async Task BadOptionsAreNamed(string sentence, params string[] arguments)
    {
        using var process = Start(arguments);
        // Read to its end before waiting for the exit, since a program that fills the pipe would
        // wait for a reader and never end.
        var told = await process.StandardError.ReadToEndAsync(TestContext.Current.CancellationToken);
        await process.WaitForExitAsync(TestContext.Current.CancellationToken);
        Assert.Equal(2, process.ExitCode);
        Assert.StartsWith(sentence, told, StringComparison.Ordinal);
        Assert.Single(told.Trim().Split('\n'));
    }

    [Fact]
    public async Task TerminationEndsItInOrder()
    {
        if (OperatingSystem.IsWindows()) return;
        // On a busy machine the first signal may come before the program hears any.
        var code = 143;
        for (var wait = 1000; code == 143 && wait < 20_000; wait *= 4)
        {
            using var process = Start("--scene", "Empty");
            await Task.Delay(wait, TestContext.Current.CancellationToken);
            // Without this a program that ended by itself with 0 would pass.
            Assert.False(process.HasExited);
            // Impatient supervisors repeat themselves.
            while (Kill(process.Id, 15) == 0) { }
            await process.WaitForExitAsync(TestContext.Current.CancellationToken);
            code = process.ExitCode;
        }
        Assert.Equal(0, code);
    }

    /// <summary>
    /// Returns 0 as long as the process can be signalled, so the loop above ends once it has gone.
    /// </summary>
    [DllImport("libc", EntryPoint = "kill")]
    static extern int Kill(int process, int signal);
}
