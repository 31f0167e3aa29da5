using System.ComponentModel;
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;

namespace Pelmora.Local;

/// Runs the game's program to its end and gives its exit code. Cancelling kills it.
public delegate Task<int> RunGame(IReadOnlyList<string> options, IReadOnlyDictionary<string, string> variables, Action<string> said, CancellationToken kill);

static class GameProgram
{
    /// A program that reads its input hears there that it is to end, and may take so long for its farewell.
    public static RunGame At(string path, TimeSpan farewell = default) => async (options, variables, said, kill) =>
    {
        using var process = Start(path, options, variables, redirect: true);
        process.OutputDataReceived += (_, line) => Say(line.Data);
        process.ErrorDataReceived += (_, line) => Say(line.Data);
        process.BeginOutputReadLine();
        process.BeginErrorReadLine();
        using var late = new CancellationTokenSource();
        using var killing = late.Token.Register(() => process.Kill(entireProcessTree: true));
        using var ending = kill.Register(() =>
        {
            process.StandardInput.Close();
            if (farewell == default) late.Cancel();
            else late.CancelAfter(farewell);
        });
        await process.WaitForExitAsync(CancellationToken.None);
        return process.ExitCode;

        void Say(string? line) { if (!string.IsNullOrEmpty(line)) said(line); }
    };

    /// An operation error says why the program can't be started.
    public static Process Start(string path, IReadOnlyList<string> options, IReadOnlyDictionary<string, string> variables, bool redirect)
    {
        var start = new ProcessStartInfo(path, options) { RedirectStandardInput = redirect, RedirectStandardOutput = redirect, RedirectStandardError = redirect };
        foreach (var name in About.PrivateVariables) start.Environment.Remove(name);
        foreach (var (name, value) in variables) start.Environment[name] = value;
        try { return Process.Start(start)!; }
        catch (Win32Exception error) { throw new InvalidOperationException($"{path} can't be started: {new Win32Exception(error.NativeErrorCode).Message}.", error); }
    }

    /// Free a moment ago: the program that gets it must still cope with a taken one.
    public static int FreeUdpPort()
    {
        using var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        socket.Bind(new IPEndPoint(IPAddress.Any, 0));
        return ((IPEndPoint)socket.LocalEndPoint!).Port;
    }
}
