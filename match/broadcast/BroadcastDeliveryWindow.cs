namespace Pelmora.Match;

/// The views that one spectator was sent and has not confirmed. A full window stops further ones: who is slow is not flooded. Times in seconds.
public sealed class BroadcastDeliveryWindow
{
    public const int Capacity = 8;

    readonly ulong[] sequences = new ulong[Capacity];
    readonly double[] sentAt = new double[Capacity];
    double lastEventAt = -1;

    public int Count { get; private set; }
    public int PeakCount { get; private set; }
    public ulong LastSentSequence { get; private set; }
    public bool CanSend => Count < Capacity;

    public bool RecordSent(ulong sequence, double monotonicAt)
    {
        if (!CanSend || sequence <= LastSentSequence || !ValidTime(monotonicAt)) return false;
        (sequences[Count], sentAt[Count]) = (sequence, monotonicAt);
        PeakCount = Math.Max(PeakCount, ++Count);
        (LastSentSequence, lastEventAt) = (sequence, monotonicAt);
        return true;
    }

    /// Whoever has a view needs no older one: they leave together.
    public bool TryAcknowledge(ulong sequence, double monotonicAt, out int retired, out double roundTripSeconds)
    {
        (retired, roundTripSeconds) = (0, double.NaN);
        var place = Array.IndexOf(sequences, sequence, 0, Count);
        if (place < 0 || !ValidTime(monotonicAt)) return false;
        roundTripSeconds = monotonicAt - sentAt[place];
        retired = place + 1;
        Array.Copy(sequences, retired, sequences, 0, Count - retired);
        Array.Copy(sentAt, retired, sentAt, 0, Count - retired);
        Count -= retired;
        lastEventAt = monotonicAt;
        return true;
    }

    public double? OldestPendingAge(double monotonicAt) => Count > 0 && ValidTime(monotonicAt) ? monotonicAt - sentAt[0] : null;

    public bool ValidTime(double value) => double.IsFinite(value) && value >= 0 && value >= lastEventAt;
}
