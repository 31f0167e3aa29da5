/*
 * Builds a chain of three certificates in memory, root, between and server, and wraps it in ready
 * settings for DTLS servers and a client. Authority makes the two signing certificates, and Make
 * issues a server certificate under the lower one. The fields build on each other from top to
 * bottom.
 */
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Pelmora.Net;

/// A root, one certificate between, and servers of different kinds, made anew for each run.
static class Certificates
{
    // Read once: a certificate may not outlast the one that signs it, not even by a second.
    static readonly DateTimeOffset now = DateTimeOffset.UtcNow;
    /// <summary>
    /// Static fields are set in the order of the text: root needs now, between needs root, and the
    /// servers need between. Moved up, a field would find null or a default date.
    /// </summary>
    static readonly X509Certificate2 root = Authority("CN=root", null);
    static readonly X509Certificate2 between = Authority("CN=between", root);

    public static readonly DtlsServer Server = Make(rsa: false, "rooms.test");
    public static readonly DtlsServer RsaServer = Make(rsa: true, "rooms.test");
    /// <summary>
    /// The client is given only the root; it gets the certificate between from the server, which
    /// sends it along.
    /// </summary>
    public static readonly string CaPem = root.ExportCertificatePem();
    public static readonly DtlsClient Client = new() { ServerName = "rooms.test", CaPem = CaPem };

    /// <summary>
    /// The certificate began 60 days ago, so a negative number of days gives one that has run out:
    /// -1 ended yesterday.
    /// </summary>
    public static DtlsServer Make(bool rsa, string name, int endsInDays = 30)
    {
        using AsymmetricAlgorithm key = rsa ? RSA.Create(2048) : ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = key is RSA own
            ? new CertificateRequest("CN=" + name, own, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1)
            : new CertificateRequest("CN=" + name, (ECDsa)key, HashAlgorithmName.SHA256);
        var names = new SubjectAlternativeNameBuilder();
        names.AddDnsName(name);
        request.CertificateExtensions.Add(names.Build());
        // The signing key is ECDSA even when the server's own key is RSA. The overload that takes
        // an issuer certificate refuses such a mix, so name and generator are passed separately.
        var generator = X509SignatureGenerator.CreateForECDsa(between.GetECDsaPrivateKey()!);
        using var made = request.Create(between.SubjectName, generator, now.AddDays(-60), now.AddDays(endsInDays), [1, 2, 3]);
        // The server's certificate has to come first and its signer after it.
        return new() { CertificatePem = made.ExportCertificatePem() + "\n" + between.ExportCertificatePem(), KeyPem = key.ExportPkcs8PrivateKeyPem() };
    }

    static X509Certificate2 Authority(string name, X509Certificate2? above)
    {
        var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest(name, key, HashAlgorithmName.SHA256);
        // Marks the certificate as one that may sign others, with no limit on the length of the
        // chain; without it a client would reject the chain.
        request.CertificateExtensions.Add(new X509BasicConstraintsExtension(true, false, 0, true));
        var (from, to) = (now.AddDays(-90), now.AddDays(90));
        // A self-signed certificate already holds its key. One signed by another comes without it,
        // and between needs its key to sign in Make.
        return above is null ? request.CreateSelfSigned(from, to) : request.Create(above, from, to, [4, 5, 6]).CopyWithPrivateKey(key);
    }
}
