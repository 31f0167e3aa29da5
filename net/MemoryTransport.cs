/*
 * Plays a network between transports of one process. Sending puts a packet straight into the other
 * side's inbox with an arrival time from MemoryNet, and Poll hands over what is due by that net's
 * clock, so nothing happens until the clock has moved and the receiver polls. Connect only notes
 * the request; Poll knocks, and a knock that gets through creates two Ends that point at each
 * other. Each side writes into the other's End and inbox without locks, so all transports of one
 * net belong on one thread.
 */
using System.Net;
using System.Text;

namespace Pelmora.Net;

/// Links within one process. Everything passes as bytes; unreliable messages get lost, doubled and reordered, reliable ones only late.
public sealed class MemoryTransport(MemoryNet net) : ITransport
{
    /// <summary>
    /// Seconds between knocks. The first is due at once, so the twelfth failure, which gives up,
    /// falls 11 × 0.4 = 4.4 seconds after Connect at the earliest.
    /// </summary>
    const double KnockInterval = 0.4;
    const double Silence = 7;
    const int Knocks = 12;

    /// <summary>
    /// Order breaks ties: the queue alone does not promise that packets with equal times leave in
    /// the order they came.
    /// </summary>
    readonly PriorityQueue<Packet, (double At, long Order)> inbox = new();
    readonly Dictionary<int, End> ends = [];
    /// <summary>
    /// Not null exactly while an attempt to connect is under way.
    /// </summary>
    byte[]? request;
    int knocks;
    double nextKnock;

    public int Port { get; private set; }
    public bool Released => true;

    /// Bytes that have been handed over.
    public long Received { get; private set; }

    /// <summary>
    /// The address is ignored. Port 0 picks a number from the count of listeners, 40,002 when there
    /// are two; a port already taken gives false.
    /// </summary>
    public bool Listen(IPAddress address, ushort port)
    {
        Port = port == 0 ? 40_000 + net.Listeners.Count : port;
        return net.Listeners.TryAdd(Port, this);
    }

    /// <summary>
    /// The host is ignored and the result says nothing of success: that comes through Poll, as
    /// Opened or Closed.
    /// </summary>
    public bool Connect(string host, ushort port, byte[] request)
    {
        Port = port;
        this.request = request;
        knocks = 0;
        nextKnock = net.Now;
        return true;
    }

    public void Poll(ITransportEvents events)
    {
        if (request is not null && net.Now >= nextKnock) Knock(events);
        // Looks at the queue anew each time, because handlers may add packets that are due in this
        // same call.
        while (inbox.TryPeek(out var packet, out var due) && due.At <= net.Now)
        {
            inbox.Dequeue();
            var end = packet.To;
            // Packets outlive their link in the inbox, so they are sorted out here. On a cut link
            // only the notice of silence still counts.
            if (end.Closed || end.Cut && packet.Kind != PacketKind.Silence) continue;
            switch (packet.Kind)
            {
                case PacketKind.Request:
                    // Queued before the handler runs, so with equal arrival times Open comes ahead
                    // of anything the handler sends.
                    end.Other.Owner.Arrive(end.Other, PacketKind.Open, [], Math.Max(net.Arrival(), end.Other.NotBefore));
                    events.Requested(end.Link, packet.Data);
                    break;
                case PacketKind.Open:
                    events.Opened(end.Link);
                    break;
                case PacketKind.Data:
                    // Other is the sender: its waiting bytes fall as soon as they are taken here,
                    // with no way back simulated.
                    if (packet.Channel is Channel.Stream or Channel.Bulk) end.Other.Waiting -= packet.Data.Length;
                    // Drops late packets and doubles: after number 5, a 4 or a second 5 is passed
                    // over. Numbers run across all channels, so gaps are normal.
                    if (packet.Channel == Channel.Motion && packet.Number <= end.LastMotion) continue;
                    if (packet.Channel == Channel.Motion) end.LastMotion = packet.Number;
                    Received += packet.Data.Length;
                    events.Received(end.Link, packet.Channel, packet.Data);
                    break;
                case PacketKind.Close:
                    // Dropped before the event, so a handler that still sends on this link does
                    // nothing.
                    Drop(end);
                    events.Closed(end.Link, LinkEnd.Left, Encoding.UTF8.GetString(packet.Data));
                    break;
                case PacketKind.Silence:
                    Drop(end);
                    events.Closed(end.Link, LinkEnd.Silent, "");
                    break;
            }
        }
    }

    public void Hurry(TimeSpan within) { }
    /// <summary>
    /// Send already queues at the receiver, so there is nothing to push out.
    /// </summary>
    public void Flush() { }

    public void Send(int link, Channel channel, ReadOnlySpan<byte> data)
    {
        if (!ends.TryGetValue(link, out var end)) return;
        var other = end.Other;
        // Pass copies the bytes, so the caller may reuse its buffer.
        var packet = new Packet(other, PacketKind.Data, channel, net.Pass(data), ++end.LastSent);
        if (channel is Channel.Stream or Channel.Bulk)
        {
            end.Waiting += packet.Data.Length;
            // Never earlier than the packet before it on this channel: if that one was held up
            // until 1.3 and this would come at 1.1, it also gets 1.3 and Order keeps them apart.
            // The index works because Stream and Bulk are channels 0 and 1.
            var at = Math.Max(net.ReliableArrival(), Math.Max(other.NotBefore, other.LastArrival[(int)channel]));
            other.LastArrival[(int)channel] = at;
            other.Owner.inbox.Enqueue(packet, (at, net.NextOrder));
            return;
        }
        if (data.Length > (channel == Channel.Motion ? ITransport.LargestMotion : ITransport.LargestLoose)) throw new ArgumentException($"{data.Length} bytes do not fit into a datagram.");
        // Loss and doubling are drawn separately, so a lost packet can still arrive as its double.
        // Each copy gets its own jitter, which is what reorders them.
        if (!net.Chance(net.Loss)) other.Owner.inbox.Enqueue(packet, (Math.Max(net.Arrival(), other.NotBefore), net.NextOrder));
        if (net.Chance(net.Doubles)) other.Owner.inbox.Enqueue(packet, (Math.Max(net.Arrival(), other.NotBefore), net.NextOrder));
    }

    public void Close(int link, string? reason)
    {
        if (!ends.TryGetValue(link, out var end)) return;
        Drop(end);
        // Does not wait for reliable data under way; what arrives after this notice is discarded.
        end.Other.Owner.Arrive(end.Other, PacketKind.Close, Encoding.UTF8.GetBytes(reason ?? ""), Math.Max(net.ReliableArrival(), end.Other.NotBefore));
    }

    /// <summary>
    /// Unknown, and so 0, for the first second of a link. After that a one-way delay of 0.05
    /// seconds gives 100; jitter is left out.
    /// </summary>
    public int RoundTripMs(int link) => ends.TryGetValue(link, out var end) && net.Now - end.Since > 1 ? (int)(net.Delay * 2000) : 0;
    public int WaitingBytes(int link) => ends.GetValueOrDefault(link)?.Waiting ?? 0;

    /// Pulls the cable: nothing passes on the links of now, and both sides notice only by the silence.
    public void Cut()
    {
        foreach (var end in ends.Values)
            foreach (var each in new[] { end, end.Other })
            {
                // Poll looks at this flag on arrival, so packets already on their way are lost as
                // well.
                each.Cut = true;
                each.Owner.Arrive(each, PacketKind.Silence, [], net.Now + Silence);
            }
    }

    /// Closes behind all that is still on its way. Can be used again at once.
    public void Dispose()
    {
        // A copy, because Drop removes from the dictionary during the loop.
        foreach (var end in ends.Values.ToArray())
        {
            var other = end.Other;
            // Unlike Close, this waits for the last reliable packet of both channels.
            other.Owner.Arrive(other, PacketKind.Close, [], Math.Max(net.ReliableArrival(), Math.Max(other.NotBefore, other.LastArrival.Max())));
            Drop(end);
        }
        // A client's Port is that of the server it knocked at, which must stay registered.
        if (net.Listeners.GetValueOrDefault(Port) == this) net.Listeners.Remove(Port);
        request = null;
    }

    void Knock(ITransportEvents events)
    {
        nextKnock += KnockInterval;
        // A lost knock and a missing listener look the same to the client.
        if (net.Chance(net.Loss) || !net.Listeners.TryGetValue(Port, out var server))
        {
            if (++knocks < Knocks) return;
            request = null;
            // No link exists yet; real numbers start at 1.
            events.Closed(0, LinkEnd.Unreachable, "");
            return;
        }
        var here = new End(this, ++net.NextLink, net.Now);
        var there = new End(server, ++net.NextLink, net.Now) { Other = here };
        here.Other = there;
        ends.Add(here.Link, here);
        server.ends.Add(there.Link, there);
        // Nothing reaches the server before the request, nor the client before one delay more, the
        // shortest time for an answer.
        there.NotBefore = net.Arrival();
        here.NotBefore = there.NotBefore + net.Delay;
        server.Arrive(there, PacketKind.Request, request!, there.NotBefore);
        request = null;
    }

    /// <summary>
    /// For everything but Data, which alone has its channel and number read. These bytes do not go
    /// through Pass and so arrive undamaged.
    /// </summary>
    void Arrive(End to, PacketKind kind, byte[] data, double at) => inbox.Enqueue(new(to, kind, Channel.Stream, data, 0), (at, net.NextOrder));

    void Drop(End end)
    {
        // The flag stops packets still in an inbox; the removal stops further sending by number.
        end.Closed = true;
        ends.Remove(end.Link);
    }

    enum PacketKind { Request, Open, Data, Close, Silence }

    sealed record Packet(End To, PacketKind Kind, Channel Channel, byte[] Data, long Number);

    /// One side of a link.
    sealed class End(MemoryTransport owner, int link, double since)
    {
        public MemoryTransport Owner => owner;
        public int Link => link;
        public double Since => since;
        public End Other = null!;
        public bool Closed, Cut;

        /// Nothing overtakes the greeting.
        public double NotBefore;
        /// <summary>
        /// When the last reliable packet towards this side arrives, one entry for each channel. The
        /// sender writes it.
        /// </summary>
        public readonly double[] LastArrival = new double[2];
        /// <summary>
        /// LastSent numbers what this side sends, LastMotion is the highest Motion number it has
        /// received.
        /// </summary>
        public long LastSent, LastMotion;
        public int Waiting;
    }
}
