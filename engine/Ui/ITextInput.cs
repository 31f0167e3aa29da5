using Pelmora.Engine.Drawing;

namespace Pelmora.Engine.Ui;

/// An element that takes typed text while it has the focus.
public interface ITextInput
{
    /// Around the caret, in the panel's coordinates: an input method shows its choices beside it.
    Rect CaretArea { get; }

    void Type(string text);
    void Compose(string text, int caret);
}
