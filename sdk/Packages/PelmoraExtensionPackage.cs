namespace Hobrin;

/// This game's own messages: broadcast, calibration, incidents, rooms, social matches, station signals.
public static class PelmoraExtensionPackage
{
    public const string Id = "pelmora";
    public const string Version = "0.7.0";

    public static ExtensionPackage Create(bool required) => DescriptorSets.Describe(Id, Version, required);
}
