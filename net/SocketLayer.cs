using System.Net;
using LiteNetLib;
using LiteNetLib.Layers;

namespace Pelmora.Net;

/// Stands between the library and its socket.
abstract class SocketLayer(int overhead) : PacketLayerBase(overhead)
{
    readonly Lock connecting = new();

    /// The library knocks before it notes whom it has knocked at. A server on the same machine can answer in between,
    /// and would be told that nobody is here: so answers wait until the note is made.
    public void Connect(NetManager through, IPEndPoint to, byte[] request)
    {
        lock (connecting) through.Connect(to, request);
    }

    public sealed override void ProcessInboundPacket(ref IPEndPoint from, ref byte[] data, ref int length)
    {
        lock (connecting) { }
        length = Math.Max(0, TakeIn(from, data, length));
    }

    /// Gives the length of what is for the library; it stands at the beginning of `data`.
    protected abstract int TakeIn(IPEndPoint from, byte[] data, int length);
}
