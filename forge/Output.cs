using System.Buffers.Binary;
using System.Text;
using SkiaSharp;

namespace Pelmora.Forge;

/// Where a product puts what it made. Names are the game's resource paths with an ending: "UI/Observatory.png".
sealed class Output(string folder)
{
    readonly List<string> names = [];

    public IReadOnlyList<string> Names => names;

    public void Bytes(string name, ReadOnlySpan<byte> bytes)
    {
        var file = Path.Combine(folder, name);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        var partial = $"{file}.{Environment.ProcessId}.partial";
        using (var stream = File.Create(partial)) stream.Write(bytes);
        File.Move(partial, file, overwrite: true);
        lock (names) names.Add(name);
    }

    public void Text(string name, string text) => Bytes(name, Encoding.UTF8.GetBytes(text));

    public void Picture(string name, SKBitmap picture)
    {
        using var data = picture.Encode(SKEncodedImageFormat.Png, 100);
        Bytes(name, data.AsSpan());
    }

    public void Picture(string name, SKSurface picture)
    {
        using var image = picture.Snapshot();
        using var data = image.Encode(SKEncodedImageFormat.Png, 100);
        Bytes(name, data.AsSpan());
    }

    /// Samples from -1 to 1, written as a WAV file of 16 bits. Those of two channels lie in turn.
    public void Sound(string name, ReadOnlySpan<float> samples, int rate = 22050, int channels = 1)
    {
        var bytes = new byte[44 + 2 * samples.Length];
        "RIFF"u8.CopyTo(bytes);
        BinaryPrimitives.WriteInt32LittleEndian(bytes.AsSpan(4), bytes.Length - 8);
        "WAVEfmt "u8.CopyTo(bytes.AsSpan(8));
        BinaryPrimitives.WriteInt32LittleEndian(bytes.AsSpan(16), 16);
        BinaryPrimitives.WriteInt16LittleEndian(bytes.AsSpan(20), 1);
        BinaryPrimitives.WriteInt16LittleEndian(bytes.AsSpan(22), (short)channels);
        BinaryPrimitives.WriteInt32LittleEndian(bytes.AsSpan(24), rate);
        BinaryPrimitives.WriteInt32LittleEndian(bytes.AsSpan(28), 2 * channels * rate);
        BinaryPrimitives.WriteInt16LittleEndian(bytes.AsSpan(32), (short)(2 * channels));
        BinaryPrimitives.WriteInt16LittleEndian(bytes.AsSpan(34), 16);
        "data"u8.CopyTo(bytes.AsSpan(36));
        BinaryPrimitives.WriteInt32LittleEndian(bytes.AsSpan(40), 2 * samples.Length);
        for (var i = 0; i < samples.Length; i++)
        {
            if (Math.Abs(samples[i]) > 1) throw new InvalidDataException($"{name} is so loud that it would be cut off.");
            BinaryPrimitives.WriteInt16LittleEndian(bytes.AsSpan(44 + 2 * i), (short)MathF.Round(samples[i] * short.MaxValue));
        }
        Bytes(name, bytes);
    }

    /// Something that a product named in `After` has made.
    public byte[] Read(string name) => File.ReadAllBytes(Path.Combine(folder, name));
}
