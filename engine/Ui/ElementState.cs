namespace Pelmora.Engine.Ui;

/// What a style sheet can ask of an element: ":hover", ":focus-visible" …
[Flags]
public enum ElementState : byte
{
    None = 0,
    Hover = 1,
    Focus = 2,

    /// Focus that came by key, or in a field that one types into: the one to draw a line around.
    FocusVisible = 4,
    Active = 8,
    Disabled = 16,
    Checked = 32,
}
