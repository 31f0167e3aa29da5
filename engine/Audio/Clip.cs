using System.Buffers.Binary;
using System.Runtime.InteropServices;

namespace Pelmora.Engine.Audio;

/// A recorded sound. One from a file knows its length at once and reads its samples when it is first heard.
public sealed class Clip
{
    public const int UsualRate = 22_050;

    readonly Func<float[]> read;
    float[]? samples;

    Clip(int count, int channels, int rate, Func<float[]> read)
    {
        Count = count;
        Channels = channels;
        Rate = rate;
        this.read = read;
    }

    public string Name { get; set; } = "";

    /// In seconds.
    public float Length => (float)Count / Rate;

    public int Rate { get; }
    public int Channels { get; }

    /// Samples of one channel.
    internal int Count { get; }
    internal float[] Samples => samples ??= read();

    /// One channel, each sample from -1 to 1.
    public static Clip FromSamples(float[] samples, int rate = UsualRate) => new(samples.Length, 1, rate, () => samples);

    /// `open` gives the bytes of a WAV file with 16-bit samples in one or two channels each time it is called.
    public static Clip FromWav(Func<Stream> open, string name = "")
    {
        using var file = open();
        var (channels, rate, start, length) = Header(file);
        return new(length / 2 / channels, channels, rate, () => Read(open, start, length)) { Name = name };
    }

    static float[] Read(Func<Stream> open, long start, int length)
    {
        using var file = open();
        file.Position = start;
        var bytes = new byte[length];
        file.ReadExactly(bytes);
        var whole = MemoryMarshal.Cast<byte, short>(bytes);
        var samples = new float[whole.Length];
        for (var i = 0; i < samples.Length; i++) samples[i] = whole[i] / 32768f;
        return samples;
    }

    static (int Channels, int Rate, long Start, int Length) Header(Stream file)
    {
        Span<byte> head = stackalloc byte[16];
        file.ReadExactly(head[..12]);
        if (!head[..4].SequenceEqual("RIFF"u8) || !head[8..12].SequenceEqual("WAVE"u8)) throw new InvalidDataException("This is no WAV file.");
        var (channels, rate) = (0, 0);
        while (true)
        {
            file.ReadExactly(head[..8]);
            var length = BinaryPrimitives.ReadInt32LittleEndian(head[4..]);
            if (length < 0 || file.Position + length > file.Length) throw new InvalidDataException("The WAV file is cut off.");
            var next = file.Position + length + (length & 1);
            if (head[..4].SequenceEqual("fmt "u8))
            {
                file.ReadExactly(head);
                channels = BinaryPrimitives.ReadInt16LittleEndian(head[2..]);
                rate = BinaryPrimitives.ReadInt32LittleEndian(head[4..]);
                if (BinaryPrimitives.ReadInt16LittleEndian(head) != 1 || BinaryPrimitives.ReadInt16LittleEndian(head[14..]) != 16 || channels is not (1 or 2) || rate <= 0)
                    throw new InvalidDataException("Only WAV files with 16-bit samples in one or two channels are read.");
            }
            if (head[..4].SequenceEqual("data"u8) && channels > 0) return (channels, rate, file.Position, length - length % (2 * channels));
            file.Position = next;
        }
    }
}
