using System.Net;
using System.Net.Sockets;
using System.Text;
using LiteNetLib;
using Pelmora.Net.Dtls;

namespace Pelmora.Net;

/// Links over UDP, encrypted where the settings say so.
public sealed class UdpTransport : ITransport, INetEventListener
{
    const int Fragments = 80;
    const int LongestReason = 512;
    const int Handshakes = 3;

    /// With those that are just closing; beyond them nobody is answered. Strangers who were refused may take seconds for it, and be many.
    const int MostPeers = 4096;

    /// The library looks after its links when a frame has sent something, else every so many ms: late enough for confirmations
    /// to leave with the next frame's messages, but before the other side repeats its own. Where nobody is, it need hardly wake.
    const int Busy = 20, Idle = 100;

    /// Closing a socket may take so many ms.
    const int SocketEnd = 100;

    /// A farewell goes on while the other side is heard but has not confirmed everything.
    static readonly TimeSpan Farewell = TimeSpan.FromSeconds(3);
    const int Deaf = 1000;

    /// In one frame: datagrams of one client that are read, and messages in them. Honest ones send a few; whoever exceeds
    /// this by far is thrown out before the others feel it.
    const int MostDatagrams = 512;
    const int FarTooMany = 4096;

    /// Like no other message, and what a refusal without words says. An empty one would not do: the library keeps those to itself.
    static readonly byte[] end = [0];

    readonly NetSettings settings;
    readonly NetCounters counters;
    readonly Dictionary<int, Link> links = [];
    NetManager? manager;
    bool listens;
    SocketLayer? layer;
    Task<NetManager?>? dial;
    ITransportEvents events = null!;
    readonly List<Link> flooding = [];
    int lastLink;
    bool sent;
    volatile bool disposed;

    /// Ends a search for the server, and a handshake with it.
    readonly CancellationTokenSource leaving = new();
    Task release = Task.CompletedTask;
    long closeBy;

    /// Of a client: what it knocks with, until it has been stamped.
    byte[]? knock;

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
        layer = settings.Server is { } server ? new DtlsServerLayer(new(server), counters) : new PlainLayer(counters, listens: true);
        var listening = Prepare(layer, ipv6: false);
        if (!listening.Start(address, IPAddress.IPv6Any, port)) return false;
        layer.Stock();
        manager = listening;
        return listens = true;
    }

    public bool Connect(string host, ushort port, byte[] request)
    {
        ClientTrust? trust = null;
        if (settings.Client is { } client && (trust = ClientTrust.Read(client, host)) is null) return false;
        knock = [.. new byte[PlainLayer.Stamp], .. request];
        dial = Task.Run(() => Dial(host, port, knock, trust));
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
        layer?.Read();
        if (manager is null) return;
        if (listens)
            foreach (var link in links.Values)
                if (Interlocked.Exchange(ref link.Datagrams, link.Messages = 0) > FarTooMany) flooding.Add(link);
        manager.PollEvents();
        foreach (var link in flooding) ThrowOut(link);
        flooding.Clear();
        manager.UpdateTime = links.Count > 0 ? Busy : Idle;
    }

    public void Flush()
    {
        if (sent) manager?.TriggerUpdate();
        sent = false;
    }

    public void Send(int link, Channel channel, ReadOnlySpan<byte> data)
    {
        if (!links.TryGetValue(link, out var to)) return;
        sent = to.IsGuest = true;
        var peer = to.Peer ?? Accept(to);
        switch (channel)
        {
            case Channel.Stream or Channel.Bulk:
                to.Uncounted += data.Length;
                if (to.Uncounted < Sizes.Step)
                {
                    peer.Send(data, (byte)channel, DeliveryMethod.ReliableOrdered);
                    break;
                }
                var count = Sizes.Boxed(to.Uncounted);
                to.Uncounted = 0;
                Interlocked.Add(ref to.Waiting, (int)count);
                peer.SendWithDeliveryEvent(data, (byte)channel, DeliveryMethod.ReliableOrdered, count);
                break;
            case Channel.Motion: peer.Send(data, (byte)channel, DeliveryMethod.Sequenced); break;
            default: peer.Send(data, 0, DeliveryMethod.Unreliable); break;
        }
    }

    public void Close(int link, string? reason)
    {
        if (!links.Remove(link, out var closed)) return;
        Span<byte> text = stackalloc byte[LongestReason];
        Encoding.UTF8.GetEncoder().Convert(reason, text, flush: true, out _, out var length, out _);
        if (closed.Peer is { } peer)
        {
            peer.Tag = null;
            peer.Disconnect(text[..length]);
        }
        else if (reason is null) closed.Request!.RejectForce();
        else closed.Request!.RejectForce(length > 0 ? text[..length] : end);
    }

    public int RoundTripMs(int link) => links.TryGetValue(link, out var found) ? found.Peer?.RoundTripTime ?? 0 : 0;
    public int WaitingBytes(int link) => links.TryGetValue(link, out var found) ? Volatile.Read(ref found.Waiting) : 0;

    /// Goes on in the background. A last sign ends each reliable channel; whoever has read both has everything
    /// and closes the link. Nobody is waited for who has been silent for a second, nor anybody longer than `Farewell`.
    public void Dispose()
    {
        if (disposed) return;
        disposed = true;
        leaving.Cancel();
        foreach (var link in links.Values)
        {
            if (link.Peer is not { ConnectionState: ConnectionState.Connected } peer) continue;
            peer.Send(end, (byte)Channel.Stream, DeliveryMethod.ReliableOrdered);
            peer.Send(end, (byte)Channel.Bulk, DeliveryMethod.ReliableOrdered);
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
            while (Environment.TickCount64 < Volatile.Read(ref closeBy) && SomebodyListens(manager)) await Task.Delay(5);
            manager.Stop(sendDisconnectMessages: true);
        });
    }

    public void Hurry(TimeSpan within)
    {
        Volatile.Write(ref closeBy, Environment.TickCount64 + (long)within.TotalMilliseconds - SocketEnd);
        release.Wait(within);
    }

    static bool SomebodyListens(NetManager manager)
    {
        var left = new List<NetPeer>();
        manager.GetPeers(left, ConnectionState.Connected | ConnectionState.ShutdownRequested);
        return left.Exists(static each => each.TimeSinceLastPacket < Deaf);
    }

    void ThrowOut(Link link)
    {
        if (!links.ContainsKey(link.Id)) return;
        counters.Count(Drop.Flood);
        Close(link.Id, "");
        events.Closed(link.Id, LinkEnd.Kicked, "");
    }

    void INetEventListener.OnConnectionRequest(ConnectionRequest request)
    {
        if (disposed) return;
        // A client answers nobody: a stranger's words would pass for its server's.
        if (!listens || manager!.GetPeersCount(ConnectionState.Any) >= MostPeers)
        {
            counters.Count(Drop.TooManyWaiting);
            request.RejectForce();
            return;
        }
        // A repeated knock that crosses our answer comes as a new request.
        if (links.Values.Any(each => request.RemoteEndPoint.Equals(each.Peer))) request.RejectForce();
        else
        {
            // Reading takes it out.
            var knock = request.Data.GetRemainingBytesSpan();
            if (knock.Length < PlainLayer.Stamp)
            {
                request.RejectForce();
                return;
            }
            var link = new Link(++lastLink) { Request = request };
            links.Add(link.Id, link);
            events.Requested(link.Id, knock[PlainLayer.Stamp..]);
            if (disposed) request.RejectForce();
            else if (links.ContainsKey(link.Id) && (link.Peer ?? Accept(link)).ConnectionState != ConnectionState.Connected)
            {
                // It has gone already, and its end may have been told before there was a link.
                links.Remove(link.Id);
                events.Closed(link.Id, LinkEnd.Silent, "");
            }
        }
    }

    /// Only with the first word for it, or when it may wait: whoever is refused at once gets one datagram back and leaves
    /// nothing behind, so that knocks under false addresses neither fill the server nor bother those who live there.
    NetPeer Accept(Link link)
    {
        link.Peer = link.Request!.Accept();
        link.Peer.Tag = link;
        return link.Peer;
    }

    void INetEventListener.OnPeerConnected(NetPeer peer)
    {
        // A server has met it with its request already.
        if (listens || disposed) return;
        var link = new Link(++lastLink) { Peer = peer };
        peer.Tag = link;
        links.Add(link.Id, link);
        events.Opened(link.Id);
    }

    void INetEventListener.OnPeerDisconnected(NetPeer peer, DisconnectInfo info)
    {
        if (disposed) return;
        if (peer.Tag is Link link) links.Remove(link.Id);
        else if (lastLink > 0 || IsStamped(peer, info)) return;
        var end = info.Reason switch
        {
            DisconnectReason.RemoteConnectionClose or DisconnectReason.ConnectionRejected or DisconnectReason.Reconnect => LinkEnd.Left,
            DisconnectReason.Timeout or DisconnectReason.PeerNotFound => LinkEnd.Silent,
            _ => LinkEnd.Unreachable,
        };
        events.Closed((peer.Tag as Link)?.Id ?? 0, end, info.AdditionalData is { } data ? Encoding.UTF8.GetString(data.GetRemainingBytesSpan()).TrimEnd('\0') : "");
    }

    /// The server wants to see the stamp that it has just sent.
    bool IsStamped(NetPeer server, DisconnectInfo info)
    {
        if (knock is null || info.Reason != DisconnectReason.ConnectionRejected || info.AdditionalData is not { AvailableBytes: PlainLayer.Stamp + 1 } data || data.PeekByte() != PlainLayer.ComeBack) return false;
        data.GetRemainingBytesSpan()[1..].CopyTo(knock);
        layer!.Connect(new(server.Address, server.Port), knock);
        knock = null;
        return true;
    }

    void INetEventListener.OnNetworkReceive(NetPeer peer, NetPacketReader reader, byte channel, DeliveryMethod method)
    {
        if (disposed || peer.Tag is not Link link) return;
        if (listens && ++link.Messages > FarTooMany)
        {
            ThrowOut(link);
            return;
        }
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
            SocketLayer trying = trust is null ? new PlainLayer(counters, listens: false) : new DtlsClientLayer(trust, counters);
            var dialling = Prepare(trying, ipv6);
            if (!dialling.Start(IPAddress.Any, IPAddress.IPv6Any, 0)) return null;
            if (trying is not DtlsClientLayer shaking || await shaking.ShakeHands(to, leaving.Token))
            {
                trying.Connect(to, request);
                layer = trying;
                return dialling;
            }
            dialling.Stop(sendDisconnectMessages: false);
        }
        return null;
    }

    /// IPv4 first: every server listens there.
    async Task<IPAddress?> Find(string host)
    {
        if (IPAddress.TryParse(host, out var literal)) return literal;
        try
        {
            var found = await Dns.GetHostAddressesAsync(host).WaitAsync(leaving.Token);
            return found.FirstOrDefault(static each => each.AddressFamily == AddressFamily.InterNetwork) ?? found.FirstOrDefault();
        }
        catch (Exception error) when (error is SocketException or ArgumentException or OperationCanceledException) { return null; }
    }

    NetManager Prepare(SocketLayer layer, bool ipv6)
    {
        var made = new NetManager(this, layer)
        {
            ChannelsCount = 3,
            MtuOverride = ITransport.Datagram,
            MaxFragmentsCount = Fragments,
            DisconnectTimeout = (int)settings.SilenceLimit.TotalMilliseconds,
            ReconnectDelay = 400,
            MaxConnectAttempts = settings.ConnectAttempts,
            AutoRecycle = true,
            IPv6Enabled = ipv6,
            UnsyncedDeliveryEvent = true,
        };
        layer.Manager = made;
        return made;
    }

    /// Takes one from a client's share of this frame, on the socket's thread. Says whether there was one: what is too much counts as lost on its way.
    internal static bool SpendShare(IPEndPoint from) => from is not NetPeer { Tag: Link { Request: not null } link } || Interlocked.Increment(ref link.Datagrams) <= MostDatagrams;

    /// Whoever may only wait has not been told anything yet.
    internal static bool IsGuest(IPEndPoint from) => from is NetPeer { ConnectionState: ConnectionState.Connected, Tag: Link { IsGuest: true } };

    sealed class Link(int id)
    {
        /// Since the last frame.
        public int Datagrams, Messages;

        /// Reliable bytes under way, and those sent since they were last counted.
        public int Waiting, Uncounted;

        /// Which reliable channels the other side has ended.
        public int Ended;
        public int Id => id;

        /// On a server: what it came with, and nothing else until it is accepted.
        public ConnectionRequest? Request { get; init; }
        public NetPeer? Peer { get; set; }
        public bool IsGuest { get; set; }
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
