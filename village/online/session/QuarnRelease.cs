/*
 * Turns an untrusted download into something that may be unpacked, in two steps. ReadManifest
 * takes eight pieces of strict UTF-8 text, checks their form, verifies the RSA signature over the
 * first six lines and hands back a Package. CheckArchive needs that Package: it compares the
 * file's size and digest with it, and only then looks at the zip's entry names, types and declared
 * sizes. Demand raises the invalid-data error for broken rules, while a wrong signature or digest
 * raises a cryptographic one. Neither step writes anything to disk.
 */
using System.Globalization;
using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;
using System.Text.RegularExpressions;

namespace Pelmora.Village;

/// Checks a downloaded release before anybody installs it: its signed manifest, and then the archive that it names.
public static partial class QuarnRelease
{
    public const string VersionName = "0.13.0";
    public const int Sequence = 3;
    public const string Origin = QuarnOperator.Origin, PublicModulus = QuarnOperator.PublicModulus;
    public const long MaxArchiveBytes = 805_306_368;
    public const int MaxManifestBytes = 2048;
    const int MostEntries = 25_000, LongestName = 480;
    const long MostUnpacked = 3L << 30;

    static readonly UTF8Encoding strict = new(false, throwOnInvalidBytes: true);

    public sealed record Package(int Number, string Version, string Sha256, long Bytes);

    /// Fails with an invalid-data error for a malformed manifest, and a cryptographic one for a wrong signature.
    public static Package ReadManifest(byte[] data, string platform) => ReadManifest(data, platform, Convert.FromBase64String(PublicModulus));

    internal static Package ReadManifest(byte[]? data, string platform, byte[] modulus)
    {
        Demand(data is { Length: <= MaxManifestBytes });
        var lines = strict.GetString(data!).Split('\n');
        // Seven lines that each end in a newline split into eight pieces, the last one empty; a
        // missing final newline or an extra line fails here.
        Demand(lines.Length == 8 && lines[7].Length == 0);
        Demand(lines[0] == "QUARN-RELEASE-1" && lines[1] == platform);
        // NumberStyles.None admits digits only, so "+3", " 3" and "-3" fail, as does a number too
        // big for an int.
        Demand(int.TryParse(lines[2], NumberStyles.None, CultureInfo.InvariantCulture, out var number) && number > 0);
        Demand(VersionShape().IsMatch(lines[3]));
        Demand(long.TryParse(lines[4], NumberStyles.None, CultureInfo.InvariantCulture, out var bytes) && bytes is > 0 and <= MaxArchiveBytes);
        Demand(DigestShape().IsMatch(lines[5]));
        using var key = RSA.Create(new RSAParameters { Modulus = modulus, Exponent = [1, 0, 1] });
        // Rebuilds the signed bytes: the first six lines, each with its newline. The seventh holds
        // the signature and cannot cover itself.
        var signed = Encoding.ASCII.GetBytes(string.Join('\n', lines[..6]) + "\n");
        if (!key.VerifyData(signed, Convert.FromBase64String(lines[6]), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1)) throw new CryptographicException();
        return new(number, lines[3], lines[5], bytes);
    }

    /// Size before digest, digest before anything reads the archive; every entry must lie beneath the folder `root`.
    public static void CheckArchive(string path, Package package, string root)
    {
        using var file = File.OpenRead(path);
        Demand(file.Length == package.Bytes);
        if (Convert.ToHexStringLower(SHA256.HashData(file)) != package.Sha256) throw new CryptographicException();
        file.Position = 0;
        using var archive = new ZipArchive(file, ZipArchiveMode.Read);
        Demand(archive.Entries.Count is > 0 and <= MostEntries);
        var names = new HashSet<string>(StringComparer.OrdinalIgnoreCase);
        var total = 0L;
        foreach (var entry in archive.Entries)
        {
            var name = entry.FullName;
            Demand(name.Length <= LongestName && name.StartsWith(root + "/", StringComparison.Ordinal));
            // The upper 16 bits carry the Unix mode: no type, a regular file or a directory pass,
            // a symbolic link (0xA000) doesn't. The bit 0x400 marks a Windows reparse point.
            Demand((entry.ExternalAttributes >> 16 & 0xF000) is 0 or 0x8000 or 0x4000 && (entry.ExternalAttributes & 0x400) == 0);
            if (name.EndsWith('/')) name = name[..^1];
            // With the slash cut off, "a/b/" and "a/b" count as the same name, and so do "A" and
            // "a", which would overwrite each other on a file system that ignores case.
            Demand(names.Add(name) && name.Split('/').All(IsSafe));
            // Compares with what is left of the limit instead of adding first, so a huge declared
            // length cannot overflow the total.
            Demand(entry.Length <= MostUnpacked - total);
            total += entry.Length;
        }
    }

    /// <summary>
    /// An empty segment fails, and "." and ".." fail through their last character, so no name can
    /// climb out of the root.
    /// </summary>
    static bool IsSafe(string segment) =>
        segment.Length > 0 && segment[^1] is not ('.' or ' ') && !segment.Any(letter => letter < ' ' || "\\:*?\"<>|".Contains(letter)) && !DeviceName().IsMatch(segment);

    static void Demand(bool holds)
    {
        if (!holds) throw new InvalidDataException();
    }

    [GeneratedRegex(@"\A[0-9]{1,5}\.[0-9]{1,5}\.[0-9]{1,5}\z")]
    private static partial Regex VersionShape();

    /// <summary>
    /// Lower case only, because CheckArchive compares the text exactly with a lower-case digest.
    /// </summary>
    [GeneratedRegex(@"\A[0-9a-f]{64}\z")]
    private static partial Regex DigestShape();

    /// <summary>
    /// Catches "nul" and "NUL.txt" but not "nullify": a dot or the end must follow the device name.
    /// </summary>
    [GeneratedRegex(@"\A(CON|PRN|AUX|NUL|COM[1-9]|LPT[1-9])(\.|$)", RegexOptions.IgnoreCase | RegexOptions.CultureInvariant)]
    private static partial Regex DeviceName();
}
