using Pelmora.Net;

namespace Pelmora.Village;

/// Reads a state of the village. A state that ends early or holds what is no number ends the reading with an invalid-data error.
ref struct StateReader(ReadOnlySpan<byte> data)
{
    NetReader rest = new(data);

    public readonly bool AtEnd => rest.AtEnd;

    public byte Byte()
    {
        Demand(rest.Byte(out var value));
        return value;
    }

    public bool Bool() => Byte() != 0;
    public sbyte SByte() => (sbyte)Byte();

    public ushort UInt16()
    {
        Demand(rest.UInt16(out var value));
        return value;
    }

    public int Int32()
    {
        Demand(rest.UInt32(out var value));
        return (int)value;
    }

    public float Float()
    {
        Demand(rest.Float(out var value) && float.IsFinite(value));
        return value;
    }

    public Vector2 Point() => new(Float(), Float());

    public QuarnItem Item()
    {
        var kind = (QuarnItem)Byte();
        Demand(ItemFacts.Known(kind), "There is no such item.");
        return kind;
    }

    public string Text()
    {
        Demand(rest.Text(out var value));
        return value;
    }

    public static void Demand(bool holds, string text = "The village's state ends early.")
    {
        if (!holds) throw new InvalidDataException(text);
    }
}
