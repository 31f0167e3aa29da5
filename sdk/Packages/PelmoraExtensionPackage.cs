namespace Hobrin;

/// This game's own messages: broadcast, calibration, incidents, rooms, social matches, station signals.
public static class PelmoraExtensionPackage
{
    public const string Id = "pelmora";
    public const string Version = "0.7.0";
    public const string SchemaHash = "296510ec38033cec42c636bdfd642d25a64e280badd1ab0cc561dc4e5885593c";

    public static ExtensionPackage Create(bool required) =>
        new(Id, Version, SchemaHash, DescriptorSets.Read(Id), HobrinProtocol.Major, required);
}
