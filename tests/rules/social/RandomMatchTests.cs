/*
 * Plays 200 matches of random moves against SocialMatchAuthority and lets a Referee check what is
 * told after each step. A Play seats its players, readies them and then loops in ToTheEnd until
 * the rules report the end, whose reason the test counts. Places in the referee is the one record
 * of where people stand: Refresh hands its connected entries to the rules, and the sight callback
 * reads it too. So Places has to change before the rules are called, and the deliveries go to Hear
 * afterwards.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;
using static Pelmora.Rules.Social.SocialMatchAuthority;

namespace Pelmora.Rules.Social;

/// Players who walk, work, kill, vote, cheat and lose their connections at random, under the eyes of a referee.
public class RandomMatchTests
{
    /// <summary>
    /// The sign of X agrees with the room: negative is west, positive is east. The wall at x = 0
    /// thus keeps the bench and the meeting table out of sight of the mast and the air terminal.
    /// </summary>
    static readonly Terminal[] terminals =
    [
        new() { Id = "table", Kind = "meeting", Room = "west", X = -1 },
        new() { Id = "air", Kind = "life-support", Room = "east", X = 1, ApproachX = 1, ApproachY = -1 },
        new() { Id = "bench", Kind = "task", Room = "west", X = -2 },
        new() { Id = "mast", Kind = "task", Room = "east", X = 2 },
    ];

    static readonly TaskDefinition[] tasks =
    [
        new() { Id = "hold", TerminalId = "bench" },
        new() { Id = "tune", TerminalId = "bench", Mechanic = SocialTaskMechanic.CircuitCalibration },
        new() { Id = "watch", TerminalId = "mast", Mechanic = SocialTaskMechanic.SensorObservation },
    ];

    [Fact]
    public void TellNobodyWhatItMayNotKnow()
    {
        var ends = new Dictionary<string, int>();
        // Shared by all the matches, because a single match need not produce each kind of message.
        // The check for empty fields therefore comes after the loop.
        var fields = new FilledFields();
        for (var seed = 0; seed < 200; seed++)
        {
            try
            {
                var reason = new Play(seed, fields).ToTheEnd();
                ends[reason] = ends.GetValueOrDefault(reason) + 1;
            }
            catch (Exception error)
            {
                // The seed drives both the player's choices and the rules, so its number is what a
                // maintainer needs to play a failed match again.
                throw new InvalidOperationException($"Match {seed}: {error.Message}", error);
            }
        }
        // The four reasons must each turn up at least once in the 200 matches; further reasons are
        // allowed. A change of the odds in ToTheEnd or Command can make one of them too rare and
        // fail here.
        Assert.Superset(new HashSet<string> { "impostors_eliminated", "tasks_completed", "parity", "sabotage_expired" }, ends.Keys.ToHashSet());
        // No match here is so long that its replay is cut.
        var empty = fields.Empty.Where(field => !field.EndsWith(".replay_truncated"));
        Assert.True(!empty.Any(), $"SocialMatchAuthority never fills these fields of its messages: {string.Join(", ", empty)}");
    }

    sealed class Play
    {
        readonly Random random;
        readonly Referee referee;
        readonly SocialMatchAuthority rules;
        readonly string[] ids;
        readonly List<IMessage> commands = [];
        long now = 1_000_000;

        public Play(int seed, FilledFields fields)
        {
            random = new(seed * 7_919);
            var configuration = TestMatch.Quick with { SabotageTimeoutMs = 30_000, ReconnectGraceMs = 5_000, TaskThreshold = 6 };
            // The callback reads the referee field when it is called, not now. The field is set in
            // the next statement, so the rules can't be asked about sight before that.
            rules = new(TestMatch.Id, configuration, seed, (eye, x, _) => referee!.Clear(eye, x));
            referee = new() { Rules = rules, Fields = fields };
            rules.SetWorld(terminals, tasks);
            // Gives 4, 5 or 6 players: seed 3 seats 4, seed 4 seats 5 and seed 5 seats 6.
            ids = [.. Enumerable.Range(0, 4 + seed % 3).Select(i => $"hobrin-{i}")];
            // JoinOrder is read before Place adds the entry, so the players get 0, 1, 2 and so on.
            foreach (var id in ids) Place(id, new() { Id = id, Name = id, JoinOrder = referee.Places.Count, ResumeEligible = true });
            Refresh(0);
            foreach (var id in ids) Send(id, new SocialReadyCommand { Ready = true });
            Assert.True(rules.Started);
        }

        public string ToTheEnd()
        {
            // There is no limit on the rounds. Progress rests on the share of draws that move the
            // clock, so that timeouts can end a match in which nothing else does.
            while (!rules.IsTerminal)
            {
                var who = Pick(ids);
                // Of 40 draws, 0 to 11 let time pass and 17 to 39 send a new command. A 12 or 13
                // whose condition fails isn't lost: it falls through to the case below 16 and
                // tries a Return, which does nothing for a connected player.
                switch (random.Next(40))
                {
                    case < 12:
                        foreach (var id in ids)
                            if (random.Next(6) == 0) Place(id, referee.Places[id].Pose);
                        Refresh(random.Next(20, 2_500));
                        break;
                    case 12 when random.Next(3) == 0:
                        Drop(who);
                        break;
                    case 13 when random.Next(30) == 0:
                        // Unlike Drop, this tells the rules outright that the player is out of
                        // control instead of letting them notice a gap in the roster. The
                        // referee's record changes first, because Hear compares against it.
                        referee.Places[who] = referee.Places[who] with { Connected = false };
                        referee.Hear(rules.ControlUnavailable(who, now));
                        break;
                    case < 16:
                        Return(who);
                        break;
                    case 16 when commands.Count > 0:
                        Repeat(who, Pick(commands));
                        break;
                    default:
                        Send(who, Command(who, Pick(ids)));
                        break;
                }
            }
            var end = rules.State();
            // Once the match is over, neither 100 seconds nor a command from each player may alter
            // the public state.
            Refresh(100_000);
            foreach (var id in ids) Send(id, Command(id, ids[0]));
            Assert.Equal(end, rules.State());
            return end.WinReason;
        }

        void Refresh(int later)
        {
            now += later;
            // A lost connection is shown to the rules by absence: whoever isn't connected is left
            // out of the list.
            referee.Hear(rules.Refresh([.. referee.Places.Values.Where(each => each.Connected).Select(each => each.Pose)], now));
        }

        /// Somewhere around the terminals, and standing still.
        void Place(string id, Participant pose)
        {
            // A disconnected player keeps the pose it had when it was lost, so the referee goes on
            // expecting it there.
            if (referee.Places.TryGetValue(id, out var known) && !known.Connected) return;
            // The side is -1 or 1 and the distance from the wall is 0.5 up to 3, so nobody stands
            // at x = 0. Two players on one side are less than 2.5 apart in x and 1 in y, about 2.7
            // in all. That is within the sight of 3.5, so between players only the wall decides
            // here, not the radius.
            var (x, y) = (random.Next(2) * 2 - 1, random.NextDouble() - 0.5);
            referee.Places[id] = (pose with { X = x * (0.5 + random.NextDouble() * 2.5), Y = y, Room = x < 0 ? "west" : "east" }, true);
        }

        void Drop(string id)
        {
            referee.Places[id] = referee.Places[id] with { Connected = false };
            Refresh(0);
        }

        void Return(string id)
        {
            var (pose, connected) = referee.Places[id];
            if (connected) return;
            var back = pose with { ConnectionGeneration = pose.ConnectionGeneration + 1, AuthenticatedResume = true };
            // Marked as connected first, since Refresh passes on nobody else. If the rules haven't
            // taken over the new generation, the old pose is put back as disconnected, and a later
            // try offers the same generation again.
            referee.Places[id] = (back, true);
            Refresh(0);
            // Too late, or out for good.
            if (rules.OwnState(id).ConnectionGeneration != back.ConnectionGeneration) referee.Places[id] = (pose, false);
        }

        void Send(string who, IMessage command)
        {
            // Valid at the moment of sending. A command drawn later for a repeat keeps this
            // context, so its phase revision or expiry may be out of date by then, which is part
            // of the test.
            var context = new SocialActionContext
            {
                MatchId = TestMatch.Id,
                PhaseRevision = rules.State().PhaseRevision,
                CorrelationId = $"c{commands.Count}",
                ExpiresAtUnixMs = now + 5_000,
                ConnectionGeneration = rules.OwnState(who).ConnectionGeneration,
            };
            // Field 1 of each command is its context. Going through the descriptor spares a case
            // for each command type.
            command.Descriptor.FindFieldByNumber(1).Accessor.SetValue(command, context);
            commands.Add(command);
            Repeat(who, command);
        }

        /// Also by somebody else than its first sender.
        void Repeat(string who, IMessage command)
        {
            // Must come before Hear, which accepts an answer only for a pair of sender and
            // correlation that it knows.
            referee.Sent(who, ((SocialActionContext)command.Descriptor.FindFieldByNumber(1).Accessor.GetValue(command)).CorrelationId);
            var votes = rules.Meeting(who).OwnBallotSubmitted;
            var told = rules.Execute(who, command, now);
            // The ballot flag turning from false to true shows that the rules took the vote. Only
            // then is it recorded, and before Hear, which compares it with what the voter is
            // shown. Refused votes and repeats leave the record alone.
            if (!votes && rules.Meeting(who).OwnBallotSubmitted) referee.Voted(who, ((SocialCastVoteCommand)command).CandidateHobrinId);
            referee.Hear(told);
        }

        IMessage Command(string who, string other)
        {
            if (rules.Phase == SocialPhase.Voting && random.Next(4) > 0)
            {
                var skip = random.Next(4) == 0;
                return new SocialCastVoteCommand { MeetingId = rules.Meeting("").MeetingId, CandidateHobrinId = skip ? "" : other, Skip = skip };
            }
            var work = rules.TaskWork(who);
            // An arm whose condition fails drops to the last two, as do 6 to 8: a player with work
            // in hand takes its next step, and one without starts a random task. The cancel arm
            // names the work of the other player, which is the sender's own only if both picks
            // fell on the same id.
            return random.Next(9) switch
            {
                0 => new SocialKillCommand { TargetHobrinId = other },
                1 when rules.BodyStates() is { Count: > 0 } bodies => new SocialReportBodyCommand { BodyId = Pick(bodies).BodyId },
                2 when random.Next(4) == 0 => new SocialCallMeetingCommand(),
                3 when random.Next(4) == 0 => new SocialSabotageCommand { TerminalEntityId = "air" },
                4 when rules.Emergency().Active => new SocialRepairEmergencyCommand { EmergencyId = rules.Emergency().EmergencyId },
                5 when random.Next(4) == 0 => new SocialCancelWorkCommand { WorkId = rules.TaskWork(other).WorkId },
                _ when work.WorkId.Length > 0 => new SocialTaskStepCommand
                {
                    WorkId = work.WorkId,
                    StepRevision = work.StepRevision,
                    Choice = work.RequiredChoice != SocialTaskChoice.Unspecified ? work.RequiredChoice : (SocialTaskChoice)random.Next(5, 8),
                },
                _ => new SocialWorkTaskCommand { TaskId = Pick(tasks).Id },
            };
        }

        T Pick<T>(IReadOnlyList<T> from) => from[random.Next(from.Count)];
    }
}
