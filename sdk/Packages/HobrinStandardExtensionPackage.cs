namespace Hobrin;

/// Movement and pose in the plane, for any game.
public static class HobrinStandardExtensionPackage
{
    public const string Id = "hobrin.standard";
    public const string Version = "0.1.0";

    public static ExtensionPackage Create(bool required) => DescriptorSets.Describe(Id, Version, required);
}
