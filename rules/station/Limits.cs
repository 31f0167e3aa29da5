using Google.Protobuf;

namespace Pelmora.Rules.Station;

/// What both station engines ask of identifiers and do with messages.
static class Limits
{
    public const int Identifier = 64;
    public const int Participants = 16;
    const int MaxReplays = 512;

    public static bool IsIdentifier(string? text) => !string.IsNullOrWhiteSpace(text) && text.Length <= Identifier;

    public static string Bound(string? text) => text is null ? "" : text.Length <= Identifier ? text : text[..Identifier];

    /// Room for the reply to a new command, if there can be any. When all places are taken, the loudest gives up his oldest one to whoever
    /// holds less than half as many: nobody can silence the others by talking all the time.
    public static bool MakeRoom<T>(Dictionary<(string Hobrin, string Correlation), T> replies, string hobrin, Func<T, long> expires)
    {
        if (replies.Count < MaxReplays) return true;
        var loudest = replies.GroupBy(each => each.Key.Hobrin).MaxBy(each => each.Count())!;
        return replies.Keys.Count(each => each.Hobrin == hobrin) < loudest.Count() / 2
            && replies.Remove(loudest.MinBy(each => expires(each.Value)).Key);
    }

    /// A copy that shares nothing with its source and keeps what this build does not know.
    public static T Copy<T>(T message) where T : IMessage => (T)message.Descriptor.Parser.ParseFrom(message.ToByteString());
}
