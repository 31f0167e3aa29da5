namespace Hobrin;

/// Text messages between participants, for any game.
public static class HobrinCommunicationExtensionPackage
{
    public const string Id = "hobrin.standard.communication";
    public const string Version = "0.1.0";
    public const string SchemaHash = "561bd24d7749fd903d485fd53c063099c1fa1c3dd9ac932dcd2a2d93b621c604";

    public static ExtensionPackage Create(bool required) =>
        new(Id, Version, SchemaHash, DescriptorSets.Read(Id), HobrinProtocol.Major, required);
}
