namespace Hobrin;

/// The stored descriptor sets, which `schemas/describe` writes together with their hashes.
static class DescriptorSets
{
    public static byte[] Read(string packageId)
    {
        using var stored = typeof(DescriptorSets).Assembly.GetManifestResourceStream($"{packageId}.pb")!;
        var bytes = new byte[stored.Length];
        stored.ReadExactly(bytes);
        return bytes;
    }
}
