using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;

namespace Pelmora.Match;

/// A bad line to a match server on this machine: late, with holes, and it can be cut.
/// Each client gets a socket of its own, so that the server tells them apart.
sealed class UdpRelay : IDisposable
{
    readonly ConcurrentDictionary<EndPoint, Socket> lines = [];
    readonly Socket entry = Open();
    readonly IPEndPoint server;

    public UdpRelay(int serverPort)
    {
        server = new(IPAddress.Loopback, serverPort);
        _ = Carry(entry, (from, data) => Send(lines.GetOrAdd(from, Line), data, server));
    }

    public int Port => ((IPEndPoint)entry.LocalEndPoint!).Port;

    /// One way.
    public TimeSpan Delay { get; set; }

    /// The share of datagrams that vanish.
    public double Loss { get; set; }
    public bool Cut { get; set; }

    public void Dispose()
    {
        entry.Dispose();
        foreach (var line in lines.Values) line.Dispose();
    }

    Socket Line(EndPoint client)
    {
        var line = Open();
        _ = Carry(line, (_, data) => Send(entry, data, client));
        return line;
    }

    static Socket Open()
    {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        return socket;
    }

    static async Task Carry(Socket from, Func<EndPoint, byte[], Task> on)
    {
        var buffer = new byte[2048];
        while (true)
        {
            try
            {
                var got = await from.ReceiveFromAsync(buffer, new IPEndPoint(IPAddress.Any, 0));
                _ = on(got.RemoteEndPoint, buffer[..got.ReceivedBytes]);
            }
            catch (ObjectDisposedException) { return; }
            catch (SocketException closed) when (closed.SocketErrorCode is SocketError.OperationAborted or SocketError.Interrupted) { return; }
            catch (SocketException) { }   // the other side was not there for one datagram
        }
    }

    async Task Send(Socket through, byte[] data, EndPoint to)
    {
        if (Cut || Random.Shared.NextDouble() < Loss) return;
        if (Delay > TimeSpan.Zero) await Task.Delay(Delay);
        try { await through.SendToAsync(data, to); }
        catch (Exception gone) when (gone is ObjectDisposedException or SocketException) { }
    }
}
