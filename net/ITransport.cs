using System.Net;

namespace Pelmora.Net;

/// The roads of one link. The first two lose nothing and keep their order, each for itself.
public enum Channel
{
    /// Objects, values and calls.
    Stream,

    /// Named messages.
    Bulk,

    /// Late ones are dropped.
    Motion,

    /// May come late, twice or never.
    Loose,
}

/// Carries bytes between processes. A link is one connection; its number is never used again.
public interface ITransport : IDisposable
{
    /// So large is a datagram; the library's own heading takes the difference.
    const int Datagram = 1180, LargestLoose = Datagram - 1, LargestMotion = Datagram - 4;

    /// The port that a server listens on.
    int Port { get; }

    /// After `Dispose`, when what was waiting has left and the port is free.
    bool Released { get; }

    bool Listen(IPAddress address, ushort port);

    /// Says only whether the attempt has begun.
    bool Connect(string host, ushort port, byte[] request);

    /// The program ends: waits for the release no longer than this.
    void Hurry(TimeSpan within);

    /// Hands over what has happened since the last time.
    void Poll(ITransportEvents events);

    /// What was sent leaves now.
    void Flush();

    void Send(int link, Channel channel, ReadOnlySpan<byte> data);

    /// At once, with a text for the other side; nothing more is heard of the link. Over a real network, whoever knocks and is told nothing at all knocks again.
    void Close(int link, string? reason);

    /// 0 while it is unknown.
    int RoundTripMs(int link);

    /// Reliable bytes that the other side has not confirmed.
    int WaitingBytes(int link);
}

public interface ITransportEvents
{
    /// On a server: somebody knocks. The link stands already and holds until it is closed.
    void Requested(int link, ReadOnlySpan<byte> request);

    /// On a client: the server has answered.
    void Opened(int link);

    void Received(int link, Channel channel, ReadOnlySpan<byte> data);
    void Closed(int link, LinkEnd end, string reason);
}
