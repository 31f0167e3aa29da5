/*
 * Runs matches in which each client is started with an audit switch and a path, and its program
 * writes a JSON report there. Play builds the station and joins four such clients; a test then
 * moves characters and sends commands so that the audit has something to judge. Report reads a
 * client's file afresh at each call, Ended polls it, and Passed asserts the verdict. Reports lie
 * in a temporary folder that belongs to one test and goes away with it.
 */
using System.Numerics;
using System.Text.Json;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Game;

/// The program's own audits of a social match, each in a match that goes as it should.
public sealed class AuditTests : IDisposable
{
    /// <summary>
    /// Points for SocialPlay.Place, which sets the first character on the point and each further
    /// one 0.5 to the right.
    /// </summary>
    static readonly Vector2 hall = new(-2, -1), security = new(6.44f, 3.7f), storage = new(5, -7);

    readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("pelmora-audits-");

    public void Dispose() => folder.Delete(recursive: true);

    /// Players whose programs audit the match that they are in.
    SocialPlay Play(string audit, string configuration = SocialPlay.Short)
    {
        // No players from the constructor, because those would join without the audit switch, and
        // the arguments must be there when the client is made.
        var play = new SocialPlay(players: 0, configuration);
        foreach (var name in (string[])["Anna", "Boris", "Clara", "Dmitri"])
            play.Players.Add(play.Station.Join(play.Station.Client($"--social-{audit}-report", Path.Combine(folder.FullName, "out", name)), name));
        return play;
    }

    /// Each client's last word says where its report goes.
    static JsonElement? Report(Side player)
    {
        // Relies on Play putting the path last; an argument added after it would break the lookup.
        var path = player.App.Arguments.Words[^1];
        return File.Exists(path) ? JsonDocument.Parse(File.ReadAllText(path)).RootElement : null;
    }

    /// <summary>
    /// A report that is not written yet gives null, which is not true, so this can be polled from
    /// the start.
    /// </summary>
    static bool Ended(Side player) => Report(player)?.GetProperty("completed").GetBoolean() == true;

    static void Passed(JsonElement? report, string? outcome = null)
    {
        // A missing report fails here too, since null is not true. The whole report is the failure
        // message, so the failed check can be read from the test log.
        Assert.True(report?.GetProperty("passed").GetBoolean(), report.ToString());
        if (outcome is not null) Assert.Equal(outcome, report?.GetProperty("outcome").GetString());
    }

    [Fact]
    public void NobodyKillsOutOfSight()
    {
        using var play = Play("out-of-sight-kill").Begin();
        play.Place(hall, [.. play.Players]);
        play.Station.Seconds(1);
        // Only the crew leaves, so the impostor stays in the hall with nobody near. The 90 seconds
        // are far longer than the five-second kill cooldown of the short rules.
        play.Place(storage, play.Crew);
        play.Station.Seconds(90);
        play.Station.Until(() => Ended(play.Impostor), 10);
        Passed(Report(play.Impostor), "authoritative_rejection_verified");
        // The crew's audits pass as well, but with an outcome saying that the player could not
        // take part.
        Assert.All(play.Crew, player => Passed(Report(player), "own_participant_ineligible"));
    }

    [Fact]
    public void WrongAndContradictingCommandsAreRefused()
    {
        using var play = Play("protocol-fault").Begin();
        play.Station.Seconds(10);
        play.Place(new(0, -0.1f), play.Players[0]);
        Assert.True(play.Do(play.Players[0], context => new SocialCallMeetingCommand { Context = context }).Accepted);
        // Voting has to be awaited before Exploration: right after the call, clients may still
        // show the Exploration from before the meeting, and the second wait would end at once.
        // Nobody votes, so the phase runs out by itself.
        play.Until(SocialPhase.Voting);
        play.Until(SocialPhase.Exploration);
        // One Place call per player puts all four on the very same point; a single call would
        // spread them 0.5 apart.
        foreach (var player in play.Players) play.Place(new(5.6f, -6.7f), player);
        play.Station.Until(() => play.Players.TrueForAll(Ended), 10);
        Assert.All(play.Players, player => Passed(Report(player)));
    }

    [Fact]
    public void ALostPlayerComesBackToItsSeat()
    {
        using var play = Play("resume", """{"KillCooldownMs":120000}""");
        // Kept in a variable first, so that the new answer can fall back on the old one without
        // calling itself.
        var exchange = play.Station.Web.Answer;
        // As the lobby does while the match server still has the player.
        play.Station.Web.Answer = request => request.Path.EndsWith("/resume") && play.Players[0].Session.IsConnected
            ? (409, """{"error":{"code":"resume_busy","message":"Busy."}}""") : exchange(request);
        var player = play.Players[0];
        // The line may be cut only when the program reports that it is ready for it.
        play.Station.Until(() => Stage(player) == "ready_for_udp_blackhole");
        ((MemoryTransport)player.Network.Settings.Transport!).Cut();
        play.Station.Until(() => Ended(player), 60);
        Passed(Report(player));

        // Null while there is no report, so the wait above simply goes on.
        string? Stage(Side side) => Report(side)?.GetProperty("stage").GetString();
    }

    [Fact]
    public void NobodyLearnsWhatIsNotForHim()
    {
        using var play = Play("privacy");
        foreach (var player in play.Players)
        {
            var control = player.App.Scenes.First<HobrinControlController>()!;
            control.Transport = static () => new AgentStandIn();
            player.App.Do(() => control.SetMode(HobrinControlMode.Runtime));
        }
        play.Begin();
        // Roles are read from the clients' own states, so this works only after Begin.
        var (impostor, victim, lonely, witness) = (play.Impostor, play.Crew[0], play.Crew[1], play.Crew[2]);
        // Everybody starts together, with the victim 0.5 from the impostor. Then one player goes
        // to security and gathers the far frames and seconds that the next wait asks for.
        play.Place(hall, impostor, victim, lonely, witness);
        play.Station.Seconds(1);
        play.Place(security, lonely);
        // Agents answer in real time.
        play.Station.Until(() => Report(lonely)?.GetProperty("farAdapterFrames").GetInt64() >= 10 && Report(lonely)?.GetProperty("maxFarSecurityContinuousSeconds").GetDouble() >= 5);
        Assert.True(play.Do(impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = SocialPlay.Of(victim).Self }).Accepted);
        play.Station.Seconds(3);
        play.Place(new(0, -0.1f), witness);
        Assert.True(play.Do(witness, context => new SocialCallMeetingCommand { Context = context }).Accepted);
        play.Until(SocialPhase.Voting);
        // Two of the three living players vote for the impostor, which ends the match.
        foreach (var voter in (Side[])[lonely, witness])
            Assert.True(play.Do(voter, context => new SocialCastVoteCommand { Context = context, MeetingId = SocialPlay.Of(voter).Meeting.MeetingId, CandidateHobrinId = SocialPlay.Of(impostor).Self }).Accepted);
        play.Until(SocialPhase.GameOver);
        play.Station.Seconds(1);
        Assert.All(play.Players, player => Passed(Report(player)));
        Assert.True(Report(lonely)?.GetProperty("farSecurityCoverage").GetBoolean());

        // One message that is somebody else's, and the verdict is another.
        play.Server.App.Do(() => play.OnServer(lonely).SceneObject.Get<NetworkSocialMatch>()!.Deliver(SocialPlay.Of(impostor).Own));
        // The reports have passed already, so the program must write its file again after
        // completion for the next lines to see the change.
        play.Station.Seconds(1);
        // Single also demands that no other check fails because of the foreign message.
        var failed = Report(lonely)?.GetProperty("checks").EnumerateArray().Single(check => !check.GetProperty("passed").GetBoolean());
        Assert.Equal("only_own_private_rpc_and_adapter_values", failed?.GetProperty("name").GetString());
    }
}
