/*
 * Takes commands from the players' channels to one CooperativeAuthority and hands its answers to
 * Dispatch. Refresh creates that authority on first use, so Acknowledge and ControlUnavailable do
 * nothing before it has run. Deliver also shows messages and receipts to IncidentSession, which
 * waits for them to release evidence. The session enabled last is the one that Current returns.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules.Station;

namespace Pelmora.Match;

/// The server's side of messages and of the calibration: commands from the players' channels go to the rules,
/// what these answer goes back.
public sealed class CooperativeSession : SandboxSession<NetworkCooperation>, ICommunicationSession
{
    sealed class Shared { public CooperativeSession? Current; }

    CooperativeAuthority? authority;

    public static CooperativeSession? Current => App.Current.State<Shared>().Current;

    public void Request(string hobrin, IMessage command)
    {
        if (Served is not { } match) return;
        // Has to come first: it creates the authority used on the next line, and the rules then
        // judge the command by the present people and terminals.
        Refresh(match);
        Dispatch(authority!.Execute(hobrin, command, Now));
    }

    public void Acknowledge(string hobrin, string messageId, string matchId)
    {
        if (authority is not null) Dispatch(authority.Acknowledge(hobrin, messageId, matchId, Now));
    }

    public void ControlUnavailable(string hobrin)
    {
        if (authority is not null) Dispatch(authority.ControlUnavailable(hobrin));
    }

    protected override void OnEnable() => App.State<Shared>().Current = this;

    protected override void OnDisable()
    {
        // Another session may have been enabled since; its entry must stay.
        if (Current == this) App.State<Shared>().Current = null;
        authority = null;
        base.OnDisable();
    }

    protected override void Refresh(MatchSession match)
    {
        // Stays bound to this match id until OnDisable. Both callbacks look up the incident
        // session at each call, so it may come or go later; without one, task messages are
        // refused.
        authority ??= new(match.MatchId,
            static (sender, task) => IncidentSession.Current?.AllowsTaskMessage(sender, task) == true,
            static (sender, command) => IncidentSession.Current?.ValidateEvidenceMessage(sender, command));
        var diagnostic = Find<CooperativeTerminal2D>(static terminal => terminal.Kind == CooperativeTerminalKind.Diagnostic);
        var calibration = Find<CooperativeTerminal2D>(static terminal => terminal.Kind == CooperativeTerminalKind.Calibration);
        // A missing terminal yields (0, 0), which could be a real place, so SetTerminals also gets
        // a flag for each.
        var (first, second) = (diagnostic?.InteractionPoint ?? default, calibration?.InteractionPoint ?? default);
        authority.SetTerminals(diagnostic is not null, first.X, first.Y, calibration is not null, second.X, second.Y);

        // Taken before SeeWhoIsThere, so that old and new channels can be compared.
        var before = Endpoints;
        SeeWhoIsThere(match);
        // Whoever came back on a new connection has a new, empty channel. The rules tell it everything only when they see the player return.
        bool IsBack(string hobrin) => before.TryGetValue(hobrin, out var channel) && channel != Endpoints[hobrin];
        // With A and B present and B on a new channel, the rules first see only A, then A and B
        // below, and so take B for somebody returning.
        if (People.Exists(person => IsBack(person.Id))) Dispatch(authority.Refresh(People.Where(person => !IsBack(person.Id)), Now));
        Dispatch(authority.Refresh(People, Now));
    }

    protected override void Deliver(string recipient, NetworkCooperation channel, IMessage message)
    {
        // Comes before the channel gets the message, so that the pending entry exists when the
        // client's receipt arrives.
        if (message is MessageReceivedEvent received) IncidentSession.Current?.MessageAccepted(received);
        if (message is MessageDeliveryResultEvent receipt) IncidentSession.Current?.MessageReceipt(receipt);
        channel.Deliver(message);
        // Neither texts nor codes: supervisors read this.
        var line = message switch
        {
            MessageReceivedEvent it => $"HOBRIN_COMM message={it.MessageId} sender={it.SenderHobrinId} recipient={it.RecipientHobrinId} channel={it.ChannelId} sensitive={it.Sensitive}",
            DiagnosticResultEvent it => $"HOBRIN_DIAGNOSTIC hobrin={recipient} accepted={it.Accepted} revision={it.ServerRevision}",
            CalibrationResultEvent it => $"HOBRIN_CALIBRATION hobrin={recipient} action={it.Action} accepted={it.Accepted} reason={it.ReasonCode} status={it.Status} revision={it.ServerRevision}",
            _ => null,
        };
        if (line is not null) App.Log.Message(line);
    }
}
