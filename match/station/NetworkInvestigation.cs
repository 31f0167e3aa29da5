/*
 * Carries investigation commands from a player's client to the server, and permitted observations
 * and events back to the owner. Submit sends through request, and RequestRpc reads the command on
 * the server and hands it to the current IncidentSession. Deliver sends through receivePermitted,
 * and ReceivePermittedRpc checks the message before passing it to Take. In a social match neither
 * commands nor deliveries are sent.
 */
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// A player's part in the incident investigation.
public sealed partial class NetworkInvestigation : PlayerChannel<NetworkInvestigation>
{
    const int LargestDelivery = 16_384;

    static readonly MessageKinds commands = new(1, SelectRoleCommand.Descriptor, InspectCoolingCommand.Descriptor, InspectSecurityRecordsCommand.Descriptor,
        RepairCoolingCommand.Descriptor, CancelCoolingRepairCommand.Descriptor, MaintenanceOverrideCommand.Descriptor,
        SubmitInvestigationReportCommand.Descriptor, CancelInvestigationCommand.Descriptor);

    /// <summary>
    /// Deliver takes the kind byte from this table and ReceivePermittedRpc reads it back through
    /// the same one, so server and client must hold equal tables.
    /// </summary>
    static readonly MessageKinds deliveries = new(0, OwnRoleObservation.Descriptor, DutyRosterObservation.Descriptor, CoolingStateObservation.Descriptor,
        OwnInvestigationViewObservation.Descriptor, RoleResultEvent.Descriptor, IncidentStartedEvent.Descriptor, IncidentChangedEvent.Descriptor,
        DiagnosticEvidenceEvent.Descriptor, SecurityEvidenceEvent.Descriptor, RepairResultEvent.Descriptor, InvestigationResultEvent.Descriptor,
        IncidentActionResultEvent.Descriptor);

    /// <summary>
    /// OnWake fills these; sending before it has run would fail on null.
    /// </summary>
    Call request = null!, controlUnavailable = null!, receivePermitted = null!;

    /// Says whether it was sent; the answer comes later.
    public bool Submit(IMessage? command) => !IsSocial && Send(request, commands, command);

    /// Nobody drives the own character any more.
    public void RuntimeUnavailable()
    {
        if (!Owned || !TakeNotice()) return;
        controlUnavailable.Send();
        Withdraw(view);
    }

    /// On the server: what the rules permit this player to know.
    public void Deliver(IMessage message)
    {
        if (IsSocial) return;
        // A message type missing from the table throws here, before anything is written to the
        // call.
        if (deliveries.Of(message) is not { } kind) throw new ArgumentException("Unsupported incident delivery.");
        receivePermitted.Send(receivePermitted.Begin().Byte(kind).MaybeBytes(message.ToByteArray()));
    }

    protected override void OnWake()
    {
        request = ToServer(Delivery.Reliable, RequestRpc);
        controlUnavailable = ToServer(Delivery.Reliable, ControlUnavailableRpc);
        receivePermitted = ToOwner(Delivery.Reliable, ReceivePermittedRpc);
    }

    protected override void OnDespawned()
    {
        base.OnDespawned();
        Forget();
    }

    void RequestRpc(ulong sender, ref NetReader arguments)
    {
        if (!IsSocial && Receive(sender, ref arguments, commands) is { } command) IncidentSession.Current?.Request(Self, command);
    }

    void ControlUnavailableRpc(ulong sender, ref NetReader arguments)
    {
        if (!IsSocial && Approves(sender) && TakeNotice()) IncidentSession.Current?.ControlUnavailable(Self);
    }

    void ReceivePermittedRpc(ulong sender, ref NetReader arguments)
    {
        // A payload that is absent or cannot be read within LargestDelivery ends here, before it
        // is parsed.
        if (!Owned || !arguments.Byte(out var kind) || !arguments.MaybeBytes(out var bytes, LargestDelivery) || bytes is null) return;
        // A message whose match id differs from the current match's is dropped, so a late one
        // cannot change what the owner sees now.
        if (deliveries.Read(kind, bytes) is { } message && MessageKinds.MatchOf(message) == Match?.MatchId) Take(message);
    }
}
