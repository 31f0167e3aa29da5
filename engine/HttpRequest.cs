namespace Pelmora.Engine;

public sealed class HttpRequest(string method, string url)
{
    public string Method => method;
    public string Url => url;

    /// Sent exactly as they are written here, "Content-Type" too.
    public Dictionary<string, string> Headers { get; } = new(StringComparer.OrdinalIgnoreCase);

    public byte[]? Body { get; set; }

    /// For the whole request, from the connection to the last byte of the reply.
    public TimeSpan TimeOut { get; set; } = TimeSpan.FromSeconds(10);

    /// Decides alone whether the server is the right one, by the DER bytes of its certificate.
    /// Without it the machine's own rules hold. Called on another thread.
    public Func<byte[], bool>? AcceptsCertificate { get; set; }
}
