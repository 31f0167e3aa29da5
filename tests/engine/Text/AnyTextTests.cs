/*
 * Feeds random text, broken pieces included, to a label and two text fields, mixed with random
 * typing, keys and pointer moves, and lets the tree lay out and draw after each round. Any builds
 * the text from the ranges in scripts; the test then checks that nothing was thrown and that the
 * caret stays within the value. The fields keep their content between rounds, so a failure can
 * depend on the rounds before it. One generator with a fixed seed makes every choice, so one more
 * or one less draw changes all that follow.
 */
using System.Text;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using SkiaSharp;

namespace Pelmora.Engine.Text;

/// Names and messages come from anybody, in any script and also broken: they must be shown, and a caret must find its way through them.
public class AnyTextTests
{
    /// <summary>
    /// Plain ASCII stands twice and so comes twice as often as any other range. D800 to E000 are
    /// the surrogates, which end up alone or in chance pairs.
    /// </summary>
    static readonly (int From, int To)[] scripts =
        [(0x20, 0x7F), (0x20, 0x7F), (0, 0x20), (0x300, 0x370), (0x410, 0x450), (0x590, 0x600), (0x600, 0x700), (0x900, 0x980), (0xE00, 0xE80), (0x1100, 0x1200), (0x200B, 0x2010),
            (0x2028, 0x202F), (0x4E00, 0x4F00), (0xAC00, 0xAD00), (0xD800, 0xE000), (0xFE00, 0xFE10), (0x1F1E6, 0x1F200), (0x1F3FB, 0x1F400), (0x1F600, 0x1F650), (0x20000, 0x20010), (0xE0020, 0xE0080)];

    [Fact]
    public void EveryTextCanBeShownAndEdited()
    {
        var random = new SeededRandom(11);
        var tree = new ElementTree(new Fonts()) { Size = new(400, 300), StyleSheet = Controls.Sheet };
        var fields = new[] { new TextField("one", maxLength: 30), new TextField("many", maxLength: 60, manyLines: true) };
        var label = new Label();
        label.Style.Width = 90;
        tree.Root.Add(label);
        foreach (var field in fields) tree.Root.Add(field);
        using var surface = SKSurface.Create(new SKImageInfo(400, 300));
        Key[] keys = [Key.Left, Key.Right, Key.Up, Key.Down, Key.Home, Key.End, Key.Backspace, Key.Delete, Key.Enter, Key.Z];

        for (var round = 0; round < 1500; round++)
        {
            var text = Any(random);
            label.Text = text;
            var field = fields[round % 2];
            try
            {
                field.Focus();
                // A third of the rounds type the text, a ninth set it and about a eleventh compose
                // it; in the rest only the label gets it. The number given to Compose can lie past
                // the end of the text.
                if (random.Next(3) == 0) tree.Type(text);
                else if (random.Next(6) == 0) field.SetSilently(text);
                else if (random.Next(6) == 0) tree.Compose(text, random.Next(0, text.Length + 2));
                for (var i = random.Next(6); i > 0; i--)
                {
                    var key = keys[random.Next(keys.Length)];
                    tree.KeyDown(key, key == Key.Z ? 'z' : '\0', (Modifiers)random.Next(4));
                }
                tree.PointerDown(new(random.Next(400), random.Next(300)), clicks: random.Next(1, 4));
                tree.PointerMove(new(random.Next(400), random.Next(300)));
                tree.PointerUp(new(random.Next(400), random.Next(300)));
                tree.Update(round);
                tree.Draw(surface.Canvas);
                Assert.InRange(field.Caret, 0, field.Value.Length);
                Assert.True(field.Value.Length <= 60);
                // A NaN or an infinity in either coordinate leaves the sum not finite, so one
                // check covers both.
                Assert.True(float.IsFinite(field.CaretArea.X + field.CaretArea.Y));
            }
            catch (Exception error)
            {
                // Hex units, because broken or invisible signs couldn't be read from a log.
                Assert.Fail($"round {round}, {string.Join(' ', text.Select(sign => ((int)sign).ToString("X4")))}, field {string.Join(' ', field.Value.Select(sign => ((int)sign).ToString("X4")))}: {error}");
            }
        }
    }

    static string Any(SeededRandom random)
    {
        var text = new StringBuilder();
        // None to four runs of none to seven signs, so the text can also be empty.
        for (var runs = random.Next(5); runs > 0; runs--)
        {
            var (from, to) = scripts[random.Next(scripts.Length)];
            for (var i = random.Next(8); i > 0; i--)
            {
                var sign = random.Next(from, to);
                // Surrogates must go in as bare chars: ConvertFromUtf32 throws for them. Above
                // FFFF it gives the pair that is needed.
                if (sign < 0x10000) text.Append((char)sign);
                else text.Append(char.ConvertFromUtf32(sign));
            }
        }
        return text.ToString();
    }
}
