/*
 * Checks the messages between participants and the calibration that two partners carry out, both
 * ruled by CooperativeAuthority. Play keeps a roster of three, a clock and a counter for
 * correlation ids, and its constructor refreshes the rules so that they know the roster before the
 * first command. Do moves the clock, executes a command and returns the sender's last reply of the
 * wanted type. Roster changes made through Play reach the rules at the next Refresh. In a
 * calibration the coordinator starts the task, inspects it for a code and passes that code to the
 * technician, who submits it.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

public class CooperativeTests
{
    const string Match = "0123456789abcdef0123456789abcdef", Ana = "ana", Ben = "ben", Cleo = "cleo";

    sealed class Play
    {
        /// <summary>
        /// Ana and Cleo stand on the same spot in the main hall and Ben is in engineering. The
        /// places matter: Ana can start a calibration from hers, while Ben is refused from his with
        /// diagnostic_out_of_range.
        /// </summary>
        readonly Dictionary<string, Participant> people = new()
        {
            [Ana] = new() { Id = Ana, Name = "Ana", Room = "main-hall", X = 1, Y = -0.65 },
            [Ben] = new() { Id = Ben, Name = "Ben", Room = "engineering", X = 0.25, Y = -6.54 },
            [Cleo] = new() { Id = Cleo, Name = "Cleo", Room = "main-hall", X = 1, Y = -0.65 },
        };
        int commands;

        public Play(CooperativeAuthority? rules = null)
        {
            Rules = rules ?? new(Match);
            Refresh();
        }

        public CooperativeAuthority Rules { get; }
        public long Now = 1_000_000;

        public IReadOnlyList<CooperativeAuthority.Delivery> Refresh(long later = 0) => Rules.Refresh(people.Values, Now += later);
        public void Leave(string id) => people.Remove(id);
        /// <summary>
        /// Replaces the record with a changed copy, so a Participant handed to the rules earlier
        /// keeps its old name.
        /// </summary>
        public void Rename(string id, string name) => people[id] = people[id] with { Name = name };
        public void Step(string id) => people[id] = people[id] with { X = people[id].X + 0.1 };

        /// <summary>
        /// The clock moves before the command runs, by 2,000 ms unless told otherwise, which is
        /// enough to get past the cooldown after a wrong code. Last throws when the sender got no
        /// reply of type T, so a missing reply fails the test here.
        /// </summary>
        public T Do<T>(string who, IMessage command, long later = 2_000) where T : IMessage =>
            Rules.Execute(who, command, Now += later).Where(each => each.Recipient == who).Select(each => each.Payload).OfType<T>().Last();

        /// <summary>
        /// A new id makes a new request. Sending the same command object twice repeats the id, and
        /// the tests use that to ask for a stored outcome.
        /// </summary>
        public string Next() => "c" + ++commands;
        public SendMessageCommand Say(string channel, string text, string to = "", uint ttl = 60_000, string task = "", bool sensitive = false) => new()
        {
            ChannelId = channel, Text = text, RecipientHobrinId = to, TtlMs = ttl, TaskId = task, Sensitive = sensitive, CorrelationId = Next(), MatchId = Match,
        };
        public StartCalibrationCommand Start(string partner) => new() { TechnicianHobrinId = partner, CorrelationId = Next(), MatchId = Match };
        public InspectDiagnosticCommand Inspect(string task) => new() { TaskId = task, CorrelationId = Next(), MatchId = Match };
        public SubmitCalibrationCommand Submit(string task, string code) => new() { TaskId = task, AuthorizationCode = code, CorrelationId = Next(), MatchId = Match };

        /// <summary>
        /// Ana becomes coordinator and Ben technician. The code is given to Ana by her inspection,
        /// and Ben cannot use it until Pass has brought it to him.
        /// </summary>
        public (string Task, string Code) Begin()
        {
            var task = Do<CalibrationResultEvent>(Ana, Start(Ben)).TaskId;
            return (task, Do<DiagnosticResultEvent>(Ana, Inspect(task)).AuthorizationCode);
        }

        /// <summary>
        /// Sends the code in lower case among other words, then acknowledges the message as Ben.
        /// Before this, his Submit is answered with authorization_not_delivered; afterwards the
        /// message counts as delivery of the code despite the changed case.
        /// </summary>
        public void Pass(string code)
        {
            var receipt = Do<MessageDeliveryResultEvent>(Ana, Say("direct", "code " + code.ToLowerInvariant(), Ben));
            Rules.Acknowledge(Ben, receipt.MessageId, Match, Now);
        }
    }

    [Fact]
    public void StationMessageIsDoneWhenAllHaveIt()
    {
        var play = new Play();
        var say = play.Say("station", "Привет");
        var sent = play.Rules.Execute(Ana, say, play.Now);
        Assert.Equal("server_accepted", ((MessageDeliveryResultEvent)sent[0].Payload).ReasonCode);
        // The sender's receipt comes first and is skipped. What remains is one copy per
        // participant, Ana herself included, each with number 1 in its recipient's sequence.
        var received = sent.Skip(1).Select(each => (MessageReceivedEvent)each.Payload).ToList();
        Assert.Equal([Ana, Ben, Cleo], received.Select(each => each.RecipientHobrinId));
        Assert.All(received, each => Assert.Equal(1ul, each.ServerSequence));

        // The message is done when three different people have acknowledged it. Ana's second
        // acknowledgement adds nothing: if it counted, Ana, Ana and Ben would make three and the
        // receipt would come before Cleo's turn.
        Assert.Empty(play.Rules.Acknowledge(Ana, received[0].MessageId, Match, play.Now));
        Assert.Empty(play.Rules.Acknowledge(Ana, received[0].MessageId, Match, play.Now));
        Assert.Empty(play.Rules.Acknowledge(Ben, received[0].MessageId, "other", play.Now));
        Assert.Empty(play.Rules.Acknowledge(Ben, received[0].MessageId, Match, play.Now));
        var done = Assert.Single(play.Rules.Acknowledge(Cleo, received[0].MessageId, Match, play.Now));
        Assert.Equal((Ana, "client_received"), (done.Recipient, ((MessageDeliveryResultEvent)done.Payload).ReasonCode));
        // Repeating the command returns the receipt as it now stands, client_received, and not the
        // server_accepted it was first answered with.
        Assert.Equal("client_received", play.Do<MessageDeliveryResultEvent>(Ana, say).ReasonCode);
    }

    [Fact]
    public void SilentAndLeavingRecipientsAreReported()
    {
        var play = new Play();
        var late = play.Say("direct", "a", Ben);
        play.Do<MessageDeliveryResultEvent>(Ana, late);
        // Ben has 10,000 ms to acknowledge: silence at 9,999, a report one millisecond later. This
        // wait is apart from the message's lifetime of 60,000 ms. The receipt ends as Rejected,
        // yet still records that the server had accepted it.
        Assert.Empty(play.Refresh(9_999));
        var told = (MessageDeliveryResultEvent)Assert.Single(play.Refresh(1)).Payload;
        Assert.Equal(("client_ack_timeout", MessageDeliveryStage.Rejected, true), (told.ReasonCode, told.Stage, told.AcceptedByServer));

        play.Do<MessageDeliveryResultEvent>(Ana, play.Say("station", "b"));
        // Cleo has not acknowledged "b" when she leaves, so Ana's receipt is closed at the next
        // Refresh. That report comes first, and the new list of peers goes to the two who remain.
        play.Leave(Cleo);
        var after = play.Refresh();
        Assert.Equal("recipient_disconnected", ((MessageDeliveryResultEvent)after[0].Payload).ReasonCode);
        Assert.Equal([Ana, Ben], after.Where(each => each.Payload is CommunicationPeersObservation).Select(each => each.Recipient));
    }

    [Fact]
    public void RefusesMessages()
    {
        var play = new Play();
        (SendMessageCommand Command, string Reason)[] cases =
        [
            (play.Say("proximity", "a"), "channel_unavailable"),
            (play.Say("station", new('ж', 257)), "invalid_text"),
            (play.Say("station", new('ж', 256)), "server_accepted"),
            (play.Say("station", "a", ttl: 999), "invalid_ttl"),
            (play.Say("station", "a", ttl: 300_001), "invalid_ttl"),
            (play.Say("direct", "a", Ana), "recipient_unavailable"),
            (play.Say("station", "a", Ben), "invalid_recipient"),
            (play.Say("station", "a", sensitive: true), "sensitive_requires_direct"),
            (play.Say("station", "a", task: "other"), "task_not_assigned"),
        ];
        // Apart from the one accepted message, each case bends a single thing, so its reason is
        // not hidden by another. The text limit lies at 256 of these letters, 512 bytes in UTF-8:
        // 256 pass and 257 are refused.
        foreach (var (command, reason) in cases) Assert.Equal(reason, play.Do<MessageDeliveryResultEvent>(Ana, command).ReasonCode);
    }

    [Fact]
    public void TwoPartnersCalibrate()
    {
        var play = new Play();
        Assert.Equal("distinct_partner_required", play.Do<CalibrationResultEvent>(Ana, play.Start(Ana)).ReasonCode);
        Assert.Equal("diagnostic_out_of_range", play.Do<CalibrationResultEvent>(Ben, play.Start(Ana)).ReasonCode);
        var (task, code) = play.Begin();
        Assert.Matches("^[0-9A-F]{32}$", code);
        Assert.Equal("authorization_not_delivered", play.Do<CalibrationResultEvent>(Ben, play.Submit(task, code)).ReasonCode);

        // The code travels from coordinator to technician alone, whatever else is wrong with the message.
        Assert.Equal("authorization_requires_private_partner", play.Do<MessageDeliveryResultEvent>(Ana, play.Say("station", code.ToLowerInvariant(), ttl: 1)).ReasonCode);
        // A direct message is not enough; it must go to the partner. Cleo has no part in the task,
        // so the code may not be sent to her either.
        Assert.Equal("authorization_requires_private_partner", play.Do<MessageDeliveryResultEvent>(Ana, play.Say("direct", code, Cleo)).ReasonCode);
        play.Pass(code);
        // Unlike the search for the code in messages, the submission is compared by case. The
        // wrong try starts a cooldown: 1,000 ms later even the right code is refused, and 2,000 ms
        // after that it completes the task.
        Assert.Equal("invalid_authorization", play.Do<CalibrationResultEvent>(Ben, play.Submit(task, code.ToLowerInvariant())).ReasonCode);
        Assert.Equal("attempt_cooldown", play.Do<CalibrationResultEvent>(Ben, play.Submit(task, code), 1_000).ReasonCode);
        Assert.Equal(CalibrationStatus.Completed, play.Do<CalibrationResultEvent>(Ben, play.Submit(task, code)).Status);
    }

    [Fact]
    public void NoCodeOutlivesItsTask()
    {
        var play = new Play();
        var task = play.Do<CalibrationResultEvent>(Ana, play.Start(Ben)).TaskId;
        var inspect = play.Inspect(task);
        var first = play.Do<DiagnosticResultEvent>(Ana, inspect);
        Assert.Equal(first, play.Do<DiagnosticResultEvent>(Ana, inspect));
        play.Rules.ControlUnavailable(Ben);
        // A repeat is checked against the task as it is now. While the task lived, the same
        // command gave back an equal reply with the code; once Ben has lost control, it gives an
        // empty code.
        var repeat = play.Do<DiagnosticResultEvent>(Ana, inspect);
        Assert.Equal(("task_not_active", ""), (repeat.ReasonCode, repeat.AuthorizationCode));
    }

    [Fact]
    public void ThirdWrongCodeFailsTheTask()
    {
        var play = new Play();
        var (task, code) = play.Begin();
        play.Pass(code);
        // ToList sends the three commands in order, once, since Select alone would run them
        // lazily. The second wrong code raises the revision by one and the third, which fails the
        // task, by two.
        var revisions = Enumerable.Range(0, 3).Select(_ => play.Do<CalibrationResultEvent>(Ben, play.Submit(task, "wrong"))).ToList();
        Assert.Equal(CalibrationStatus.Failed, revisions[2].Status);
        Assert.Equal([1ul, 2ul], [revisions[1].ServerRevision - revisions[0].ServerRevision, revisions[2].ServerRevision - revisions[1].ServerRevision]);
    }

    [Fact]
    public void OnlyPartnersSeeTheTask()
    {
        var play = new Play();
        var told = play.Rules.Execute(Ana, play.Start(Ben), play.Now += 5_000);
        // Cleo does get an observation, but one that holds nothing except the match id, so she
        // cannot tell from it that a task exists.
        Assert.Equal(new CalibrationTaskStateObservation { MatchId = Match },
            told.Single(each => each.Recipient == Cleo && each.Payload is CalibrationTaskStateObservation).Payload);
        Assert.DoesNotContain(told, each => each.Recipient == Cleo && each.Payload is CalibrationTaskChangedEvent or CalibrationAssignmentEvent && each.Recipient == Cleo);
        var own = (CalibrationTaskStateObservation)told.First(each => each.Recipient == Ana && each.Payload is CalibrationTaskStateObservation).Payload;
        // Changes the message that was handed out. If the rules shared their own state with it,
        // Cleo would turn up as technician in the observations after the next command.
        own.TechnicianHobrinId = Cleo;
        Assert.DoesNotContain(play.Rules.Execute(Ana, play.Inspect(own.TaskId), play.Now += 5_000), each => each.Payload is CalibrationTaskStateObservation { TechnicianHobrinId: Cleo });
    }

    [Fact]
    public void PeersAreNamedWhenTheRosterChanges()
    {
        var play = new Play();
        play.Step(Ana);
        Assert.Empty(play.Refresh());
        play.Rename(Ana, "Anna");
        var peers = play.Refresh().Select(each => each.Payload).OfType<CommunicationPeersObservation>().ToList();
        Assert.Equal(3, peers.Count);
        Assert.Equal(["Anna", "Ben", "Cleo"], peers[0].Peers.Select(each => each.DisplayName));
        // Revision 1 came from the Refresh in Play's constructor and 2 from the new name. Ana's
        // step in between sent nothing and did not raise it.
        Assert.Equal(2ul, peers[0].ServerRevision);
    }

    [Fact]
    public void PoliciesMakeTheSocialChat()
    {
        // The first function returns a reason to refuse a message, or an empty string to let it
        // pass. The second decides who gets a copy, and here leaves out Ben. With these policies
        // "proximity" is open and "station" closed, the reverse of the default rules.
        var play = new Play(new(Match, null, (_, message) => message.ChannelId == "discussion" ? "communication_unavailable" : "", (_, to, _) => to != Ben));
        play.Rules.Execute(Ana, play.Say("direct", "a", Cleo), play.Now += 1_000);
        var sent = play.Rules.Execute(Ana, play.Say("proximity", "b"), play.Now += 1_000).Select(each => each.Payload).OfType<MessageReceivedEvent>().ToList();
        // Sequence numbers are counted per recipient. Cleo has already had the direct message, so
        // this is her second, while it is Ana's first.
        Assert.Equal([(Ana, 1ul), (Cleo, 2ul)], sent.Select(each => (each.RecipientHobrinId, each.ServerSequence)));
        Assert.Equal("communication_unavailable", play.Do<MessageDeliveryResultEvent>(Ana, play.Say("discussion", "c")).ReasonCode);
        Assert.Equal("channel_unavailable", play.Do<MessageDeliveryResultEvent>(Ana, play.Say("station", "c")).ReasonCode);
    }

    [Fact]
    public void RefusesWrongUse()
    {
        Assert.Equal("Expected server match identity.", Assert.Throws<ArgumentException>(() => new CooperativeAuthority(Match + "0")).Message);
        Assert.Equal("Approved roster must contain distinct bounded hobrins.",
            Assert.Throws<ArgumentException>(() => new CooperativeAuthority(Match).Refresh([new() { Id = Ana }, new() { Id = Ana }], 0)).Message);
    }

    /// He sends as fast as he may, for longer than the store of replies lasts.
    [Fact]
    public void WhoeverTalksAllTheTimeSilencesOnlyHimself()
    {
        var play = new Play();
        var early = play.Say("direct", "a", Cleo);
        var receipt = play.Do<MessageDeliveryResultEvent>(Ben, early);
        string said;
        // Refused messages use up capacity too. The loop has no limit of its own and ends when the
        // reason changes, which must be to request_capacity.
        do said = play.Do<MessageDeliveryResultEvent>(Ana, play.Say("nowhere", "b"), 500).ReasonCode;
        while (said == "channel_unavailable");
        Assert.Equal("request_capacity", said);
        for (var i = 0; i < 3; i++) Assert.Equal("server_accepted", play.Do<MessageDeliveryResultEvent>(Ben, play.Say("station", "c")).ReasonCode);
        // Ben's early receipt still carries the same message id, so Ana's flood has not pushed his
        // stored reply out.
        Assert.Equal(receipt.MessageId, play.Do<MessageDeliveryResultEvent>(Ben, early).MessageId);
        Assert.Equal("request_capacity", play.Do<MessageDeliveryResultEvent>(Ana, play.Say("station", "d")).ReasonCode);
    }

    /// Two who know each other can't do it together either, in a quarter of an hour.
    [Fact]
    public void TwoWhoTalkAllTheTimeSilenceNobodyElse()
    {
        var play = new Play();
        // 1,800 turns of 500 ms make 900,000 ms, a quarter of an hour. Ana's command moves the
        // clock, and Ben and Cleo send in the same instant. What Ana and Ben are told is not
        // checked; Cleo must get the ordinary refusal every tenth turn, that is, every five
        // seconds.
        for (var turn = 0; turn < 1800; turn++)
        {
            play.Do<MessageDeliveryResultEvent>(Ana, play.Say("nowhere", "a"), 500);
            play.Do<MessageDeliveryResultEvent>(Ben, play.Say("nowhere", "b"), 0);
            if (turn % 10 == 0) Assert.Equal("channel_unavailable", play.Do<MessageDeliveryResultEvent>(Cleo, play.Say("nowhere", "c"), 0).ReasonCode);
        }
    }

    [Fact]
    public void SixteenCommandsAtOnceAreTheMost()
    {
        var people = Enumerable.Range(0, 5).Select(i => new Participant { Id = "p" + i }).ToList();
        var rules = new CooperativeAuthority(Match);
        rules.Refresh(people, 1_000_000);
        // Commands 0 to 16 go round five people at one instant. The sixteenth is p0's fourth and
        // passes; the seventeenth is p1's fourth and is refused, so the limit that bites here is
        // shared and not one per person.
        var reasons = Enumerable.Range(0, 17).Select(i => ((CalibrationResultEvent)rules.Execute("p" + i % 5,
            new CancelCalibrationCommand { CorrelationId = "c" + i, MatchId = Match }, 1_000_000)[^1].Payload).ReasonCode).ToList();
        Assert.All(reasons[..16], reason => Assert.Equal("task_not_found", reason));
        Assert.Equal("rate_limited", reasons[16]);
    }
}
