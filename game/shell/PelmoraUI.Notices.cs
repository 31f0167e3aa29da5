using Pelmora.Engine.Ui;

namespace Pelmora.Game;

// Short words about what has just happened. They lie over nothing that somebody reads or presses meanwhile.
public sealed partial class PelmoraUI
{
    const double ToastSeconds = 4;
    const float NoticeGap = 8;

    Label notification = null!;
    Scheduled? notice;

    /// Shows a message for a few seconds; the next one takes its place, an empty one takes it away.
    public static void Toast(string message)
    {
        if (Ensure() is not { } shell) return;
        shell.notification.Text = message;
        Show(shell.notification, message.Length > 0);
        shell.notice?.Cancel();
        shell.notice = shell.notification.After(ToastSeconds * 1000, () => Show(shell.notification, false));
    }

    /// Puts a notice above the buttons, beside open sheets and above another notice. Call it in every frame.
    public static void PlaceNotice(Element notice)
    {
        if (instance is not { } shell) return;
        shell.document.Tree.Settle();
        var width = shell.document.Root.WorldRect.Width;
        var (end, below) = (width - NoticeGap, 0f);
        for (var i = 0; i < shell.screens.Children.Count; i++)
        {
            if (shell.screens.Children[i] is not { Displayed: true } other || other == notice) continue;
            if (other.Classes.Has("action-sheet")) end = Math.Min(end, other.WorldRect.X - NoticeGap);
            else if (other.Classes.Has("notice")) below = other.WorldRect.Height + NoticeGap;
        }
        // In the middle, as long as it has room there.
        var fits = (width + notice.WorldRect.Width) / 2 <= end;
        (notice.Style.AlignSelf, notice.Style.MarginRight, notice.Style.MarginBottom) = (fits ? Align.Center : Align.FlexEnd, fits ? NoticeGap : width - end, below);
    }

    protected override void OnLateUpdate()
    {
        if (!notification.Displayed) return;
        var front = hasModal ? null : Front;
        notification.Classes.Set("above", front is not null);
        if (front is null)
        {
            PlaceNotice(notification);
            return;
        }
        // There people write and choose at the lower edge, and words begin on the left.
        document.Tree.Settle();
        var head = front.Children[0].WorldRect;
        (notification.Style.AlignSelf, notification.Style.MarginTop, notification.Style.MarginRight) = (Align.FlexEnd, head.EndY + NoticeGap, document.Root.WorldRect.Width - head.EndX);
    }
}
