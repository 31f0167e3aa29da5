namespace Pelmora.Engine.Input;

public enum WritingState { Closed, Writing, Done, Cancelled }

/// The keyboard that a handheld lays over its screen, for one line of text. Code can write on it, too.
public sealed class ScreenKeyboard
{
    public WritingState State { get; private set; }
    public string Text { get; private set; } = "";

    /// What the line is for, shown while it is empty.
    public string Label { get; private set; } = "";
    public int Limit { get; private set; }

    /// Only Latin letters and digits are asked for.
    public bool Latin { get; private set; }

    public void Open(string text, string label, int limit, bool latin = false) => (State, Text, Label, Limit, Latin) = (WritingState.Writing, text, label, limit, latin);

    public void Close() => State = WritingState.Closed;

    /// The whole line as it now stands; what goes beyond the limit is not taken.
    public void Write(string text)
    {
        if (State is WritingState.Writing) Text = text.Length > Limit ? text[..Limit] : text;
    }

    public void Finish() => End(WritingState.Done);
    public void Cancel() => End(WritingState.Cancelled);

    void End(WritingState how)
    {
        if (State is WritingState.Writing) State = how;
    }
}
