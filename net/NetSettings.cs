namespace Pelmora.Net;

/// Read when a session starts.
public sealed class NetSettings
{
    /// Clients and servers of another number do not meet.
    public ushort Protocol { get; set; } = 1;

    /// How often a client knocks, 0.4 s apart.
    public int ConnectAttempts { get; set; } = 60;

    /// Bytes that may wait for one client; beyond them it is disconnected, since a reliable stream cannot skip.
    public int QueueLimit { get; set; } = 1_048_576;

    /// How long an approval may stay open.
    public TimeSpan PendingLimit { get; set; } = TimeSpan.FromSeconds(12);

    /// After so long without a word a link counts as lost.
    public TimeSpan SilenceLimit { get; set; } = TimeSpan.FromSeconds(7);

    /// The only scenes that a server may open, at its clients too.
    public HashSet<string> Scenes { get; } = new(StringComparer.Ordinal);

    /// With these the link is encrypted.
    public DtlsServer? Server { get; set; }
    public DtlsClient? Client { get; set; }

    /// Instead of UDP; a `MemoryTransport` in tests.
    public ITransport? Transport { get; set; }
}
