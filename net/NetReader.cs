using System.Buffers.Binary;
using System.Numerics;
using System.Text;
using System.Text.Unicode;

namespace Pelmora.Net;

/// Reads what `NetWriter` wrote. Every call says whether the value was there and whole; none ever throws.
public ref struct NetReader(ReadOnlySpan<byte> data)
{
    ReadOnlySpan<byte> rest = data;

    public readonly int Remaining => rest.Length;
    public readonly bool AtEnd => rest.IsEmpty;

    public bool Byte(out byte value)
    {
        value = 0;
        if (!Take(1, out var bytes)) return false;
        value = bytes[0];
        return true;
    }

    /// Only 0 and 1 count.
    public bool Bool(out bool value)
    {
        var read = Byte(out var number) && number <= 1;
        value = number == 1;
        return read;
    }

    public bool UInt16(out ushort value)
    {
        var read = Take(2, out var bytes);
        value = read ? BinaryPrimitives.ReadUInt16LittleEndian(bytes) : (ushort)0;
        return read;
    }

    public bool UInt32(out uint value)
    {
        var read = Take(4, out var bytes);
        value = read ? BinaryPrimitives.ReadUInt32LittleEndian(bytes) : 0;
        return read;
    }

    public bool UInt64(out ulong value)
    {
        var read = Take(8, out var bytes);
        value = read ? BinaryPrimitives.ReadUInt64LittleEndian(bytes) : 0;
        return read;
    }

    public bool Int64(out long value)
    {
        var read = UInt64(out var bits);
        value = (long)bits;
        return read;
    }

    /// Any float, also one that is not finite: the receiver decides what it means.
    public bool Float(out float value)
    {
        var read = Take(4, out var bytes);
        value = read ? BinaryPrimitives.ReadSingleLittleEndian(bytes) : 0;
        return read;
    }

    public bool Vector2(out Vector2 value)
    {
        value = default;
        return Float(out value.X) && Float(out value.Y);
    }

    public bool Vector3(out Vector3 value)
    {
        value = default;
        return Float(out value.X) && Float(out value.Y) && Float(out value.Z);
    }

    public bool Packed(out ulong value)
    {
        value = 0;
        for (var shift = 0; shift < 64; shift += 7)
        {
            if (!Byte(out var part) || shift == 63 && part > 1) return false;
            value |= (ulong)(part & 0x7F) << shift;
            if (part < 0x80) return true;
        }
        return false;
    }

    public bool Packed32(out uint value)
    {
        var read = Packed(out var wide) && wide <= uint.MaxValue;
        value = read ? (uint)wide : 0;
        return read;
    }

    /// A count and so many bytes, at most `most`. They are valid as long as the message is.
    public bool Bytes(out ReadOnlySpan<byte> value, int most = int.MaxValue)
    {
        value = default;
        return Packed(out var count) && count <= (ulong)most && count <= (ulong)rest.Length && Take((int)count, out value);
    }

    /// UTF-8 of at most `most` bytes. Broken UTF-8 does not count as text.
    public bool Text(out string value, int most = int.MaxValue)
    {
        value = "";
        if (!Bytes(out var bytes, most) || !Utf8.IsValid(bytes)) return false;
        value = Encoding.UTF8.GetString(bytes);
        return true;
    }

    public bool MaybeBytes(out byte[]? value, int most = int.MaxValue)
    {
        value = null;
        if (!Bool(out var there)) return false;
        if (!there) return true;
        if (!Bytes(out var bytes, most)) return false;
        value = bytes.ToArray();
        return true;
    }

    public bool MaybeText(out string? value, int most = int.MaxValue)
    {
        value = null;
        if (!Bool(out var there)) return false;
        return !there || Text(out value, most);
    }

    /// All that is left.
    public ReadOnlySpan<byte> Rest()
    {
        var all = rest;
        rest = default;
        return all;
    }

    bool Take(int count, out ReadOnlySpan<byte> bytes)
    {
        bytes = default;
        if (count > rest.Length) return false;
        bytes = rest[..count];
        rest = rest[count..];
        return true;
    }
}
