using System.Net;
using System.Net.Sockets;

namespace Pelmora.Net;

/// Stands between clients and a server on this machine and does to their datagrams what a bad network does.
/// Each client gets a socket of its own, so the server sees as many addresses as there are clients.
sealed class Relay : IDisposable
{
    readonly Socket front = Open(IPAddress.Loopback);
    readonly IPEndPoint server;
    readonly Dictionary<EndPoint, Socket> ways = [];
    readonly Random random;
    readonly CancellationTokenSource end = new();

    public Relay(ushort serverPort, int seed = 1)
    {
        server = new(IPAddress.Loopback, serverPort);
        random = new(seed);
        _ = Pump(front, FromClient);
    }

    public ushort Port => (ushort)((IPEndPoint)front.LocalEndPoint!).Port;

    /// Milliseconds, one way.
    public int Delay { get; set; }
    public double Loss { get; set; }

    /// These come with one byte changed.
    public double Damage { get; set; }

    /// These come once more, half a second later.
    public double Copies { get; set; }
    public bool Cut { get; set; }

    /// How many ms later than the others a datagram comes; below 0 never. The key stands for one direction of one client.
    public Func<ReadOnlyMemory<byte>, object, int> Late { get; set; } = (_, _) => 0;

    /// All clients look like one to the server: a new one like the old one started anew.
    public bool OneAddress { get; set; }

    /// Only the newest client is still there: the others' programs have been killed.
    public bool OnlyNewest { get; set; }

    /// As if the first client had sent it: what anybody can do who writes a false address on a datagram.
    public void Forge(ReadOnlySpan<byte> datagram)
    {
        Socket way;
        lock (ways) way = ways.Values.First();
        way.SendTo(datagram, server);
    }

    /// Where the server sees the clients.
    public IPAddress Address { get; set; } = IPAddress.Loopback;

    public void Dispose()
    {
        end.Cancel();
        front.Dispose();
        lock (ways)
            foreach (var way in ways.Values) way.Dispose();
    }

    void FromClient(ReadOnlyMemory<byte> datagram, EndPoint client)
    {
        Socket? way;
        lock (ways)
        {
            if (!ways.TryGetValue(client, out way))
            {
                way = OneAddress && ways.Count > 0 ? ways.Values.First() : Open(Address);
                if (!ways.ContainsValue(way)) _ = Pump(way, (back, _) => Answer(back, way));
                ways.Add(client, way);
            }
            if (OnlyNewest && !client.Equals(ways.Last().Key)) return;
        }
        Pass(datagram, way, server);
    }

    void Answer(ReadOnlyMemory<byte> datagram, Socket way)
    {
        EndPoint[] clients;
        lock (ways) clients = [.. ways.Where(each => each.Value == way).Select(each => each.Key)];
        foreach (var client in OnlyNewest ? clients[^1..] : clients) Pass(datagram, front, client);
    }

    void Pass(ReadOnlyMemory<byte> datagram, Socket through, EndPoint to)
    {
        bool lost, doubled;
        lock (random)
        {
            (lost, doubled) = (random.NextDouble() < Loss, random.NextDouble() < Copies);
            if (random.NextDouble() < Damage)
            {
                var damaged = datagram.ToArray();
                damaged[random.Next(damaged.Length)] ^= (byte)random.Next(1, 256);
                datagram = damaged;
            }
        }
        var late = Late(datagram, (through, to));
        if (late < 0) return;
        if (!lost && !Cut) _ = Send(datagram, through, to, Delay + late);
        if (doubled && !Cut) _ = Send(datagram, through, to, Delay + 500);
    }

    async Task Send(ReadOnlyMemory<byte> datagram, Socket through, EndPoint to, int delay)
    {
        try
        {
            if (delay > 0) await Task.Delay(delay, end.Token);
            await through.SendToAsync(datagram, to, end.Token);
        }
        catch (Exception error) when (error is OperationCanceledException or ObjectDisposedException or SocketException) { }
    }

    async Task Pump(Socket socket, Action<ReadOnlyMemory<byte>, EndPoint> take)
    {
        var buffer = new byte[2048];
        while (!end.IsCancellationRequested)
        {
            try
            {
                var received = await socket.ReceiveFromAsync(buffer, new IPEndPoint(IPAddress.Any, 0), end.Token);
                take(buffer.AsMemory(0, received.ReceivedBytes).ToArray(), received.RemoteEndPoint);
            }
            catch (SocketException) { }
            catch (Exception error) when (error is OperationCanceledException or ObjectDisposedException) { return; }
        }
    }

    static Socket Open(IPAddress address)
    {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        socket.Bind(new IPEndPoint(address, 0));
        return socket;
    }
}
