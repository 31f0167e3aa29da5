/*
 * Checks who may send a signal from the station's console, first as a pure rule and then in a
 * running station with players. The rule test gives Validate one row for each outcome it covers.
 * The other two start a Station, have the server put the character beside the console, and read
 * the outcome on the client: one calls Request and reads the status text, the other presses keys
 * and reads the labels on the screen. Both poll with Until, as the answer comes some time after
 * the request.
 */
using System.Numerics;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using static Pelmora.Match.StationSignalRules;

namespace Pelmora.Game;

public class StationSignalTests
{
    /// <summary>
    /// The rows fix the edges. A cooldown that ends just now (10 at 10) is over, one that ends at
    /// 10.1 is not, and NaN is refused both as a distance and as a time. The row with kind 3 also
    /// stands 99 away and still gives InvalidAction, so the kind is judged before the distance.
    /// </summary>
    [Theory]
    [InlineData(true, true, true, 2.5600000000000005, 10, 10, 10, 1, Rejection.None)]
    [InlineData(false, true, true, 1, 10, 0, 0, 1, Rejection.Unavailable)]
    [InlineData(true, false, true, 1, 10, 0, 0, 1, Rejection.NotAuthorized)]
    [InlineData(true, true, false, 1, 10, 0, 0, 1, Rejection.NotAuthorized)]
    [InlineData(true, true, true, 99, 10, 0, 0, 3, Rejection.InvalidAction)]
    [InlineData(true, true, true, 2.57, 10, 0, 0, 2, Rejection.TooFar)]
    [InlineData(true, true, true, double.NaN, 10, 0, 0, 2, Rejection.TooFar)]
    [InlineData(true, true, true, 1, 10, 10.1, 0, 2, Rejection.Cooldown)]
    [InlineData(true, true, true, 1, 10, 0, double.NaN, 2, Rejection.Cooldown)]
    public void WhoMaySend(bool console, bool approved, bool inHall, double distance, double now, double owner, double station, byte kind, Rejection expected) =>
        Assert.Equal(expected, Validate(console, approved, inHall, distance, now, owner, station, kind));

    [Fact]
    public void EverybodyHearsANotice()
    {
        using var station = new Station();
        var (ada, mori) = (station.Joined("Ada"), station.Joined("Mori"));
        // This is the server's own character for Ada's client id. The test moves this one, not the
        // copy she sees.
        var character = station.Server.Character(ada.Network.LocalClientId)!;
        void Ask(StationSignalKind kind) => ada.App.Do(() => ada.Own!.SceneObject.Get<NetworkStationSignals>()!.Request(kind));
        string Status() => ada.Own!.SceneObject.Get<NetworkStationSignals>()!.InteractionStatus;
        SignalConsole Console(Side side) => side.App.Do(() => SignalConsole.Current!);

        Ask(StationSignalKind.UrgentRecall);
        station.Until(() => Status() == "Move closer to the Signal Console.");
        station.Server.App.Do(() => character.SceneObject.Position = new(new Vector2(0.3f, 1.5f), 0));
        station.Seconds(0.6);
        // The refusal for distance has started no cooldown, or this request, about 0.6 seconds
        // later, would have to wait as well.
        Ask(StationSignalKind.UrgentRecall);
        station.Until(() => Status() == "Station confirmed: Urgent Recall");
        station.Until(() => Console(mori).ReceivedSignalCount == 1);
        Ask(StationSignalKind.RoutineNotice);
        station.Until(() => Status() == "Please wait two seconds between signals.");
        Assert.Equal("All available personnel must return to Main Hall immediately.", Console(mori).LastReceivedSignal!.Message);
        // The same signal handed in again must not count twice. The count of 1 also shows that the
        // refused routine notice never reached Mori.
        Console(mori).ReceiveAuthoritativeSignal(Console(mori).LastReceivedSignal!);
        Assert.Equal(1ul, Console(mori).ReceivedSignalCount);
    }

    [Fact]
    public void ANoticeIsSentByKeysAlone()
    {
        using var station = new Station();
        var player = station.Unseen();
        player.App.Preferences.Set("Pelmora.TutorialSeen", 1);
        var ada = new Seat(station, station.Join(player, "Ada"));
        station.Server.App.Do(() => station.Server.Character(player.Network.LocalClientId)!.SceneObject.Position = new(new Vector2(0.3f, 1.5f), 0));
        ada.Wait(0.6);
        ada.Press(Key.E, Key.Enter, Key.Enter);
        station.Until(() => ada.Shows("Station confirmed: Routine Notice"));

        // It lies beside the console's sheet, and other words above it.
        player.App.Do(() => PelmoraUI.Toast("Alarm in engineering!"));
        ada.Wait(0.1);
        // The sheet and the notice are boxes around their titles, so their parents are measured.
        // The toast is measured by its label alone.
        var (sheet, notice, words) = (ada.Find<Label>("Signal Console · training")!.Parent!.WorldRect, ada.Find<Label>("Station · routine notice")!.Parent!.WorldRect, ada.Find<Label>("Alarm in engineering!")!.WorldRect);
        Assert.True(notice.EndX < sheet.X && words.EndY < notice.Y, $"{sheet}\n{notice}\n{words}");
    }
}
