using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

// The one message and the one dialog that can lie over everything else.
public partial class PelmoraUI
{
    const double NoticeMs = 4000;

    Scheduled? noticeEnd;
    Element? previousFocus;
    bool hasModal;
    int closedAt = -1;

    /// A dialog was closed in this frame: if that was by Escape, the key has done its work.
    public static bool ModalJustClosed => instance is { } shell && shell.closedAt == shell.App.Clock.FrameNumber;

    public static void Toast(string message)
    {
        if (Ensure() is not { } shell) return;
        shell.notification.Text = message;
        Show(shell.notification, true);
        shell.noticeEnd?.Cancel();
        shell.noticeEnd = shell.notification.After(NoticeMs, () => Show(shell.notification, false));
    }

    /// Opens a dialog in place of the one that may be open, and gives its card to be filled.
    public static Element? OpenModal(string title)
    {
        if (Ensure() is not { } shell) return null;
        var focus = shell.hasModal ? shell.previousFocus : shell.panel.Focused;
        CloseModal();
        (shell.previousFocus, shell.hasModal) = (focus, true);
        shell.modal.Add(shell.shade);
        var card = Panel(title, "modal-card", shell.shade);
        var close = Button("Close", CloseModal, "quiet modal-close", card);
        close.After(0, close.Focus);
        return card;
    }

    /// The focus goes back to where it was before the first dialog opened.
    public static void CloseModal()
    {
        if (instance is not { } shell) return;
        if (shell.hasModal) shell.closedAt = shell.App.Clock.FrameNumber;
        shell.hasModal = false;
        shell.panel.Root.Focus();
        shell.modal.Clear();
        shell.shade.Clear();
        if (shell.previousFocus is { Attached: true } before) before.Focus();
        shell.previousFocus = null;
    }
}
