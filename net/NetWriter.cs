using System.Buffers.Binary;
using System.Numerics;
using System.Text;

namespace Pelmora.Net;

/// Writes little-endian bytes into a buffer that grows and is used again. Each call returns the writer, so that they chain.
public sealed class NetWriter(int capacity = 64)
{
    byte[] buffer = new byte[capacity];

    public int Length { get; private set; }
    public ReadOnlySpan<byte> Written => buffer.AsSpan(0, Length);

    public NetWriter Clear()
    {
        Length = 0;
        return this;
    }

    public NetWriter Byte(byte value)
    {
        Grow(1)[0] = value;
        return this;
    }

    public NetWriter Bool(bool value) => Byte(value ? (byte)1 : (byte)0);

    public NetWriter UInt16(ushort value)
    {
        BinaryPrimitives.WriteUInt16LittleEndian(Grow(2), value);
        return this;
    }

    public NetWriter UInt32(uint value)
    {
        BinaryPrimitives.WriteUInt32LittleEndian(Grow(4), value);
        return this;
    }

    public NetWriter UInt64(ulong value)
    {
        BinaryPrimitives.WriteUInt64LittleEndian(Grow(8), value);
        return this;
    }

    public NetWriter Int64(long value) => UInt64((ulong)value);

    public NetWriter Float(float value)
    {
        BinaryPrimitives.WriteSingleLittleEndian(Grow(4), value);
        return this;
    }

    public NetWriter Vector2(Vector2 value) => Float(value.X).Float(value.Y);
    public NetWriter Vector3(Vector3 value) => Float(value.X).Float(value.Y).Float(value.Z);

    /// Seven bits a byte, the lowest first: small numbers take one byte.
    public NetWriter Packed(ulong value)
    {
        for (; value >= 0x80; value >>= 7) Byte((byte)(value | 0x80));
        return Byte((byte)value);
    }

    /// The bytes alone, without their count.
    public NetWriter Raw(ReadOnlySpan<byte> value)
    {
        value.CopyTo(Grow(value.Length));
        return this;
    }

    /// The count, then the bytes.
    public NetWriter Bytes(ReadOnlySpan<byte> value) => Packed((ulong)value.Length).Raw(value);

    public NetWriter Text(string value)
    {
        var count = Encoding.UTF8.GetByteCount(value);
        Packed((ulong)count);
        Encoding.UTF8.GetBytes(value, Grow(count));
        return this;
    }

    /// One byte tells whether the value is there.
    public NetWriter MaybeBytes(byte[]? value) => value is null ? Bool(false) : Bool(true).Bytes(value);
    public NetWriter MaybeText(string? value) => value is null ? Bool(false) : Bool(true).Text(value);

    Span<byte> Grow(int count)
    {
        if (Length + count > buffer.Length) Array.Resize(ref buffer, Math.Max(buffer.Length * 2, Length + count));
        Length += count;
        return buffer.AsSpan(Length - count, count);
    }
}
