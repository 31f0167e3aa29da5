using System.Numerics;
using System.Text;

namespace Pelmora.Net;

public delegate bool ReadValue<T>(ref NetReader reader, out T value);

/// How a replicated value travels. `Fit` brings a value that does not fit the format into one that does.
public sealed record ValueFormat<T>(T Initial, Action<NetWriter, T> Write, ReadValue<T> Read, Func<T, T>? Fit = null);

public static class Formats
{
    public static readonly ValueFormat<byte> Byte =
        new(0, static (writer, value) => writer.Byte(value), static (ref NetReader reader, out byte value) => reader.Byte(out value));

    public static readonly ValueFormat<uint> UInt32 =
        new(0, static (writer, value) => writer.UInt32(value), static (ref NetReader reader, out uint value) => reader.UInt32(out value));

    public static readonly ValueFormat<Vector2> Vector2 =
        new(default, static (writer, value) => writer.Vector2(value), static (ref NetReader reader, out Vector2 value) => reader.Vector2(out value));

    /// A text that takes `size` bytes at most, three of them for itself. A longer one becomes the empty text, never a cut one.
    public static ValueFormat<string> Text(int size)
    {
        var most = size - 3;
        return new("", static (writer, value) => writer.Text(value),
            (ref NetReader reader, out string value) => reader.Text(out value, most),
            value => FitText(value, size));
    }

    /// For the texts inside calls and records.
    public static string FitText(string value, int size) => Encoding.UTF8.GetByteCount(value) <= size - 3 ? value : "";
}
