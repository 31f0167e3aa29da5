using System.Net;
using LiteNetLib.Layers;

namespace Pelmora.Net;

/// Lets everything through, but notices clients that expect encryption: the usual set-up mistake.
sealed class PlainLayer(NetCounters counters) : PacketLayerBase(0)
{
    public override void ProcessInboundPacket(ref IPEndPoint from, ref byte[] data, ref int length)
    {
        if (length < 2 || data[0] != 22 || data[1] != 254) return;
        counters.Count(Drop.EncryptedOnPlain);
        length = 0;
    }

    public override void ProcessOutBoundPacket(ref IPEndPoint to, ref byte[] data, ref int offset, ref int length) { }
}
