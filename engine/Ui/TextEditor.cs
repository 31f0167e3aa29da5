using System.Globalization;

namespace Pelmora.Engine.Ui;

/// A text with a caret and a selection, and the way back to what it was.
sealed class TextEditor
{
    const int Steps = 100;

    /// What goes on in a run is taken back in one step.
    enum Run { None, Typing, Erasing }

    readonly List<(string Text, int Caret)> before = [], after = [];
    Run run;

    public string Text { get; private set; } = "";
    public int Caret { get; private set; }

    /// The other end of the selection; the caret itself while nothing is selected.
    public int Anchor { get; private set; }
    public int MaxLength { get; set; } = int.MaxValue;
    public bool ManyLines { get; init; }

    public int From => Math.Min(Caret, Anchor);
    public int To => Math.Max(Caret, Anchor);
    public string Selection => Text[From..To];

    /// Somebody else changed the text: the caret stays where it can.
    public void Replace(string text)
    {
        Text = text;
        Caret = Cut(text, Caret).Length;
        Anchor = Cut(text, Anchor).Length;
        before.Clear();
        after.Clear();
    }

    public void MoveTo(int index, bool select)
    {
        Caret = Math.Clamp(index, 0, Text.Length);
        if (!select) Anchor = Caret;
        run = Run.None;
    }

    public void Select(int from, int to)
    {
        MoveTo(from, false);
        MoveTo(to, true);
    }

    /// Puts text in place of the selection, as much as there is room for.
    public bool Insert(string text)
    {
        text = Clean(text);
        var room = MaxLength - (Text.Length - (To - From));
        if (text.Length > room) text = Cut(text, Math.Max(0, room));
        if (text.Length == 0 && From == To) return false;
        Put(text, text.Length == 1 && text != " " ? Run.Typing : Run.None);
        return true;
    }

    /// Takes away the selection, else what lies between the caret and `other`.
    public bool Erase(int other)
    {
        var selected = From < To;
        if (!selected) Anchor = Math.Clamp(other, 0, Text.Length);
        if (From == To) return false;
        Put("", selected ? Run.None : Run.Erasing);
        return true;
    }

    public bool Undo() => Step(before, after);
    public bool Redo() => Step(after, before);

    public int Next(int index) => index >= Text.Length ? Text.Length : index + StringInfo.GetNextTextElementLength(Text, index);

    public int Previous(int index)
    {
        var at = 0;
        for (var next = 0; next < index; next = Next(next)) at = next;
        return at;
    }

    public int NextWord(int index)
    {
        while (index < Text.Length && char.IsLetterOrDigit(Text[index])) index++;
        while (index < Text.Length && !char.IsLetterOrDigit(Text[index])) index++;
        return index;
    }

    public int PreviousWord(int index)
    {
        while (index > 0 && !char.IsLetterOrDigit(Text[index - 1])) index--;
        while (index > 0 && char.IsLetterOrDigit(Text[index - 1])) index--;
        return index;
    }

    public void SelectWord(int index)
    {
        var (from, to) = (index, index);
        while (from > 0 && char.IsLetterOrDigit(Text[from - 1])) from--;
        while (to < Text.Length && char.IsLetterOrDigit(Text[to])) to++;
        Select(from, to);
    }

    /// Puts text in place of the selection.
    void Put(string text, Run kind)
    {
        if (kind == Run.None || kind != run) Remember(before);
        after.Clear();
        var from = From;
        Text = string.Concat(Text.AsSpan(0, from), text, Text.AsSpan(To));
        Caret = Anchor = from + text.Length;
        run = kind;
    }

    void Remember(List<(string, int)> list)
    {
        if (list.Count == Steps) list.RemoveAt(0);
        list.Add((Text, Caret));
    }

    bool Step(List<(string Text, int Caret)> from, List<(string, int)> to)
    {
        if (from.Count == 0) return false;
        Remember(to);
        (Text, Caret) = from[^1];
        Anchor = Caret;
        from.RemoveAt(from.Count - 1);
        run = Run.None;
        return true;
    }

    string Clean(string text)
    {
        text = text.ReplaceLineEndings("\n").Replace('\t', ' ');
        if (!ManyLines) text = text.Replace('\n', ' ');
        return text.Any(sign => char.IsControl(sign) && sign != '\n') ? string.Concat(text.Where(sign => !char.IsControl(sign) || sign == '\n')) : text;
    }

    /// Whole signs only: half a letter is none.
    static string Cut(string text, int room)
    {
        var end = 0;
        while (end < text.Length && end + StringInfo.GetNextTextElementLength(text, end) <= room) end += StringInfo.GetNextTextElementLength(text, end);
        return text[..end];
    }
}
