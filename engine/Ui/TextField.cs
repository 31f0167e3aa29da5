/*
 * Joins a TextEditor, which holds text, caret and undo steps, with a TextArea, which shows them,
 * and keeps the field's Value in step. Keys, pointer, wheel and focus arrive through React,
 * finished text through Type and unfinished text through Compose. Changes to the text end in Edit,
 * which assigns Value only when the editor reports a change. Show carries a value the other way,
 * into the editor. After moving the caret the code has to call the area's CaretMoved, since the
 * editor tells nobody.
 */
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

/// Text that the user can write, in one line or in many.
public sealed class TextField : Field<string>, ITextInput
{
    readonly TextEditor editor;
    readonly TextArea area;
    /// <summary>
    /// Set when the focus comes, cleared by the next left press in the area. With SelectsAll that
    /// one press selects everything instead of placing the caret.
    /// </summary>
    bool entered;

    public TextField(string label = "", string value = "", int maxLength = int.MaxValue, bool manyLines = false) : base(label, value ?? "")
    {
        editor = new() { ManyLines = manyLines, MaxLength = maxLength };
        editor.Replace(Value);
        // Replace leaves a new editor's caret at 0, so it is moved behind the text: "abc" opens
        // with the caret at 3.
        editor.MoveTo(Value.Length, false);
        AddPart(area = new(editor));
        if (manyLines) Classes.Add("many-lines");
        Focusable = true;
    }

    public override string Kind => "text-field";

    public bool ManyLines => editor.ManyLines;

    /// Letters beyond it are refused.
    public int MaxLength { get => editor.MaxLength; set => editor.MaxLength = value; }

    /// Whoever comes to it means all of its text, as in a field that is filled already and takes one word.
    public bool SelectsAll { get; init; }

    /// Blanks around a text that is pasted don't belong to it.
    public bool TrimsPasted { get; init; }

    /// An input method's text is still unfinished.
    public bool Composing => area.Composition.Length > 0;

    public int Caret => editor.Caret;
    public int SelectionStart => editor.From;
    public string Selection => editor.Selection;

    public void Select(int from, int to)
    {
        editor.Select(from, to);
        area.CaretMoved();
    }

    /// Nothing that stood here before comes back by an undo.
    public void ForgetEdits() => editor.Replace(editor.Text);

    public Rect CaretArea => area.CaretArea;

    public void Type(string text)
    {
        // The unfinished text goes first, as the finished one takes its place.
        area.Compose("", 0);
        Edit(editor.Insert(text));
    }

    public void Compose(string text, int caret) => area.Compose(text, caret);

    protected override void Show(string value)
    {
        // Replace clears the undo steps, so a value that the editor already holds must not go
        // through it.
        if (editor.Text != value) editor.Replace(value);
        area.TextChanged();
    }

    protected override string Limit(string value) => value ?? "";

    protected internal override void React(UiEvent message)
    {
        switch (message)
        {
            // While composing, each key counts as used and Press isn't called. Otherwise Tab stays
            // unused, and Press decides about the rest.
            case KeyDownEvent key:
                // Until it is finished, the text belongs to the input method, and so do the keys.
                message.Used = Composing || key.Key != Key.Tab && Press(key);
                break;
            case PointerDownEvent { Button: 0 } press when area.Contains(press.Target):
                var index = area.IndexAt(press.Position);
                if (SelectsAll && entered) editor.Select(0, editor.Text.Length);
                else if (press.Clicks == 2) editor.SelectWord(index);
                else if (press.Clicks > 2) editor.Select(0, editor.Text.Length);
                else editor.MoveTo(index, (press.Modifiers & Modifiers.Shift) != 0);
                entered = false;
                area.CaretMoved();
                break;
            // The anchor stays where the press put it, so dragging stretches the selection.
            case PointerMoveEvent move when area.Contains(move.Target) && (area.State & ElementState.Active) != 0:
                editor.MoveTo(area.IndexAt(move.Position), true);
                area.CaretMoved();
                break;
            case WheelEvent wheel when ManyLines:
                // A notch away from the user, 120, becomes Scroll(-40).
                message.Used = area.Scroll(-wheel.Delta / 120 * 40);
                break;
            case FocusOutEvent:
                area.Compose("", 0);
                area.CaretMoved();
                break;
            case FocusInEvent:
                entered = true;
                if (SelectsAll) editor.Select(0, editor.Text.Length);
                area.CaretMoved();
                break;
        }
    }

    /// <summary>
    /// True means the key is used up, even if nothing changed, as with Backspace at the start of
    /// the text.
    /// </summary>
    bool Press(KeyDownEvent key)
    {
        var (word, select, caret) = (key.Control || key.Alt, key.Shift, editor.Caret);
        // Control with Alt is no shortcut here; it goes on below and moves by words.
        if ((key.Control || key.Command) && !key.Alt && Shortcut(key)) return true;
        switch (key.Key)
        {
            // Erase ignores the index while something is selected. In "ab cd" with the caret at 5,
            // a word step gives 3 and leaves "ab ".
            case Key.Backspace: Edit(editor.Erase(word ? editor.PreviousWord(caret) : editor.Previous(caret))); return true;
            case Key.Delete: Edit(editor.Erase(word ? editor.NextWord(caret) : editor.Next(caret))); return true;
            // Without Shift a selection collapses to its near end: 2 to 5 puts the caret at 2, not
            // at 1.
            case Key.Left: return Go(!select && editor.From < editor.To ? editor.From : word ? editor.PreviousWord(caret) : editor.Previous(caret));
            case Key.Right: return Go(!select && editor.From < editor.To ? editor.To : word ? editor.NextWord(caret) : editor.Next(caret));
            case Key.Home: return Go(key.Control ? 0 : area.LineStart(caret));
            case Key.End: return Go(key.Control ? editor.Text.Length : area.LineEnd(caret));
            case Key.Up when ManyLines: return Go(area.Above(caret, -1));
            case Key.Down when ManyLines: return Go(area.Above(caret, 1));
            case Key.Enter or Key.KeypadEnter when ManyLines && !key.Control && !key.Command:
                Edit(editor.Insert("\n"));
                return true;
            default: return false;
        }

        bool Go(int index)
        {
            editor.MoveTo(index, select);
            area.CaretMoved();
            return true;
        }
    }

    bool Shortcut(KeyDownEvent key)
    {
        switch (key.Letter)
        {
            case 'a': Select(0, editor.Text.Length); return true;
            case 'c': Copy(); return true;
            case 'x':
                Copy();
                // Inserting nothing over a selection removes it, as an undo step of its own.
                Edit(editor.Selection.Length > 0 && editor.Insert(""));
                return true;
            case 'v': Edit(editor.Insert(TrimsPasted ? Tree!.ReadClipboard().Trim() : Tree!.ReadClipboard())); return true;
            case 'z': Edit(key.Shift ? editor.Redo() : editor.Undo()); return true;
            case 'y': Edit(editor.Redo()); return true;
            default: return false;
        }

        void Copy()
        {
            // With nothing selected the clipboard keeps what it has.
            if (editor.Selection.Length > 0) Tree!.WriteClipboard(editor.Selection);
        }
    }

    void Edit(bool changed)
    {
        area.CaretMoved();
        if (changed) Value = editor.Text;
    }
}
