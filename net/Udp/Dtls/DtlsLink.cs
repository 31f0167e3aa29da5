using System.Collections.Concurrent;
using System.Net;
using Org.BouncyCastle.Tls;

namespace Pelmora.Net.Dtls;

/// One secured association with one address. To the record layer it is a datagram socket.
sealed class DtlsLink(DtlsLayer layer, IPEndPoint to) : DatagramTransport
{
    /// A full record must fit in; a smaller limit makes it vanish.
    const int ReceiveLimit = 1432;
    const int SendLimit = 1200;
    const int MostWaiting = 32;
    const int RecordHeader = 13;

    [ThreadStatic] static Capture? capture;

    readonly BlockingCollection<byte[]> handshake = new(MostWaiting);
    readonly Lock reading = new();
    readonly byte[] record = new byte[ReceiveLimit];
    readonly byte[] flight = new byte[SendLimit];
    int recordLength, recordSize, flightLength;
    DtlsTransport? secure;
    volatile bool given;

    /// Of the hello that began this association: the same one again is a late copy.
    public byte[] HelloRandom { get; init; } = [];

    /// A server ends the handshake. What it says then waits for `SendFlight`: by then it can hear the answer.
    public bool HasLastWord { get; init; }

    /// In ms. It begins with the first hello.
    public long LastHeard { get; private set; } = Environment.TickCount64;
    public bool IsOpen => secure is not null;
    public bool IsGivenUp => given;

    /// Its client has been let in.
    public bool IsGuest { get; set; }

    public void Open(DtlsTransport opened) => Volatile.Write(ref secure, opened);

    /// While hands are being shaken. What is too much will be sent again.
    public void Feed(ReadOnlySpan<byte> datagram)
    {
        if (datagram.Length is > RecordHeader and <= ReceiveLimit && !given) handshake.TryAdd(datagram.ToArray());
    }

    /// Others need its place, or nobody wants to go there any more.
    public void GiveUp()
    {
        given = true;
        handshake.TryAdd([]);
    }

    /// The record that carries `plain`, written to `into`; both may be the same memory.
    public int Protect(ReadOnlySpan<byte> plain, Span<byte> into)
    {
        var taken = capture ??= new();
        taken.Length = 0;
        taken.Active = true;
        try { secure!.Send(plain); }
        finally { taken.Active = false; }
        taken.Data.AsSpan(0, taken.Length).CopyTo(into);
        return taken.Length;
    }

    /// In place. The length of the plain data, or less than 1 for everything that is not for us.
    public int Unprotect(Span<byte> datagram)
    {
        if (datagram.Length > ReceiveLimit) return 0;
        lock (reading)
        {
            datagram.CopyTo(record);
            recordLength = recordSize = datagram.Length;
            // 0 would mean for ever.
            var length = secure!.Receive(datagram, 1);
            recordLength = 0;
            if (length > 0) LastHeard = Environment.TickCount64;
            return length;
        }
    }

    /// The library takes so much memory for each record.
    public int GetReceiveLimit() => IsOpen ? recordSize : ReceiveLimit;
    public int GetSendLimit() => SendLimit;

    public int Receive(byte[] buffer, int offset, int length, int waitMillis) => Receive(buffer.AsSpan(offset, length), waitMillis);

    public int Receive(Span<byte> buffer, int waitMillis)
    {
        if (IsOpen)
        {
            var length = recordLength;
            recordLength = 0;
            // The library would ask again and again until a millisecond is over; after this it stops at once.
            if (length == 0 || length > buffer.Length) throw new TlsFatalAlert(AlertDescription.bad_record_mac);
            record.AsSpan(0, length).CopyTo(buffer);
            return length;
        }
        if (given) throw new IOException("The handshake was given up.");
        if (!handshake.TryTake(out var datagram, waitMillis == 0 ? Timeout.Infinite : waitMillis) || given || datagram.Length > buffer.Length) return -1;
        datagram.CopyTo(buffer);
        return datagram.Length;
    }

    public void Send(byte[] buffer, int offset, int length) => Send(buffer.AsSpan(offset, length));

    public void Send(ReadOnlySpan<byte> buffer)
    {
        if (capture is { Active: true } taken)
        {
            buffer.CopyTo(taken.Data);
            taken.Length = buffer.Length;
        }
        else SendInFlight(buffer);
    }

    /// What one side says in a handshake before it waits leaves in one datagram, if it fits: less gets lost, and nothing
    /// encrypted overtakes the change of keys, which would cost a repetition.
    void SendInFlight(ReadOnlySpan<byte> record)
    {
        lock (flight)
        {
            if (flightLength + record.Length > SendLimit) SendFlight();
            record.CopyTo(flight.AsSpan(flightLength));
            flightLength += record.Length;
            if (!IsFollowed(record)) SendFlight();
        }
    }

    public void SendFlight()
    {
        lock (flight)
        {
            if (flightLength > 0) layer.SendRaw(flight.AsSpan(0, flightLength), to);
            flightLength = 0;
        }
    }

    bool IsFollowed(ReadOnlySpan<byte> record)
    {
        const byte changeOfKeys = 20, handshake = 22, clientHello = 1, serverHelloDone = 14;
        var encrypted = record[4] > 0;
        if (encrypted) return record[0] == handshake && HasLastWord && !IsOpen;
        return record[0] == changeOfKeys || record[0] == handshake && record[RecordHeader] is not (clientHello or serverHelloDone);
    }

    /// The socket belongs to all links.
    public void Close() { }

    /// Where the record of a packet goes that this thread is sending.
    sealed class Capture
    {
        public readonly byte[] Data = new byte[2048];
        public int Length;
        public bool Active;
    }
}
