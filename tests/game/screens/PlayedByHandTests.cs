using System.Numerics;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

/// A whole match in which everything is done by what is on the screen: some play by keys alone, others by mouse alone.
public class PlayedByHandTests
{
    [Fact]
    public void FromReadyToTheDebrief()
    {
        using var play = new SocialPlay(players: 0);
        var seats = Seated(play);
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
        play.Station.Until(() => other.Shows("Ballot recorded."), 5);
        play.Until(SocialPhase.GameOver);
        play.Station.Seconds(0.5);
        // The rules tell of the ejection and of the end at once.
        Assert.All(seats, seat => Assert.True(seat.Shows("Ballot result") && seat.Shows(killer.Player.Own!.PlayerName + " was ejected.")));
        play.Station.Seconds(2.5);
        Assert.All(seats, seat => Assert.True(seat.Shows("Crew victory") && seat.Shows("Return to rooms")));

        Seat SeatOf(Side player) => seats.Find(seat => seat.Player == player)!;
    }

    /// Whatever the instrument asks for is done by what it says, once by keys alone and once by mouse alone.
    [Fact]
    public void EveryKindOfWork()
    {
        using var play = new SocialPlay(players: 0);
        var seats = Exploring(play);
        play.Station.Seconds(0.5);

        var workers = seats.FindAll(seat => seat.Player != play.Impostor);
        Work(workers[0], workers[0].PressOn);
        Work(workers[1], workers[1].Click);
        play.Until(SocialPhase.GameOver);
        play.Station.Seconds(0.5);
        Assert.True(seats[0].Shows("Crew victory"));

        void Work(Seat seat, Action<string> press)
        {
            var own = SocialPlay.Of(seat.Player);
            seat.Press(Key.E);
            foreach (var task in own.Tasks.Tasks.ToArray())
            {
                play.Place(new(task.ApproachX, task.ApproachY), seat.Player);
                play.Station.Seconds(0.6);
                press("Work at terminal");
                for (var waited = 0; own.Tasks.Tasks.Any(each => each.TaskId == task.TaskId && !each.Completed); waited++)
                {
                    Assert.True(waited < 100, $"{task.Mechanic} is never done.");
                    seat.Wait(0.2);
                    var work = own.TaskWork;
                    var answer = work.Mechanic == SocialTaskMechanic.CircuitCalibration ? work.RequiredChoice
                        : work.SampleB > work.SampleA ? SocialTaskChoice.Rising : work.SampleB < work.SampleA ? SocialTaskChoice.Falling : SocialTaskChoice.Stable;
                    if (work.WorkId.Length > 0 && seat.Find<Button>(answer.ToString()) is { Enabled: true }) press(answer.ToString());
                }
            }
        }
    }

    [Fact]
    public void SabotageRepairAndACalledMeeting()
    {
        using var play = new SocialPlay(players: 0, configuration: """{"EmergencyCooldownMs":10000,"SabotageCooldownMs":10000,"WorkDurationMs":1000}""");
        var seats = Exploring(play);
        play.Station.Seconds(11);
        var (killer, crew) = (seats.Find(seat => seat.Player == play.Impostor)!, seats.FindAll(seat => seat.Player != play.Impostor));
        play.Place(new(1.4f, -6.9f), killer.Player, crew[0].Player);
        play.Station.Seconds(0.5);
        killer.Press(Key.E);
        killer.PressOn("Sabotage life support");
        play.Station.Until(() => SocialPlay.Of(crew[0].Player).Emergency.Active, 5);
        crew[0].Click("E · Actions");
        var pressed = crew[0].Find<Button>("Repair life support")!.WorldRect.Center;
        crew[0].Click(pressed);
        play.Station.Until(() => SocialPlay.Of(crew[0].Player).ActiveWorkId.Length > 0, 5);
        crew[0].Wait(0.1);
        // Whoever clicks twice doesn't stop the repair.
        crew[0].Click(pressed);
        play.Station.Until(() => !SocialPlay.Of(crew[0].Player).Emergency.Active, 30);
        play.Place(new(0, -0.1f), crew[1].Player);
        play.Station.Seconds(0.5);
        crew[1].Press(Key.E);
        crew[1].PressOn("Call meeting · console");
        play.Until(SocialPhase.Discussion);
    }

    /// On a slow line the server's word comes late: until then the dark hides who is there, and his name too.
    [Fact]
    public void NobodysNameStaysBehindInTheDark()
    {
        using var play = new SocialPlay(players: 0);
        var seats = Exploring(play);
        var (walker, seen) = (seats[0], seats[1].Player.Own!.PlayerName);
        play.Place(new(0, -2.9f), walker.Player);
        play.Place(new(-1.9f, -2.5f), seats[1].Player);
        play.Station.Medium.Delay = 0.15;
        play.Station.Seconds(1);
        Assert.True(walker.Shows(seen));

        walker.Player.App.Input.Keyboard!.Press(Key.S);
        var (hidden, left) = (0, 0);
        for (var i = 0; i < 120; i++)
        {
            play.Station.Tick();
            var there = walker.Player.Network.Spawned.Select(each => each.SceneObject.Get<NetworkCharacter>()).FirstOrDefault(each => each?.PlayerName == seen);
            if (there is null || walker.Player.App.Do(() => PresentationSight.Sees(new Vector2(there.PresentationPosition.X, there.PresentationPosition.Y) + HobrinCharacter.CapsuleOffset))) continue;
            hidden++;
            if (walker.Shows(seen)) left++;
        }
        Assert.True(hidden > 0);
        Assert.Equal(0, left);
    }

    static List<Seat> Exploring(SocialPlay play)
    {
        var seats = Seated(play);
        play.Until(SocialPhase.WaitingForPlayers);
        play.Station.Seconds(0.5);
        foreach (var seat in seats) seat.Click("Ready");
        play.Until(SocialPhase.Exploration);
        return seats;
    }

    static List<Seat> Seated(SocialPlay play)
    {
        var seats = new List<Seat>();
        foreach (var name in (string[])["Ada", "Mori", "Ines", "Halvard"])
        {
            var player = play.Station.Unseen();
            player.App.Preferences.Set("Pelmora.TutorialSeen", 1);
            play.Players.Add(play.Station.Join(player, name));
            seats.Add(new(play.Station, player));
        }
        return seats;
    }
}
