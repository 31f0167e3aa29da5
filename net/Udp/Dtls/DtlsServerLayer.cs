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

    /// Who plays is heard at least once a second. After so many ms his address may belong to a program that was started anew; the looks
    /// that must follow take a second and a half.
    const long Silent = 1000;
    const int SilentLooks = 75;

    /// A client hello in one datagram: record and message header, version, then 32 random bytes.
    const int RandomAt = 27;
    const int RandomLength = 32;
    const int SessionAt = RandomAt + RandomLength;

    readonly ServerCredentials credentials;
    readonly DtlsVerifier verifier;

    /// Those who are shaking hands, and those who have.
    readonly ConcurrentDictionary<(IPAddress, int), DtlsLink> begun = new(), links = new();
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
            if (now - link.LastHeard > Forgotten) links.TryRemove(new(address, link));
    }

    protected override DtlsLink? Find(IPEndPoint address) => links.GetValueOrDefault((address.Address, address.Port));

    protected override int TakeIn(IPEndPoint from, byte[] data, int length)
    {
        var (link, shaking) = (Find(from), begun.GetValueOrDefault((from.Address, from.Port)));
        var datagram = data.AsSpan(0, length);
        if (IsHello(datagram))
        {
            // The same one again is a late copy, or was not answered in time; another one is a client that has been started anew.
            var random = datagram.Slice(RandomAt, RandomLength);
            if (shaking is not null && random.SequenceEqual(shaking.HelloRandom)) shaking.Feed(datagram);
            else if (link is null || !random.SequenceEqual(link.HelloRandom)) Greet(from, datagram);
        }
        else if (shaking is not null && (link is null || !IsData(datagram))) shaking.Feed(datagram);
        else if (link is null) Counters.Count(Drop.BadRecord);
        else
        {
            link.IsGuest = UdpTransport.IsGuest(from);
            if (link.IsGuest) return Unprotect(link, data, length);
            // Who has only shaken hands has nothing to say but a knock.
            if (Hear(from, returns: true) && Unprotect(link, data, length) is > 0 and var read && (from is NetPeer || IsKnock(data))) return read;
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
        Interlocked.Increment(ref handshakes);
        var link = new DtlsLink(this, to) { HelloRandom = hello.Slice(RandomAt, RandomLength).ToArray(), HasLastWord = true };
        begun.GetValueOrDefault((to.Address, to.Port))?.GiveUp();
        begun[(to.Address, to.Port)] = link;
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
        var addresses = begun.ToLookup(static each => each.Key.Item1);
        var mostOfOne = addresses[newcomer].Count() >= MostHandshakes / 2;
        if (!mostOfOne && Volatile.Read(ref handshakes) < MostHandshakes) return true;
        var most = mostOfOne ? addresses[newcomer] : addresses.MaxBy(static each => (each.Count(), -each.Min(static one => one.Value.LastHeard)));
        if (most is null) return false;
        var oldest = most.MinBy(static each => each.Value.LastHeard);
        if (oldest.Key.Item1.Equals(newcomer) && Environment.TickCount64 - oldest.Value.LastHeard < Shaken) return false;
        oldest.Value.GiveUp();
        begun.TryRemove(oldest);
        return true;
    }

    void Accept(DtlsLink link, IPEndPoint to, DtlsRequest request)
    {
        var address = (to.Address, to.Port);
        try
        {
            var secure = new DtlsServerProtocol().Accept(new ServerRole(credentials), link, request);
            if (!Vacate(address, link)) return;
            // Strangers go first: in a moment in which this machine stands still, who plays may be the one who has been silent for longest.
            if (links.Count >= MostLinks) links.TryRemove(links.MinBy(static each => (each.Value.IsGuest, each.Value.LastHeard)));
            link.Open(secure);
            links[address] = link;
            link.SendFlight();
        }
        catch (Exception)
        {
            // Whatever the other side did wrong, it costs only itself.
            Counters.Count(Drop.HandshakeFailed);
        }
        finally
        {
            begun.TryRemove(new(address, link));
            Interlocked.Decrement(ref handshakes);
        }
    }

    /// Somebody on the way can shake hands under a player's address, and waits here in vain; a player who has started anew waits for
    /// a moment. What is left of his former link ends, or the new one would speak for it. Says whether the address is free.
    bool Vacate((IPAddress, int) address, DtlsLink newcomer)
    {
        for (var (patience, looks) = (Environment.TickCount64 + Handshake.LimitMs, 0); links.TryGetValue(address, out var former); Thread.Sleep(20))
        {
            // So many looks: when this machine has stood still, what he said meanwhile is only just being read, or was lost in a flood.
            looks = Environment.TickCount64 - former.LastHeard > Silent ? looks + 1 : 0;
            if (looks > SilentLooks) break;
            if (newcomer.IsGivenUp || Environment.TickCount64 > patience) return false;
        }
        var peers = new List<NetPeer>();
        Manager.GetConnectedPeers(peers);
        foreach (var peer in peers)
            if (address.Equals((peer.Address, peer.Port))) Manager.DisconnectPeerForce(peer);
        return true;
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
