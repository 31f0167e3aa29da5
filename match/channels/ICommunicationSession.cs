using Google.Protobuf;

namespace Pelmora.Match;

/// The server's side of `NetworkCooperation`: the one component of a match's scene that takes what the players' channels bring.
public interface ICommunicationSession
{
    void Request(string hobrin, IMessage command);
    void Acknowledge(string hobrin, string messageId, string matchId);

    /// Nobody controls this participant any more.
    void ControlUnavailable(string hobrin);
}
