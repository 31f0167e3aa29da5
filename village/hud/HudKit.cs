using System.Diagnostics.CodeAnalysis;

namespace Pelmora.Village;

/// What every screen of the village is drawn with: letters, panels, key caps and small pictures, in HUD units from the
/// top left of the screen. Sheets are loaded when they are first drawn and stay for the life of the program.
public sealed class HudKit
{
    public const string HearthArt = "QuarnFlat/Hearth/";
    const int Cell = 16, StampSize = 20, Stamps = 7;

    readonly Dictionary<char, int> glyphs = [];
    readonly Dictionary<string, Fitting> fittings = new(StringComparer.Ordinal);
    Texture? letterAtlas, fittingsInk, councilStamps;
    int[] widths = [];
    GuiPainter painter = null!;

    static Resources Resources => App.Current.Resources;

    /// Fingers instead of keys: the HUD keeps to the safe part of the screen, is larger, and names no keys.
    public bool MobileTouchActive;

    /// Where the HUD is, in screen pixels from the bottom left.
    public Rect HudSurface(Window window) => MobileTouchActive ? window.SafeArea : new(0, 0, window.Width, window.Height);

    public float ScaleOn(Rect surface) =>
        MobileTouchActive ? Math.Clamp(Math.Min(surface.Width / 560, surface.Height / 310), 0.1f, 5) : HudScale(new(surface.Width, surface.Height));

    /// Screen pixels for each unit: a whole number, so that all pixels are equal.
    public static float HudScale(Vector2 screen) => Math.Clamp(MathF.Floor(Math.Min(screen.X / 620, screen.Y / 360)), 1, 4);

    /// A pointer, in screen pixels from the bottom, in HUD units from the top.
    public static Vector2 HudPointOn(Rect surface, Vector2 point, float scale) => new Vector2(point.X - surface.X, surface.EndY - point.Y) / scale;

    /// Everything until the next call is drawn with this painter, from a corner in pixels from the top left.
    public void Begin(GuiPainter with, float scale, Vector2 corner = default)
    {
        painter = with;
        painter.Transform = Matrix3x2.CreateScale(scale) * Matrix3x2.CreateTranslation(corner);
        painter.Tint = Color.White;
    }

    /// Until the result is disposed everything is drawn from this point on, `scale` times as large, and `clip` keeps it inside.
    public GuiPainter.Kept Into(float x, float y, float scale = 1, Rect? clip = null)
    {
        var kept = painter.Keep();
        painter.Transform = new Matrix3x2(scale, 0, 0, scale, x, y) * painter.Transform;
        if (clip is not null) painter.Clip = clip;
        return kept;
    }

    /// Whether a character can be typed and read.
    public bool Knows(char letter)
    {
        LoadLettering();
        return glyphs.ContainsKey(letter);
    }

    public static float LetterScale(float size) => Math.Max(1, MathF.Round(size / Cell));

    public float HudMeasure(ReadOnlySpan<char> text, float size = Cell)
    {
        LoadLettering();
        var width = 0;
        foreach (var letter in text) width += widths[Glyph(letter)];
        return width * LetterScale(size);
    }

    public void HudText(float x, float y, ReadOnlySpan<char> text, Color color, float size = Cell)
    {
        if (text.IsEmpty) return;
        LoadLettering();
        (x, y) = (MathF.Round(x), MathF.Round(y));
        var scale = LetterScale(size);
        var row = (float)Cell / letterAtlas.Height;
        var tint = painter.Tint;
        painter.Tint = color;
        foreach (var letter in text)
        {
            var glyph = Glyph(letter);
            if (letter != ' ')
                painter.Draw(letterAtlas, new(glyph % 16 / 16f, 1 - row * (glyph / 16 + 1), 1 / 16f, row), new(x, y, Cell * scale, Cell * scale));
            x += widths[glyph] * scale;
        }
        painter.Tint = tint;
    }

    public void HudCenter(float x, float y, ReadOnlySpan<char> text, Color color) => HudText(x - HudMeasure(text) / 2, y, text, color);

    /// The text itself when it fits, else its beginning with "…".
    [return: NotNullIfNotNull(nameof(value))]
    public string? FitInk(string? value, float width)
    {
        if (string.IsNullOrEmpty(value) || HudMeasure(value) <= width) return value;
        var room = width - HudMeasure("…");
        var (end, used) = (0, 0);
        while (end < value.Length && used + widths[Glyph(value[end])] <= room) used += widths[Glyph(value[end++])];
        return value[..end] + "…";
    }

    /// The end of a text that is being written, so that its last letter is seen.
    public string EndOf(string text, float width)
    {
        var (start, used) = (0, HudMeasure(text));
        while (start < text.Length && used > width) used -= widths[Glyph(text[start++])];
        return start == 0 ? text : text[start..];
    }

    /// How far the pen goes on after a letter.
    public float Advance(char letter)
    {
        LoadLettering();
        return widths[Glyph(letter)];
    }

    /// Breaks at spaces; lines are 15 units apart.
    public void DrawWrapped(float x, float y, ReadOnlySpan<char> text, float max, Color color)
    {
        for (; !text.IsEmpty; y += 15)
        {
            var end = WordEnd(text, 0);
            while (end < text.Length && WordEnd(text, end + 1) is var next && HudMeasure(text[..next]) <= max) end = next;
            HudText(x, y, text[..end], color);
            text = text[end..].TrimStart(' ');
        }
    }

    static int WordEnd(ReadOnlySpan<char> text, int from) => text[from..].IndexOf(' ') is >= 0 and var length ? from + length : text.Length;

    public void FloatingCaption(float mid, float y, string? text, Color color, float max)
    {
        if (string.IsNullOrEmpty(text)) return;
        text = FitInk(text, max - 16);
        Tag(MathF.Round(mid - (HudMeasure(text) + 12) / 2), y, text, color);
    }

    /// A text on a plate of its own.
    public void Tag(float x, float y, string? text, Color color)
    {
        if (string.IsNullOrEmpty(text)) return;
        var width = HudMeasure(text) + 12;
        Bar(x, y + 1, width, 16, HudPanelBase);
        Bar(x + 1, y, width - 2, 18, HudPanelBase);
        HudText(x + 6, y + 1, text, color);
    }

    public void KeyCap(float center, float y, string key)
    {
        if (MobileTouchActive) return;
        var width = key == "Space" ? 18 : Math.Max(12, HudMeasure(key) + 5);
        var left = MathF.Round(center - width / 2);
        Bar(left + 1, y, width - 2, 13, HudInk);
        Bar(left, y + 1, width, 10, HudInk);
        Bar(left + 1, y + 12, width - 2, 1, HudRim);
        if (key != "Space")
        {
            HudCenter(center, y - 1, key, HudPaper);
            return;
        }
        Bar(left + 3, y + 5, 1, 4, HudPaper);
        Bar(left + 14, y + 5, 1, 4, HudPaper);
        Bar(left + 3, y + 8, 12, 1, HudPaper);
    }

    public void Bar(float x, float y, float w, float h, Color color) => HudFill(new(x, y, w, h), color);

    public void HudFill(Rect area, Color color)
    {
        var tint = painter.Tint;
        painter.Tint = color;
        painter.Fill(area);
        painter.Tint = tint;
    }

    public void HudPanel(Rect area)
    {
        var (x, y, w, h) = area;
        // Each place is painted once: large panels cost more than all their letters.
        Bar(x + 2, y, w - 4, 2, HudInk);
        Bar(x + 2, y + h - 2, w - 4, 2, HudInk);
        Bar(x, y + 2, 2, h - 4, HudInk);
        Bar(x + w - 2, y + 2, 2, h - 4, HudInk);
        Bar(x + 2, y + 2, w - 4, h - 4, HudPanelBase with { Alpha = 1 });
        Bar(x + 3, y + 1, w - 6, 1, HudRim);
        Bar(x + 1, y + 3, 1, h - 6, HudLeather);
        Bar(x + w - 2, y + 3, 1, h - 6, HudLeather);
        Bar(x + 3, y + h - 3, w - 6, 1, HudLeather);
    }

    public void Rivet(float x, float y)
    {
        Bar(x, y, 2, 2, HudLeather);
        Bar(x, y, 1, 1, HudGold);
    }

    public void Diamond(float x, float y, Color color)
    {
        Bar(x - 1, y - 2, 2, 6, color);
        Bar(x - 2, y - 1, 4, 4, color);
        Bar(x - 3, y, 6, 2, color);
    }

    /// A cut of the fittings sheet; another name draws nothing.
    public void DrawFitting(string? key, float x, float y, int scale = 1)
    {
        LoadFittings();
        if (key is null || !fittings.TryGetValue(key, out var cut)) return;
        DrawCut(fittingsInk, cut.x, cut.y, cut.w, cut.h, new(MathF.Round(x), MathF.Round(y), scale * cut.w, scale * cut.h));
    }

    /// The head alone of a portrait, as a badge.
    public void DrawBadge(string face, Rect target)
    {
        LoadFittings();
        if (fittings.TryGetValue(face, out var cut)) DrawCut(fittingsInk, cut.x + 27, cut.y + 16, 21, 21, target);
    }

    /// A fitting in the middle of a place, made smaller until it fits; of a portrait the head alone.
    public void DrawFittingWithin(string key, float x, float y, float side)
    {
        LoadFittings();
        if (!fittings.TryGetValue(key, out var cut)) return;
        if (key.StartsWith("Face", StringComparison.Ordinal))
        {
            DrawBadge(key, new(x - 10, y - 10, 21, 21));
            return;
        }
        var k = Math.Min(1, side / Math.Max(cut.w, cut.h));
        var (w, h) = (MathF.Round(k * cut.w), MathF.Round(k * cut.h));
        DrawCut(fittingsInk, cut.x, cut.y, cut.w, cut.h, new(MathF.Round(x - w / 2), MathF.Round(y - h / 2), w, h));
    }

    /// A part of a sheet, given in its pixels from the top left corner.
    public void DrawCut(Texture sheet, Rect part, Rect target, Color tint)
    {
        var before = painter.Tint;
        painter.Tint = tint;
        DrawCut(sheet, part.X, part.Y, part.Width, part.Height, target);
        painter.Tint = before;
    }

    void DrawCut(Texture sheet, float x, float y, float w, float h, Rect target) =>
        painter.Draw(sheet, new(x / sheet.Width, 1 - (y + h) / sheet.Height, w / sheet.Width, h / sheet.Height), target);

    /// A purse: the coin and how many there are.
    public void DrawMarketCoinCount(float x, float y, int coins)
    {
        DrawFitting("Trade", x, y);
        Tag(x + 19, y + 1, coins.ToString(System.Globalization.CultureInfo.InvariantCulture), HudGold);
    }

    public static string GearName(QuarnItem kind) => ItemFacts.Of(kind).Picture;

    public void HudIcon(float x, float y, QuarnItem kind, int zoom = 1) => DrawFitting(GearName(kind), x, y, zoom);

    public void DrawCouncilStamp(int stamp, float x, float y)
    {
        councilStamps ??= Resources.Load<Texture>(HearthArt + "CouncilStamps") ?? throw Missing("CouncilStamps");
        painter.Draw(councilStamps, new((float)stamp / Stamps, 0, 1f / Stamps, 1), new(MathF.Round(x), MathF.Round(y), StampSize, StampSize));
    }

    /// A cell of a sheet, counted from the top left.
    public void DrawCell(Texture sheet, int column, int row, int columns, int rows, Rect target) =>
        painter.Draw(sheet, new((float)column / columns, 1 - (row + 1f) / rows, 1f / columns, 1f / rows), target);

    public void DrawBatStamp(float x, float y, Color shade)
    {
        Bar(x - 2, y - 2, 4, 7, shade);
        for (var side = -1; side <= 1; side += 2)
        {
            Bar(x + 4 * side - 2, y - 1, 4, 4, shade);
            Bar(x + 7 * side - 2, y - 3, 4, 4, shade);
            Bar(x + 10 * side - 1, y - 5, 2, 5, shade);
            Bar(x + 2 * side - 1, y - 4, 2, 2, HudGold);
        }
    }

    /// A crescent by night, the sun by day.
    public void MoonIcon(float x, float y, bool night)
    {
        if (!night)
        {
            Diamond(x + 5, y + 4, HudGold);
            Bar(x + 4, y - 2, 1, 2, HudMuted);
            Bar(x + 4, y + 8, 1, 2, HudMuted);
            Bar(x - 1, y + 4, 2, 1, HudMuted);
            Bar(x + 9, y + 4, 2, 1, HudMuted);
            return;
        }
        Bar(x + 2, y, 4, 1, HudPaper);
        Bar(x + 1, y + 1, 3, 1, HudPaper);
        Bar(x, y + 2, 3, 4, HudPaper);
        Bar(x + 1, y + 6, 4, 2, HudPaper);
        Bar(x + 3, y + 8, 4, 1, HudMuted);
        Bar(x + 5, y + 6, 3, 1, HudPaper);
        Bar(x + 8, y + 4, 1, 2, HudPaper);
        Bar(x + 7, y + 5, 1, 1, HudPaper);
    }

    int Glyph(char letter) => glyphs.TryGetValue(letter, out var glyph) ? glyph : glyphs['?'];

    [MemberNotNull(nameof(letterAtlas))]
    void LoadLettering()
    {
        if (letterAtlas is not null) return;
        var lettering = Json.Read<HearthAlphabet>(Resources.Load<string>(HearthArt + "LetteringMetrics") ?? throw Missing("LetteringMetrics"));
        if (!lettering.alphabet.Contains('?') || lettering.widths.Length < lettering.alphabet.Length) throw new InvalidOperationException("The alphabet of the HUD is not complete.");
        widths = lettering.widths;
        for (var i = 0; i < lettering.alphabet.Length; i++) glyphs[lettering.alphabet[i]] = i;
        letterAtlas = Resources.Load<Texture>(HearthArt + "Lettering") ?? throw Missing("Lettering");
    }

    [MemberNotNull(nameof(fittingsInk))]
    void LoadFittings()
    {
        if (fittingsInk is not null) return;
        foreach (var cut in Json.Read<FittingSheet>(Resources.Load<string>(HearthArt + "FittingsCuts") ?? throw Missing("FittingsCuts")).cuts) fittings[cut.name] = cut;
        fittingsInk = Resources.Load<Texture>(HearthArt + "Fittings") ?? throw Missing("Fittings");
    }

    static InvalidOperationException Missing(string name) => new($"The HUD cannot be drawn without {HearthArt}{name}.");
}
