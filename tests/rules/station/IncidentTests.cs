/*
 * Checks how IncidentAuthority runs a cooling incident, from the choice of duties through
 * breakdown, evidence and report to repair, failure or expiry. Play keeps three people, a clock
 * and a counter for correlation ids, and its constructor gives out the engineer's and sheriff's
 * duties before anything breaks down, as they are locked later. BreakDown then moves the clock
 * until the incident is active. The engineer's diagnostic must be delivered to the sheriff before
 * he can cite it in a report, while the repair takes the diagnostic from the engineer directly.
 * Moves and departures reach the rules at the next Refresh.
 */
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

public class IncidentTests
{
    const string Match = "0123456789abcdef0123456789abcdef", Engineer = "eva", Sheriff = "sven", Crew = "cleo";

    /// A match with everybody at their terminals, on a clock of its own.
    sealed class Play
    {
        /// <summary>
        /// Eva and Cleo share a spot in engineering and Sven is in the main hall. Eva can inspect
        /// and repair from hers, and Sven can read the security records from his.
        /// </summary>
        readonly Dictionary<string, Participant> people = new()
        {
            [Engineer] = new() { Id = Engineer, Name = "Eva", Room = "engineering", X = -0.25, Y = -6.54 },
            [Sheriff] = new() { Id = Sheriff, Name = "Sven", Room = "main-hall", X = -1, Y = -0.65 },
            [Crew] = new() { Id = Crew, Name = "Cleo", Room = "engineering", X = -0.25, Y = -6.54 },
        };
        int commands;

        public Play(IncidentAuthority.ScenarioConfiguration? scenario = null)
        {
            Rules = new(Match, scenario ?? new() { ActiveCircuit = "alpha" });
            // The rules must know the roster before the roles are chosen: a command from somebody
            // unknown gets no deliveries, and Do would throw. The two choices also move the clock
            // on by 2,000 ms.
            Refresh();
            Do<RoleResultEvent>(Engineer, Select(CrewRole.Engineer));
            Do<RoleResultEvent>(Sheriff, Select(CrewRole.Sheriff));
        }

        public IncidentAuthority Rules { get; }
        public long Now = 1_000_000;

        public IReadOnlyList<IncidentAuthority.Delivery> Refresh(long later = 0) => Rules.Refresh(people.Values, Now += later);
        public void Move(string id, string room, double x, double y) => people[id] = people[id] with { Room = room, X = x, Y = y };
        public void Leave(string id) => people.Remove(id);

        /// <summary>
        /// With natural incidents enabled, 15,000 ms is enough for the cooling to fail under the
        /// default timing. It returns the Play, so that it can be chained to the constructor.
        /// </summary>
        public Play BreakDown()
        {
            Refresh(15_000);
            Assert.True(Rules.Active);
            return this;
        }

        /// <summary>
        /// Moves the clock first, by 1,000 ms unless told otherwise. Pass 0 to send several
        /// commands in one instant, as the rate test does. Last throws if the sender got no reply
        /// of type T.
        /// </summary>
        public T Do<T>(string who, IMessage command, long later = 1_000) where T : IMessage =>
            Rules.Execute(who, command, Now += later).Where(each => each.Recipient == who).Select(each => each.Payload).OfType<T>().Last();

        public string Next() => "c" + ++commands;
        public SelectRoleCommand Select(CrewRole role) => new() { Role = role, CorrelationId = Next(), MatchId = Match };
        /// <summary>
        /// Takes the incident id at the moment the command is built, so build it after BreakDown.
        /// Adjust needs no such id and can come before an incident.
        /// </summary>
        public InspectCoolingCommand Inspect() => new() { IncidentId = Rules.IncidentId, CorrelationId = Next(), MatchId = Match };
        public InspectSecurityRecordsCommand Records() => new() { IncidentId = Rules.IncidentId, CorrelationId = Next(), MatchId = Match };
        public MaintenanceOverrideCommand Adjust(string circuit) => new() { CircuitRef = circuit, CorrelationId = Next(), MatchId = Match };
        public RepairCoolingCommand Repair(string evidence) =>
            new() { IncidentId = Rules.IncidentId, DiagnosticEvidenceId = evidence, CorrelationId = Next(), MatchId = Match };
        public SubmitInvestigationReportCommand Report(ProposedOrigin origin, params string[] ids) =>
            new() { IncidentId = Rules.IncidentId, ProposedOrigin = origin, SupportingEvidenceIds = { ids }, CorrelationId = Next(), MatchId = Match };
    }

    [Theory]
    [InlineData(false, ProposedOrigin.MechanicalFailure)]
    [InlineData(true, ProposedOrigin.ManualInterference)]
    public void CrewFindsTheOriginAndRepairsTheCooling(bool sabotaged, ProposedOrigin origin)
    {
        var play = new Play();
        // The override on "alpha", the active circuit, is what tells the two cases apart. The path
        // afterwards is the same, and the origin that the report must name changes from mechanical
        // failure to manual interference.
        if (sabotaged) Assert.True(play.Do<IncidentActionResultEvent>(Crew, play.Adjust("alpha")).Accepted);
        play.BreakDown();

        var diagnostic = play.Do<DiagnosticEvidenceEvent>(Engineer, play.Inspect()).Evidence;
        var security = play.Do<SecurityEvidenceEvent>(Sheriff, play.Records()).Evidence;
        Assert.Equal(1.0, diagnostic.Samples[0].Pressure);
        Assert.Equal(6, diagnostic.Samples.Count);

        // A report that is accepted cites three things: the diagnostic, the security evidence and
        // its first record. The sheriff already knows the diagnostic's id here, but is refused
        // because it has not been delivered to him.
        var ids = (string[])[diagnostic.Provenance.EvidenceId, security.Provenance.EvidenceId, security.Records[0].RecordId];
        Assert.Equal("diagnostic_reference_not_delivered", play.Do<InvestigationResultEvent>(Sheriff, play.Report(origin, ids)).ReasonCode);
        var text = "See " + ids[0].ToUpperInvariant();
        // Validation answers with an empty string when the message may be sent. It is the call to
        // OnDeliveredEvidence that lets the report through, and it finds the id in the text
        // although the id is in upper case.
        Assert.Equal("", play.Rules.ValidateEvidenceMessage(Engineer, Sheriff, "direct", play.Rules.IncidentId, text, true));
        play.Rules.OnDeliveredEvidence(Engineer, Sheriff, play.Rules.IncidentId, text, play.Now);

        var report = play.Do<InvestigationResultEvent>(Sheriff, play.Report(origin, ids));
        // A validated report leaves the incident active; it is resolved by the repair, which is
        // done 2,000 ms after it started.
        Assert.Equal(("report_validated", IncidentStatus.Active), (report.ReasonCode, report.IncidentStatus));

        var repair = play.Repair(ids[0]);
        Assert.Equal("repair_started", play.Do<RepairResultEvent>(Engineer, repair).ReasonCode);
        play.Refresh(2_000);
        Assert.Equal(IncidentStatus.Resolved, play.Rules.State().IncidentStatus);
        // The repeated command is not a second repair. It gives the outcome the first one has
        // reached by now, cooling_restored in place of repair_started.
        var repeated = play.Do<RepairResultEvent>(Engineer, repair);
        Assert.Equal(("cooling_restored", true, IncidentStatus.Resolved), (repeated.ReasonCode, repeated.Completed, repeated.IncidentStatus));
    }

    [Fact]
    public void RepairNeedsTheEngineerToStay()
    {
        var play = new Play().BreakDown();
        var repair = play.Repair(play.Do<DiagnosticEvidenceEvent>(Engineer, play.Inspect()).Evidence.Provenance.EvidenceId);
        play.Do<RepairResultEvent>(Engineer, repair);
        Assert.Equal(CoolingStatus.Repairing, play.Rules.State().CoolingStatus);
        // Eva stays in the room but goes from x -0.25 to 3, which is too far from her work. The
        // next Refresh, 100 ms later and well before the repair is done, puts the cooling back to
        // Failure.
        play.Move(Engineer, "engineering", 3, -6.54);
        play.Refresh(100);
        Assert.Equal(CoolingStatus.Failure, play.Rules.State().CoolingStatus);
        Assert.Equal("repair_interrupted", play.Do<RepairResultEvent>(Engineer, repair).ReasonCode);
    }

    [Fact]
    public void ThreeWrongReportsFailTheInvestigation()
    {
        var play = new Play().BreakDown();
        var diagnostic = play.Do<DiagnosticEvidenceEvent>(Engineer, play.Inspect()).Evidence.Provenance.EvidenceId;
        var security = play.Do<SecurityEvidenceEvent>(Sheriff, play.Records()).Evidence;
        play.Rules.OnDeliveredEvidence(Engineer, Sheriff, play.Rules.IncidentId, diagnostic, play.Now);
        // Names the right origin with the right evidence, but picks the record by number. Record 0
        // supports the report in the test above, so 1, 2 and 3 make it fail on the record alone.
        SubmitInvestigationReportCommand Wrong(int record) =>
            play.Report(ProposedOrigin.MechanicalFailure, diagnostic, security.Provenance.EvidenceId, security.Records[record].RecordId);

        Assert.Equal("insufficient_evidence", play.Do<InvestigationResultEvent>(Sheriff, play.Report(ProposedOrigin.InsufficientEvidence)).ReasonCode);
        // This comes 500 ms after the previous report and is turned away for its timing, before
        // its record is judged. The reports after it wait 2,000 ms.
        Assert.Equal("report_cooldown", play.Do<InvestigationResultEvent>(Sheriff, Wrong(1), 500).ReasonCode);
        Assert.Equal("invalid_evidence_references", play.Do<InvestigationResultEvent>(Sheriff, play.Report(ProposedOrigin.MechanicalFailure, diagnostic, diagnostic, security.Provenance.EvidenceId), 2_000).ReasonCode);
        // The third report gets the same answer as the first two; that it was the last one shows
        // in the state. Afterwards even record 0, which would have supported the origin, is
        // refused as the incident is over.
        foreach (var record in (int[])[1, 2, 3]) Assert.Equal("report_not_supported", play.Do<InvestigationResultEvent>(Sheriff, Wrong(record), 2_000).ReasonCode);
        Assert.Equal((IncidentStatus.Failed, "report_attempts_exhausted"), (play.Rules.State().IncidentStatus, play.Rules.State().ReasonCode));
        Assert.Equal("incident_not_active", play.Do<InvestigationResultEvent>(Sheriff, Wrong(0)).ReasonCode);
    }

    [Fact]
    public void DutiesAreFirstComeFirstServedAndEndWithTheirHolder()
    {
        var play = new Play();
        Assert.Equal("role_unavailable", play.Do<RoleResultEvent>(Crew, play.Select(CrewRole.Sheriff)).ReasonCode);
        Assert.Equal("invalid_role", play.Do<RoleResultEvent>(Crew, play.Select((CrewRole)4)).ReasonCode);
        play.BreakDown();
        // During an incident a change of role is locked, but choosing the role one already has is
        // still answered with role_selected.
        Assert.Equal("role_selection_locked", play.Do<RoleResultEvent>(Engineer, play.Select(CrewRole.Crew)).ReasonCode);
        Assert.Equal("role_selected", play.Do<RoleResultEvent>(Engineer, play.Select(CrewRole.Engineer)).ReasonCode);

        play.Leave(Engineer);
        var told = play.Refresh();
        Assert.Equal("role_holder_disconnected", play.Rules.State().ReasonCode);
        // The order is part of the check: Cleo gets the state of the cooling and her own view
        // first, then the change, then the roles.
        Assert.Equal([typeof(CoolingStateObservation), typeof(OwnInvestigationViewObservation), typeof(IncidentChangedEvent), typeof(OwnRoleObservation), typeof(DutyRosterObservation)],
            told.Where(each => each.Recipient == Crew).Select(each => each.Payload.GetType()));
        // The departed engineer is still named as the one who held the duty.
        Assert.Equal(Engineer, play.Rules.EngineerHobrinId);
    }

    [Fact]
    public void CycleForgetsWhatLedToNothing()
    {
        // Without natural incidents, an override on the active circuit "beta" is the way to a
        // breakdown here. One on "alpha" is accepted as well, but leads to nothing.
        var play = new Play(new() { ActiveCircuit = "beta", NaturalEnabled = false });
        play.Refresh(20_000);
        Assert.False(play.Rules.Active);
        Assert.True(play.Do<IncidentActionResultEvent>(Crew, play.Adjust("alpha")).Accepted);
        // The second try comes 1,000 ms after the first and meets the cooldown. The third, 3,000
        // ms after the first, is past it and finds the cycle's capacity used up.
        Assert.Equal("maintenance_cooldown", play.Do<IncidentActionResultEvent>(Crew, play.Adjust("beta")).ReasonCode);
        Assert.Equal("maintenance_cycle_capacity", play.Do<IncidentActionResultEvent>(Crew, play.Adjust("alpha"), 2_000).ReasonCode);
        Assert.Equal("maintenance_permission_required", play.Do<IncidentActionResultEvent>(Sheriff, play.Adjust("beta")).ReasonCode);
        // After another 15,000 ms the cycle has ended without an incident, and the room it took is
        // free again, so "beta" is accepted. One Refresh 400,000 ms later is then enough to arrive
        // at incident_expired.
        play.Refresh(15_000);
        Assert.False(play.Rules.Active);
        Assert.True(play.Do<IncidentActionResultEvent>(Crew, play.Adjust("beta")).Accepted);
        play.Refresh(400_000);
        Assert.Equal("incident_expired", play.Rules.State().ReasonCode);
    }

    [Fact]
    public void RefusesBadFormBeforeAnythingElse()
    {
        var play = new Play().BreakDown();
        // 65 characters are too many for an incident id, and the first 33 of them are too many for
        // a circuit.
        var long65 = new string('x', 65);
        (IMessage Command, string Reason)[] cases =
        [
            (new InspectCoolingCommand { CorrelationId = "", MatchId = "other" }, "match_mismatch"),
            (new InspectCoolingCommand { CorrelationId = " ", MatchId = Match }, "invalid_correlation"),
            (new InspectCoolingCommand { CorrelationId = "a", MatchId = Match, IncidentId = long65 }, "invalid_identifier"),
            (new InspectCoolingCommand { CorrelationId = "a", MatchId = Match, IncidentId = "other" }, "incident_not_found"),
            (new MaintenanceOverrideCommand { CorrelationId = "b", MatchId = Match, CircuitRef = long65[..33] }, "invalid_identifier"),
            (new SubmitInvestigationReportCommand { CorrelationId = "c", MatchId = Match, Explanation = new('ж', 257) }, "invalid_report_payload"),
            (new SubmitInvestigationReportCommand { CorrelationId = "d", MatchId = Match, SupportingEvidenceIds = { Enumerable.Range(0, 9).Select(i => "e" + i) } }, "invalid_report_payload"),
        ];
        // The cases follow the order of the checks: the first has both a wrong match and an empty
        // correlation, and the match is named. The third and fourth share the correlation "a" with
        // different contents and bring no conflict, so a command refused for its form is not
        // remembered.
        foreach (var (command, reason) in cases)
        {
            var reply = play.Rules.Execute(Engineer, command, play.Now += 1_000)[^1].Payload;
            // The replies are of different types, so the reason is read through the protobuf
            // descriptor by its field name.
            Assert.Equal(reason, reply.Descriptor.FindFieldByName("reason_code").Accessor.GetValue(reply));
        }
        // Somebody outside the roster gets no reply at all, not even a refusal.
        Assert.Empty(play.Rules.Execute("stranger", play.Inspect(), play.Now));
    }

    [Fact]
    public void RepeatsAreAnsweredOnceAndRatesHold()
    {
        var play = new Play().BreakDown();
        play.Now += 10_000;
        var inspect = play.Inspect();
        var first = play.Do<DiagnosticEvidenceEvent>(Engineer, inspect);
        // Nine repeats in the same instant give an equal reply and do not run into the rate limit,
        // so repeats are not counted as new commands.
        for (var i = 0; i < 9; i++) Assert.Equal(first, play.Do<DiagnosticEvidenceEvent>(Engineer, inspect, 0));
        var other = inspect.Clone();
        other.IncidentId = "other";
        // The same correlation id with other contents is neither a repeat nor a new request, and
        // is refused as a conflict.
        Assert.Equal("correlation_conflict", play.Do<DiagnosticEvidenceEvent>(Engineer, other, 0).ReasonCode);

        play.Now += 10_000;
        var refused = play.Inspect();
        Assert.Equal("engineer_required", play.Do<DiagnosticEvidenceEvent>(Crew, refused, 0).ReasonCode);
        // The first answer names the missing duty. Its repeat does not bring that reason back and
        // says that the evidence is unavailable.
        Assert.Equal("evidence_unavailable", play.Do<DiagnosticEvidenceEvent>(Crew, refused, 0).ReasonCode);
        // Cleo has made one new request in this instant, and three more make four. The next is one
        // too many, and 500 ms later there is room for another.
        for (var i = 0; i < 3; i++) Assert.NotEqual("rate_limited", play.Do<RoleResultEvent>(Crew, play.Select(CrewRole.Crew), 0).ReasonCode);
        Assert.Equal("rate_limited", play.Do<RoleResultEvent>(Crew, play.Select(CrewRole.Crew), 0).ReasonCode);
        Assert.Equal("role_selected", play.Do<RoleResultEvent>(Crew, play.Select(CrewRole.Crew), 500).ReasonCode);
    }

    [Fact]
    public void WhoeverAsksAllTheTimeStopsOnlyHimself()
    {
        var play = new Play().BreakDown();
        // Goes through whatever other answers come until Cleo has used up her capacity, with no
        // limit of its own. Eva and Sven must then still get their evidence.
        while (play.Do<IncidentActionResultEvent>(Crew, play.Adjust("alpha"), 500).ReasonCode != "request_capacity") { }
        Assert.NotNull(play.Do<DiagnosticEvidenceEvent>(Engineer, play.Inspect()).Evidence);
        Assert.NotNull(play.Do<SecurityEvidenceEvent>(Sheriff, play.Records()).Evidence);
    }

    [Fact]
    public void EvidenceReachesNobodyButItsDutyHolder()
    {
        // Forty seeds of 200 steps give 8,000 random commands. Each seed fixes both the dice and
        // the scenario, so a failing run can be repeated.
        for (var seed = 0; seed < 40; seed++)
        {
            var dice = new Random(seed);
            // A delay of 1,000 ms and a lifetime of 60,000 ms let incidents begin, and leave time
            // for them to run out, within the 200 steps, which take at most 179,800 ms.
            var play = new Play(new() { Seed = seed, NaturalDelayMs = 1_000, IncidentTtlMs = 60_000 });
            string[] people = [Engineer, Sheriff, Crew];
            var revision = 0ul;
            for (var step = 0; step < 200; step++)
            {
                var who = people[dice.Next(3)];
                // The ranges reach past good input on purpose: Next(5) can give role 4, which is
                // invalid, and the reports cite ids that do not exist. A repair uses the sender's
                // own diagnostic if there is one and an empty id otherwise.
                IMessage command = dice.Next(7) switch
                {
                    0 => play.Select((CrewRole)dice.Next(5)),
                    1 => play.Inspect(),
                    2 => play.Records(),
                    3 => play.Adjust(dice.Next(2) == 0 ? "alpha" : "beta"),
                    4 => play.Repair(play.Rules.OwnView(who).Diagnostic?.Provenance.EvidenceId ?? ""),
                    5 => play.Report((ProposedOrigin)dice.Next(4), "a", "b", "c"),
                    _ => new CancelCoolingRepairCommand { IncidentId = play.Rules.IncidentId, CorrelationId = play.Next(), MatchId = Match },
                };
                // Both calls have run before the loop starts, the command first and then the
                // Refresh, so the roster read below reflects the two of them.
                foreach (var (recipient, payload) in play.Rules.Execute(who, command, play.Now += dice.Next(900)).Concat(play.Refresh()))
                {
                    var provenance = payload switch
                    {
                        DiagnosticEvidenceEvent each => each.Evidence?.Provenance,
                        SecurityEvidenceEvent each => each.Evidence?.Provenance,
                        OwnInvestigationViewObservation each => each.Diagnostic?.Provenance ?? each.Security?.Provenance,
                        _ => null,
                    };
                    // Refusals carry no evidence and so have no provenance to check. Where there
                    // is one, the person it was issued to must be the one who receives it.
                    if (provenance is not null) Assert.Equal(recipient, provenance.RecipientHobrinId);
                }
                var roster = play.Rules.Roster();
                Assert.True(roster.Entries.Count(each => each.Role == CrewRole.Engineer) <= 1 && roster.Entries.Count(each => each.Role == CrewRole.Sheriff) <= 1);
                // The revision may stay the same, since many commands leave the roster as it was,
                // but it must not go back.
                Assert.True(roster.ServerRevision >= revision);
                revision = roster.ServerRevision;
            }
        }
    }

    [Fact]
    public void RefusesWrongUse()
    {
        Assert.Equal("Expected match GUID.", Assert.Throws<ArgumentException>(() => new IncidentAuthority("x")).Message);
        // Each scenario bends one setting, and the rest keep their defaults. "Alpha" fails by its
        // capital letter, as circuit names are compared by case.
        foreach (var scenario in (IncidentAuthority.ScenarioConfiguration[])[new() { NaturalDelayMs = -1 }, new() { IncidentTtlMs = 999 }, new() { RepairDurationMs = 10_001 }, new() { ActiveCircuit = "Alpha" }])
            Assert.Throws<ArgumentException>(() => new IncidentAuthority(Match, scenario));
        var rules = new IncidentAuthority(Match);
        var sixteen = Enumerable.Range(0, 16).Select(i => new Participant { Id = "p" + i }).ToList();
        rules.Refresh(sixteen, 0);
        // Each new id is appended twice. For "p16" that makes 18 entries; for "p0" and the blank
        // id the old p0 is skipped first, which makes 17.
        foreach (var more in (string[])["p16", "p0", " "])
            Assert.Throws<ArgumentException>(() => rules.Refresh(sixteen.Skip(more == "p16" ? 0 : 1).Append(new() { Id = more }).Append(new() { Id = more }), 0));
        // A refused Refresh leaves the roster as it was, with the sixteen accepted before.
        Assert.Equal(16, rules.Roster().Entries.Count);
    }
}
