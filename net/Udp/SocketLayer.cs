using System.Net;
using LiteNetLib;
using LiteNetLib.Layers;

namespace Pelmora.Net;

/// Stands between the library and its socket.
abstract class SocketLayer(NetCounters counters, int overhead) : PacketLayerBase(overhead)
{
    /// What comes while nobody reads, as during a long frame, is kept up to here; the rest counts as lost on its way.
    const int MostUnread = 16_384;

    const int Stocked = 256;
    static readonly byte[] full = new byte[NetConstants.MaxUnreliableDataSize];
    static readonly IPEndPoint nowhere = new(IPAddress.IPv6Loopback, 9);

    /// How long the datagram is that this thread is sending past the library.
    [ThreadStatic] static int rawLength;

    readonly Lock connecting = new();

    /// First questions, and those of strangers who have shown that they can be reached: who means it asks a few times a second.
    readonly Strangers greeting = new(each: 5), returning = new(each: 10);
    int unread, stocked;

    protected NetCounters Counters => counters;

    /// Set before it starts.
    public NetManager Manager { get; set; } = null!;

    /// The library knocks before it notes whom it has knocked at. A server on the same machine can answer in between,
    /// and would be told that nobody is here: so answers wait until the note is made.
    public void Connect(IPEndPoint to, byte[] request)
    {
        lock (connecting) Manager.Connect(to, request);
    }

    void WaitForTheNote()
    {
        lock (connecting) { }
    }

    public sealed override void ProcessInboundPacket(ref IPEndPoint from, ref byte[] data, ref int length)
    {
        WaitForTheNote();
        length = Math.Max(0, TakeIn(from, data, length));
        // What somebody else has written under a client's address is no part of its share, where that can be told.
        if (length > 0 && (!UdpTransport.SpendShare(from) || Interlocked.Increment(ref unread) > MostUnread)) length = 0;
    }

    /// The library's own number for it.
    protected static bool IsKnock(ReadOnlySpan<byte> packet) => (packet[0] & 31) == 6;

    /// Whether there is time for a stranger's question.
    protected bool Hear(IPEndPoint from, bool returns)
    {
        if ((returns ? returning : greeting).Hear(from, Environment.TickCount64 / 1000.0)) return true;
        counters.Count(Drop.TooManyWaiting);
        return false;
    }

    /// Past the library's connections, for whoever has none yet.
    public void SendRaw(ReadOnlySpan<byte> datagram, IPEndPoint to)
    {
        rawLength = datagram.Length;
        try { Manager.SendUnconnectedMessage(datagram, to); }
        finally { rawLength = 0; }
    }

    public sealed override void ProcessOutBoundPacket(ref IPEndPoint to, ref byte[] data, ref int offset, ref int length)
    {
        if (ReferenceEquals(to, nowhere)) Stock();
        else if (rawLength > 0)
        {
            // The library has put a header of its own before it.
            offset += length - rawLength;
            length = rawLength;
        }
        else TakeOut(to, data, ref offset, ref length);
    }

    /// Everything that has come is being read.
    public virtual void Read() => Volatile.Write(ref unread, 0);

    /// The library uses its packets again, but it begins with none and enlarges small ones when it needs a large one: play would
    /// take memory for minutes. So a server gets large ones at once, through messages to nowhere that are sent within each other.
    public void Stock()
    {
        if (stocked++ < Stocked) Manager.SendUnconnectedMessage(full, nowhere);
    }

    /// Gives the length of what is for the library; it stands at the beginning of `data`.
    protected abstract int TakeIn(IPEndPoint from, byte[] data, int length);

    /// Says which part of `data` leaves.
    protected virtual void TakeOut(IPEndPoint to, byte[] data, ref int offset, ref int length) { }
}
