namespace Pelmora.Net;

/// The reliable messages of one frame to one receiver. They leave in one piece: a packet for each would fill
/// the transport's window long before its bytes do.
sealed class Gathered
{
    const int Most = 66_000;

    readonly NetWriter writer = new(256);

    public void Add(ReadOnlySpan<byte> message, ITransport transport, int link)
    {
        if (writer.Length > 0 && writer.Length + message.Length > Most) Send(transport, link);
        writer.Bytes(message);
    }

    public void Send(ITransport transport, int link)
    {
        if (writer.Length == 0) return;
        transport.Send(link, Channel.Stream, writer.Written);
        writer.Clear();
    }
}
