using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

// Who has the keyboard: the game, a field, or the modal.
public sealed partial class PelmoraUI
{
    Element? previousFocus;
    bool hasModal;
    int escapeTakenAt = -1;

    /// Somebody types, a modal is open, or a list of choices is: keys are not for the game.
    public static bool InputCaptured => instance is { } shell && (shell.hasModal || shell.FocusLiesIn(static element => element is TextField || IsOpenList(element)));

    /// An input method's text is unfinished: Enter and Escape belong to it.
    public static bool IMEComposing => instance?.document.Focused is TextField { Composing: true };

    /// In this frame Escape closed a modal or a list. Whoever asks the keyboard itself leaves that key alone then.
    public static bool EscapeTaken => instance is { } shell && shell.escapeTakenAt == shell.App.Clock.FrameNumber;

    /// Opens the one modal, in place of another that is open. What it is to show goes into the card that comes back.
    public static Element? OpenModal(string title)
    {
        if (Ensure() is not { } shell) return null;
        var before = shell.hasModal ? shell.previousFocus : shell.document.Focused;
        CloseModal();
        (shell.previousFocus, shell.hasModal) = (before, true);
        shell.modal.Add(shell.shade);
        var card = Panel(title, "modal-card", shell.shade);
        var close = Button("Close", CloseModal, "quiet modal-close", card);
        close.After(0, close.Focus);
        return card;
    }

    public static void CloseModal()
    {
        if (instance is not { } shell) return;
        shell.document.Root.Focus();
        shell.modal.Clear();
        shell.shade.Clear();
        shell.hasModal = false;
        shell.previousFocus?.Focus();
        shell.previousFocus = null;
    }

    /// What an input method had begun is lost with the window's focus.
    protected override void OnFocus(bool has) => document.Tree.Compose("", 0);

    /// Sees every key before the control that has the focus.
    void HearKey(KeyDownEvent key)
    {
        if (key.Key == Key.Tab && Front is { } front && !FocusLiesIn(IsOpenList))
        {
            if (!document.Tree.MoveFocus(front, key.Shift)) return;
            key.Stop();
            key.PreventDefault();
        }
        else if (key.Key == Key.Escape && !IMEComposing)
        {
            var list = FocusLiesIn(IsOpenList);
            if (list || hasModal) escapeTakenAt = App.Clock.FrameNumber;
            // The list closes itself.
            if (list) return;
            key.Stop();
            if (hasModal)
            {
                CloseModal();
                return;
            }
            document.Root.Focus();
            Mine.TellEscape();
        }
    }

    /// Beside the room a click does what it does, and the keyboard stays with the game: the next Space must not do it again.
    void GiveBackKeys(UiEvent message)
    {
        if (document.Tree.ByKey || document.Focused is not (Engine.Ui.Button or ScrollView)) return;
        for (var up = message.Target; up is not null; up = up.Parent)
            if (up == hud || up.Classes.Has("action-sheet"))
            {
                document.Root.Focus();
                return;
            }
    }

    /// What covers all else, if anything does: Tab must not lead to what cannot be seen.
    Element? Front => hasModal ? modal : screens.Children.LastOrDefault(static screen => screen.Displayed && screen.Classes.Has("full-screen"));

    static bool IsOpenList(Element element) => element.Classes.Has(DropDown.ListClass);

    bool FocusLiesIn(Func<Element, bool> kind)
    {
        for (var up = document.Focused; up is not null; up = up.Parent)
            if (kind(up)) return true;
        return false;
    }
}
