using Google.Protobuf;

namespace Pelmora.Rules;

/// The rules of one match: commands and the time go in, deliveries come out, to be sent in their order.
public abstract class MatchRules
{
    public sealed record Delivery(string Recipient, IMessage Payload);

    /// `wrong` is what the engine says to an id that is no match id.
    private protected MatchRules(string matchId, string wrong)
    {
        if (matchId is not { Length: 32 } || !Guid.TryParseExact(matchId, "N", out _)) throw new ArgumentException(wrong);
        MatchId = matchId;
    }

    public string MatchId { get; }

    private protected static string NewId() => Guid.NewGuid().ToString("N");
}
