using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Org.BouncyCastle.Security;
using Org.BouncyCastle.Tls.Crypto.Impl.BC;

namespace Pelmora.Net.Dtls;

/// Which servers a client accepts: those with the expected name, signed by a root that it knows.
sealed class ClientTrust
{
    const string ServerAuthentication = "1.3.6.1.5.5.7.3.1";

    readonly X509Certificate2Collection? roots;

    ClientTrust(string serverName, X509Certificate2Collection? roots)
    {
        ServerName = serverName;
        this.roots = roots;
    }

    public string ServerName { get; }
    public DtlsCrypto Crypto { get; } = new();

    /// None when a root was given that cannot be read: then nobody could be trusted.
    public static ClientTrust? Read(DtlsClient settings, string host)
    {
        var name = settings.ServerName.Length > 0 ? settings.ServerName : host.Trim('[', ']');
        if (settings.CaPem is null) return new(name, null);
        var roots = new X509Certificate2Collection();
        try { roots.ImportFromPem(settings.CaPem); }
        catch (CryptographicException) { return null; }
        return roots.Count > 0 ? new(name, roots) : null;
    }

    /// The server's own certificate comes first, then those between it and the root.
    public bool Accepts(byte[][] shown)
    {
        var certificates = new X509Certificate2Collection();
        try
        {
            foreach (var each in shown) certificates.Add(X509CertificateLoader.LoadCertificate(each));
            using var chain = new X509Chain();
            var policy = chain.ChainPolicy;
            policy.RevocationMode = X509RevocationMode.NoCheck;
            policy.DisableCertificateDownloads = true;
            policy.ApplicationPolicy.Add(new(ServerAuthentication));
            policy.ExtraStore.AddRange(certificates);
            if (roots is not null)
            {
                policy.TrustMode = X509ChainTrustMode.CustomRootTrust;
                policy.CustomTrustStore.AddRange(roots);
            }
            return certificates.Count > 0 && chain.Build(certificates[0]) && certificates[0].MatchesHostname(ServerName);
        }
        catch (CryptographicException) { return false; }
        finally
        {
            foreach (var each in certificates) each.Dispose();
        }
    }
}
