using System.Net;
using System.Text;
using Org.BouncyCastle.Tls;
using Org.BouncyCastle.Tls.Crypto;
using Org.BouncyCastle.Tls.Crypto.Impl.BC;

namespace Pelmora.Net.Dtls;

static class Handshake
{
    public const int LimitMs = 4000;
    public const int ResendMs = 250;

    /// Only these add exactly as many bytes as the layer has reserved.
    public static readonly int[] Ciphers =
    [
        CipherSuite.TLS_ECDHE_ECDSA_WITH_AES_128_GCM_SHA256, CipherSuite.TLS_ECDHE_RSA_WITH_AES_128_GCM_SHA256,
        CipherSuite.TLS_ECDHE_ECDSA_WITH_AES_256_GCM_SHA384, CipherSuite.TLS_ECDHE_RSA_WITH_AES_256_GCM_SHA384,
    ];
}

sealed class ServerRole(ServerCredentials credentials) : DefaultTlsServer(credentials.Crypto)
{
    public override bool IgnoreCorruptDtlsRecords => true;
    public override int GetHandshakeTimeoutMillis() => Handshake.LimitMs;
    public override int GetHandshakeResendTimeMillis() => Handshake.ResendMs;
    protected override ProtocolVersion[] GetSupportedVersions() => ProtocolVersion.DTLSv12.Only();
    protected override int[] GetSupportedCipherSuites() => [.. Handshake.Ciphers.Where(credentials.CanSignFor)];
    protected override TlsCredentialedSigner GetRsaSignerCredentials() => Signer(SignatureAlgorithm.rsa);
    protected override TlsCredentialedSigner GetECDsaSignerCredentials() => Signer(SignatureAlgorithm.ecdsa);

    TlsCredentialedSigner Signer(short algorithm) => new BcDefaultTlsCredentialedSigner(new TlsCryptoParameters(m_context), credentials.Crypto,
        credentials.Key, credentials.Chain, SignatureAndHashAlgorithm.GetInstance(HashAlgorithm.sha256, algorithm));
}

sealed class ClientRole(ClientTrust trust) : DefaultTlsClient(trust.Crypto)
{
    public override bool IgnoreCorruptDtlsRecords => true;
    public override int GetHandshakeTimeoutMillis() => Handshake.LimitMs;
    public override int GetHandshakeResendTimeMillis() => Handshake.ResendMs;
    public override TlsAuthentication GetAuthentication() => new Check(trust);
    protected override ProtocolVersion[] GetSupportedVersions() => ProtocolVersion.DTLSv12.Only();
    protected override int[] GetSupportedCipherSuites() => Handshake.Ciphers;

    protected override IList<ServerName>? GetSniServerNames() =>
        IPAddress.TryParse(trust.ServerName, out _) || !Ascii.IsValid(trust.ServerName) ? null : [new ServerName(NameType.host_name, Encoding.ASCII.GetBytes(trust.ServerName))];

    sealed class Check(ClientTrust trust) : TlsAuthentication
    {
        public TlsCredentials? GetClientCredentials(CertificateRequest request) => null;

        public void NotifyServerCertificate(TlsServerCertificate shown)
        {
            if (!trust.Accepts([.. shown.Certificate.GetCertificateList().Select(static each => each.GetEncoded())])) throw new TlsFatalAlert(AlertDescription.bad_certificate);
        }
    }
}
