/*
 * Checks that a release is refused unless its manifest and archive keep the rules to the letter.
 * Manifest signs its lines with a key made for this run, whose modulus is handed to ReadManifest.
 * Zip writes an archive into the test's own temporary file and returns the Package that
 * CheckArchive compares with it. Broken form ends in InvalidDataException, a signature or digest
 * that does not match in CryptographicException.
 */
using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;

namespace Pelmora.Village;

/// A downloaded release is installed by nobody before all of this holds.
public sealed class QuarnReleaseTests : IDisposable
{
    static readonly RSA key = RSA.Create(3072);
    static readonly byte[] modulus = key.ExportParameters(false).Modulus!;
    static readonly string digest = new('a', 64);
    readonly string file = Path.GetTempFileName();

    public void Dispose() => File.Delete(file);

    static byte[] Manifest(params string[] lines)
    {
        // The signature covers the text with its last newline and follows as one Base64 line, so
        // lines changed before this call are still signed correctly.
        var signed = string.Join('\n', lines) + "\n";
        return Encoding.UTF8.GetBytes(signed + Convert.ToBase64String(key.SignData(Encoding.ASCII.GetBytes(signed), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1)) + "\n");
    }

    static byte[] Good => Manifest("QUARN-RELEASE-1", "linux", "4", "0.14.0", "1000", digest);

    /// <summary>
    /// The size stands before the digest in the manifest, but after it in the package.
    /// </summary>
    [Fact]
    public void SignedManifestIsRead() => Assert.Equal(new(4, "0.14.0", digest, 1000), QuarnRelease.ReadManifest(Good, "linux", modulus));

    /// <summary>
    /// The signature fits in these rows, so it is the content that is refused. int.Parse by default
    /// would take "+4" and " 4"; 805306369 is one byte more than 768 MiB; "a\nb" turns one line
    /// into two.
    /// </summary>
    [Theory]
    [InlineData(0, "QUARN-RELEASE-2")]
    [InlineData(1, "windows")]
    [InlineData(2, "0")]
    [InlineData(2, "+4")]
    [InlineData(2, " 4")]
    [InlineData(3, "0.14")]
    [InlineData(3, "0.14.000000")]
    [InlineData(4, "0")]
    [InlineData(4, "805306369")]
    [InlineData(5, "AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA")]
    [InlineData(5, "a\nb")]
    public void WrongLinesAreRefusedThoughSigned(int line, string text)
    {
        string[] lines = ["QUARN-RELEASE-1", "linux", "4", "0.14.0", "1000", digest];
        lines[line] = text;
        Assert.Throws<InvalidDataException>(() => QuarnRelease.ReadManifest(Manifest(lines), "linux", modulus));
    }

    [Fact]
    public void EveryOtherByteIsSignedOrRefused()
    {
        Assert.Throws<InvalidDataException>(() => QuarnRelease.ReadManifest([.. Good, .. new byte[2048]], "linux", modulus));
        Assert.Throws<InvalidDataException>(() => QuarnRelease.ReadManifest(Good[..^1], "linux", modulus));
        Assert.Throws<InvalidDataException>(() => QuarnRelease.ReadManifest(Encoding.UTF8.GetBytes(Encoding.UTF8.GetString(Good).Replace("\n", "\r\n")), "linux", modulus));
        // The new version is well formed, so the signature has to give it away. Base64 has no
        // dots, so Replace leaves the signature line alone.
        var changed = Encoding.UTF8.GetBytes(Encoding.UTF8.GetString(Good).Replace("0.14.0", "0.15.0"));
        Assert.Throws<CryptographicException>(() => QuarnRelease.ReadManifest(changed, "linux", modulus));
        // Signed by somebody, but not by the publisher.
        Assert.Throws<CryptographicException>(() => QuarnRelease.ReadManifest(Good, "linux"));
    }

    [Fact]
    public void ArchiveIsTheOneThatWasAnnounced()
    {
        var package = Zip(("quarn/", 0), ("quarn/data/", 0), ("quarn/data/a.txt", 0));
        QuarnRelease.CheckArchive(file, package, "quarn");
        Assert.Throws<InvalidDataException>(() => QuarnRelease.CheckArchive(file, package with { Bytes = package.Bytes - 1 }, "quarn"));
        Assert.Throws<CryptographicException>(() => QuarnRelease.CheckArchive(file, package with { Sha256 = digest }, "quarn"));
        // Zip overwrites the file that package describes, so this check comes last. Size and
        // digest match here; the archive is refused because it has no entries.
        Assert.Throws<InvalidDataException>(() => QuarnRelease.CheckArchive(file, Zip(), "quarn"));
    }

    /// <summary>
    /// These names climb out of the folder, are no plain file names on Windows, or lie under
    /// another root. FIRST collides with first where case is ignored, and 0xA1FF is the Unix mode
    /// of a symbolic link.
    /// </summary>
    [Theory]
    [InlineData("quarn/../a")]
    [InlineData("quarn/a.")]
    [InlineData("quarn/a /b")]
    [InlineData("quarn/con.txt")]
    [InlineData("quarn/LPT1")]
    [InlineData("quarn/c:a")]
    [InlineData("quarn/a\\b")]
    [InlineData("quarn//a")]
    [InlineData("Quarn/a")]
    [InlineData("elsewhere/a")]
    [InlineData("quarn/FIRST")]
    [InlineData("quarn/link", 0xA1FF)]
    public void UnsafeEntriesRefuseTheWholeArchive(string name, int mode = 0)
    {
        var package = Zip(("quarn/first", 0x81A4), (name, mode));
        Assert.Throws<InvalidDataException>(() => QuarnRelease.CheckArchive(file, package, "quarn"));
    }

    QuarnRelease.Package Zip(params (string Name, int Mode)[] entries)
    {
        // This block must close before the file is read, because ZipArchive writes its directory
        // of entries on disposal. The Unix mode belongs in the upper 16 bits of the attributes,
        // hence the shift.
        using (var stream = File.Create(file))
        using (var archive = new ZipArchive(stream, ZipArchiveMode.Create))
            foreach (var (name, mode) in entries) archive.CreateEntry(name).ExternalAttributes = mode << 16;
        var bytes = File.ReadAllBytes(file);
        return new(1, "0.14.0", Convert.ToHexStringLower(SHA256.HashData(bytes)), bytes.Length);
    }
}
