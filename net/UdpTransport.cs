using System.Net;
using System.Net.Sockets;
using System.Text;
using LiteNetLib;
using Pelmora.Net.Dtls;

namespace Pelmora.Net;

/// Links over UDP, encrypted where the settings say so.
public sealed class UdpTransport : ITransport, INetEventListener
{
    const int Mtu = 1180;
    const int Fragments = 80;
    const int LongestReason = 512;
    const int Handshakes = 3;

    /// With those that are just closing; beyond them nobody is answered, so that a flood costs no memory.
    const int MostPeers = 512;

    /// How often the library looks after its links, in ms. Without any there is little to do.
    const int Busy = 15, Idle = 100;

    /// Closing a socket may take so many ms.
    const int SocketEnd = 100;
    static readonly TimeSpan Farewell = TimeSpan.FromSeconds(1);

    /// Like no other message. An empty one would not do: the library keeps those to itself.
    static readonly byte[] end = [0];

    readonly NetSettings settings;
    readonly NetCounters counters;
    readonly Dictionary<int, Link> links = [];
    NetManager? manager;
    DtlsServerLayer? secure;
    Task<NetManager?>? dial;
    ITransportEvents events = null!;
    int lastLink;
    bool sent;
    volatile bool disposed;
    Task release = Task.CompletedTask;
    long closeBy;

    /// The library would write to the console about every stray packet, and supervisors read that.
    static UdpTransport() => NetDebug.Logger = new Quiet();

    internal UdpTransport(NetSettings settings, NetCounters counters)
    {
        this.settings = settings;
        this.counters = counters;
    }

    public int Port => manager?.LocalPort ?? 0;
    public bool Released => disposed && release.IsCompleted;

    public bool Listen(IPAddress address, ushort port)
    {
        secure = settings.Server is { } server ? new(new(server), counters) : null;
        var listening = Prepare(secure ?? (SocketLayer)new PlainLayer(counters), ipv6: false);
        if (!listening.Start(address, IPAddress.IPv6Any, port)) return false;
        manager = listening;
        return true;
    }

    public bool Connect(string host, ushort port, byte[] request)
    {
        ClientTrust? trust = null;
        if (settings.Client is { } client && (trust = ClientTrust.Read(client, host)) is null) return false;
        dial = Task.Run(() => Dial(host, port, request, trust));
        return true;
    }

    public void Poll(ITransportEvents events)
    {
        if (disposed) return;
        this.events = events;
        if (dial is { IsCompleted: true } done)
        {
            dial = null;
            manager = done.IsCompletedSuccessfully ? done.Result : null;
            if (manager is null) events.Closed(0, LinkEnd.Unreachable, "");
        }
        if (manager is not null)
        {
            manager.PollEvents();
            manager.UpdateTime = links.Count > 0 ? Busy : Idle;
        }
        secure?.Sweep();
    }

    public void Flush()
    {
        if (sent) manager?.TriggerUpdate();
        sent = false;
    }

    public void Send(int link, Channel channel, ReadOnlySpan<byte> data)
    {
        if (!links.TryGetValue(link, out var to)) return;
        sent = true;
        switch (channel)
        {
            case Channel.Stream or Channel.Bulk:
                to.Uncounted += data.Length;
                if (to.Uncounted < Sizes.Step)
                {
                    to.Peer.Send(data, (byte)channel, DeliveryMethod.ReliableOrdered);
                    break;
                }
                var count = Sizes.Boxed(to.Uncounted);
                to.Uncounted = 0;
                Interlocked.Add(ref to.Waiting, (int)count);
                to.Peer.SendWithDeliveryEvent(data, (byte)channel, DeliveryMethod.ReliableOrdered, count);
                break;
            case Channel.Motion: to.Peer.Send(data, (byte)channel, DeliveryMethod.Sequenced); break;
            default: to.Peer.Send(data, 0, DeliveryMethod.Unreliable); break;
        }
    }

    public void Close(int link, string reason)
    {
        if (!links.Remove(link, out var closed)) return;
        closed.Peer.Tag = null;
        Span<byte> text = stackalloc byte[LongestReason];
        Encoding.UTF8.GetEncoder().Convert(reason, text, flush: true, out _, out var length, out _);
        closed.Peer.Disconnect(text[..length]);
    }

    public int RoundTripMs(int link) => links.TryGetValue(link, out var found) ? found.Peer.RoundTripTime : 0;
    public int WaitingBytes(int link) => links.TryGetValue(link, out var found) ? Volatile.Read(ref found.Waiting) : 0;

    /// Goes on in the background. A last sign ends each reliable channel; whoever has read both has everything
    /// and closes the link. After a second it is closed all the same.
    public void Dispose()
    {
        if (disposed) return;
        disposed = true;
        foreach (var link in links.Values)
        {
            if (link.Peer.ConnectionState != ConnectionState.Connected) continue;
            link.Peer.Send(end, (byte)Channel.Stream, DeliveryMethod.ReliableOrdered);
            link.Peer.Send(end, (byte)Channel.Bulk, DeliveryMethod.ReliableOrdered);
        }
        manager?.TriggerUpdate();
        closeBy = Environment.TickCount64 + (long)Farewell.TotalMilliseconds;
        release = Task.Run(async () =>
        {
            if (dial is { } dialling)
            {
                await ((Task)dialling).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
                manager = dialling.IsCompletedSuccessfully ? dialling.Result : null;
            }
            if (manager is null) return;
            while (manager.GetPeersCount(ConnectionState.Connected | ConnectionState.ShutdownRequested) > 0
                && Environment.TickCount64 < Volatile.Read(ref closeBy)) await Task.Delay(5);
            manager.Stop(sendDisconnectMessages: true);
        });
    }

    public void Hurry(TimeSpan within)
    {
        Volatile.Write(ref closeBy, Environment.TickCount64 + (long)within.TotalMilliseconds - SocketEnd);
        release.Wait(within);
    }

    void INetEventListener.OnConnectionRequest(ConnectionRequest request)
    {
        if (disposed) return;
        if (manager!.GetPeersCount(ConnectionState.Any) >= MostPeers)
        {
            counters.Count(Drop.TooManyWaiting);
            request.RejectForce();
            return;
        }
        // A repeated knock that crosses our answer comes as a new request and gives the same peer.
        var peer = request.Accept();
        if (peer?.ConnectionState != ConnectionState.Connected || peer.Tag is Link) return;
        var link = Add(peer);
        events.Requested(link.Id, request.Data.GetRemainingBytesSpan());
    }

    void INetEventListener.OnPeerConnected(NetPeer peer)
    {
        // A server has met it with its request already.
        if (lastLink == 0 && !disposed) events.Opened(Add(peer).Id);
    }

    void INetEventListener.OnPeerDisconnected(NetPeer peer, DisconnectInfo info)
    {
        if (disposed) return;
        if (peer.Tag is Link link) links.Remove(link.Id);
        else if (lastLink > 0) return;
        var end = info.Reason switch
        {
            DisconnectReason.RemoteConnectionClose or DisconnectReason.ConnectionRejected or DisconnectReason.Reconnect => LinkEnd.Left,
            DisconnectReason.Timeout or DisconnectReason.PeerNotFound => LinkEnd.Silent,
            _ => LinkEnd.Unreachable,
        };
        events.Closed((peer.Tag as Link)?.Id ?? 0, end, info.AdditionalData is { } data ? Encoding.UTF8.GetString(data.GetRemainingBytesSpan()) : "");
    }

    void INetEventListener.OnNetworkReceive(NetPeer peer, NetPacketReader reader, byte channel, DeliveryMethod method)
    {
        if (disposed || peer.Tag is not Link link) return;
        var road = (method, channel) switch
        {
            (DeliveryMethod.ReliableOrdered, 0) => Channel.Stream,
            (DeliveryMethod.ReliableOrdered, 1) => Channel.Bulk,
            (DeliveryMethod.Sequenced, 2) => Channel.Motion,
            (DeliveryMethod.Unreliable, _) => Channel.Loose,
            _ => (Channel?)null,
        };
        var data = reader.GetRemainingBytesSpan();
        if (road is not { } known) counters.Count(Drop.UnknownKind);
        else if (known is not (Channel.Stream or Channel.Bulk) || !data.SequenceEqual(end)) events.Received(link.Id, known, data);
        else if ((link.Ended |= 1 << (int)known) == 3)
        {
            Close(link.Id, "");
            events.Closed(link.Id, LinkEnd.Left, "");
        }
    }

    /// Comes from the library's own thread.
    void INetEventListener.OnMessageDelivered(NetPeer peer, object size)
    {
        if (peer.Tag is Link link) Interlocked.Add(ref link.Waiting, -(int)size);
    }

    void INetEventListener.OnNetworkError(IPEndPoint from, SocketError error) { }
    void INetEventListener.OnNetworkReceiveUnconnected(IPEndPoint from, NetPacketReader reader, UnconnectedMessageType type) { }
    void INetEventListener.OnNetworkLatencyUpdate(NetPeer peer, int latency) { }

    async Task<NetManager?> Dial(string host, ushort port, byte[] request, ClientTrust? trust)
    {
        if (await Find(host) is not { } address) return null;
        var to = new IPEndPoint(address, port);
        var ipv6 = address.AddressFamily == AddressFamily.InterNetworkV6;
        // Each try from a port of its own: at the old one the server still waits for the rest of the last try.
        for (var tries = trust is null ? 1 : Handshakes; tries > 0 && !disposed; tries--)
        {
            SocketLayer layer = trust is null ? new PlainLayer(counters) : new DtlsClientLayer(trust, counters);
            var dialling = Prepare(layer, ipv6);
            if (!dialling.Start(IPAddress.Any, IPAddress.IPv6Any, 0)) return null;
            if (layer is not DtlsClientLayer shaking || await shaking.ShakeHands(to))
            {
                layer.Connect(dialling, to, request);
                return dialling;
            }
            dialling.Stop(sendDisconnectMessages: false);
        }
        return null;
    }

    /// IPv4 first: every server listens there.
    static async Task<IPAddress?> Find(string host)
    {
        if (IPAddress.TryParse(host, out var literal)) return literal;
        try
        {
            var found = await Dns.GetHostAddressesAsync(host);
            return found.FirstOrDefault(static each => each.AddressFamily == AddressFamily.InterNetwork) ?? found.FirstOrDefault();
        }
        catch (Exception error) when (error is SocketException or ArgumentException) { return null; }
    }

    NetManager Prepare(SocketLayer layer, bool ipv6)
    {
        var made = new NetManager(this, layer)
        {
            ChannelsCount = 3,
            MtuOverride = Mtu,
            MaxFragmentsCount = Fragments,
            DisconnectTimeout = (int)settings.SilenceLimit.TotalMilliseconds,
            ReconnectDelay = 400,
            MaxConnectAttempts = settings.ConnectAttempts,
            AutoRecycle = true,
            IPv6Enabled = ipv6,
            UnsyncedDeliveryEvent = true,
        };
        if (layer is DtlsLayer dtls) dtls.Manager = made;
        return made;
    }

    Link Add(NetPeer peer)
    {
        var link = new Link(++lastLink, peer);
        peer.Tag = link;
        links.Add(link.Id, link);
        return link;
    }

    sealed class Link(int id, NetPeer peer)
    {
        /// Reliable bytes under way, and those sent since they were last counted.
        public int Waiting, Uncounted;

        /// Which reliable channels the other side has ended.
        public int Ended;
        public int Id => id;
        public NetPeer Peer => peer;
    }

    sealed class Quiet : INetLogger
    {
        public void WriteNet(NetLogLevel level, string text, params object[] arguments) { }
    }

    /// The library gives back an object with a confirmed message, and needs memory for it. So only some messages
    /// carry one: a number, made once, that stands for those before it, too.
    static class Sizes
    {
        public const int Step = 4096;
        static readonly object[] boxes = [.. Enumerable.Range(0, 32).Select(static i => (object)(i * Step))];

        public static object Boxed(int size) => boxes[Math.Min(size / Step, boxes.Length - 1)];
    }
}
