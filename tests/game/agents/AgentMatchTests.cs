/*
 * Plays whole social matches with four scripted agents that reach an in-process runtime through
 * the real bridge, once alone and once with a fifth player steered by the test. For each session
 * the runtime's callback starts a SocialPlayer and notes it with its running task. The main loop
 * ticks the station, holds the match while agents are still coming or thinking, and collects each
 * side's summary as soon as it can be read. It ends when the script of every agent has completed,
 * and then the summaries are compared.
 */
using Pelmora.HobrinProtocol.V1;
using Pelmora.Local;
using Pelmora.Match;

namespace Pelmora.Game;

/// Whole matches through the real bridge, by the script that `pelmora-local` plays them with.
public class AgentMatchTests
{
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public async Task FourAgentsPlayFromBoardingToTheDebrief(bool withPerson)
    {
        var agents = new List<(SocialPlayer Player, Task Playing)>();
        var (host, address) = await AgentRuntime.Start(new(new('t', 32), session =>
        {
            var player = new SocialPlayer(session);
            var playing = player.Play();
            // Sessions can start on other threads while the loop scans the list, so the callback
            // and the three local functions below take the same lock.
            lock (agents) agents.Add((player, playing));
            return playing;
        }));
        await using var _ = host;
        using var play = new SocialPlay(players: 0);
        var station = play.Station;
        for (var i = 0; i < 4; i++) play.Players.Add(station.Join(station.Client("--control-mode", "hobrin", "--hobrin-endpoint", address), "Agent " + (char)('A' + i)));
        if (withPerson) play.Players.Add(station.Joined("Person"));

        // Noted when each of them learns it: until the last agent has read it, somebody may have gone.
        var learned = new Dictionary<Side, (SocialMatchSummary Summary, bool Human)>();
        // A limit of 1,000,000 ms in match time, nearly 17 minutes: a match that gets stuck fails
        // with the server's log.
        var longest = station.Time.UtcMs + 1_000_000;
        while (!Done())
        {
            Assert.True(station.Time.UtcMs < longest, play.Server.Log);
            station.Tick();
            // The match's time is moved, the agents come and think in real time: it waits for them.
            if (Coming()) Thread.Sleep(5);
            // At most 1000 pauses of 1 ms for each tick, so an agent that never answers slows the
            // match but can't stop it.
            for (var patience = 1000; patience > 0 && Thinking(); patience--) Thread.Sleep(1);
            foreach (var player in play.Players)
                if (player.Own is not null && SocialPlay.Of(player) is { Postgame.Summary: { } told } match) learned[player] = (told, match.Human);
            // A tick is a little under 17 ms, so this holds about once a second: at a remainder of
            // 5 ms it does, one tick later at about 22 it doesn't.
            if (withPerson && station.Time.UtcMs % 1000 < 17) ByHand(play.Players[^1]);
        }

        Assert.Equal(4, agents.Count);      // and none of them had to come back
        Assert.True(learned.Count == play.Players.Count, play.Server.Log);
        Assert.Equal(withPerson ? 1 : 0, learned.Values.Count(each => each.Human));
        var summary = learned[play.Players[0]].Summary;
        // Each side must have been told the same summary, agents and person alike.
        Assert.All(learned.Values, each => Assert.Equal(summary, each.Summary));
        Assert.All(summary.Players, player => Assert.NotEqual(SocialLife.Disconnected, player.Life));
        Assert.Contains(summary.WinReason, (string[])["parity", "impostors_eliminated", "tasks_completed"]);
        Assert.True(summary.Kills + summary.CrewTasksCompleted > 1);

        bool Coming()
        {
            lock (agents) return agents.Count < 4 || agents.Exists(agent => agent.Player.Now == 0);
        }

        bool Thinking()
        {
            // An agent holds the match when it is more than 300 ms behind: at station time 10,000
            // one at 9,600 does and one at 9,700 doesn't. Zero is left to Coming, and a finished
            // agent no longer counts.
            lock (agents) return agents.Exists(agent => agent.Player.Now > 0 && agent.Player.Now < station.Time.UtcMs - 300 && !agent.Playing.IsCompleted);
        }

        bool Done()
        {
            // TrueForAll is true for an empty list, so without the count the loop would end before
            // the first agent has come.
            lock (agents) return agents.Count > 0 && agents.TrueForAll(agent => agent.Playing.IsCompleted);
        }
    }

    /// Boards, walks up and down, and takes part in every vote.
    static void ByHand(Side person)
    {
        if (person.Own is null) return;
        var match = SocialPlay.Of(person);
        if (!match.HasOwnState) return;
        person.App.Do(() =>
        {
            switch (match.State.Phase)
            {
                case SocialPhase.WaitingForPlayers when !match.Own.Ready: match.Submit(new SocialReadyCommand { Context = match.Context(), Ready = true }); break;
                // The direction follows the phase revision, left when it is even and right when it
                // is odd, so it turns around as the revision moves on.
                case SocialPhase.Exploration: person.Own!.SetLocalInputSource(new Steering { Value = new(match.State.PhaseRevision % 2 == 0 ? -1 : 1, 0) }); break;
                case SocialPhase.Voting when !match.Meeting.OwnBallotSubmitted:
                    match.Submit(new SocialCastVoteCommand { Context = match.Context(), MeetingId = match.Meeting.MeetingId, Skip = true });
                    break;
            }
        });
    }
}
