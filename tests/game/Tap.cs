/*
 * Sits between a client's network and its real transport and passes everything on. Calls go
 * straight down; for events Poll puts the tap in the listener's place, so that Received can record
 * the data and show it to the test first. Data sent passes through Out in the same way.
 */
using System.Net;
using System.Text;
using Pelmora.Net;

namespace Pelmora.Game;

/// Stands before a client's network, hears all that passes and remembers what the client is sent.
sealed class Tap(ITransport real) : ITransport, ITransportEvents
{
    ITransportEvents? listener;
    /// <summary>
    /// The link of the latest Send, which Forge uses. The client must have sent something before a
    /// test forges.
    /// </summary>
    int line;

    public Action<Channel, ReadOnlySpan<byte>> In { get; set; } = static (_, _) => { };
    public Action<Channel, ReadOnlySpan<byte>> Out { get; set; } = static (_, _) => { };

    public MemoryStream Heard { get; } = new();
    /// <summary>
    /// Searches only the written part, as the buffer may be longer. Messages lie end to end, so a
    /// text split over two is found as well.
    /// </summary>
    public bool Knows(string text) => Heard.GetBuffer().AsSpan(0, (int)Heard.Length).IndexOf(Encoding.UTF8.GetBytes(text)) >= 0;

    public int Port => real.Port;
    public bool Released => real.Released;
    public bool Listen(IPAddress address, ushort port) => real.Listen(address, port);
    public bool Connect(string host, ushort port, byte[] request) => real.Connect(host, port, request);
    public void Hurry(TimeSpan within) => real.Hurry(within);
    public void Flush() => real.Flush();
    public void Close(int link, string? reason) => real.Close(link, reason);
    public int RoundTripMs(int link) => real.RoundTripMs(link);
    public int WaitingBytes(int link) => real.WaitingBytes(link);
    public void Dispose() => real.Dispose();

    /// A message that the client's own program would never write.
    public void Forge(ReadOnlySpan<byte> message) => real.Send(line, Channel.Bulk, message);

    public void Send(int link, Channel channel, ReadOnlySpan<byte> data)
    {
        line = link;
        Out(channel, data);
        real.Send(link, channel, data);
    }

    public void Poll(ITransportEvents events)
    {
        // Set before the real poll, whose events are forwarded to it.
        listener = events;
        real.Poll(this);
    }

    public void Requested(int link, ReadOnlySpan<byte> request) => listener!.Requested(link, request);
    public void Opened(int link) => listener!.Opened(link);
    public void Closed(int link, LinkEnd end, string reason) => listener!.Closed(link, end, reason);

    public void Received(int link, Channel channel, ReadOnlySpan<byte> data)
    {
        Heard.Write(data);
        In(channel, data);
        listener!.Received(link, channel, data);
    }
}
