using System.Text;

namespace Pelmora.Village;

/// Reads the houses and things of the plain view: triangles that carry the picture of a drawing.
public static class ReliefReader
{
    /// Places on the joinery sheet are told from places in the picture by lying far to the left.
    const float Joinery = 1024, SheetStep = 96;

    public static Dictionary<string, Mesh> Read(byte[] villageGeometry, int pixelsPerUnit)
    {
        var solids = new Dictionary<string, Mesh>(StringComparer.Ordinal);
        using var reader = new BinaryReader(new MemoryStream(villageGeometry, writable: false), Encoding.UTF8);
        if (!reader.ReadBytes(4).AsSpan().SequenceEqual("QRN1"u8)) throw new InvalidOperationException("Quarn geometry format");
        for (var left = reader.ReadInt32(); left > 0; left--)
        {
            var name = Encoding.UTF8.GetString(Take(reader, reader.ReadByte()));
            if (!solids.TryAdd(name, ReadSolid(reader, name, pixelsPerUnit))) throw new InvalidOperationException($"The village has two reliefs {name}.");
        }
        return solids;
    }

    static Mesh ReadSolid(BinaryReader reader, string name, float ppu)
    {
        var (width, height, count) = (reader.ReadUInt16(), reader.ReadUInt16(), reader.ReadInt32());
        // A file that promises more than it holds gets no memory for it.
        if (count < 0 || count % 3 != 0 || count > (reader.BaseStream.Length - reader.BaseStream.Position) / 24)
            throw new InvalidOperationException($"The relief {name} cannot have {count} corners.");
        var (positions, colors, places) = (new Vector3[count], new Color32[count], new Vector4[count]);
        for (var i = 0; i < count; i++)
        {
            positions[i] = new Vector3(reader.ReadSingle(), -reader.ReadSingle(), reader.ReadSingle()) / ppu;
            var (u, v) = (reader.ReadSingle(), reader.ReadSingle());
            places[i] = u < 0 ? new(u / SheetStep - Joinery, 1 - v / SheetStep, 0, 0) : new(u - width / 2f, height - v, 0, 0);
            var shade = reader.ReadSingle();
            colors[i] = new Color(shade, shade, shade);
        }
        var mesh = new Mesh { Name = name + " relief", Positions = positions, Colors = colors, Texture0 = places, Indices = [.. Enumerable.Range(0, count)] };
        // The view leans it over, so it can be seen farther from its foot than it reaches.
        mesh.Bounds = new(new(-(width + height) / ppu), new((width + height) / ppu));
        mesh.Upload();
        return mesh;
    }

    static byte[] Take(BinaryReader reader, int count) =>
        reader.ReadBytes(count) is var bytes && bytes.Length == count ? bytes : throw new EndOfStreamException();
}
