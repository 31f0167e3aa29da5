using System.Security.Cryptography;

namespace Hobrin;

/// What agents are told of the messages. The build writes it from the schemas, one resource for each file.
static class DescriptorSets
{
    public static ExtensionPackage Describe(string packageId, string version, bool required)
    {
        var set = Read(packageId);
        return new(packageId, version, Convert.ToHexStringLower(SHA256.HashData(set)), set, HobrinProtocol.Major, required);
    }

    /// In the order of the files' names. Sets that are joined are one set.
    static byte[] Read(string packageId)
    {
        using var all = new MemoryStream();
        var assembly = typeof(DescriptorSets).Assembly;
        foreach (var file in assembly.GetManifestResourceNames().Where(name => name.StartsWith(packageId + "/", StringComparison.Ordinal)).Order(StringComparer.Ordinal))
        {
            using var one = assembly.GetManifestResourceStream(file)!;
            one.CopyTo(all);
        }
        return all.ToArray();
    }
}
