/*
 * Checks how text is measured, drawn, broken into lines and walked by a caret. Looks and widths
 * are judged by pixels: Picture draws a TextLine with Skia, and Ink finds the first and last
 * column that it has marked. Carets and breaks are judged by what a TextBlock answers, mostly by
 * asking it forth and back. Each test case has its own Fonts, made with its instance of the class.
 */
using SkiaSharp;

namespace Pelmora.Engine.Text;

public sealed class TextTests
{
    readonly Fonts fonts = new();

    [Theory]
    [InlineData("Choose an expedition or create one.")]
    [InlineData("Связь установлена")]
    [InlineData("→ ↓ ⌘ ▾ ○ ● ✓ × … ’ –")]
    [InlineData("Ада 影 שלום 👩‍🚀 \uD800 x")]
    [InlineData("")]
    public void TextIsAsWideAsItIsDrawnAtEveryScale(string text)
    {
        var line = fonts.Line(text, 16);
        foreach (var scale in new[] { 0.85f, 1, 1.25f })
        {
            var (left, right) = Ink(line, scale);
            // Ink may stand 2 units outside the measured width, and its right end must reach nine
            // tenths of it less 2: for a width of 100, from 88 to 102. Empty text leaves no ink,
            // and both ends are 0.
            Assert.InRange(left, -2, line.Width + 2);
            Assert.InRange(right, text.Length == 0 ? 0 : line.Width * 0.9f - 2, line.Width + 2);
        }
    }

    /// Carets before some of the letters, from left to right. Blanks come from another family than Hebrew letters.
    [Theory]
    [InlineData("א 12:30 ב", 8, 2, 3, 5, 6, 0)]
    [InlineData("Ada: א ב", 0, 7, 5)]
    [InlineData("Ada: א 7 ב", 0, 9, 7, 5)]
    [InlineData("א ab cd ב", 8, 2, 3, 5, 6, 0)]
    [InlineData("אב", 2, 1, 0)]
    public void PartsThatRunToTheLeftStandInTheirOrder(string text, params int[] seen)
    {
        var block = new TextBlock(fonts, text, fonts.Default, 14, false, 19, wraps: false);
        // The indexes are listed as their carets stand from the left. In the first case the line
        // runs to the left, so the last letter, 8, comes first, then the digits 2, 3, 5, 6 in
        // their own direction, then the first letter, 0.
        var carets = seen.Select(index => block.X(0, index, 400)).ToArray();
        Assert.Equal(carets.Order(), carets);
        // Sorting lets equal places pass; only this makes the order strict.
        Assert.Equal(carets.Length, carets.Distinct().Count());
        Assert.All(carets, caret => Assert.InRange(caret, 0, block.NaturalWidth));
    }

    /// The usual family lacks these; a sign that no family has is a box.
    [Fact]
    public void MissingSignsComeFromAnotherFamily()
    {
        // U+E123 is in Unicode's private use area, which has no letters of its own, so its picture
        // serves as the box to compare with.
        var box = Picture(fonts.Line("\uE123", 16), 1).Bytes;
        foreach (var sign in "→↓⌘▾○●✓")
            Assert.NotEqual(box, Picture(fonts.Line(sign.ToString(), 16), 1).Bytes);
    }

    /// The build packs a family for each of these, so that everybody sees a name in the same letters.
    [Theory]
    [InlineData("Arabic", "محمد"), InlineData("Armenian", "Արմեն"), InlineData("Bengali", "অনিকেত"), InlineData("Devanagari", "आदित्य"), InlineData("Ethiopic", "አበበ")]
    [InlineData("Georgian", "გიორგი"), InlineData("Gujarati", "અમિત"), InlineData("Gurmukhi", "ਗੁਰਪ੍ਰੀਤ"), InlineData("Hebrew", "יעל"), InlineData("Kannada", "ಕಾವ್ಯ")]
    [InlineData("Khmer", "សុខ"), InlineData("Lao", "ສົມ"), InlineData("Malayalam", "അനിൽ"), InlineData("Myanmar", "မောင်"), InlineData("Oriya", "ଅମିତ")]
    [InlineData("Sinhala", "නිමල්"), InlineData("Tamil", "முருகன்"), InlineData("Telugu", "రవి"), InlineData("Thai", "สมชาย")]
    public void NamesInOtherScriptsHaveLettersOfTheirOwn(string script, string name)
    {
        // The first line finds its family by itself, the second is told which to use; the pixels
        // must be the same.
        var (usual, own) = (fonts.Line(name, 16), fonts.Line(name, 16, font: fonts.Family($"Noto Sans {script}")));
        Assert.Equal(Picture(own, 1).Bytes, Picture(usual, 1).Bytes);

        using var test = new TestApp();
        // Family answers a missing name with the default, so equal pictures alone don't show that
        // the script's family is there. It must be packed exactly when Noto Sans is; where neither
        // is, the test passes.
        Assert.Equal(Packed("NotoSans"), Packed($"NotoSans{script}"));

        bool Packed(string family) => test.App.Resources.Find($"UI/Fonts/{family}", "-Regular.ttf") is not null && test.App.Resources.Find($"UI/Fonts/{family}", "-Bold.ttf") is not null;
    }

    /// <summary>
    /// Lines are shared: who asks again with the same arguments gets the same object.
    /// </summary>
    [Fact]
    public void TheSameQuestionGivesTheSameLine() =>
        Assert.Same(fonts.Line("Tasks 3/8", 13, true), fonts.Line("Tasks 3/8", 13, true));

    [Fact]
    public void AFamilyThatIsMissingIsAnsweredByTheDefault()
    {
        Assert.Same(fonts.Default, fonts.Family("No Such Letters"));
        Assert.Same(fonts.Default, fonts.Family(fonts.Default.Name));
        Assert.Same(fonts.Family("Noto Sans"), fonts.ByPath("UI/Fonts/NotoSans-Regular"));
    }

    /// <summary>
    /// Breaks at blanks, within a word longer than the line, at line ends with an empty line
    /// between them, and between signs written without blanks.
    /// </summary>
    [Theory]
    [InlineData("one two three four", 60)]
    [InlineData("7f3a90c1d2e34f5a8b7c6d5e4f3a2b1c", 60)]
    [InlineData("first\n\nthird", 200)]
    [InlineData("影影影影影影影影影影", 60)]
    public void BrokenLinesHoldTheWholeTextAndFit(string text, float width)
    {
        var block = new TextBlock(fonts, text, fonts.Default, 14, false, 19, wraps: true);
        var next = 0;
        for (var line = 0; line < block.LinesAt(width); line++)
        {
            var (from, to) = block.Line(line, width);
            Assert.Equal(next, from);
            // Blanks at the end of a line may hang over its edge, so they don't count.
            Assert.InRange(fonts.Line(text[from..to].TrimEnd(), 14).Width, 0, width + 0.1f);
            // A line end belongs to neither line and is stepped over. For "first\n\nthird" the
            // lines are 0 to 5, 6 to 6 and 7 to 12, and next ends at 12, the length.
            next = to < text.Length && text[to] == '\n' ? to + 1 : to;
        }
        Assert.Equal(text.Length, next);
        Assert.True(block.LinesAt(width) > 1);
    }

    [Theory]
    [InlineData("office Ада", 0)]
    [InlineData("ab שלום cd", 0)]
    public void EveryPlaceOfTheCaretIsFoundAgain(string text, int line)
    {
        var block = new TextBlock(fonts, text, fonts.Default, 14, false, 19, wraps: false);
        for (var i = 0; i <= text.Length; i++)
        {
            var x = block.X(line, i, 1000);
            Assert.InRange(x, 0, block.NaturalWidth + 0.1f);
            // Places are compared, not indexes, because two indexes can share one place, as where
            // the direction changes. The last argument is the number of decimals.
            Assert.Equal(x, block.X(line, block.IndexAt(line, x, 1000), 1000), 1);
        }
    }

    /// The first and the last column with ink, in units of the text.
    static (float Left, float Right) Ink(TextLine line, float scale)
    {
        using var picture = Picture(line, scale);
        // A left of 0 also means that no ink was found yet, which works because the text starts at
        // 10, away from column 0.
        var (left, right) = (0, 0);
        for (var x = 0; x < picture.Width; x++)
            for (var y = 0; y < picture.Height; y++)
                if (picture.GetPixel(x, y).Alpha > 64) (left, right) = (left == 0 ? x : left, x + 1);
        // Undoes the scale, then the margin of 10 that Picture leaves: column 25 at scale 1.25 is
        // 25 / 1.25 - 10 = 10.
        return left == 0 ? (0, 0) : (left / scale - 10, right / scale - 10);
    }

    static SKBitmap Picture(TextLine line, float scale)
    {
        var picture = new SKBitmap(new SKImageInfo(700, 60));
        using var canvas = new SKCanvas(picture);
        using var paint = new SKPaint { IsAntialias = true };
        // Scaled before drawing, so the start at 10, 24 grows with the text; Ink counts on that.
        // Nothing is painted behind the text, so alpha alone tells where ink is.
        canvas.Scale(scale);
        line.Draw(canvas, 10, 24, paint);
        return picture;
    }
}
