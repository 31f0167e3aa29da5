/*
 * Holds the shared state of one match's cooling incident: the roster, the roles, the two duty
 * holders, the terminals and the observation sent to everyone. Refresh brings in the roster and
 * the time, SelectRole and ControlUnavailable change who holds a duty, and Finish is the common
 * end for success, failure and cancellation. Changes are made in `state`, numbered by Advance and
 * then sent by Broadcast, in that order, so that clients see a new revision with each change.
 * Callers get clones, never `state` itself.
 */
using System.Globalization;
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Station;

/// The rules of the incident investigation: who holds which duty, when the cooling fails, what the engineer and the
/// sheriff may find out, and how it ends. A match has at most one incident. Nothing a participant sends raises an error.
public sealed partial class IncidentAuthority : MatchRules
{
    /// The two terminals: evidence names them as its source.
    public const string CoolingEntity = "engineering-cooling-01", SecurityEntity = "main-hall-security-01";
    /// <summary>
    /// A terminal given a larger radius becomes unavailable instead of raising an error.
    /// </summary>
    const double WidestTerminal = 5;
    /// <summary>
    /// Serves the random draw and the security records, so a new circuit also needs a record in
    /// `history` and a place in Fault.
    /// </summary>
    static readonly string[] circuits = ["alpha", "beta"];

    readonly ScenarioConfiguration scenario;
    readonly string activeCircuit;
    readonly CoolingStateObservation state;
    readonly Dictionary<string, CrewRole> roles = new(StringComparer.Ordinal);
    /// <summary>
    /// Its order decides whom Holder finds first and in which order deliveries are made.
    /// </summary>
    OrderedDictionary<string, Participant> hobrins = new(StringComparer.Ordinal);
    Terminal cooling = new("engineering", true, -0.25, -6.54, 1.25), security = new("main-hall", true, -1.0, -0.65, 1.6);
    /// <summary>
    /// The duty holders of the incident, kept after its end. Rights need both this id and the
    /// matching current role; see IsEngineer and IsSheriff.
    /// </summary>
    string fixedEngineer = "", fixedSheriff = "";
    /// <summary>
    /// The time by which OwnView judges expiry, since it is given none.
    /// </summary>
    long lastNow;
    ulong revision;

    /// The match's scenario. An empty circuit is drawn at random.
    public sealed record ScenarioConfiguration
    {
        public int Seed { get; init; } = 1;
        public bool NaturalEnabled { get; init; } = true;
        public long NaturalDelayMs { get; init; } = 15_000;
        public long IncidentTtlMs { get; init; } = 300_000;
        public long RepairDurationMs { get; init; } = 2_000;
        public string ActiveCircuit { get; init; } = "";

        /// What no match can be played with, in a sentence that names the value; none when all is well.
        public string? Fault =>
            Outside("natural delay", NaturalDelayMs, 0, 120_000)
            ?? Outside("incident's time to live", IncidentTtlMs, 1_000, 900_000)
            ?? Outside("repair's duration", RepairDurationMs, 100, 10_000)
            ?? (ActiveCircuit is "" or "alpha" or "beta" ? null : $"The active circuit is \"{ActiveCircuit}\"; there are only \"alpha\" and \"beta\".");

        /// <summary>
        /// Both bounds are allowed. A natural delay of 120001 gives "The natural delay is 120001
        /// ms; it must be 0 to 120000 ms.", and the invariant culture keeps that wording the same
        /// on every machine.
        /// </summary>
        static string? Outside(string what, long ms, long least, long most) => ms >= least && ms <= most ? null
            : string.Create(CultureInfo.InvariantCulture, $"The {what} is {ms} ms; it must be {least} to {most} ms.");
    }

    public IncidentAuthority(string matchId, ScenarioConfiguration? configuration = null) : base(matchId, "Expected match GUID.")
    {
        scenario = configuration ?? new();
        // The exception does not say which value is wrong; a caller who wants to tell should read
        // Fault beforehand.
        if (scenario.Fault is not null) throw new ArgumentException("Invalid trusted incident configuration.");
        // The draw does not use Seed, so two matches with the same seed may differ in their
        // circuit.
        activeCircuit = scenario.ActiveCircuit.Length > 0 ? scenario.ActiveCircuit
            : circuits[System.Security.Cryptography.RandomNumberGenerator.GetInt32(circuits.Length)];
        state = new()
        {
            MatchId = MatchId, CoolingStatus = CoolingStatus.Operational, IncidentStatus = IncidentStatus.None,
            Severity = CoolingSeverity.Normal, LocationId = cooling.Room, ReasonCode = "operational",
        };
    }

    public bool Active => state.IncidentStatus == IncidentStatus.Active;
    public string IncidentId => state.IncidentId;

    /// The duty holder of the incident, also after its end; before it the one who holds the duty now.
    public string EngineerHobrinId => IncidentId.Length > 0 ? fixedEngineer : Holder(CrewRole.Engineer);
    public string SheriffHobrinId => IncidentId.Length > 0 ? fixedSheriff : Holder(CrewRole.Sheriff);

    /// <summary>
    /// True only before the incident. After its end the status is no longer None, so role changes
    /// then do not restart the cycle.
    /// </summary>
    bool Waiting => state.IncidentStatus == IncidentStatus.None;
    bool DutiesHeld => Holder(CrewRole.Engineer).Length > 0 && Holder(CrewRole.Sheriff).Length > 0;

    public void SetTerminals(bool coolingAvailable, double coolingX, double coolingY, double coolingRadius,
        bool securityAvailable, double securityX, double securityY, double securityRadius)
    {
        cooling = Placed(cooling, coolingAvailable, coolingX, coolingY, coolingRadius);
        security = Placed(security, securityAvailable, securityX, securityY, securityRadius);

        // Unusable values are stored but leave the terminal unavailable. The radius pattern also
        // turns away NaN and infinity: 5 is accepted, 5.1 is not.
        static Terminal Placed(Terminal terminal, bool available, double x, double y, double radius) => terminal with
        {
            Available = available && double.IsFinite(x) && double.IsFinite(y) && radius is > 0 and <= WidestTerminal, X = x, Y = y, Radius = radius,
        };
    }

    public IReadOnlyList<Delivery> Refresh(IEnumerable<Participant> approved, long now)
    {
        // Throws on a bad list before anything has changed.
        var next = Participant.Listed(approved, "Expected bounded distinct approved hobrins.");
        var deliveries = new List<Delivery>();
        // Compared before the roster is replaced. Only ids and names count, so mere movement
        // causes no broadcast here.
        var changed = !Participant.SamePeople(hobrins, next);
        foreach (var id in hobrins.Keys)
        {
            if (next.ContainsKey(id)) continue;
            // Comes before ForgetReplies, so the reply that Finish may store for a leaving
            // engineer is dropped too. If both duty holders leave, the first ends the incident and
            // the second finds it inactive.
            if (Active && HoldsDuty(id)) Finish(IncidentStatus.Cancelled, "role_holder_disconnected");
            roles.Remove(id);
            rate.Forget(id);
            ForgetReplies(stored => stored.Key.Hobrin == id);
        }
        hobrins = next;
        // TryAdd leaves the roles of those who stayed as they are; newcomers begin as crew.
        foreach (var id in hobrins.Keys) roles.TryAdd(id, CrewRole.Crew);
        if (changed)
        {
            Advance();
            Broadcast(deliveries, includeRoles: true);
        }
        // Runs even when nobody came or went, and after the roster is replaced, so it works with
        // the new positions.
        Tick(now, deliveries);
        return deliveries;
    }

    /// The participant's controller, such as an agent runtime, is gone: its duty becomes free.
    public IReadOnlyList<Delivery> ControlUnavailable(string participantId, long now)
    {
        var deliveries = new List<Delivery>();
        // Time is brought up to date first, so the duty is judged by the state at `now`.
        Tick(now, deliveries);
        if (Active && HoldsDuty(participantId)) Finish(IncidentStatus.Cancelled, "role_holder_control_unavailable");
        else if (Waiting && Role(participantId) is CrewRole.Engineer or CrewRole.Sheriff) ResetCycle();
        else return deliveries;
        // Reached only when a duty was held; from here on Holder no longer finds this participant
        // for it.
        roles[participantId] = CrewRole.Crew;
        Advance();
        Broadcast(deliveries, includeRoles: true);
        return deliveries;
    }

    public CoolingStateObservation State() => state.Clone();

    public OwnRoleObservation OwnRole(string participantId) => new()
    {
        HobrinId = Limits.Bound(participantId), Role = Role(participantId), SelectionLocked = Active, MatchId = MatchId, ServerRevision = revision,
    };

    public DutyRosterObservation Roster()
    {
        var roster = new DutyRosterObservation { MatchId = MatchId, ServerRevision = revision };
        // Sorted by id, so the roster reads the same whatever order the participants were listed
        // in.
        foreach (var (id, participant) in hobrins.OrderBy(each => each.Key, StringComparer.Ordinal))
            roster.Entries.Add(new DutyRoleEntry { HobrinId = id, DisplayName = participant.Name ?? "", Role = Role(id) });
        return roster;
    }

    /// Evidence goes to the duty holder of the incident alone.
    public OwnInvestigationViewObservation OwnView(string participantId)
    {
        var view = new OwnInvestigationViewObservation
        {
            RecipientHobrinId = Limits.Bound(participantId), IncidentId = IncidentId, MatchId = MatchId, ServerRevision = revision,
        };
        // Outside an active incident, or for someone not in the roster, the view keeps its ids but
        // holds no evidence.
        if (!Active || !hobrins.ContainsKey(participantId)) return view;
        if (IsEngineer(participantId) && Live(diagnostic?.Provenance, lastNow))
        {
            view.Diagnostic = diagnostic!.Clone();
            view.ExpiresAtUnixMs = diagnostic.Provenance.ExpiresAtUnixMs;
        }
        if (IsSheriff(participantId) && Live(securityEvidence?.Provenance, lastNow))
        {
            view.Security = securityEvidence!.Clone();
            view.ExpiresAtUnixMs = securityEvidence.Provenance.ExpiresAtUnixMs;
        }
        return view;
    }

    void SelectRole(string id, SelectRoleCommand command, long now, List<Delivery> deliveries)
    {
        // Any number may be crew, but each duty has one holder. Choosing the role one already has
        // is accepted even while roles are locked, and changes nothing.
        var reason = command.Role is not (CrewRole.Crew or CrewRole.Engineer or CrewRole.Sheriff) ? "invalid_role"
            : Active && command.Role != Role(id) ? "role_selection_locked"
            : command.Role != CrewRole.Crew && Holder(command.Role) is { Length: > 0 } holder && holder != id ? "role_unavailable"
            : "";
        if (reason.Length == 0 && command.Role != Role(id))
        {
            roles[id] = command.Role;
            if (Waiting) ResetCycle();
            Advance();
            Broadcast(deliveries, includeRoles: true);
        }
        if (Waiting)
        {
            // `readyAt` is below zero while a duty is free and otherwise holds the time from which
            // both were held. Repeating a choice does not move it.
            if (!DutiesHeld) readyAt = -1;
            else if (readyAt < 0) readyAt = now;
        }
        // Added last, so the reply shows the role and revision after the change.
        deliveries.Add(new(id, RoleResult(id, command.CorrelationId, reason)));
    }

    RoleResultEvent RoleResult(string id, string correlation, string reason) => new()
    {
        CorrelationId = correlation, Accepted = reason.Length == 0, ReasonCode = reason.Length == 0 ? "role_selected" : reason,
        State = OwnRole(id), MatchId = MatchId, ServerRevision = revision,
    };

    /// <summary>
    /// Anyone without an entry counts as crew, so unknown ids raise no error.
    /// </summary>
    CrewRole Role(string id) => roles.GetValueOrDefault(id, CrewRole.Crew);
    string Holder(CrewRole role)
    {
        // Goes through the roster, not `roles`, so only someone present can hold a duty.
        foreach (var id in hobrins.Keys)
            if (Role(id) == role) return id;
        return "";
    }

    /// <summary>
    /// Looks at the fixed ids alone, so it stays true even if the role has since changed, unlike
    /// the two checks below.
    /// </summary>
    bool HoldsDuty(string id) => id == fixedEngineer || id == fixedSheriff;
    bool IsEngineer(string id) => id == fixedEngineer && Role(id) == CrewRole.Engineer;
    bool IsSheriff(string id) => id == fixedSheriff && Role(id) == CrewRole.Sheriff;

    /// <summary>
    /// Call it after a change and before building replies, or they would carry the old number.
    /// </summary>
    void Advance() => state.ServerRevision = ++revision;

    void Broadcast(List<Delivery> deliveries, bool includeRoles, bool started = false)
    {
        foreach (var id in hobrins.Keys)
        {
            deliveries.Add(new(id, state.Clone()));
            // Built separately for each recipient, because it may contain private evidence.
            deliveries.Add(new(id, OwnView(id)));
            deliveries.Add(new(id, started ? new IncidentStartedEvent { State = state.Clone() } : new IncidentChangedEvent { State = state.Clone() }));
            if (!includeRoles) continue;
            deliveries.Add(new(id, OwnRole(id)));
            deliveries.Add(new(id, Roster()));
        }
    }

    /// Ends the incident; the caller broadcasts. A running repair fails with it, and no evidence stays anywhere.
    void Finish(IncidentStatus status, string reason)
    {
        // Kept because StopRepair clears it and the stored failure needs it.
        var repair = repairCorrelation;
        StopRepair();
        state.IncidentStatus = status;
        state.ReasonCode = reason;
        // Before Repair, so that the stored result carries the final status and the new revision.
        Advance();
        if (repair.Length > 0) CacheReply(fixedEngineer, repair, Repair(repair, false, reason, false));
        diagnostic = null;
        securityEvidence = null;
        deliveredDiagnosticId = "";
        // Stored private replies must go as well, or a repeated command could still bring back
        // evidence cleared above.
        ForgetReplies(static stored => stored.Value.IsPrivate);
    }

    void ResolveIfReady()
    {
        // Repair and report may finish in either order. RunRepair and FileReport both call this,
        // and whichever completes the pair resolves the incident.
        if (Active && state.ReportValidated && state.CoolingStatus == CoolingStatus.Restored) Finish(IncidentStatus.Resolved, "incident_resolved");
    }
}
