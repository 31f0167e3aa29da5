using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

/// Clicked by pointer, Enter or Space. Beside its text it can hold elements; let these ignore the pointer.
public class Button : Label
{
    public Button(string text = "", Action? clicked = null, string classes = "") : base(text, classes)
    {
        Focusable = true;
        if (clicked is not null) Clicked += clicked;
    }

    public override string Kind => "button";

    public event Action? Clicked;

    protected internal override void React(UiEvent message)
    {
        if (message is ClickEvent)
        {
            message.Used = true;
            Clicked?.Invoke();
        }
        else if (message is KeyDownEvent { Key: Key.Enter or Key.KeypadEnter or Key.Space, Shortcut: false } key && HasFocus)
        {
            message.Used = true;
            if (!key.Repeated) Tree!.Send(this, new ClickEvent());
        }
    }
}
