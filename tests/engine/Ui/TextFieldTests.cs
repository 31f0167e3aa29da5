/*
 * Types, composes and clicks into a TextField within a bare element tree and compares the outcome
 * as text with the caret drawn in. Field makes a field and lays it out, Press turns a short script
 * into Type and KeyDown calls on the tree, and Shown writes value and selection as one string.
 * Keys go to whatever has the focus, so a test must focus its field, by call, Tab or click, before
 * it presses any.
 */
using Pelmora.Engine.Input;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

public sealed class TextFieldTests
{
    readonly ElementTree tree = new(new Fonts()) { Size = new(400, 300) };

    /// Keys as people press them: letters are typed, words in <> are keys, "^" holds Control and "+" Shift. "|" marks the caret or the ends of the selection.
    [Theory]
    [InlineData("ab", "ab|")]
    [InlineData("ab<Left>c", "ac|b")]
    [InlineData("ab<Home>c<End>d", "cabd|")]
    [InlineData("\u05D0\u05D1<Home>\u05D2<End>\u05D3", "\u05D2\u05D0\u05D1\u05D3|")]
    [InlineData("abc<Backspace><Left><Delete>", "a|")]
    [InlineData("one two<^Left>x", "one x|two")]
    [InlineData("one two<^Backspace>", "one |")]
    [InlineData("abcd<Left><+Left><+Left>", "a|bc|d")]
    [InlineData("abcd<Left><+Left><+Left>x", "ax|d")]
    [InlineData("abcd<+Home><Right>x", "abcdx|")]
    [InlineData("abcd<^a><^x>1<^v>2<^v>", "1abcd2abcd|")]
    [InlineData("abc<^a><^c><End><^v>", "abcabc|")]
    [InlineData("abc<^z>", "|")]
    [InlineData("ab cd<^z><^z><^y>", "ab |")]
    [InlineData("abcd<Backspace><Backspace><Backspace>x<^z><^z>", "abcd|")]
    [InlineData("e\u0301x<Left><Backspace>", "|x")]
    [InlineData("👩‍🚀<Backspace>", "|")]
    [InlineData("a<Enter>b", "ab|")]
    [InlineData("0123456789ABCDEF", "0123456789AB|")]
    public void KeysDoWhatPeopleKnow(string keys, string expected)
    {
        // In "abcd<Left><+Left><+Left>" the caret goes from 4 to 3, then Shift stretches the
        // selection back to 1: "a|bc|d". Letters typed in a row are undone together, so one undo
        // empties "abc". Of sixteen typed characters only the twelve that Field allows remain.
        var field = Field();
        field.Focus();
        Press(keys);
        Assert.Equal(expected, Shown(field));
    }

    [Theory]
    [InlineData("ab<Enter>cd<Up>x", "abx|\ncd")]
    [InlineData("ab<Enter>cd<Home>x", "ab\nx|cd")]
    [InlineData("ab<Enter>c<Up><Down><Down>", "ab\nc|")]
    [InlineData("ab<^Enter>", "ab|")]
    public void InManyLinesTheCaretGoesUpAndDown(string keys, string expected)
    {
        // Up keeps the column: from the end of "cd" it lands behind "ab". Down on the last line
        // changes nothing, and Enter with Control adds no line.
        var field = Field(manyLines: true);
        field.Focus();
        Press(keys);
        Assert.Equal(expected, Shown(field));
    }

    [Fact]
    public void SettingATextFromOutsideLeavesCaretSelectionAndCompositionAlone()
    {
        var field = Field();
        var changes = new List<string>();
        field.Changed += changes.Add;
        field.Focus();
        Press("ab12cd<Left><+Left>");
        field.SetSilently("ab12cd");
        // Another text of the same length: the selection keeps its positions, 4 to 5, and Changed
        // stays quiet, as the list of typed steps below shows.
        field.SetSilently("AB12CD");
        Assert.Equal("AB12|C|D", Shown(field));
        tree.Compose("か", 1);
        field.SetSilently("AB12CD");
        Assert.True(field.Composing);
        Assert.Equal(["a", "ab", "ab1", "ab12", "ab12c", "ab12cd"], changes);
        // The caret cannot stay behind the end of a shorter text and moves to 1. The next text is
        // one sign of two chars, so 1 would split it and the caret goes to 0.
        field.SetSilently("x");
        Assert.Equal("x|", Shown(field));
        field.SetSilently("👍");
        Assert.Equal("|👍", Shown(field));
    }

    [Fact]
    public void WhileAnInputMethodComposesTheKeysAreItsOwn()
    {
        var field = Field();
        field.Focus();
        Press("ab");
        tree.Compose("kan", 3);
        // None of these may touch the value: while composing, they belong to the input method.
        Press("<Backspace><Enter><Left><^a>");
        Assert.Equal("ab|", Shown(field));
        tree.Type("漢");
        Assert.False(field.Composing);
        Assert.Equal("ab漢|", Shown(field));
        tree.Compose("x", 1);
        // An empty composition ends it without adding text, so Backspace reaches the field again.
        tree.Compose("", 0);
        Press("<Backspace>");
        Assert.Equal("ab|", Shown(field));
    }

    [Fact]
    public void ThePointerPlacesTheCaretAndSelects()
    {
        var field = Field();
        field.SetSilently("one two");
        tree.Update(0);
        var area = field.Children[^1].WorldRect;
        tree.PointerDown(new(area.X + 1, area.Center.Y));
        tree.PointerMove(new(area.EndX - 1, area.Center.Y));
        tree.PointerUp(new(area.EndX - 1, area.Center.Y));
        Assert.Equal("|one two|", Shown(field));
        tree.PointerDown(new(area.X + 5, area.Center.Y), clicks: 2);
        Assert.Equal("|one| two", Shown(field));
    }

    [Theory]
    [InlineData(200, false), InlineData(200, true), InlineData(3, false), InlineData(3, true)]
    public void TheCaretStaysInSight(float width, bool manyLines)
    {
        // The usual limit of 12 would cut the long text, hence the 500 below. A field only 3 wide
        // has no room for a caret to be in sight; there the test asks only that nothing throws.
        var field = Field(manyLines);
        (field.MaxLength, field.Style.Width, field.Children[^1].Style.Height) = (500, width, 40);
        tree.Update(0);
        field.Focus();
        using var canvas = new SkiaSharp.SKNoDrawCanvas(400, 300);
        foreach (var keys in new[] { "a rather long text that fits in no such field", "<Home>", "<Right><Right>", "<^Right><^Right><^Right><^Right>", "<^End>", "<Backspace>", "<^a>x" })
        {
            Press(keys);
            tree.Draw(canvas);
            var (caret, area) = (field.CaretArea, field.Children[^1].WorldRect);
            if (width > 100) Assert.True(caret.X >= area.X - 1 && caret.EndX <= area.EndX + 1 && caret.Y >= area.Y - 1 && caret.EndY <= area.EndY + 1, $"after {keys}: {caret} in {area}");
        }
    }

    [Fact]
    public void ComingByTabSelectsTheLine()
    {
        var (first, second) = (Field(), Field());
        second.SetSilently("old");
        first.Focus();
        // Arriving by Tab selects "old", so the typed text replaces it instead of joining it.
        tree.KeyDown(Key.Tab);
        Press("new");
        Assert.Equal("new|", Shown(second));
    }

    [Fact]
    public void AHandlerFurtherUpCanTakeKeysFirst()
    {
        var field = Field(manyLines: true);
        // The root hears the key on the way down, before the field does, and preventing the
        // default keeps the field from deleting.
        tree.Root.On<KeyDownEvent>(message => { if (message.Key == Key.Backspace) message.PreventDefault(); }, EventPhase.Down);
        field.Focus();
        Press("ab<Backspace>");
        Assert.Equal("ab|", Shown(field));
    }

    TextField Field(bool manyLines = false)
    {
        var field = new TextField("", "", 12, manyLines);
        tree.Root.Add(field);
        tree.Update(0);
        return field;
    }

    void Press(string keys)
    {
        for (var i = 0; i < keys.Length; i++)
        {
            if (keys[i] != '<')
            {
                // One Type call for each sign as people see it, so an emoji joined from several
                // code points arrives whole.
                var length = System.Globalization.StringInfo.GetNextTextElementLength(keys, i);
                tree.Type(keys.Substring(i, length));
                // The loop itself adds the last step.
                i += length - 1;
                continue;
            }
            var end = keys.IndexOf('>', i);
            var word = keys[(i + 1)..end];
            // Only the first character is looked at, so a key carries Control or Shift, not both.
            var modifiers = (word[0] == '^' ? Modifiers.Control : 0) | (word[0] == '+' ? Modifiers.Shift : 0);
            word = word.TrimStart('^', '+');
            // "<^a>" becomes Key.A with 'a' and Control; a named key such as "<Left>" has no
            // character. An unknown name throws in Enum.Parse.
            tree.KeyDown(Enum.Parse<Key>(word, ignoreCase: true), word.Length == 1 ? word[0] : '\0', modifiers);
            i = end;
        }
    }

    static string Shown(TextField field)
    {
        var (from, length) = (field.SelectionStart, field.Selection.Length);
        // The far mark goes in first, as the near one would shift its place: in "abcd" with start
        // 1 and length 2, at 3 and then at 1.
        return length == 0 ? field.Value.Insert(from, "|") : field.Value.Insert(from + length, "|").Insert(from, "|");
    }
}
