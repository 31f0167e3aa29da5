using System.Text.Json;

namespace Pelmora.Forge.Village;

/// The hand-drawn alphabet: reads its table, writes text into pictures, and lays out the atlas.
sealed class Letters
{
    /// Order of the atlas; what is not in it cannot be typed.
    public static readonly string Alphabet =
        string.Concat(Enumerable.Range(32, 95).Select(code => (char)code)) +
        string.Concat(Enumerable.Range('А', 64).Select(code => (char)code)) + "Ёё·×—–…«»№";

    const int Space = 4;

    readonly Dictionary<char, (int Top, string[] Rows)> glyphs = new() { [' '] = (0, [new string('.', Space - 1)]) };

    public Letters()
    {
        foreach (var block in Source.Text("assets/village/letters.txt").Split("\n\n"))
        {
            var lines = block.Split('\n').Where(line => line != "" && !line.StartsWith("--")).Select(line => line.Split(' ')).ToArray();
            foreach (var same in lines.Where(line => line[0] == "same"))
                for (var i = 1; i < same.Length; i += 2) glyphs[same[i][0]] = glyphs[same[i + 1][0]];
            if (lines.Length == 0 || lines[0][0] == "same") continue;
            for (var i = 1; i < lines[0].Length; i++)
                glyphs.Add(lines[0][i][0], (int.Parse(lines[0][0]), [.. lines.Skip(1).Select(row => row[i - 1])]));
        }
    }

    public int Width(char letter) => glyphs[letter].Rows[0].Length + 1;

    public int Width(string text) => text.Sum(Width);

    public void Write(Raster picture, int x, int y, string text, uint colour, int zoom = 1)
    {
        foreach (var letter in text)
        {
            var (top, rows) = glyphs[letter];
            for (var v = 0; v < rows.Length; v++)
                for (var u = 0; u < rows[v].Length; u++)
                    if (rows[v][u] == '#') picture.Fill((x + u) * zoom, (y + top + v) * zoom, zoom, zoom, colour);
            x += Width(letter);
        }
    }

    /// White letters in cells of 16 x 16, sixteen in a row.
    public Raster Atlas()
    {
        var atlas = new Raster(256, 16 * ((Alphabet.Length + 15) / 16));
        for (var i = 0; i < Alphabet.Length; i++) Write(atlas, i % 16 * 16, i / 16 * 16, Alphabet[i..(i + 1)], 0xFFFFFFFF);
        return atlas;
    }

    public string Metrics() => JsonSerializer.Serialize(
        new { alphabet = Alphabet, widths = Alphabet.Select(Width) },
        new JsonSerializerOptions { Encoder = System.Text.Encodings.Web.JavaScriptEncoder.UnsafeRelaxedJsonEscaping });
}
