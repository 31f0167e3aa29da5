/*
 * Waits until a connected guest sees at least two peers, then saves the room menu, the village and
 * each turned view as PNG files, and ends with the ready file that ProofEntry looks for once the
 * session is over.
 */
using Pelmora.Engine.Drawing;

namespace Pelmora.Village;

/// Takes pictures of a village with company: the room menu, and all eight sides.
static class ScreenProof
{
    public const string Ready = "ready.txt";
    const double TurnSeconds = 0.55;

    public static IEnumerator<IWait> CaptureOnlineViews(App app, string directory)
    {
        Directory.CreateDirectory(directory);
        while (app.Scenes.First<QuarnVillage>() is not { Online: VillageOnline { NetGuest: true, Peers.Count: > 1 } }) yield return Wait.Frame;
        var village = app.Scenes.First<QuarnVillage>()!;
        var menu = ((VillageOnline)village.Online).Menu;
        menu.Show();
        yield return Wait.Frame;
        yield return Wait.EndOfFrame;
        Save("01-room");
        menu.CloseOnlineMenu();
        yield return Wait.Seconds(0.3);
        yield return Wait.EndOfFrame;
        Save("02-village");
        // Seven turns, 1 to 7, join the unturned 02-village to make eight views.
        for (var view = 1; view < 8; view++)
        {
            village.FlatView.RequestTurn(1);
            yield return Wait.Seconds(TurnSeconds);
            yield return Wait.EndOfFrame;
            Save("view-" + view);
        }
        // Written last, so that its presence means the pictures before it were saved.
        Files.Replace(Path.Combine(directory, Ready), "Eight views captured from a connected graphical player.");

        void Save(string title) => Files.Replace(Path.Combine(directory, title + ".png"), app.Graphics.ReadScreen().ToPng());
    }
}
