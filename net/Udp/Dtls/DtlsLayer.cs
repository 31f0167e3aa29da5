using System.Net;
using LiteNetLib;

namespace Pelmora.Net.Dtls;

/// DTLS 1.2 beneath the transport's own packets.
abstract class DtlsLayer(NetCounters counters) : SocketLayer(counters, Overhead)
{
    /// 13 bytes of header, 8 of the nonce and 16 of the tag: all that AES-GCM needs, and why no other cipher is offered.
    const int Overhead = 37;
    const int Header = 13;
    const int ApplicationData = 23;

    protected sealed override void TakeOut(IPEndPoint to, byte[] data, ref int offset, ref int length)
    {
        if (Find(to) is { IsOpen: true } link)
        {
            length = link.Protect(data.AsSpan(offset, length), data);
            offset = 0;
        }
        else length = 0;
    }

    protected abstract DtlsLink? Find(IPEndPoint address);

    /// What is plainly no record of ours is not worth a decryption.
    protected int Unprotect(DtlsLink link, byte[] data, int length)
    {
        var datagram = data.AsSpan(0, length);
        var read = 0;
        if (IsRecord(datagram))
        {
            try { read = link.Unprotect(datagram); }
            catch (IOException) { }
        }
        if (read <= 0 && IsData(datagram)) Counters.Count(Drop.BadRecord);
        return read;
    }

    protected static bool IsData(ReadOnlySpan<byte> datagram) => datagram.Length > 0 && datagram[0] == ApplicationData;

    static bool IsRecord(ReadOnlySpan<byte> datagram) =>
        datagram.Length > Header && datagram[0] is >= 20 and <= ApplicationData && datagram[1] == 254 && datagram[2] == 253 && datagram[3] == 0
        && (datagram[4] == 0 ? datagram[0] != ApplicationData
            : datagram[4] == 1 && datagram.Length > Overhead && (datagram[0] != ApplicationData || Header + (datagram[11] << 8 | datagram[12]) == datagram.Length));
}
