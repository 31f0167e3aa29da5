using System.Net;
using Org.BouncyCastle.Tls;

namespace Pelmora.Net.Dtls;

/// Knows one server, whose certificate it has checked.
sealed class DtlsClientLayer(ClientTrust trust, NetCounters counters) : DtlsLayer(counters)
{
    DtlsLink? link;
    IPEndPoint server = new(0, 0);

    /// Takes seconds when datagrams get lost. Says whether the server is the expected one and can be talked to.
    public Task<bool> ShakeHands(IPEndPoint to, CancellationToken leaving = default) => Task.Factory.StartNew(() =>
    {
        server = to;
        var shaking = link = new(this, to);
        using var givingUp = leaving.Register(shaking.GiveUp);
        try
        {
            shaking.Open(new DtlsClientProtocol().Connect(new ClientRole(trust), shaking));
            return true;
        }
        catch (Exception)
        {
            Counters.Count(Drop.HandshakeFailed);
            return false;
        }
    }, TaskCreationOptions.LongRunning);

    protected override DtlsLink? Find(IPEndPoint address) => link is not null && server.Port == address.Port && server.Address.Equals(address.Address) ? link : null;

    protected override int TakeIn(IPEndPoint from, byte[] data, int length)
    {
        if (Find(from) is not { } found) return 0;
        if (found.IsOpen) return Unprotect(found, data, length);
        found.Feed(data.AsSpan(0, length));
        return 0;
    }
}
