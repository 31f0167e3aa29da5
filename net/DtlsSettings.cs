namespace Pelmora.Net;

/// What a server proves itself with. Not a record: that would print the key.
public sealed class DtlsServer
{
    /// The server's own certificate first, then those between it and the root.
    public required string CertificatePem { get; init; }
    public required string KeyPem { get; init; }
}

/// Whom a client expects.
public sealed class DtlsClient
{
    /// Empty means the host that the client connects to.
    public string ServerName { get; init; } = "";

    /// The root that must have signed the server's certificate; without it the system's trusted ones count.
    public string? CaPem { get; init; }
}
