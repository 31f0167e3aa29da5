using System.Net;

namespace Pelmora.Net;

/// Lets everything through, but notices clients that expect encryption: the usual set-up mistake.
sealed class PlainLayer(NetCounters counters) : SocketLayer(0)
{
    protected override int TakeIn(IPEndPoint from, byte[] data, int length)
    {
        if (length < 2 || data[0] != 22 || data[1] != 254) return length;
        counters.Count(Drop.EncryptedOnPlain);
        return 0;
    }
}
