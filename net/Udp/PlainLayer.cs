using System.Buffers.Binary;
using System.Net;
using System.Runtime.CompilerServices;
using System.Security.Cryptography;
using LiteNetLib;

namespace Pelmora.Net;

/// Lets almost everything through, but notices clients that expect encryption: the usual set-up mistake. A server answers first knocks
/// here, with so little work that a flood of them slows down nobody.
sealed class PlainLayer(NetCounters counters, bool listens) : SocketLayer(counters, 0)
{
    /// A knock's own words begin with the stamp that the server gave to this address, or with zeros. Behind encryption nobody reads it:
    /// there the handshake has shown as much.
    public const int Stamp = 8;

    /// Stands before a stamp.
    public const byte ComeBack = 1;

    /// The library's own numbers, and how its packets begin.
    const int Welcome = 7, Farewell = 8, UnknownLink = 15;
    const int TimeInKnock = 5, AddressLength = 17, Time = 8;

    readonly byte[] seal = RandomNumberGenerator.GetBytes(32);

    /// When each link began, as its client has told it.
    readonly ConditionalWeakTable<IPEndPoint, StrongBox<long>> begun = [];

    protected override int TakeIn(IPEndPoint from, byte[] data, int length)
    {
        if (length == 0) return 0;
        var packet = data.AsSpan(0, length);
        if (from is NetPeer { ConnectionState: ConnectionState.Connected })
        {
            if (EndsLink(from, packet)) return 0;
        }
        else if (listens && IsKnock(packet) && !(IsStamped(from, packet) && Hear(from, returns: true))) return 0;
        if (length < 2 || data[0] != 22 || data[1] != 254) return length;
        Counters.Count(Drop.EncryptedOnPlain);
        return 0;
    }

    protected override void TakeOut(IPEndPoint to, byte[] data, ref int offset, ref int length)
    {
        if ((data[offset] & 31) == Welcome && length >= 9) begun.AddOrUpdate(to, new(BinaryPrimitives.ReadInt64LittleEndian(data.AsSpan(offset + 1))));
    }

    /// Anybody can write these under a player's address. Only the repetition of a link's own knock is answered.
    bool EndsLink(IPEndPoint from, ReadOnlySpan<byte> packet) => (packet[0] & 31) == UnknownLink
        || IsKnock(packet) && (packet.Length < TimeInKnock + Time || !begun.TryGetValue(from, out var own) || own.Value != BinaryPrimitives.ReadInt64LittleEndian(packet[TimeInKnock..]));

    /// Whoever gives an address that is not its own never reads its stamp, so it gets in nowhere and nobody else gets our answers.
    bool IsStamped(IPEndPoint from, ReadOnlySpan<byte> knock)
    {
        var at = knock.Length > AddressLength ? AddressLength + 1 + knock[AddressLength] : knock.Length;
        if (knock.Length < at + Stamp) return false;
        Span<byte> address = stackalloc byte[18], stamp = stackalloc byte[HMACSHA256.HashSizeInBytes];
        from.Address.MapToIPv6().TryWriteBytes(address, out _);
        BinaryPrimitives.WriteUInt16LittleEndian(address[16..], (ushort)from.Port);
        HMACSHA256.HashData(seal, address, stamp);
        stamp = stamp[..Stamp];
        if (knock.Slice(at, Stamp).SequenceEqual(stamp)) return true;
        if (Hear(from, returns: false)) SendRaw([Farewell, .. knock.Slice(TimeInKnock, Time), ComeBack, .. stamp], from);
        return false;
    }
}
