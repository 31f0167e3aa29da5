/*
 * Plays calibration and the cooling incident with real clients against a match server, by commands
 * and by the screen. Tests that use Pair send protocol messages through Send, while those that use
 * Seats press keys, click and read sentences as a person would. Put moves people on the server,
 * since commands at a terminal depend on where one stands. The state of a task is read from the
 * two components on each client's own character. Nearly all answers arrive later, so a test waits
 * for the state it needs before the next step.
 */
using System.Numerics;
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

/// Both tasks of a sandbox match, played by clients against a real match server.
public class SandboxTests
{
    /// <summary>
    /// These are the middles of people standing before the consoles, not root positions; Put takes
    /// the offset away.
    /// </summary>
    static readonly Vector2 atSecurity = new(-1, -0.65f), atDiagnostic = new(1, -0.65f), atCooling = new(-0.25f, -6.54f), atCalibration = new(0.25f, -6.54f);

    static T Part<T>(Side side) where T : Component => side.Own!.SceneObject.Get<T>()!;
    static NetworkCooperation Talk(Side side) => Part<NetworkCooperation>(side);
    static NetworkInvestigation Duty(Side side) => Part<NetworkInvestigation>(side);

    /// A command's correlation and match id are those of every other.
    static void Send(Side side, IMessage command)
    {
        // The commands share no typed base with these two fields, so both are set by name through
        // the descriptor. A command without one of them would fail here, and each sending gets a
        // fresh correlation id.
        command.Descriptor.FindFieldByName("correlation_id").Accessor.SetValue(command, Guid.NewGuid().ToString("N"));
        command.Descriptor.FindFieldByName("match_id").Accessor.SetValue(command, Station.MatchId);
        // The name of the proto file decides which component takes the command: incidents go to
        // the investigation, everything else to the cooperation. True means only that it was
        // accepted for sending; the server's answer comes later.
        Assert.True(side.App.Do(() => command.Descriptor.File.Name.Contains("incidents") ? Duty(side).Submit(command) : Talk(side).Submit(command)));
    }

    /// <summary>
    /// The server's character is moved, not the client's, and half a second is left for the new
    /// position to take effect.
    /// </summary>
    static void Put(Station station, Side side, Vector2 middle)
    {
        var character = station.Server.Character(side.Network.LocalClientId)!;
        station.Server.App.Do(() => character.SceneObject.Position = new(middle - HobrinCharacter.CapsuleOffset, 0));
        station.Seconds(0.5);
    }

    /// <summary>
    /// The list of peers includes oneself, so two people see a count of 2.
    /// </summary>
    static (Side Ada, Side Mori) Pair(Station station)
    {
        var (ada, mori) = (station.Joined("Ada"), station.Joined("Mori"));
        station.Until(() => Talk(ada).Peers.Peers.Count == 2 && Talk(mori).Peers.Peers.Count == 2);
        return (ada, mori);
    }

    /// <summary>
    /// Waits until the sender's count of received messages is exactly 1, so it suits only the first
    /// message that this sender has confirmed.
    /// </summary>
    static void PassOn(Station station, Side from, Side to, string text, string task)
    {
        Send(from, new SendMessageCommand { ChannelId = "direct", RecipientHobrinId = Talk(to).Self, Text = text, TtlMs = 300_000, Sensitive = true, TaskId = task });
        station.Until(() => Talk(from).ClientReceivedCount == 1);
        Assert.Equal(text, Talk(to).Inbox.Last().Text);
    }

    [Fact]
    public void TwoPeopleCalibrate()
    {
        using var station = new Station();
        var (ada, mori) = Pair(station);
        Put(station, ada, atDiagnostic);
        Put(station, mori, atCalibration);
        station.Seconds(2);
        Send(ada, new StartCalibrationCommand { TechnicianHobrinId = Talk(mori).Self });
        // The technician's own state is awaited, which shows that the start has reached both
        // sides.
        station.Until(() => Talk(mori).TaskState.Status == CalibrationStatus.AwaitingDiagnostic);
        Send(ada, new InspectDiagnosticCommand { TaskId = Talk(ada).TaskState.TaskId });
        station.Until(() => Talk(ada).PrivateDiagnostic is not null);
        // Only the one at the diagnostic terminal gets the code. The technician must be told it by
        // message.
        Assert.Null(Talk(mori).PrivateDiagnostic);
        var code = Talk(ada).PrivateDiagnostic!.AuthorizationCode;
        PassOn(station, ada, mori, code, Talk(ada).TaskState.TaskId);
        Send(mori, new SubmitCalibrationCommand { TaskId = Talk(mori).TaskState.TaskId, AuthorizationCode = code });
        station.Until(() => Talk(ada).Progress.Status == CalibrationStatus.Completed);
        // The private diagnostic is taken back once the task is done, and the log mentions the
        // calibration but not the code.
        Assert.Null(Talk(ada).PrivateDiagnostic);
        Assert.Contains("HOBRIN_CALIBRATION", station.Server.Log);
        Assert.DoesNotContain(code, station.Server.Log);
    }

    [Fact]
    public void ACodeIsPassedOnByHand()
    {
        using var station = new Station();
        var (ada, mori) = Seats(station);
        Put(station, ada.Player, atDiagnostic);
        Put(station, mori.Player, atCalibration);
        ada.Press(Key.E);
        // Each button appears only after the step before it has been answered, hence the wait
        // before each click.
        foreach (var step in (string[])["Diagnostic Terminal", "Start with Mori", "Inspect private diagnostic", "Prepare private message"])
        {
            station.Until(() => ada.Find<Button>(step) is not null, 5);
            ada.Click(step);
        }
        // A public message comes first, so the code is not simply the newest or only message when
        // Mori takes it over later.
        Send(ada.Player, new SendMessageCommand { ChannelId = "station", Text = "Here it comes.", TtlMs = 60_000 });
        station.Until(() => Talk(mori.Player).MessageCount == 1, 5);
        // Four commands at once are the most.
        station.Seconds(1);
        // The prepared message stays a draft until it is sent, and Ada adds her own words to it.
        // The code must still be found in that text.
        ada.Write(" is what you need.");
        ada.Click("Send");
        // What is said afterwards is an ordinary message.
        ada.Player.App.Do(() => ada.Find<DropDown>("Channel")!.Value = "station");
        ada.Write("We are at it.");
        ada.Click("Send");
        // By now Mori has the public message, the private one and the ordinary one.
        station.Until(() => Talk(mori.Player).MessageCount == 3, 5);
        Assert.True(mori.Shows("Enter Ada's code at the Calibration Console in engineering."));
        // What is marked as private is refused rather than told to everybody.
        station.Seconds(1);     // not too fast for the station
        ada.Player.App.Do(() => ada.Find<Toggle>("Private task content")!.Value = true);
        ada.Write("Don't tell anybody.");
        ada.Click("Send");
        station.Until(() => ada.Shows("Private task content goes to one person only: choose the channel \"direct\"."), 5);
        // Only the second message, the one with the code, is marked as private. The refused one is
        // not in the list at all.
        Assert.Equal([false, true, false], Talk(mori.Player).Inbox.Select(message => message.Sensitive));

        mori.Press(Key.E);
        mori.Click("Calibration Console");
        mori.Click("Take it from the message");
        mori.Click("Submit authorization");
        station.Until(() => Talk(ada.Player).Progress.Status == CalibrationStatus.Completed, 5);

        // The next task begins with an empty field, and ends when one of the two leaves.
        station.Seconds(1);
        // The second task is started by keys alone: the open panel is closed, opened again, and
        // Enter does the rest.
        ada.Press(Key.Escape, Key.E, Key.Enter, Key.Enter);
        station.Until(() => Talk(mori.Player).TaskState.Status == CalibrationStatus.AwaitingDiagnostic, 5);
        // The focus must already be on the next step, so that the keyboard is enough to go on.
        station.Until(() => ada.Tree.Focused is Button { Text: "Inspect private diagnostic" }, 1);
        // Mori's field held the code of the first task, which must not be left over for the
        // second.
        station.Until(() => mori.Find<TextField>("Authorization") is { Value: "" }, 1);
        mori.Player.App.Do(mori.Player.Network.Shutdown);
        station.Until(() => ada.Shows("It is over: one of the two has left. It takes two. Somebody can join with the room's code."), 20);
    }

    /// Two people who have never seen it: at every turn the screen says what to do, and why something happened.
    [Fact]
    public void AnIncidentExplainsItself()
    {
        // The sentences on the screen are the test here. Each is awaited after the action that
        // should cause it, on the screen of the person it concerns, and one change often shows on
        // both.
        using var station = new Station();
        var (ada, mori) = Seats(station);
        Reads(ada, "Choose a duty. An Engineer and a Sheriff are needed.");
        Assert.False(ada.Shows("Welcome to Pelmora"));
        ada.Click("Engineer");
        Reads(ada, "You are the Engineer. A Sheriff is still needed.");
        Reads(mori, "Ada is the Engineer. A Sheriff is still needed.");
        // The duty is taken, so Mori is refused and remains free to choose the other one.
        mori.Click("Engineer");
        Reads(mori, "Somebody else has this duty.");
        mori.Click("Sheriff");
        Reads(ada, "All is quiet. When the cooling fails, you repair it in engineering, to the south.");
        // Giving up the Sheriff's duty takes Ada back to waiting, and choosing it again lets the
        // incident come.
        mori.Click("Crew");
        Reads(ada, "You are the Engineer. A Sheriff is still needed.");
        mori.Click("Sheriff");
        Put(station, ada.Player, atCooling);
        Put(station, mori.Player, atSecurity);
        Reads(mori, "The cooling fails! What was it? Inspect the Security Records.");

        mori.Press(Key.E);
        mori.Click("Security Records");
        mori.Click("Inspect private security records");
        Reads(mori, "Ask the Engineer for the findings.");
        // Nothing has been chosen and no evidence taken over, so the report is refused with what
        // is missing.
        mori.PressOn("Submit supported report");
        Reads(mori, "The report is not complete: choose a record, and take over the Engineer's evidence.");

        ada.Press(Key.E);
        ada.Click("Cooling Control / Maintenance");
        ada.Click("Inspect private cooling diagnostic");
        Reads(ada, "Send your findings to the Sheriff, then repair the cooling.");
        ada.PressOn("Prepare private findings for Sheriff");
        ada.Click("Send");
        Reads(ada, "The Sheriff has your findings. Now repair the cooling.");
        Reads(mori, "Message from Ada");
        Reads(mori, "Find the record that fits the Engineer's findings, and report the cause. The third wrong report ends the incident.");
        // Much is said until the cause is found.
        for (var i = 0; i < 64; i++)
        {
            // After 64 more messages the findings are far back among all that was said. Both hints
            // below must not depend on finding them among the newest ones, and the pause keeps
            // within the station's pace.
            ada.Write("And?");
            ada.Click("Send");
            station.Seconds(1);
        }
        Assert.True(ada.Shows("The Sheriff has your findings. Now repair the cooling."));
        Assert.True(mori.Shows("Find the record that fits the Engineer's findings, and report the cause. The third wrong report ends the incident."));

        mori.Player.App.Do(mori.Player.Network.Shutdown);
        Reads(ada, "It is over: the Engineer or the Sheriff has left. The next incident needs a new room.");

        // Waits for the sentence instead of checking at once, because most of them follow an
        // answer from the server.
        void Reads(Seat who, string sentence) => station.Until(() => who.Shows(sentence), 20);
    }

    /// <summary>
    /// The confirmation belongs to adjusting a circuit, not to every accepted command. The end of
    /// the test sends another command that is accepted too, and the sentence must stay away.
    /// </summary>
    [Fact]
    public void OnlyWhoAdjustsACircuitReadsThatItIsAdjusted()
    {
        const string answer = "Circuit adjusted. The station has recorded it.";
        using var station = new Station();
        var (ada, mori) = Seats(station);
        Put(station, ada.Player, atCooling);
        ada.Click("Engineer");
        mori.Click("Sheriff");
        station.Until(() => ada.Shows("All is quiet. When the cooling fails, you repair it in engineering, to the south."));
        ada.Press(Key.E);
        ada.Click("Cooling Control / Maintenance");
        foreach (var circuit in (string[])["alpha", "beta"])
        {
            ada.Click("Adjust circuit " + circuit);
            station.Until(() => ada.Shows(answer));
            // The sentence has to vanish before the second circuit, or the wait for it would be
            // met by the first one.
            station.Until(() => !ada.Shows(answer));
        }
        station.Until(() => Duty(ada.Player).Cooling.CoolingStatus == CoolingStatus.Failure);
        ada.Click("Cancel repair");
        station.Seconds(1);
        // The cancelled repair gets the same plain answer, so the screen has to tell the two
        // actions apart by more than this code.
        Assert.Equal("accepted", Duty(ada.Player).LastAction);
        Assert.False(ada.Shows(answer));
    }

    /// <summary>
    /// Like Pair, but with a Seat around each client, and it also waits for the state of the
    /// duties. Mori's list of peers is not awaited.
    /// </summary>
    static (Seat Ada, Seat Mori) Seats(Station station)
    {
        var (ada, mori) = (new Seat(station, station.Join(station.Unseen(), "Ada")), new Seat(station, station.Join(station.Unseen(), "Mori")));
        station.Until(() => Talk(ada.Player).Peers.Peers.Count == 2 && Duty(ada.Player).HasOwnState && Duty(mori.Player).HasOwnState);
        return (ada, mori);
    }

    [Fact]
    public void TwoPeopleClearUpAnIncident()
    {
        using var station = new Station();
        var (engineer, sheriff) = Pair(station);
        station.Until(() => Duty(engineer).HasOwnState && Duty(sheriff).HasOwnState);
        // The incident begins only after both duties are taken, and each one has to stand at a
        // place of his own to inspect.
        Send(engineer, new SelectRoleCommand { Role = CrewRole.Engineer });
        Send(sheriff, new SelectRoleCommand { Role = CrewRole.Sheriff });
        Put(station, engineer, atCooling);
        Put(station, sheriff, atSecurity);
        station.Until(() => Duty(sheriff).Cooling.IncidentStatus == IncidentStatus.Active);
        var incident = Duty(engineer).Cooling.IncidentId;
        // Each inspects only his own side, and both need their evidence before findings can be
        // passed on and reported.
        Send(engineer, new InspectCoolingCommand { IncidentId = incident });
        Send(sheriff, new InspectSecurityRecordsCommand { IncidentId = incident });
        station.Until(() => Duty(engineer).HasEvidence && Duty(sheriff).HasEvidence);
        var found = engineer.App.Do(() => Duty(engineer).CaptureOwnView().Diagnostic);
        PassOn(station, engineer, sheriff, IncidentClientUI.Share(found), incident);

        var records = Duty(sheriff).CaptureOwnView().Security;
        // A supported report needs three ids: the Engineer's diagnostic, the Sheriff's records as
        // a whole, and the one record about the circuit that was diagnosed.
        Send(sheriff, new SubmitInvestigationReportCommand
        {
            IncidentId = incident, ProposedOrigin = ProposedOrigin.MechanicalFailure, Explanation = "Nobody was there.",
            SupportingEvidenceIds = { found.Provenance.EvidenceId, records.Provenance.EvidenceId, records.Records.First(record => record.CircuitRef == found.CircuitRef).RecordId },
        });
        // The repair names the diagnostic it rests on. Report and repair come from different
        // people, and both are counted once the incident is resolved.
        Send(engineer, new RepairCoolingCommand { IncidentId = incident, DiagnosticEvidenceId = found.Provenance.EvidenceId });
        station.Until(() => Duty(sheriff).Cooling.IncidentStatus == IncidentStatus.Resolved);
        Assert.Equal((1, 1), (Duty(engineer).RepairCompletedCount, Duty(sheriff).ReportsValidatedCount));
        station.Seconds(0.5);
        // The evidence goes away on both clients when the incident is over.
        Assert.False(Duty(engineer).HasEvidence || Duty(sheriff).HasEvidence);
        Assert.Contains("HOBRIN_INCIDENT report hobrin=", station.Server.Log);
    }

    /// Sixteen programs in one process: nobody's messages go astray, and a leaver does not stop the others.
    [Fact]
    public void SixteenPlayAndOneLeaves()
    {
        using var station = new Station(players: 16);
        var crew = Enumerable.Range(0, 16).Select(number => station.Joined("Hobrin " + number)).ToList();
        station.Until(() => crew.TrueForAll(side => Talk(side).Peers.Peers.Count == 16 && Duty(side).HasOwnState));
        Put(station, crew[0], atDiagnostic);
        Send(crew[0], new StartCalibrationCommand { TechnicianHobrinId = Talk(crew[1]).Self });
        // All sixteen see the progress, but the id of the task reaches only those who take part,
        // as the third one's empty state shows.
        station.Until(() => crew.TrueForAll(side => Talk(side).Progress.Status == CalibrationStatus.AwaitingDiagnostic));
        Assert.Empty(Talk(crew[2]).TaskState.TaskId);
        crew[1].App.Do(crew[1].Network.Shutdown);
        // The technician's leaving cancels the task and takes him off the list, 16 to 15.
        station.Until(() => Talk(crew[0]).Progress.Status == CalibrationStatus.Cancelled && Talk(crew[0]).Peers.Peers.Count == 15);
        station.Seconds(2);
        // The same person starts again with somebody else, which works only if the cancelled task
        // no longer holds the terminal or the player.
        Send(crew[0], new StartCalibrationCommand { TechnicianHobrinId = Talk(crew[2]).Self });
        station.Until(() => Talk(crew[2]).Progress.Status == CalibrationStatus.AwaitingDiagnostic);
    }

    /// The newer connection plays; the match goes on for everybody.
    [Fact]
    public void AParticipantOnTwoConnectionsCountsOnce()
    {
        using var station = new Station();
        var (ada, mori) = Pair(station);
        var again = station.Client();
        // The claims carry the id of the Mori who is already connected, so the server gets one
        // participant on two connections.
        var claims = station.Claims("Mori") with { hobrinId = Talk(mori).Self };
        again.App.Do(() => again.Session.Connect(Station.Admission(claims)));
        // Still two peers and not three, though there are three connections.
        station.Until(() => again.Own is not null && Talk(again).Peers.Peers.Count == 2);
        Send(ada, new SendMessageCommand { ChannelId = "direct", RecipientHobrinId = Talk(mori).Self, Text = "Here?", TtlMs = 60_000 });
        station.Until(() => Talk(ada).ClientReceivedCount == 1);
        // The message is addressed to the participant, and only the newer connection gets it.
        Assert.Equal((0, 1), (Talk(mori).MessageCount, Talk(again).MessageCount));
    }

    [Fact]
    public void WithoutATerminalTheRestGoesOn()
    {
        using var station = new Station();
        var (ada, mori) = Pair(station);
        // One missing terminal is enough to refuse the calibration with a reason, while messages
        // have nothing to do with terminals and still arrive.
        station.Server.App.Scenes.All<CooperativeTerminal2D>()[0].Enabled = false;
        Put(station, ada, atDiagnostic);
        Send(ada, new StartCalibrationCommand { TechnicianHobrinId = Talk(mori).Self });
        station.Until(() => Talk(ada).LastAction == "Start · terminal_unavailable");
        Send(ada, new SendMessageCommand { ChannelId = "station", Text = "Broken!", TtlMs = 60_000 });
        station.Until(() => Talk(mori).MessageCount == 1);
    }

    [Fact]
    public void ACrowdOfCommandsReachesNobody()
    {
        using var station = new Station();
        var ada = station.Joined();
        station.Until(() => Duty(ada).HasOwnState);
        // Twelve commands are sent without a pause. The role changes each time, so none of them
        // merely repeats the one before.
        for (var i = 0; i < 12; i++) Send(ada, new SelectRoleCommand { Role = i % 2 == 0 ? CrewRole.Engineer : CrewRole.Crew });
        // Answers that are still due arrive in this second, before counting starts. In the next
        // one there must be none, so nothing is left in a queue to be worked off later.
        station.Seconds(1);
        var answers = 0;
        Duty(ada).PermittedEvent += _ => answers++;
        station.Seconds(1);
        Assert.Equal(0, answers);
        // A correlation id of 2049 characters is refused by Submit on the client, so such a
        // command is not sent at all.
        Assert.False(ada.App.Do(() => Duty(ada).Submit(new SelectRoleCommand { CorrelationId = new('x', 2049) })));
    }

    /// <summary>
    /// The second value is what the log must name, and null means that the file is good. The word
    /// large stands for 4097 spaces, one more than the limit of 4096.
    /// </summary>
    [Theory]
    [InlineData("{}", null)]
    [InlineData("{\"naturalDelayMs\":200000}", "200000")]
    [InlineData("{\"activeCircuit\":\"gamma\"}", "gamma")]
    [InlineData("{\"seed\":\"one\"}", "seed")]
    [InlineData("null", "not an object")]
    [InlineData("{\"seed\":", "not JSON")]
    [InlineData("large", "4096")]
    public void ScenarioFile(string text, string? named)
    {
        var folder = Directory.CreateTempSubdirectory("pelmora-scenario-").FullName;
        // The server finds the file by the match's id, in the folder that its environment names.
        File.WriteAllText(Path.Combine(folder, Station.MatchId + ".json"), text == "large" ? new string(' ', 4097) : text);
        using var station = new Station(instead: new() { ["HOBRIN_INCIDENT_CONFIG_DIRECTORY"] = folder });
        var ada = station.Joined();
        station.Until(() => Duty(ada).HasOwnState);
        Send(ada, new SelectRoleCommand { Role = CrewRole.Engineer });
        station.Until(() => Duty(ada).LastAction.Length > 0);
        // A bad file does not stop the server or keep anybody from joining. It shows when a duty
        // is chosen, which is refused.
        Assert.Equal(named is null ? "role_selected" : "configuration_unavailable", Duty(ada).LastAction);
        Assert.Equal(named is not null, station.Server.Log.Contains("HOBRIN_INCIDENT configuration_invalid"));
        // The line for the reader must name the wrong value, key or limit itself, not only say
        // that something is wrong.
        if (named is not null) Assert.Contains(named, station.Server.Log.Split('\n').First(line => line.StartsWith("This match stays")));
        Directory.Delete(folder, true);
    }
}
