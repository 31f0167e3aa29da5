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

    /// New keys, the change to them, and the first word with them.
    const int EndOfHandshake = 3;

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

    /// Of a handshake only the end may still be wanted, and that comes in several records together. The library keeps those behind one
    /// that it can't read, and would take them for the datagrams that come next.
    static bool IsRecord(ReadOnlySpan<byte> datagram)
    {
        for (var together = datagram.Length > Header && datagram[4] == 0 ? EndOfHandshake : 1; together > 0 && datagram.Length > Header; together--)
        {
            var length = Header + (datagram[11] << 8 | datagram[12]);
            if (datagram[0] is < 20 or > ApplicationData || datagram[1] != 254 || datagram[2] != 253 || datagram[3] != 0 || length > datagram.Length
                || (datagram[4] == 0 ? datagram[0] == ApplicationData : datagram[4] != 1 || length <= Overhead)) return false;
            if (length == datagram.Length) return true;
            datagram = datagram[length..];
        }
        return false;
    }
}
