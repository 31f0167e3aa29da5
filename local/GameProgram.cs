using System.ComponentModel;
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Pelmora.Local;

/// Runs the game's program to its end and gives its exit code. Cancelling ends it.
public delegate Task<int> RunGame(IReadOnlyList<string> options, IReadOnlyDictionary<string, string> variables, Action<string> said, CancellationToken end);

static class GameProgram
{
    /// What it starts ends with this program, whatever happened to that. Who is ended may take so many seconds for a farewell.
    /// An operation error says why the program can't be started.
    public static RunGame At(string path, double farewell = 5) => async (options, variables, said, end) =>
    {
        var start = new ProcessStartInfo(path, ["--end-with-input", .. options])
        {
            RedirectStandardInput = true, RedirectStandardOutput = true, RedirectStandardError = true,
            StandardOutputEncoding = Encoding.UTF8, StandardErrorEncoding = Encoding.UTF8,
        };
        foreach (var name in About.PrivateVariables) start.Environment.Remove(name);
        foreach (var (name, value) in variables) start.Environment[name] = value;
        using var process = new Process { StartInfo = start };
        process.OutputDataReceived += (_, line) => Say(line.Data);
        process.ErrorDataReceived += (_, line) => Say(line.Data);
        try { process.Start(); }
        catch (Win32Exception error) { throw new InvalidOperationException($"{path} can't be started: {new Win32Exception(error.NativeErrorCode).Message}.", error); }
        process.BeginOutputReadLine();
        process.BeginErrorReadLine();
        using var late = new CancellationTokenSource();
        using var killing = late.Token.Register(() => process.Kill(entireProcessTree: true));
        using var ending = end.Register(() =>
        {
            process.StandardInput.Close();
            late.CancelAfter(TimeSpan.FromSeconds(farewell));
        });
        await process.WaitForExitAsync(CancellationToken.None);
        return process.ExitCode;

        void Say(string? line) { if (!string.IsNullOrEmpty(line)) said(line); }
    };

    /// Free a moment ago: the program that gets it must still cope with a taken one.
    public static int FreeUdpPort()
    {
        using var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        socket.Bind(new IPEndPoint(IPAddress.Any, 0));
        return ((IPEndPoint)socket.LocalEndPoint!).Port;
    }
}
