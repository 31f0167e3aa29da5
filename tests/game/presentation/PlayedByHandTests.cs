using Pelmora.Engine.Input;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using Pelmora.Modes.Social;

namespace Pelmora.Presentation;

/// A whole match in which everything is done by what is on the screen: some play by keys alone, others by mouse alone.
public class PlayedByHandTests
{
    [Fact]
    public void FromReadyToTheDebrief()
    {
        using var play = new SocialPlay(players: 0);
        var seats = new List<Seat>();
        foreach (var name in (string[])["Ada", "Mori", "Ines", "Halvard"])
        {
            var player = play.Station.Unseen();
            player.App.Preferences.Set("Pelmora.TutorialSeen", 1);
            play.Players.Add(play.Station.Join(player, name));
            seats.Add(new(play.Station, player));
        }
        play.Until(SocialPhase.WaitingForPlayers);
        play.Station.Seconds(0.5);
        Assert.True(seats[0].Shows("Boarding"));
        seats[0].PressOn("Ready");
        seats[1].PressOn("Ready");
        seats[2].Click("Ready");
        seats[3].Click("Ready");
        play.Until(SocialPhase.Exploration);

        var (killer, victim, finder, other) = (SeatOf(play.Impostor), SeatOf(play.Crew[0]), SeatOf(play.Crew[1]), SeatOf(play.Crew[2]));
        play.Place(new(-2, -1), killer.Player, victim.Player);
        play.Place(new(5, -7), finder.Player, other.Player);
        play.Station.Seconds(5);
        killer.Press(Key.E);
        killer.Click("Eliminate nearby · " + victim.Player.Own!.PlayerName);
        play.Station.Until(() => victim.Shows("You are out of play"), 5);

        play.Place(new(-1.5f, -1), finder.Player);
        play.Station.Seconds(1);
        finder.Press(Key.E);
        finder.PressOn("Report body · " + victim.Player.Own.PlayerName);
        play.Until(SocialPhase.Discussion);
        play.Station.Seconds(0.5);
        Assert.True(finder.Shows("What did you observe?"));

        play.Until(SocialPhase.Voting);
        play.Station.Seconds(0.5);
        var guilty = SocialPlay.Of(killer.Player).Self;
        finder.PressOn(guilty);
        finder.PressOn("Confirm ballot");
        other.Click(guilty);
        other.Click("Confirm ballot");
        play.Until(SocialPhase.GameOver);
        play.Station.Seconds(0.5);
        Assert.All(seats, seat => Assert.True(seat.Shows("Crew victory") && seat.Shows("Return to rooms")));

        Seat SeatOf(Side player) => seats.Find(seat => seat.Player == player)!;
    }
}
