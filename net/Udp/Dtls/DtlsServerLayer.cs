using System.Collections.Concurrent;
using System.Net;
using LiteNetLib;
using Org.BouncyCastle.Tls;

namespace Pelmora.Net.Dtls;

/// Shakes hands with many. Nobody is remembered before he has shown that he can be reached at his address.
sealed class DtlsServerLayer : DtlsLayer
{
    const int MostHandshakes = 16;
    const int MostLinks = 256;
    const long Forgotten = 14_000;

    /// Whoever means it has shaken hands after so many ms.
    const long Shaken = 500;

    /// A client hello in one datagram: record and message header, version, then 32 random bytes.
    const int RandomAt = 27;
    const int RandomLength = 32;
    const int SessionAt = RandomAt + RandomLength;

    readonly ServerCredentials credentials;
    readonly DtlsVerifier verifier;
    readonly ConcurrentDictionary<(IPAddress, int), DtlsLink> links = new();
    int handshakes;
    long nextSweep;

    public DtlsServerLayer(ServerCredentials credentials, NetCounters counters) : base(counters)
    {
        this.credentials = credentials;
        verifier = new(credentials.Crypto);
    }

    /// Links whose client has long gone are forgotten.
    public override void Read()
    {
        base.Read();
        var now = Environment.TickCount64;
        if (now < nextSweep) return;
        nextSweep = now + 1000;
        foreach (var (address, link) in links)
            if (now - link.LastUse > Forgotten) links.TryRemove(new(address, link));
    }

    protected override DtlsLink? Find(IPEndPoint address) => links.GetValueOrDefault((address.Address, address.Port));

    protected override int TakeIn(IPEndPoint from, byte[] data, int length)
    {
        var link = Find(from);
        var datagram = data.AsSpan(0, length);
        // From a known address a new hello is a client that has been started anew; the same one again is only a late copy.
        if (IsHello(datagram) && !(link is not null && datagram.Slice(RandomAt, RandomLength).SequenceEqual(link.HelloRandom))) Greet(from, datagram);
        else if (link is null) Counters.Count(Drop.BadRecord);
        else if (!link.IsOpen) link.Feed(datagram);
        else if (!IsHello(datagram))
        {
            link.IsVisitor = from is NetPeer { ConnectionState: ConnectionState.Connected };
            // Who has only shaken hands has nothing to say but a knock.
            if (link.IsVisitor || Hear(from, returns: true)) return Unprotect(link, data, length);
        }
        return 0;
    }

    /// The first hello is answered with a cookie, and only the second one, which brings it back, begins something.
    void Greet(IPEndPoint from, ReadOnlySpan<byte> hello)
    {
        if (!Hear(from, BringsCookie(hello))) return;
        var to = new IPEndPoint(from.Address, from.Port);
        byte[] id = [.. to.Address.GetAddressBytes(), (byte)to.Port, (byte)(to.Port >> 8)];
        DtlsRequest? request;
        try { request = verifier.VerifyRequest(id, hello.ToArray(), 0, hello.Length, new CookieSender(this, to)); }
        catch (IOException) { request = null; }
        if (request is null) return;
        if (!HasTime(to.Address))
        {
            // It will knock again.
            Counters.Count(Drop.TooManyWaiting);
            return;
        }
        // Strangers go first: in a moment in which this machine stands still, who plays may be the one who has been silent for longest.
        if (links.Count >= MostLinks) GiveUp(links.MinBy(static each => (each.Value.IsVisitor, each.Value.LastUse)));
        Interlocked.Increment(ref handshakes);
        var link = new DtlsLink(this, to) { HelloRandom = hello.Slice(RandomAt, RandomLength).ToArray() };
        links[(to.Address, to.Port)] = link;
        new Thread(() => Accept(link, to, request)) { IsBackground = true, Name = "DTLS handshake" }.Start();
    }

    static bool BringsCookie(ReadOnlySpan<byte> hello)
    {
        var cookieAt = SessionAt + 1 + (hello.Length > SessionAt ? hello[SessionAt] : 0);
        return hello.Length > cookieAt && hello[cookieAt] > 0;
    }

    /// Half of the time is for others. Where a handshake must end for this one, it is the oldest of the address that has begun most;
    /// a newcomer's own address loses only what should long have ended.
    bool HasTime(IPAddress newcomer)
    {
        var begun = links.Where(static each => !each.Value.IsOpen).ToLookup(static each => each.Key.Item1);
        var mostOfOne = begun[newcomer].Count() >= MostHandshakes / 2;
        if (!mostOfOne && Volatile.Read(ref handshakes) < MostHandshakes) return true;
        var most = mostOfOne ? begun[newcomer] : begun.MaxBy(static each => (each.Count(), -each.Min(static one => one.Value.LastUse)));
        if (most is null) return false;
        var oldest = most.MinBy(static each => each.Value.LastUse);
        if (oldest.Key.Item1.Equals(newcomer) && Environment.TickCount64 - oldest.Value.LastUse < Shaken) return false;
        GiveUp(oldest);
        return true;
    }

    void GiveUp(KeyValuePair<(IPAddress, int), DtlsLink> link)
    {
        link.Value.GiveUp();
        links.TryRemove(link);
    }

    void Accept(DtlsLink link, IPEndPoint to, DtlsRequest request)
    {
        try { link.Open(new DtlsServerProtocol().Accept(new ServerRole(credentials), link, request)); }
        catch (Exception)
        {
            // Whatever the other side did wrong, it costs only itself.
            Counters.Count(Drop.HandshakeFailed);
            links.TryRemove(new((to.Address, to.Port), link));
        }
        finally { Interlocked.Decrement(ref handshakes); }
    }

    static bool IsHello(ReadOnlySpan<byte> datagram) =>
        datagram.Length >= RandomAt + RandomLength && datagram[0] == 22 && datagram[1] == 254 && datagram[3] == 0 && datagram[4] == 0 && datagram[13] == 1;

    sealed class CookieSender(DtlsLayer layer, IPEndPoint to) : DatagramSender
    {
        public int GetSendLimit() => 1200;
        public void Send(byte[] buffer, int offset, int length) => layer.SendRaw(buffer.AsSpan(offset, length), to);
        public void Send(ReadOnlySpan<byte> buffer) => layer.SendRaw(buffer, to);
    }
}
