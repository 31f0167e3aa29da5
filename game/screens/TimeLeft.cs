using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// Beside a plate's heading: how long what it tells of can still be done.
sealed class TimeLeft(Element plate)
{
    readonly Label label = PelmoraUI.Text("", "eyebrow time-left", plate);
    long shown;

    /// Call it in every frame, with 0 when nothing runs.
    public void Show(long end)
    {
        var now = App.Current.MatchTime;
        var seconds = SocialViewModel.Seconds(end, now);
        if (seconds == shown) return;
        shown = seconds;
        label.Text = seconds > 0 ? SocialViewModel.Left(end, now) : "";
    }
}
