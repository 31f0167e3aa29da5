/*
 * Runs the rules of the incident investigation for one match and keeps the players' channels
 * informed. A Request without an authority tries to create one through Begin, then refreshes and
 * executes. Refresh sends every channel four parts: role, roster, cooling state and own view. They
 * come from the authority or, while there is none, from TellQuiet. CooperativeSession reaches this
 * session through Current, for evidence and for checks of messages.
 */
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules.Station;

namespace Pelmora.Match;

/// The server's side of the incident investigation. Its rules begin with the first player who takes part;
/// until then everybody hears that all is quiet.
public sealed partial class IncidentSession : SandboxSession<NetworkInvestigation>
{
    sealed class Shared { public IncidentSession? Current; }

    IncidentAuthority? authority;
    bool invalidConfiguration;

    public static IncidentSession? Current => App.Current.State<Shared>().Current;

    public void Request(string hobrin, IMessage command)
    {
        if (Served is not { } match) return;
        if (authority is null) Begin(match.MatchId);
        Refresh(match);
        // The authority is still missing here if Begin failed. Choosing a role is then answered
        // with a refusal, since Accepted keeps its default of false; other commands get no answer.
        if (authority is not null) Dispatch(authority.Execute(hobrin, command, Now));
        else if (command is SelectRoleCommand selection && Endpoints.TryGetValue(hobrin, out var channel))
            Deliver(hobrin, channel, new RoleResultEvent
            {
                CorrelationId = selection.CorrelationId, ReasonCode = "configuration_unavailable", MatchId = match.MatchId, State = Crew(hobrin, match.MatchId),
            });
    }

    public void ControlUnavailable(string hobrin)
    {
        if (authority is null) return;
        Dispatch(authority.ControlUnavailable(hobrin, Now));
        // Covers messages from and to this player, so a receipt that comes later finds nothing to
        // hand over.
        ForgetEvidenceOf(hobrin);
    }

    protected override void OnEnable() => App.State<Shared>().Current = this;

    protected override void OnDisable()
    {
        if (Current == this) App.State<Shared>().Current = null;
        authority = null;
        // These messages belong to the incident of the authority just dropped.
        pending.Clear();
        base.OnDisable();
    }

    protected override void Refresh(MatchSession match)
    {
        SeeWhoIsThere(match);
        if (authority is null) TellQuiet(match.MatchId);
        else
        {
            var cooling = Find<IncidentTerminal2D>(static terminal => terminal.Kind == IncidentTerminalKind.Cooling);
            var security = Find<IncidentTerminal2D>(static terminal => terminal.Kind == IncidentTerminalKind.Security);
            var (first, second) = (cooling?.InteractionPoint ?? default, security?.InteractionPoint ?? default);
            // A missing terminal is passed as false, with zeros for its place and radius.
            authority.SetTerminals(cooling is not null, first.X, first.Y, cooling?.Radius ?? 0, security is not null, second.X, second.Y, security?.Radius ?? 0);
            Dispatch(authority.Refresh(People, Now));
            // Read after the authority's own Refresh, so that they include what it has just
            // changed. All channels share these two; role and view are made for each player.
            var (roster, state) = (authority.Roster(), authority.State());
            foreach (var (hobrin, channel) in Endpoints)
                foreach (var message in (ReadOnlySpan<IMessage>)[authority.OwnRole(hobrin), roster, state, authority.OwnView(hobrin)])
                    channel.Deliver(message);
        }
        // Runs in both branches. Without an active authority it empties the whole list.
        ForgetOldEvidence();
    }

    protected override void Deliver(string recipient, NetworkInvestigation channel, IMessage message)
    {
        channel.Deliver(message);
        if (message is InvestigationResultEvent report)
            App.Log.Message($"HOBRIN_INCIDENT report hobrin={recipient} accepted={report.Accepted} reason={report.ReasonCode} status={report.IncidentStatus}");
        if (message is IncidentChangedEvent { State: { } state })
            App.Log.Message($"HOBRIN_INCIDENT changed status={state.IncidentStatus} cooling={state.CoolingStatus} revision={state.ServerRevision}");
    }

    /// A scenario that can't be played leaves the match without incidents, to its end.
    void Begin(string matchId)
    {
        // An invalid id must stop here, because IncidentScenario.Read answers it with an
        // ArgumentException, which the catch below lets through. It doesn't set the flag, so the
        // next request tries again.
        if (invalidConfiguration || !Ids.Valid(matchId)) return;
        try { authority = new(matchId, IncidentScenario.Read(App, matchId)); }
        catch (Exception error) when (error is FormatException or IOException or UnauthorizedAccessException)
        {
            // Later requests stop at the check above, so the file is not read again and the errors
            // are logged once.
            invalidConfiguration = true;
            App.Log.Error("HOBRIN_INCIDENT configuration_invalid");
            App.Log.Warning($"This match stays without incidents, because of its scenario file. {error.Message}");
        }
    }

    /// <summary>
    /// Sets no revisions, so they stay 0 and can't replace anything newer that a client already
    /// holds.
    /// </summary>
    void TellQuiet(string matchId)
    {
        var roster = new DutyRosterObservation { MatchId = matchId };
        foreach (var person in People) roster.Entries.Add(new DutyRoleEntry { HobrinId = person.Id, DisplayName = person.Name, Role = CrewRole.Crew });
        var state = new CoolingStateObservation
        {
            MatchId = matchId, CoolingStatus = CoolingStatus.Operational, IncidentStatus = IncidentStatus.None, Severity = CoolingSeverity.Normal,
            LocationId = RoomId.Engineering, ReasonCode = "operational",
        };
        // The empty view is needed too: a client's HasOwnState asks for all four parts with the
        // same match id.
        foreach (var (hobrin, channel) in Endpoints)
            foreach (var message in (ReadOnlySpan<IMessage>)[Crew(hobrin, matchId), roster, state, new OwnInvestigationViewObservation { MatchId = matchId, RecipientHobrinId = hobrin }])
                channel.Deliver(message);
    }

    static OwnRoleObservation Crew(string hobrin, string matchId) => new() { HobrinId = hobrin, Role = CrewRole.Crew, MatchId = matchId };
}
