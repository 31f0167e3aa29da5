using System.Globalization;
using SkiaSharp;

namespace Pelmora.Engine.Text;

/// The letters that come with the game, then the system's, and the texts shaped with them; one of a kind in each App.
/// A family that is missing is answered by the default one, a sign that is missing in a family by any other that has it, in the end by a box.
public sealed class Fonts
{
    const int Kept = 512;

    /// The second has the arrows, circles and check marks that the first lacks. Windows and macOS come with the others.
    static readonly string[] Usual = ["Noto Sans", "DejaVu Sans", "Segoe UI", "Segoe UI Symbol", "Helvetica Neue"];

    readonly Resources assets = new(Resources.AssetFolders());
    readonly Dictionary<string, Font?> families = new(StringComparer.OrdinalIgnoreCase);
    readonly Recent<(string, Font, float, bool), TextLine> lines = new(Kept);
    readonly Dictionary<nint, Face> faces = [];
    Font? usual;

    public Font Default => usual ??= Usual.Select(Find).FirstOrDefault(font => font is not null) ?? Any();

    public Font Family(string name) => Find(name) ?? Default;

    /// The family that a resource path such as "UI/Fonts/NotoSans-Regular" names.
    public Font ByPath(string path)
    {
        var name = Path.GetFileName(path);
        var end = name.IndexOf('-');
        if (end >= 0) name = name[..end];
        return Family(string.Concat(name.Select((sign, i) => i > 0 && char.IsUpper(sign) && char.IsLower(name[i - 1]) ? " " + sign : sign.ToString())));
    }

    /// One line ready to draw. The same question gives the same line, so asking each frame costs nothing.
    public TextLine Line(string text, float size, bool bold = false, Font? font = null)
    {
        font ??= Default;
        var key = (text, font, size, bold);
        if (!lines.TryGet(key, out var line)) lines.Add(key, line = new(Shape(text, font, bold), size, font));
        return line;
    }

    internal Shaped Shape(string text, Font font, bool bold)
    {
        var face = font.Weight(bold);
        if (!face.Texts.TryGet(text, out var result)) face.Texts.Add(text, result = new(text, [.. Runs(text, face, bold)]));
        return result;
    }

    /// In the order in which they are seen.
    List<GlyphRun> Runs(string text, Face own, bool bold)
    {
        var levels = ReadingOrder.Levels(text);
        var parts = new List<(Face Face, int From, int To, int Level)>();
        for (int from = 0, to; from < text.Length; from = to)
        {
            var face = FaceFor(text, from, own, bold);
            var script = Writing.Of(text, from);
            to = from + StringInfo.GetNextTextElementLength(text, from);
            while (to < text.Length)
            {
                var next = Writing.Of(text, to);
                if (script == Writing.Neutral) script = next;
                if (next != script && next != Writing.Neutral || FaceFor(text, to, own, bold) != face || levels?[to] != levels?[from]) break;
                to += StringInfo.GetNextTextElementLength(text, to);
            }
            parts.Add((face, from, to, levels?[from] ?? 0));
        }
        if (levels is not null) ReadingOrder.Sort(parts, static part => part.Level);

        var runs = new List<GlyphRun>();
        foreach (var (face, from, to, level) in parts) runs.Add(face.Shape(text, from, to, runs.Count > 0 ? runs[^1].Edges[^1] : 0, leftwards: level == 1));
        return runs;
    }

    Face FaceFor(string text, int index, Face own, bool bold)
    {
        var sign = char.IsSurrogatePair(text, index) ? char.ConvertToUtf32(text, index) : text[index];
        if (own.Has(sign) || sign <= char.MaxValue && (char.IsControl((char)sign) || char.IsSurrogate((char)sign))) return own;
        if (!own.Others.TryGetValue(sign, out var face)) own.Others[sign] = face = Stranger(sign, bold);
        return face ?? own;
    }

    Face? Stranger(int sign, bool bold)
    {
        foreach (var name in Usual.Prepend(Writing.Family(sign)))
            if (Find(name)?.Weight(bold) is { } face && face.Has(sign)) return face;
        var typeface = SKFontManager.Default.MatchCharacter(null, bold ? SKFontStyle.Bold : SKFontStyle.Normal, null, sign);
        return typeface is null ? null : Open(typeface);
    }

    /// What the system likes best, or else the first that can write. Skia's own default has no letters at all.
    Font Any()
    {
        var names = SKFontManager.Default.FontFamilies;
        if (SKFontManager.Default.MatchCharacter('a') is { } best) names = names.Prepend(best.FamilyName);
        return names.Select(Find).FirstOrDefault(font => font is not null && font.Regular.Has('a')) ?? Make(SKTypeface.Default, static () => null);
    }

    Font? Find(string name)
    {
        if (!families.TryGetValue(name, out var font)) families[name] = font = Packed(name) ?? Installed(name);
        return font;
    }

    Font? Packed(string name)
    {
        var path = "UI/Fonts/" + name.Replace(" ", "");
        return Read(path, "-Regular.ttf", ".ttf") is { } regular ? Make(regular, () => Read(path, "-Bold.ttf")) : null;
    }

    Font? Installed(string name)
    {
        var regular = SKFontManager.Default.MatchFamily(name, SKFontStyle.Normal);
        if (regular is null || !regular.FamilyName.Equals(name, StringComparison.OrdinalIgnoreCase)) return null;
        return Make(regular, () => SKFontManager.Default.MatchFamily(name, SKFontStyle.Bold));
    }

    Font Make(SKTypeface regular, Func<SKTypeface?> bold) => new(Open(regular), () => Open(bold() ?? regular));

    SKTypeface? Read(string path, params ReadOnlySpan<string> endings) => assets.Find(path, endings) is { } file ? SKTypeface.FromFile(file) : null;

    Face Open(SKTypeface typeface)
    {
        if (!faces.TryGetValue(typeface.Handle, out var face)) faces[typeface.Handle] = face = new(typeface);
        return face;
    }
}
