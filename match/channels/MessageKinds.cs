using Google.Protobuf;
using Google.Protobuf.Reflection;

namespace Pelmora.Match;

/// The messages that one call of a channel can carry, by the number that stands before them on the wire.
public sealed class MessageKinds(byte first, params MessageDescriptor[] messages)
{
    const string MatchId = "match_id";

    public byte? Of(IMessage? message)
    {
        var index = message is null ? -1 : Array.IndexOf(messages, message.Descriptor);
        return index < 0 ? null : (byte)(first + index);
    }

    public bool Has(byte kind) => kind >= first && kind - first < messages.Length;

    /// None for an unknown kind, and for bytes that are no such message.
    public IMessage? Read(byte kind, byte[] bytes)
    {
        if (!Has(kind)) return null;
        try { return messages[kind - first].Parser.ParseFrom(bytes); }
        catch (InvalidProtocolBufferException) { return null; }
    }

    /// The match that a message speaks of, itself or in the state or summary that it brings.
    public static string? MatchOf(IMessage message)
    {
        var fields = message.Descriptor;
        if (fields.FindFieldByName(MatchId) is { } own) return (string)own.Accessor.GetValue(message);
        var brought = fields.FindFieldByName("state") ?? fields.FindFieldByName("summary");
        return brought?.Accessor.GetValue(message) is IMessage inner ? MatchOf(inner) : null;
    }
}
