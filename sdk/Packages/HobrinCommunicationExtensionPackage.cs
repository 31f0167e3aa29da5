namespace Hobrin;

/// Text messages between participants, for any game.
public static class HobrinCommunicationExtensionPackage
{
    public const string Id = "hobrin.standard.communication";
    public const string Version = "0.1.0";

    public static ExtensionPackage Create(bool required) => DescriptorSets.Describe(Id, Version, required);
}
