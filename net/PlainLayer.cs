using System.Buffers.Binary;
using System.Net;
using System.Runtime.CompilerServices;
using LiteNetLib;

namespace Pelmora.Net;

/// Lets almost everything through, but notices clients that expect encryption: the usual set-up mistake.
sealed class PlainLayer(NetCounters counters) : SocketLayer(counters, 0)
{
    const int Welcome = 7, UnknownLink = 15;

    /// When each link began, as its client has told it.
    readonly ConditionalWeakTable<IPEndPoint, StrongBox<long>> begun = [];

    protected override int TakeIn(IPEndPoint from, byte[] data, int length)
    {
        if (length > 0 && from is NetPeer { ConnectionState: ConnectionState.Connected } && EndsLink(from, data.AsSpan(0, length))) return 0;
        if (length < 2 || data[0] != 22 || data[1] != 254) return length;
        Counters.Count(Drop.EncryptedOnPlain);
        return 0;
    }

    protected override void TakeOut(IPEndPoint to, byte[] data, ref int offset, ref int length)
    {
        if ((data[offset] & 31) == Welcome && length >= 9) begun.AddOrUpdate(to, new(BinaryPrimitives.ReadInt64LittleEndian(data.AsSpan(offset + 1))));
    }

    /// Anybody can write these under a player's address. Only the repetition of a link's own knock is answered.
    bool EndsLink(IPEndPoint from, ReadOnlySpan<byte> packet) => (packet[0] & 31) switch
    {
        UnknownLink => true,
        Knock => packet.Length < 13 || !begun.TryGetValue(from, out var own) || own.Value != BinaryPrimitives.ReadInt64LittleEndian(packet[5..]),
        _ => false,
    };
}
