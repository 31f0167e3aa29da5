namespace Hobrin;

/// Counters of one bridge session. Callers get copies.
public sealed class HobrinBridgeDiagnostics
{
    public long ObservationsCaptured { get; internal set; }
    public long ObservationsSent { get; internal set; }

    /// Frames that were never sent, because a newer frame or event took their place.
    public long ObservationsCoalesced { get; internal set; }
    public long CommandsReceived { get; internal set; }
    public long CommandsDispatched { get; internal set; }

    /// Waiting commands that a newer one of the same latest-value capability replaced.
    public long CommandsSuperseded { get; internal set; }
    public long CommandResultsSent { get; internal set; }
    public long MessagesSent { get; internal set; }
    public long MessagesReceived { get; internal set; }
    public long BytesSent { get; internal set; }
    public long BytesReceived { get; internal set; }

    // The three pending counts are filled in copies only.
    public int PendingReliableMessages { get; internal set; }
    public int PendingCommands { get; internal set; }
    public int PendingObservations { get; internal set; }

    public double LastPumpMilliseconds { get; internal set; }
    public double MaxPumpMilliseconds { get; internal set; }

    internal HobrinBridgeDiagnostics Copy() => (HobrinBridgeDiagnostics)MemberwiseClone();
}
