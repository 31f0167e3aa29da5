/*
 * Carries chat and calibration between a player's object and the server's rules. The owner's
 * `Submit` sends a command to `OnRequest`, which hands it to the social chat or the
 * `CooperativeSession`; `Deliver` sends the answers down to `OnPermitted`, which passes them to
 * `Take`. Each message travels as a kind number and its protobuf bytes. The server's handlers
 * first ask `Approves`, and each kind of call has its own limit on how often it is heard.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Modes.Station;
using Pelmora.Net;

namespace Pelmora.Modes;

/// Messages between players in every mode, and the calibration of the station modes.
public sealed partial class NetworkCooperation : PlayerChannel
{
    const int LargestDelivery = 8192, LongestId = 64;
    const double AcknowledgementBurst = 32, AcknowledgementsPerSecond = 16;

    /// By the number that travels. A command's counts from 1.
    static readonly MessageParser[] commandKinds =
        [SendMessageCommand.Parser, StartCalibrationCommand.Parser, InspectDiagnosticCommand.Parser, SubmitCalibrationCommand.Parser, CancelCalibrationCommand.Parser];

    /// <summary>
    /// Counts from 0, unlike the commands; here, too, the position is the number that travels.
    /// </summary>
    static readonly MessageParser[] deliveryKinds =
    [
        CommunicationPeersObservation.Parser, MessageReceivedEvent.Parser, MessageDeliveryResultEvent.Parser, CalibrationTaskStateObservation.Parser,
        CalibrationProgressObservation.Parser, CalibrationAssignmentEvent.Parser, CalibrationTaskChangedEvent.Parser, DiagnosticResultEvent.Parser, CalibrationResultEvent.Parser,
    ];

    /// <summary>
    /// Kept in the `App`'s state rather than in a static field, so each `App` has its own local
    /// owner.
    /// </summary>
    sealed class Shared { public NetworkCooperation? LocalOwner; }

    Call request = null!, acknowledge = null!, controlUnavailable = null!, receivePermitted = null!;
    /// <summary>
    /// Apart from the bucket for commands, so that acknowledging many messages does not use up the
    /// player's right to send.
    /// </summary>
    TokenBucket? acknowledgements;
    /// <summary>
    /// Times in `RealTime` before which a notice is held back: the first for the owner, the other
    /// two for the server.
    /// </summary>
    double nextUnavailable, serverUnavailableAt, nextInvalidReply;

    /// This client's own one.
    public static NetworkCooperation? LocalOwner => App.Current.State<Shared>().LocalOwner;

    /// Says whether it was sent; the answer comes later.
    public bool Submit(IMessage? command)
    {
        // The same size limit as in `OnRequest`. A social match takes chat alone, so calibration
        // commands end here.
        if (!IsLocalOwner || command is null || command.CalculateSize() > LargestCommand || IsSocial && command is not SendMessageCommand) return false;
        var kind = Array.FindIndex(commandKinds, parser => Makes(parser, command));
        if (kind < 0) return false;
        request.Send(request.Begin().Byte((byte)(kind + 1)).MaybeBytes(command.ToByteArray()));
        return true;
    }

    /// Nobody drives the own character any more.
    public void RuntimeUnavailable()
    {
        // May be called again and again: at most one notice a second goes out.
        if (!IsLocalOwner || RealTime < nextUnavailable) return;
        nextUnavailable = RealTime + NoticeSeconds;
        controlUnavailable.Send();
        PrivateDiagnostic = null;
    }

    /// On the server: what the rules permit this player to know.
    public void Deliver(IMessage message)
    {
        var kind = Array.FindIndex(deliveryKinds, parser => Makes(parser, message));
        // A message type missing from `deliveryKinds` is a mistake of the calling code, hence an
        // exception and not a silent drop.
        if (kind < 0) throw new ArgumentException("Unsupported cooperative delivery.");
        receivePermitted.Send(receivePermitted.Begin().Byte((byte)kind).MaybeBytes(message.ToByteArray()));
    }

    protected override void OnWake()
    {
        // The base finds the character that `Self` reads, and the handlers below depend on `Self`.
        base.OnWake();
        request = ToServer(Delivery.Reliable, OnRequest);
        acknowledge = ToServer(Delivery.Reliable, OnAcknowledge);
        controlUnavailable = ToServer(Delivery.Reliable, OnControlUnavailable);
        receivePermitted = ToOwner(Delivery.Reliable, OnPermitted);
    }

    protected override void OnSpawned()
    {
        base.OnSpawned();
        // Starts full: 32 acknowledgements at once, then 16 a second.
        acknowledgements = new(AcknowledgementBurst, AcknowledgementsPerSecond, RealTime);
        if (IsLocalOwner) App.State<Shared>().LocalOwner = this;
    }

    protected override void OnDespawned()
    {
        // Clears the entry only if it is this object's own; a successor that has already
        // registered stays.
        if (LocalOwner == this) App.State<Shared>().LocalOwner = null;
        Forget();
    }

    void OnRequest(ulong sender, ref NetReader arguments)
    {
        // The order matters: a sender who is not approved takes no token from the owner, while an
        // approved one pays even for a malformed command.
        if (!Approves(sender) || !TakeCommandToken()) return;
        if (!arguments.Byte(out var kind) || !arguments.MaybeBytes(out var payload, LargestCommand) || payload is null || kind < 1 || kind > commandKinds.Length) return;
        if (Parse(commandKinds[kind - 1], payload) is not { } command)
        {
            // An unreadable payload leaves a note in the server's own `LastAction`, at most once a
            // second; nothing is sent back.
            if (RealTime < nextInvalidReply) return;
            nextInvalidReply = RealTime + NoticeSeconds;
            LastAction = "invalid_payload";
        }
        else if (!IsSocial) CooperativeSession.Current?.Request(Self, command);
        else if (command is SendMessageCommand) Chat?.RequestCommunication(Self, command);
    }

    /// <summary>
    /// The token is taken last, so malformed or overlong ids cost none. Null fails the length
    /// patterns.
    /// </summary>
    void OnAcknowledge(ulong sender, ref NetReader arguments)
    {
        if (!Approves(sender) || !arguments.MaybeText(out var message) || !arguments.MaybeText(out var match)
            || message is not { Length: <= LongestId } || match is not { Length: <= LongestId } || acknowledgements?.Take(RealTime) != true) return;
        if (IsSocial) Chat?.Acknowledge(Self, message, match);
        else CooperativeSession.Current?.Acknowledge(Self, message, match);
    }

    void OnControlUnavailable(ulong sender, ref NetReader arguments)
    {
        // The server keeps its own limit and does not depend on the one in `RuntimeUnavailable`.
        if (!Approves(sender) || RealTime < serverUnavailableAt) return;
        serverUnavailableAt = RealTime + NoticeSeconds;
        if (IsSocial) Chat?.ControlUnavailable(Self);
        else CooperativeSession.Current?.ControlUnavailable(Self);
    }

    void OnPermitted(ulong sender, ref NetReader arguments)
    {
        if (!IsLocalOwner || !arguments.Byte(out var kind) || !arguments.MaybeBytes(out var payload, LargestDelivery)
            || payload is null || kind >= deliveryKinds.Length || Parse(deliveryKinds[kind], payload) is not { } message) return;
        // What still arrives from another match is dropped before it can touch the owner's state.
        if (MatchOf(message) == Session?.MatchId) Take(message);
    }

    /// <summary>
    /// Null when the session's social rules bring no chat; requests and acknowledgements then go
    /// nowhere.
    /// </summary>
    ISocialChat? Chat => Session?.SocialRules as ISocialChat;
}
