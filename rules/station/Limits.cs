using Google.Protobuf;

namespace Pelmora.Rules.Station;

/// What both station engines ask of identifiers and do with messages.
static class Limits
{
    public const int Identifier = 64;
    public const int Participants = 16;
    public const int MaxReplays = 512;

    public static bool IsIdentifier(string? text) => !string.IsNullOrWhiteSpace(text) && text.Length <= Identifier;

    public static string Bound(string? text) => text is null ? "" : text.Length <= Identifier ? text : text[..Identifier];

    /// A copy that shares nothing with its source and keeps what this build does not know.
    public static T Copy<T>(T message) where T : IMessage => (T)message.Descriptor.Parser.ParseFrom(message.ToByteString());
}
