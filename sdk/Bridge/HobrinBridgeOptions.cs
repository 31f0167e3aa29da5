namespace Hobrin;

/// Rates, time-outs and queue sizes of a bridge client, which keeps a checked copy of them.
public sealed class HobrinBridgeOptions
{
    /// Observation frames a second, 1 to 60.
    public double ObservationRateHz { get; set; } = 15;
    public double HeartbeatIntervalSeconds { get; set; } = 1;

    /// Longest silence of the runtime once it has accepted; longer than the heartbeat interval.
    public double PeerTimeoutSeconds { get; set; } = 3;

    /// Longest time from the start of a session to the runtime's accepting hello.
    public double HandshakeTimeoutSeconds { get; set; } = 5;

    /// Room of the send queue, and separately of the command queue; 2 to 4096.
    public int QueueCapacity { get; set; } = 128;

    /// Most commands handed to the game in one pump; 1 to 4096.
    public int MaxCommandsPerPump { get; set; } = 128;

    internal HobrinBridgeOptions ValidatedCopy()
    {
        var valid = ObservationRateHz is >= 1 and <= 60
            && HeartbeatIntervalSeconds > 0 && double.IsFinite(HeartbeatIntervalSeconds)
            && PeerTimeoutSeconds > HeartbeatIntervalSeconds && double.IsFinite(PeerTimeoutSeconds)
            && HandshakeTimeoutSeconds > 0 && double.IsFinite(HandshakeTimeoutSeconds)
            && QueueCapacity is >= 2 and <= 4096
            && MaxCommandsPerPump is >= 1 and <= 4096;
        return valid ? (HobrinBridgeOptions)MemberwiseClone() : throw new ArgumentException("Invalid bridge timing/buffer options.");
    }
}
