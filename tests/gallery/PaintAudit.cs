/*
 * Has the app's scenes paint into a GuiPainter and rebuilds from the painted pieces which texts
 * stand where. Read goes through the pieces in painting order: Add joins letters into a text, End
 * closes it and files it in texts, and Cover deals with plates painted over earlier texts. Of then
 * has Compare look for texts that overlap and returns the faults, while PlaceOf returns only the
 * area of one text. Each audit reads one painting and is then done with.
 */
using System.Globalization;
using System.Text;
using Hobrin.Presentation;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Village;

namespace Pelmora;

/// The same for what the village and the hamlet paint: it reads the pieces as they go to the screen. The flat village writes letter by letter;
/// in the other views each picture is a whole text.
sealed class PaintAudit
{
    /// Of a letter's cell, from the top: between them lies the ink.
    const float Cell = 16, InkFrom = 3, InkTo = 13;

    /// Wider gaps lie between two texts.
    const float Gap = 14;

    /// A plate, and not a line of a frame or a drawing.
    const float Plate = 12, Opaque = 180;

    readonly record struct Seen(string Text, Rect Area);

    readonly List<Seen> texts = [];
    readonly List<string> faults = [];
    readonly Texture letters;
    readonly HearthAlphabet alphabet;
    readonly Rect window;
    readonly bool wholeTexts;
    /// <summary>
    /// The text being gathered; the area beside it means something only while this is not empty.
    /// </summary>
    readonly StringBuilder text = new();
    Rect area;

    PaintAudit(App app)
    {
        // True for a plain view and also when there is no village at all; false only for a village
        // whose PlainView is off.
        wholeTexts = app.Scenes.First<QuarnVillage>() is not { PlainView: false };
        letters = app.Resources.Load<Texture>("QuarnFlat/Hearth/Lettering")!;
        alphabet = Json.Read<HearthAlphabet>(app.Resources.Load<string>("QuarnFlat/Hearth/LetteringMetrics")!);
        window = new(0, 0, app.Window.Width, app.Window.Height);
    }

    public static List<string> Of(App app)
    {
        var audit = Read(app);
        audit.Compare();
        // A screen without any text would otherwise pass with no faults.
        if (audit.texts.Count == 0) audit.faults.Add("nothing can be read");
        return audit.faults;
    }

    /// <summary>
    /// Throws unless exactly one text reads like this.
    /// </summary>
    public static Rect PlaceOf(App app, string text) => Read(app).texts.Single(seen => seen.Text == text).Area;

    static PaintAudit Read(App app)
    {
        var (audit, painter) = (new PaintAudit(app), new GuiPainter(app));
        painter.Begin();
        app.Scenes.PaintGui(painter);
        audit.Read(painter);
        return audit;
    }

    void Read(GuiPainter painter)
    {
        var runs = painter.Runs;
        var corners = painter.Corners;
        // A run reaches to the first piece of the next one, the last run to the painter's count.
        for (var run = 0; run < runs.Length; run++)
            for (var piece = runs[run].First; piece < (run + 1 < runs.Length ? runs[run + 1].First : painter.Count); piece++)
            {
                // Each piece has four corners, of which 0 and 2 lie opposite. Y grows downwards,
                // so the high corner has the smaller one.
                var (low, high) = (corners[piece * 4], corners[piece * 4 + 2]);
                Rect place = new(low.Position.X, high.Position.Y, high.Position.X - low.Position.X, low.Position.Y - high.Position.Y);
                if (runs[run].Texture == letters) Add(place, runs[run].Clip, GlyphAt(low.Share.X, high.Share.Y));
                else
                {
                    End();
                    // Only texts filed so far can be hidden by this plate; whatever is painted
                    // later lies on top of it.
                    if (runs[run].Texture is null && low.Color.Alpha > Opaque && Math.Min(place.Width, place.Height) > Plate) Cover(place);
                    if (runs[run].Texture is not null && wholeTexts)
                    {
                        (area, _) = (place, text.Append(CultureInfo.InvariantCulture, $"The text at {place.X}, {place.Y}"));
                        End();
                    }
                }
            }
        End();
    }

    /// <summary>
    /// The letters stand in 16 columns, with rows counted from the top. With a height of 256, x =
    /// 3/16 and top = 0.875 give column 3 and row 2, so glyph 35.
    /// </summary>
    int GlyphAt(float x, float top) => (int)MathF.Round(x * 16) + 16 * (int)MathF.Round((1 - top) * letters.Height / Cell);

    void Add(Rect cell, Rect clip, int glyph)
    {
        var scale = cell.Width / Cell;
        Rect ink = new(cell.X, cell.Y + InkFrom * scale, alphabet.widths[glyph] * scale, (InkTo - InkFrom) * scale);
        // A new text begins on another height, to the left of the current one, or after a gap of
        // more than 14 scaled units. A smaller gap of more than one unit becomes a space.
        if (text.Length > 0 && (ink.Y != area.Y || ink.X < area.X || ink.X > area.EndX + Gap * scale)) End();
        if (text.Length > 0 && ink.X > area.EndX + scale) text.Append(' ');
        area = text.Length == 0 ? ink : new(area.X, area.Y, ink.EndX - area.X, area.Height);
        text.Append(alphabet.alphabet[glyph]);
        // Up to a pixel may be lost to rounding before it counts as cut.
        if (clip.And(ink).Width < ink.Width - 1 || clip.And(ink).Height < ink.Height - 1) faults.Add($"\"{text}\" is cut off");
    }

    void End()
    {
        if (text.Length == 0) return;
        if (window.And(area).Width < area.Width - 1 || window.And(area).Height < area.Height - 1) faults.Add($"\"{text}\" lies outside");
        texts.Add(new(text.ToString(), area));
        text.Clear();
    }

    void Cover(Rect plate)
    {
        foreach (var seen in texts)
            if (plate.And(seen.Area) is { Width: > 1, Height: > 1 } common && (common.Width < seen.Area.Width - 1 || common.Height < seen.Area.Height - 1)) faults.Add($"\"{seen.Text}\" is half covered");
        // Whatever the plate touches goes: a text wholly hidden is no fault, and one half covered
        // has just been told and need not turn up in Compare.
        texts.RemoveAll(seen => plate.And(seen.Area) is { Width: > 1, Height: > 1 });
    }

    /// <summary>
    /// Takes each pair once; texts are in painting order, so i is the upper one. Sharing a pixel or
    /// less does not count.
    /// </summary>
    void Compare()
    {
        for (var i = 0; i < texts.Count; i++)
            for (var j = 0; j < i; j++)
                if (texts[i].Area.And(texts[j].Area) is { Width: > 1, Height: > 1 }) faults.Add($"\"{texts[i].Text}\" lies over \"{texts[j].Text}\"");
    }
}
