/*
 * Carries a player's typed messages between his client and the server. Submit encodes a command on
 * the owner's side, RequestRpc checks it on the server and passes it to the scene's session, and
 * Deliver sends permitted messages back to ReceivePermittedRpc. OnWake must have made the four
 * calls before any of them is used.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// A player's channel for messages and for the calibration. In a social match it carries messages only.
public sealed partial class NetworkCooperation : PlayerChannel<NetworkCooperation>
{
    const int LongestId = 64;

    /// <summary>
    /// The place in the list is the number on the wire, here 1 to 5, so both ends need the same
    /// order.
    /// </summary>
    static readonly MessageKinds commands = new(1, SendMessageCommand.Descriptor, StartCalibrationCommand.Descriptor,
        InspectDiagnosticCommand.Descriptor, SubmitCalibrationCommand.Descriptor, CancelCalibrationCommand.Descriptor);

    static readonly MessageKinds deliveries = new(0, CommunicationPeersObservation.Descriptor, MessageReceivedEvent.Descriptor,
        MessageDeliveryResultEvent.Descriptor, CalibrationTaskStateObservation.Descriptor, CalibrationProgressObservation.Descriptor,
        CalibrationAssignmentEvent.Descriptor, CalibrationTaskChangedEvent.Descriptor, DiagnosticResultEvent.Descriptor, CalibrationResultEvent.Descriptor);

    /// <summary>
    /// Separate from the command allowance, so acknowledging many messages doesn't use up the
    /// player's commands.
    /// </summary>
    readonly Allowance acknowledgements = new(32, 16);
    Call request = null!, acknowledge = null!, controlUnavailable = null!, receivePermitted = null!;
    ICommunicationSession? session;
    double nextInvalidReply;

    protected override void OnWake()
    {
        request = ToServer(Delivery.Reliable, RequestRpc);
        acknowledge = ToServer(Delivery.Reliable, AcknowledgeRpc);
        controlUnavailable = ToServer(Delivery.Reliable, ControlUnavailableRpc);
        receivePermitted = ToOwner(Delivery.Reliable, ReceivePermittedRpc);
    }

    protected override void OnSpawned()
    {
        base.OnSpawned();
        acknowledgements.StartAt(App.Clock.RealTime);
    }

    protected override void OnDespawned()
    {
        base.OnDespawned();
        Forget();
    }

    /// True when the command was sent; the server's answer comes later.
    public bool Submit(IMessage? command) => (!IsSocial || command is SendMessageCommand) && Send(request, commands, command);

    /// The owner's agent has lost its control of the character.
    public void RuntimeUnavailable()
    {
        // A repeat within a second ends here. The server counts its own second in
        // ControlUnavailableRpc.
        if (!Owned || !TakeNotice()) return;
        controlUnavailable.Send();
        PrivateDiagnostic = null;
    }

    /// On the server: to the owner.
    public void Deliver(IMessage message)
    {
        if (deliveries.Of(message) is not { } kind) throw new ArgumentException("Unsupported cooperative delivery.");
        receivePermitted.Send(receivePermitted.Begin().Byte(kind).MaybeBytes(message.ToByteArray()));
    }

    /// <summary>
    /// Looked up on first use and then kept; while none is found, each use searches again.
    /// </summary>
    ICommunicationSession? Session => session ??= App.Scenes.First<ICommunicationSession>();

    /// Here the sender pays before anything of the command is looked at.
    void RequestRpc(ulong sender, ref NetReader arguments)
    {
        // Approval comes first, so a stranger's call can't spend this player's allowance.
        if (!Approves(sender) || !TakeCommand()) return;
        // Unknown kinds and overlong bytes are dropped silently; only a known kind that can't be
        // parsed is noted.
        if (!arguments.Byte(out var kind) || !arguments.MaybeBytes(out var bytes, LongestCommand) || bytes is null || !commands.Has(kind)) return;
        if (commands.Read(kind, bytes) is not { } command) NoteInvalidPayload();
        else if (!IsSocial || command is SendMessageCommand) Session?.Request(Self, command);
    }

    void NoteInvalidPayload()
    {
        // After a note at 10.0, further ones are skipped until 11.0.
        if (App.Clock.RealTime < nextInvalidReply) return;
        nextInvalidReply = App.Clock.RealTime + 1;
        LastAction = "invalid_payload";
    }

    void AcknowledgeRpc(ulong sender, ref NetReader arguments)
    {
        if (!Approves(sender) || !arguments.MaybeText(out var message) || !arguments.MaybeText(out var match)) return;
        // The pattern refuses null as well as ids over 64 characters, before the allowance is
        // charged.
        if (message is not { Length: <= LongestId } || match is not { Length: <= LongestId }) return;
        if (acknowledgements.Take(App.Clock.RealTime)) Session?.Acknowledge(Self, message, match);
    }

    void ControlUnavailableRpc(ulong sender, ref NetReader arguments)
    {
        if (Approves(sender) && TakeNotice()) Session?.ControlUnavailable(Self);
    }
}
