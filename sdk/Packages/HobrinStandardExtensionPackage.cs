namespace Hobrin;

/// Movement and pose in the plane, for any game.
public static class HobrinStandardExtensionPackage
{
    public const string Id = "hobrin.standard";
    public const string Version = "0.1.0";
    public const string SchemaHash = "214a201e622c5e441f63814272b6c0e148e445ea951dd1b0b9c689e3dd804762";

    public static ExtensionPackage Create(bool required) =>
        new(Id, Version, SchemaHash, DescriptorSets.Read(Id), HobrinProtocol.Major, required);
}
