using Google.Protobuf;

namespace Pelmora.Modes;

/// The chat of a social match, on the server: the match's `ISocialRules` bring it along.
public interface ISocialChat
{
    void RequestCommunication(string hobrin, IMessage command);
    void Acknowledge(string hobrin, string messageId, string matchId);
    void ControlUnavailable(string hobrin);
}
