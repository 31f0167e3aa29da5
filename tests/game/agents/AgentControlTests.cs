using System.Text.Json;
using Hobrin;
using Hobrin.Protocol.Standard.V1;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

/// An agent in a real match: what it gets, what it can do, and what its loss costs.
public class AgentControlTests
{
    static HobrinControlController Control(Side side) => side.App.Scenes.First<HobrinControlController>()!;

    /// The bridge works on other threads, which need real time to answer.
    static void Until(Station station, Func<bool> test, double seconds = 10)
    {
        // The limit counts passes, not clock time: the default 10 gives at most 600 ticks, with a
        // real pause of about 4 ms after each.
        for (var left = seconds * 60; left > 0 && !test(); left--)
        {
            station.Tick();
            Thread.Sleep(4);
        }
        // The test is asked before each tick and once more here, so a condition met by the last
        // tick still counts. It may therefore run hundreds of times, and any side effect in it is
        // repeated.
        Assert.True(test());
    }

    static (SocialPlay Play, Side Player, List<AgentStandIn> Agents) InExploration(bool away = false)
    {
        var play = new SocialPlay();
        play.Begin();
        var player = play.Crew[0];
        var agents = new List<AgentStandIn>();
        // Set before the mode is switched below, since the switch leads to the first try and that
        // try must already find this factory.
        Control(player).Transport = () =>
        {
            agents.Add(new() { Away = away });
            return agents[^1];
        };
        player.App.Do(() => Control(player).SetMode(HobrinControlMode.Runtime));
        return (play, player, agents);
    }

    static bool Connected(Side player) => Control(player).DisplayState == "Connected";
    static SocialLife Life(Side player) => SocialPlay.Of(player).Own.Life;

    [Fact]
    public void AnAgentPlaysAndAPersonTakesTheCharacterBack()
    {
        var (play, player, agents) = InExploration();
        // A deconstructed tuple can't be a using declaration, so a second variable disposes the
        // play at the end of the test.
        using var _ = play;
        // Connected is asked first because agents[0] would throw while the list is empty. The wait
        // goes on to an own-state observation, since a connection alone doesn't mean that a frame
        // has arrived for the checks below.
        Until(play.Station, () => Connected(player) && agents[0].See<SocialOwnStateObservation>("pelmora.social-own-state") is not null);
        var agent = agents[0];
        // The count is exact, so a capability added to or taken from the social mode must be
        // changed here too. The list of observations below is compared in order as well, not only
        // by content.
        Assert.Equal((37, Station.Version), (agent.Manifest!.Capabilities.Count, agent.Manifest.GameVersion));
        Assert.False(SocialPlay.Of(player).Human);
        Assert.Equal(["hobrin.standard.communication.peers", "hobrin.standard.motion2d", "hobrin.standard.transform2d", "pelmora.room-membership",
            "pelmora.social-emergency", "pelmora.social-match", "pelmora.social-meeting", "pelmora.social-own-state", "pelmora.social-postgame",
            "pelmora.social-task-work", "pelmora.social-tasks", "pelmora.social-visible-world", "pelmora.social-waiting-players"], agent.Seen);

        play.Place(new(0, -1.04f), player);
        // Read after the placing, so that the jump to the new place doesn't count as walking.
        var from = player.Own!.AuthoritativePosition;
        // A new command goes out on every pass until the authoritative position has moved more
        // than 0.4 along X, which shows that the agent's steering takes effect in the match and
        // not just in the bridge.
        Until(play.Station, () =>
        {
            agent.Command("hobrin.standard.locomotion2d", new Locomotion2DCommand { DesiredMoveX = 3 });
            return player.Own!.AuthoritativePosition.X > from.X + 0.4f;
        });

        // The context is made once and kept, because its correlation id is what singles out the
        // answer to this very command.
        var context = SocialPlay.Of(player).Context();
        agent.Command("pelmora.social-work-task", new SocialWorkTaskCommand { Context = context, TaskId = "none" });
        // The capability is compared before unpacking, since Unpack throws on a payload of another
        // type. The refusal comes back as an event with Accepted false.
        Until(play.Station, () => agent.Events.Any(each => each.CapabilityId == "pelmora.social-action-result"
            && each.Payload.Unpack<SocialActionResultEvent>() is { Accepted: false } answer && answer.CorrelationId == context.CorrelationId));

        player.App.Do(() => Control(player).SetMode(HobrinControlMode.Human));
        // The extra seconds give a late loss time to show: dropping the runtime by choice must
        // leave the character alive and in human hands.
        play.Station.Seconds(3);
        Assert.Equal((SocialLife.Alive, true, "Keyboard"), (Life(player), SocialPlay.Of(player).Human, Control(player).DisplayState));
    }

    [Fact]
    public void ARuntimeThatIsNotThereCostsNothing()
    {
        var (play, player, agents) = InExploration(away: true);
        using var _ = play;
        // Three tries mean that two retries have followed the first failure, and the character
        // must still be alive after all of them.
        Until(play.Station, () => agents.Count == 3);
        Assert.Equal((SocialLife.Alive, "Nobody is there."), (Life(player), Control(player).DisplayDetail));
        // Three failures, but exactly one line in the log: a repeated reason isn't written again.
        Assert.Single(player.Log.Split('\n'), line => line.Contains("Nobody is there."));
    }

    /// The clock stands while a try fails, so the waits between them are exact.
    [Fact]
    public void ItAsksForTheRuntimeMoreAndMoreRarely()
    {
        var (play, player, agents) = InExploration(away: true);
        using var _ = play;
        Until(play.Station, () => agents.Count == 1);
        // The wait doubles from 1 to 2 to 4 seconds and then stays at 4, which is why 4 stands
        // here twice.
        foreach (var wait in (double[])[1, 2, 4, 4])
        {
            // This waits in real time without a tick, so the station's clock stands still until
            // the failure has been noted, and the time read next is the start of the wait.
            Assert.True(SpinWait.SpinUntil(() => Control(player).DisplayState == "Error", 10_000));
            var (tries, from) = (agents.Count, play.Station.Time.UtcMs);
            while (agents.Count == tries && play.Station.Time.UtcMs < from + 6000) play.Station.Tick();
            // The tolerance of 0.05 s is about three ticks at 60 a second.
            Assert.Equal(wait, (play.Station.Time.UtcMs - from) / 1000.0, 0.05);
        }
    }

    [Fact]
    public void AnAgentsGameFindsItsRoomByItself()
    {
        using var station = new Station();
        var tries = 0;
        // Only join requests reach the counter, because other paths are answered by the first
        // branch. The first join gets a 404 and the second an admission, so the client has to ask
        // again by itself.
        station.Web.Answer = request => !request.Path.EndsWith("/K7Q2MD/join") ? (200, "")
            : ++tries < 2 ? (404, """{"error":{"code":"lobby_not_found","message":"Not yet."}}""")
            : (200, Json.Write(station.Admission()));
        var agent = new AgentStandIn();
        var player = station.Client("--control-mode", "hobrin", "--auto-room", "K7Q2MD");
        Control(player).Transport = () => agent;
        // Sixty instead of ten, that is up to 3600 ticks, because the wait between the two joins
        // comes on top of the connecting.
        Until(station, () => agent.Frame is not null, 60);
        // Exactly two: after the admission the client must stop asking.
        Assert.Equal(2, tries);
        Assert.Contains("Not yet.", player.Log);
        Assert.Contains("Agent Pilot", station.Web.To("/join").Last().Body);
    }

    /// The loss is told once. Whoever takes the character then has no second loss, and the others play on.
    [Fact]
    public void ALostRuntimeLosesItsPlayer()
    {
        var (play, player, agents) = InExploration();
        using var _ = play;
        Until(play.Station, () => Connected(player) && agents[0].Frame is not null);
        play.Station.Tick(5);
        // Hanging up makes the transport's receive return null, without any error being thrown.
        agents[0].HangUp();
        Until(play.Station, () => Life(player) == SocialLife.Disconnected);
        // Taking the character over after the loss must neither bring it back nor report a second
        // loss, hence the seconds that follow and the single log line.
        player.App.Do(() => Control(player).SetMode(HobrinControlMode.Human));
        play.Station.Seconds(3);
        Assert.Single(player.Log.Split('\n'), line => line.Contains("HOBRIN_CONTROL"));
        Assert.Equal(("Keyboard", SocialPhase.Exploration), (Control(player).DisplayState, SocialPlay.Of(player).State.Phase));
        Assert.All(play.Players.Where(other => other != player), other => Assert.Equal(SocialLife.Alive, Life(other)));
    }

    [Fact]
    public void AStationModeHasCapabilitiesOfItsOwnAndAReport()
    {
        var folder = Directory.CreateTempSubdirectory("pelmora-agents-");
        // The folder "new" doesn't exist yet, so whoever writes the report must create it.
        var path = Path.Combine(folder.FullName, "new", "report.json");
        using (var station = new Station())
        {
            // The mode is in capitals here and in small letters in other tests: both must be
            // understood.
            var player = station.Client("--control-mode", "HOBRIN", "--hobrin-report", path);
            var agent = new AgentStandIn();
            Control(player).Transport = () => agent;
            station.Tick();
            // The report is there after one tick, before the player has joined any room.
            Assert.True(File.Exists(path));
            station.Join(player, "Agent");
            Until(station, () => agent.Seen.Contains("pelmora.own-role"));
            Assert.Equal(40, agent.Manifest!.Capabilities.Count);
            Assert.DoesNotContain(agent.Manifest.Capabilities, each => each.CapabilityId.Contains("social"));
            agent.Command("pelmora.select-role", new SelectRoleCommand { Role = CrewRole.Engineer, CorrelationId = Guid.NewGuid().ToString("N"), MatchId = Station.MatchId });
            // Two separate proofs: first the event that answers the command, then an observation
            // in which the role has really changed.
            Until(station, () => agent.Events.Any(each => each.CapabilityId == "pelmora.role-result"));
            Until(station, () => agent.See<OwnRoleObservation>("pelmora.own-role")?.Role == CrewRole.Engineer);
        }
        // Read after the station has been disposed, so these are the last values written.
        var report = JsonDocument.Parse(File.ReadAllText(path)).RootElement;
        // An exact count of the keys, so a field added to the report must be counted here too.
        Assert.Equal(74, report.EnumerateObject().Count());
        Assert.Equal(("Runtime", "Connected", "Sandbox", "Engineer", ""), (Text("mode"), Text("state"), Text("gameMode"), Text("crewRole"), Text("socialPhase")));
        Assert.True(report.GetProperty("observations").GetInt64() > 0);
        folder.Delete(recursive: true);

        // GetProperty throws when the key is missing, so a renamed field fails the test and isn't
        // taken for an empty one.
        string? Text(string key) => report.GetProperty(key).GetString();
    }

    /// <summary>
    /// Each row starts a client with a setting it must refuse, and the reason has to appear both on
    /// the display and in the log. The last row has two wrong settings and expects the endpoint's
    /// message, so the endpoint is judged before the timeout.
    /// </summary>
    [Theory]
    [InlineData("Movement timeout must be finite.", "--hobrin-command-timeout", "NaN")]
    [InlineData("Observation rate must be finite.", "--hobrin-observation-rate", "Infinity")]
    [InlineData("Start the local Runtime launcher to configure a loopback endpoint and session token.", "--hobrin-endpoint", "http://example.com")]
    [InlineData("The HOBRIN Runtime endpoint is not a valid loopback HTTP address.", "--hobrin-endpoint", "nowhere", "--hobrin-command-timeout", "NaN")]
    public void ASettingThatIsWrongIsSaid(string message, params string[] arguments)
    {
        using var station = new Station(start: false);
        var client = station.Client(["--control-mode", "hobrin", .. arguments]);
        Assert.Equal(("Connection unavailable", message), (Control(client).DisplayState, Control(client).DisplayDetail));
        Assert.Contains(message, client.Log);
    }
}
