/*
 * Draws the end of a match with very long texts into windows of three sizes and checks that the
 * state and all three notes stay visible. The view is filled by hand, the client gets its size by
 * arguments, and the HUD is drawn and ticked three times before anything is judged. When it fails,
 * the message lists the font and the rectangle of each panel.
 */
using Pelmora.Engine.Text;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

public class BroadcastHudTests
{
    /// <summary>
    /// Padded to 32 hexadecimal digits, so 10 becomes 31 zeros and an "a".
    /// </summary>
    static string Id(int number) => number.ToString("x32");
    static string Name(int number) => $"Maximiliane Hohenstein {number}";

    /// What doesn't fit is never confirmed, so the longest text of a match must fit into the smallest usual window, also with a large interface.
    [Theory]
    [InlineData(640, 480)]
    [InlineData(800, 600)]
    [InlineData(1920, 1080)]
    public void TheFullestEndCanBeRead(int width, int height)
    {
        var view = new BroadcastView
        {
            Phase = SocialPhase.GameOver, Terminal = true, TaskThreshold = 8, PhaseEndsAtUnixMs = 99_000, WinningSide = SocialAlignment.Impostor, WinReason = "impostors_eliminated",
            Camera = new() { FocusHobrinId = Id(0) }, Meeting = new() { Resolution = "no_ejection", EjectedHobrinId = Id(0), Result = { new SocialVoteTally { Votes = 1 } } },
        };
        // This makes six camera targets and six final players with long names, and five bodies.
        // With the tally without a candidate from above there are seven tallies.
        for (var i = 0; i < 6; i++)
        {
            view.CameraTargets.Add(new BroadcastCameraTarget { HobrinId = Id(i), DisplayName = Name(i) });
            view.FinalPlayers.Add(new BroadcastFinalPlayer { HobrinId = Id(i), DisplayName = Name(i), Alignment = SocialAlignment.Impostor, Life = SocialLife.Disconnected });
            view.Meeting.Result.Add(new SocialVoteTally { CandidateHobrinId = Id(i), Votes = 1 });
            if (i < 5) view.Bodies.Add(new BroadcastBody { VictimDisplayName = Name(i) });
        }
        // Nineteen times 15 characters, 285 in all, with a blank line in each repeat, so the text
        // costs height through its line breaks as well as its length.
        BroadcastEditorialFact claim = new() { Predicate = "discussion-claim", Label = Name(0), Text = string.Concat(Enumerable.Repeat("Это был\n\nне я. ", 19)) };

        using var station = new Station(start: false);
        var app = station.Unseen("-screen-width", $"{width}", "-screen-height", $"{height}").App;
        app.Do(() =>
        {
            var hud = new BroadcastHud(PelmoraUI.HudLayer!);
            for (var i = 0; i < 3; i++)
            {
                // The same claim is given three times, and three visible facts are expected below,
                // so equal facts must not be merged.
                hud.DrawPublicView(view, [claim, claim, claim]);
                app.Tick();
            }
            // Nothing here changes from run to run but what the machine has of letters.
            var places = PelmoraUI.HudLayer!.Children.Select(panel => $"{string.Join('.', panel.Classes)} {panel.WorldRect}").Prepend(app.State<Fonts>().Default.Name);
            Assert.True(hud.StateVisible && hud.VisibleFacts.Count() == 3, string.Join('\n', places));
        });
    }
}
