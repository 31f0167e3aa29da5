using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

// Who gets the keyboard: the game, or the interface.
public partial class PelmoraUI
{
    /// Somebody types, chooses from a list or answers a dialog: the game must not take these keys for its own.
    public static bool InputCaptured => instance is { } shell && (shell.hasModal || shell.panel.Tree.TextInput is not null || shell.ChoosesFromList);

    /// An input method is putting a word together; Enter and Escape belong to it.
    public static bool IMEComposing => instance?.panel.Focused is TextField { Composing: true };

    bool ChoosesFromList => panel.Focused is { } focused && focused.Classes.Has(DropDown.ListClass);

    /// Whoever leaves the window in the middle of a word has given it up.
    protected override void OnFocus(bool has)
    {
        if (IMEComposing) panel.Tree.Compose("", 0);
    }

    /// Sees every key before the focused control does.
    void OnKey(KeyDownEvent message)
    {
        // An open list has its own use for both keys.
        if (ChoosesFromList) return;
        if (message.Key == Key.Tab && hasModal && panel.Tree.MoveFocus(modal, message.Shift))
        {
            message.Stop();
            message.PreventDefault();
        }
        else if (message.Key == Key.Escape && !IMEComposing)
        {
            if (hasModal) CloseModal();
            else
            {
                panel.Root.Focus();
                App.State<Shell>().RequestEscape();
            }
            message.Stop();
        }
    }
}
