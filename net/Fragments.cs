namespace Pelmora.Net;

/// Puts unreliable messages together that were too large for one datagram. One whose fragments do not all come is dropped whole.
sealed class Fragments(NetCounters counters)
{
    public const int Largest = ITransport.LargestLoose - 5;
    const int Kept = 4;
    const double Patience = 1;

    readonly Message[] messages = [.. Enumerable.Range(0, Kept).Select(_ => new Message())];

    /// Gives the message when this was its last missing fragment. It is valid until the next call.
    public bool Take(ref NetReader fragment, double now, out ReadOnlySpan<byte> whole)
    {
        whole = default;
        if (!fragment.UInt16(out var number) || !fragment.Byte(out var index) || !fragment.Byte(out var count)
            || count < 2 || index >= count || count > Session.LargestCallToClient / Largest + 1
            || fragment.Remaining > Largest || fragment.AtEnd || index < count - 1 && fragment.Remaining < Largest)
        {
            counters.Count(Drop.Malformed);
            return false;
        }
        var message = Find(number, count, now);
        if (message is null || message.Has[index]) return false;
        var data = fragment.Rest();
        data.CopyTo(message.Data.AsSpan(index * Largest));
        message.Has[index] = true;
        if (index == count - 1) message.Length = index * Largest + data.Length;
        if (--message.Missing > 0) return false;
        whole = message.Data.AsSpan(0, message.Length);
        return true;
    }

    /// The place of this message, or of the oldest one when it is new.
    Message? Find(ushort number, int count, double now)
    {
        var oldest = messages[0];
        foreach (var message in messages)
        {
            if (message.Count > 0 && message.Number == number && now - message.Since < Patience) return message.Missing > 0 && message.Count == count ? message : null;
            if (message.Since < oldest.Since) oldest = message;
        }
        if (oldest.Missing > 0) counters.Count(Drop.FragmentMissing);
        oldest.Begin(number, count, now);
        return oldest;
    }

    sealed class Message
    {
        public byte[] Data = [];
        public bool[] Has = [];
        public ushort Number;
        public int Count, Missing, Length;
        public double Since = double.NegativeInfinity;

        public void Begin(ushort number, int count, double now)
        {
            Number = number;
            Count = Missing = count;
            Since = now;
            if (Data.Length < count * Largest) Data = new byte[count * Largest];
            if (Has.Length < count) Has = new bool[count];
            Has.AsSpan().Clear();
        }
    }
}
