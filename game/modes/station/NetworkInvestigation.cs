/*
 * Carries incident commands from a player's client to the server, and permitted knowledge back to
 * that player. Submit sends a kind number with the serialized command; OnRequest checks and parses
 * both and hands the command to the current IncidentSession. Deliver goes the other way, and
 * OnPermitted takes only messages of the running match. Both ends find a message's type by its
 * position in the two tables. Submit, Deliver and the server's handlers do nothing in social
 * matches.
 */
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Modes.Station;

/// A player's part in the incident investigation.
public sealed partial class NetworkInvestigation : PlayerChannel
{
    const int LargestDelivery = 16_384;

    /// By the number that travels. A command's counts from 1.
    static readonly MessageParser[] commandKinds =
    [
        SelectRoleCommand.Parser, InspectCoolingCommand.Parser, InspectSecurityRecordsCommand.Parser, RepairCoolingCommand.Parser,
        CancelCoolingRepairCommand.Parser, MaintenanceOverrideCommand.Parser, SubmitInvestigationReportCommand.Parser, CancelInvestigationCommand.Parser,
    ];

    /// <summary>
    /// Counted from 0, unlike commands: RoleResultEvent travels as 4. Sender and receiver both
    /// index this table, so they must agree on its order, or one message is parsed as another.
    /// </summary>
    static readonly MessageParser[] deliveryKinds =
    [
        OwnRoleObservation.Parser, DutyRosterObservation.Parser, CoolingStateObservation.Parser, OwnInvestigationViewObservation.Parser,
        RoleResultEvent.Parser, IncidentStartedEvent.Parser, IncidentChangedEvent.Parser, DiagnosticEvidenceEvent.Parser, SecurityEvidenceEvent.Parser,
        RepairResultEvent.Parser, InvestigationResultEvent.Parser, IncidentActionResultEvent.Parser,
    ];

    sealed class Shared { public NetworkInvestigation? LocalOwner; }

    /// <summary>
    /// Set in OnWake, so nothing can be sent before it has run.
    /// </summary>
    Call request = null!, controlUnavailable = null!, receivePermitted = null!;
    /// <summary>
    /// Earliest times for the next notice: the first holds back the client, the second is the
    /// server's own limit and doesn't rely on the client's.
    /// </summary>
    double nextUnavailable, serverUnavailableAt;

    /// This client's own one.
    public static NetworkInvestigation? LocalOwner => App.Current.State<Shared>().LocalOwner;

    /// Says whether it was sent; the answer comes later.
    public bool Submit(IMessage? command)
    {
        if (!IsLocalOwner || IsSocial || command is null || command.CalculateSize() > LargestCommand) return false;
        var kind = Array.FindIndex(commandKinds, parser => Makes(parser, command));
        if (kind < 0) return false;
        // RepairCoolingCommand, at index 3, travels as 4, and OnRequest takes the 1 off again.
        request.Send(request.Begin().Byte((byte)(kind + 1)).MaybeBytes(command.ToByteArray()));
        return true;
    }

    /// Nobody drives the own character any more.
    public void RuntimeUnavailable()
    {
        if (!IsLocalOwner || RealTime < nextUnavailable) return;
        nextUnavailable = RealTime + NoticeSeconds;
        controlUnavailable.Send();
        Withdraw(view);
    }

    /// On the server: what the rules permit this player to know.
    public void Deliver(IMessage message)
    {
        if (IsSocial) return;
        var kind = Array.FindIndex(deliveryKinds, parser => Makes(parser, message));
        // An unknown type is the calling code's mistake and throws, where Submit just returns
        // false.
        if (kind < 0) throw new ArgumentException("Unsupported incident delivery.");
        receivePermitted.Send(receivePermitted.Begin().Byte((byte)kind).MaybeBytes(message.ToByteArray()));
    }

    protected override void OnWake()
    {
        base.OnWake();
        request = ToServer(Delivery.Reliable, OnRequest);
        controlUnavailable = ToServer(Delivery.Reliable, OnControlUnavailable);
        receivePermitted = ToOwner(Delivery.Reliable, OnPermitted);
    }

    protected override void OnSpawned()
    {
        base.OnSpawned();
        if (IsLocalOwner) App.State<Shared>().LocalOwner = this;
    }

    protected override void OnDespawned()
    {
        // Clears the entry only while it still points here, so that another instance registered
        // since then stays.
        if (LocalOwner == this) App.State<Shared>().LocalOwner = null;
        Forget();
    }

    void OnRequest(ulong sender, ref NetReader arguments)
    {
        // The order counts: a wrong sender or unreadable bytes end the check before a token is
        // asked for, while an unknown kind or a payload that doesn't parse comes after it. The
        // range check has to stand before the table is indexed.
        if (IsSocial || !Approves(sender) || !arguments.Byte(out var kind) || !arguments.MaybeBytes(out var payload, LargestCommand) || payload is null
            || !TakeCommandToken() || kind < 1 || kind > commandKinds.Length || Parse(commandKinds[kind - 1], payload) is not { } command) return;
        IncidentSession.Current?.Request(Self, command);
    }

    void OnControlUnavailable(ulong sender, ref NetReader arguments)
    {
        if (IsSocial || !Approves(sender) || RealTime < serverUnavailableAt) return;
        serverUnavailableAt = RealTime + NoticeSeconds;
        IncidentSession.Current?.ControlUnavailable(Self);
    }

    void OnPermitted(ulong sender, ref NetReader arguments)
    {
        if (!IsLocalOwner || !arguments.Byte(out var kind) || !arguments.MaybeBytes(out var payload, LargestDelivery)
            || payload is null || kind >= deliveryKinds.Length || Parse(deliveryKinds[kind], payload) is not { } message) return;
        // Without a session the right side is null, which equals no string from MatchOf, and the
        // message is dropped.
        if (MatchOf(message) == Session?.MatchId) Take(message);
    }

    /// <summary>
    /// The started and changed events hold their match id inside State; without a State they yield
    /// an empty string.
    /// </summary>
    static string MatchOf(IMessage message) => message switch
    {
        OwnRoleObservation it => it.MatchId,
        DutyRosterObservation it => it.MatchId,
        CoolingStateObservation it => it.MatchId,
        OwnInvestigationViewObservation it => it.MatchId,
        RoleResultEvent it => it.MatchId,
        IncidentStartedEvent it => it.State?.MatchId ?? "",
        IncidentChangedEvent it => it.State?.MatchId ?? "",
        DiagnosticEvidenceEvent it => it.MatchId,
        SecurityEvidenceEvent it => it.MatchId,
        RepairResultEvent it => it.MatchId,
        InvestigationResultEvent it => it.MatchId,
        IncidentActionResultEvent it => it.MatchId,
        _ => "",
    };
}
