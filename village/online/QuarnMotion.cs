using System.Buffers.Binary;

namespace Pelmora.Village;

/// The movement channel's two packets: a guest's last inputs, and the residents that a guest may see. Everything that
/// comes in is checked before it changes anything; nothing here allocates for a packet.
public static partial class QuarnMotion
{
    public const int Hz = 30;
    public const float Step = 1f / Hz;

    /// How many inputs every packet repeats at least, and at most.
    public const int Repeat = 4, RecoveryHistory = 36;

    /// Slots of the rings of inputs.
    public const int History = 128;
    public const int MaxHobrins = 48;
    public const int MaxDeferredTicks = 24, MaxStepsPerTick = 3;
    public const int Header = 20, Row = 12, InputHeader = 10;
    public const byte Version = 2;

    /// A direction as it travels; nothing means no input.
    public readonly record struct Axis(sbyte x, sbyte y)
    {
        public bool IsNone => x == 0 && y == 0;

        public Vector2 Direction
        {
            get
            {
                var way = new Vector2(x / 127f, y / 127f);
                return way.LengthSquared() > 1 ? Vector2.Normalize(way) : way;
            }
        }

        /// Half a push of a stick stays half a push.
        public static Axis Of(Vector2 v)
        {
            if (v.LengthSquared() > 1) v = Vector2.Normalize(v);
            return new((sbyte)MathF.Round(v.X * 127), (sbyte)MathF.Round(v.Y * 127));
        }
    }

    /// `end` and `speed` are the guest's prediction; `at` is when the input was sent, or first arrived.
    public record struct Input(int seq, Axis axis, Vector2 end, float speed, double at);

    public record struct Pose(int id, int tick, Vector2 at, Vector2 face, bool moving);

    public static void PutInt(Span<byte> b, int p, int n) => BinaryPrimitives.WriteInt32LittleEndian(b[p..], n);
    public static int GetInt(ReadOnlySpan<byte> b, int p) => BinaryPrimitives.ReadInt32LittleEndian(b[p..]);

    /// The newest input first. Returns the length.
    public static int WriteInputs(Span<byte> data, Input[] ring, int seq, int epoch, int repeat)
    {
        var count = Math.Min(seq, Math.Clamp(repeat, 1, RecoveryHistory));
        data[0] = Version;
        PutInt(data, 1, seq);
        data[5] = (byte)count;
        PutInt(data, 6, epoch);
        for (var k = 0; k < count; k++)
        {
            var axis = ring[(seq - k) % History].axis;
            data[InputHeader + 2 * k] = (byte)axis.x;
            data[InputHeader + 2 * k + 1] = (byte)axis.y;
        }
        return InputHeader + 2 * count;
    }

    public static void BeginState(Span<byte> b, int tick, int count, int epoch)
    {
        b[0] = Version;
        PutInt(b, 1, tick);
        b[9] = (byte)count;
        PutInt(b, 10, epoch);
    }

    public static bool ReadHeader(ReadOnlySpan<byte> b, int epoch, out int tick, out int ack, out int count)
    {
        tick = ack = count = 0;
        if (b.Length < Header || b[0] != Version || GetInt(b, 10) != epoch) return false;
        (tick, ack, count) = (GetInt(b, 1), GetInt(b, 5), b[9]);
        return tick > 0 && ack >= 0 && count <= MaxHobrins && b.Length == Header + Row * count;
    }

    public static void WriteRow(Span<byte> b, int i, in Pose p)
    {
        var row = b.Slice(Header + Row * i, Row);
        var face = Axis.Of(p.face);
        row[0] = (byte)p.id;
        BinaryPrimitives.WriteSingleLittleEndian(row[1..], p.at.X);
        BinaryPrimitives.WriteSingleLittleEndian(row[5..], p.at.Y);
        row[9] = (byte)face.x;
        row[10] = (byte)face.y;
        row[11] = p.moving ? (byte)1 : (byte)0;
    }

    /// False when the row is to be skipped.
    public static bool ReadRow(ReadOnlySpan<byte> b, int i, int tick, out Pose pose)
    {
        var row = b.Slice(Header + Row * i, Row);
        var at = new Vector2(BinaryPrimitives.ReadSingleLittleEndian(row[1..]), BinaryPrimitives.ReadSingleLittleEndian(row[5..]));
        pose = new(row[0], tick, at, new Axis((sbyte)row[9], (sbyte)row[10]).Direction, row[11] != 0);
        return row[0] is >= 1 and <= MaxHobrins && at.X is >= 0 and < 65536 && at.Y is >= 0 and < 65536 && row[11] <= 1;
    }
}
