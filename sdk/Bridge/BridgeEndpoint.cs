/*
 * Pairs an address with a token and checks both in the constructor, so an instance exists only if
 * they passed. The properties are get-only, which keeps that true for its lifetime.
 */
namespace Hobrin;

/// Where the local agent runtime serves the bridge, and the credential it asks for.
public sealed class BridgeEndpoint
{
    public Uri Address { get; }
    public string Token { get; }

    public BridgeEndpoint(string address, string token) : this(new Uri(address, UriKind.Absolute), token) { }

    public BridgeEndpoint(Uri address, string token)
    {
        if (!IsLocalRoot(address))
            throw new ArgumentException("HOBRIN bridge requires a loopback HTTP endpoint without path or credentials.", nameof(address));
        if (token is not { Length: >= 32 and <= 1024 })
            throw new ArgumentException("Bridge token must contain 32–1024 ASCII characters.", nameof(token));
        // The range runs from 0x21 to 0x7E, so spaces, control characters and non-ASCII letters
        // are refused.
        if (token.AsSpan().ContainsAnyExceptInRange('!', '~'))
            throw new ArgumentException("Bridge token must contain printable ASCII without whitespace.", nameof(token));
        Address = address;
        Token = token;
    }

    /// The address only: the token never becomes text.
    public override string ToString() => Address.ToString();

    /// <summary>
    /// A port is allowed, a path such as /api isn't. IsLoopback alone would let in the rest of the
    /// 127 block, hence the list of hosts.
    /// </summary>
    static bool IsLocalRoot(Uri? address) =>
        address is { IsAbsoluteUri: true, Scheme: "http", IsLoopback: true, AbsolutePath: "/", Query: "", Fragment: "", UserInfo: "" }
        && address.Host is ("127.0.0.1" or "localhost" or "::1" or "[::1]");
}
