using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Org.BouncyCastle.Crypto;
using Org.BouncyCastle.Security;
using Org.BouncyCastle.Tls;
using Org.BouncyCastle.Tls.Crypto.Impl.BC;

namespace Pelmora.Net.Dtls;

/// Certificate chain and key of a server. Texts that do not belong together throw, as a server must not start with them.
sealed class ServerCredentials
{
    readonly bool isRsa;

    public ServerCredentials(DtlsServer settings)
    {
        var chain = new X509Certificate2Collection();
        chain.ImportFromPem(settings.CertificatePem);
        using var own = X509Certificate2.CreateFromPem(settings.CertificatePem, settings.KeyPem);
        using AsymmetricAlgorithm key = own.GetRSAPrivateKey() ?? (AsymmetricAlgorithm?)own.GetECDsaPrivateKey()
            ?? throw new CryptographicException("The key is neither RSA nor ECDSA.");
        isRsa = key is RSA;
        Key = PrivateKeyFactory.CreateKey(key.ExportPkcs8PrivateKey());
        Chain = new([.. chain.Select(each => Crypto.CreateCertificate(each.RawData))]);
        foreach (var each in chain) each.Dispose();
    }

    public DtlsCrypto Crypto { get; } = new();
    public AsymmetricKeyParameter Key { get; }
    public Certificate Chain { get; }

    public bool CanSignFor(int cipher) =>
        isRsa == cipher is CipherSuite.TLS_ECDHE_RSA_WITH_AES_128_GCM_SHA256 or CipherSuite.TLS_ECDHE_RSA_WITH_AES_256_GCM_SHA384;
}
