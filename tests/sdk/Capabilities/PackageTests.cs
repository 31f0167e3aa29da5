/*
 * Checks the extension packages, which pair an id and version with a protobuf descriptor set and
 * the SHA-256 hash of its bytes. The ready-made packages are compared with the generated message
 * types by reflection. Others are built through Make from altered or broken descriptor sets, to
 * see which messages a package still recognises and which input its constructor refuses.
 */
using System.Security.Cryptography;
using Google.Protobuf;
using Google.Protobuf.Reflection;
using Hobrin.Protocol.Core.V1;
using Hobrin.Protocol.Standard.V1;
using Pelmora.HobrinProtocol.V1;

namespace Hobrin;

public class PackageTests
{
    /// <summary>
    /// The file names are compared as a sequence, so a schema that is added, dropped or moved in
    /// the descriptor set fails here. The list must stay sorted by name.
    /// </summary>
    [Theory]
    [InlineData("hobrin.standard", "hobrin/standard/v1", "locomotion2d motion2d transform2d")]
    [InlineData("hobrin.standard.communication", "hobrin/standard/communication/v1", "communication")]
    [InlineData("pelmora", "extensions/pelmora/v1", "broadcast calibration incidents rooms social station_signals")]
    public void A_package_describes_its_schemas_in_the_order_of_their_names(string id, string folder, string files)
    {
        var package = Packages.Single(package => package.Id == id);
        var described = FileDescriptorSet.Parser.ParseFrom(package.DescriptorSet).File;
        Assert.Equal(files.Split(' ').Select(file => $"{folder}/{file}.proto"), described.Select(file => file.Name));
        Assert.Equal((1u, true), (package.SupportedProtocolMajor, package.Required));
    }

    static readonly ExtensionPackage[] Packages =
        [HobrinStandardExtensionPackage.Create(true), HobrinCommunicationExtensionPackage.Create(true), PelmoraExtensionPackage.Create(true)];

    [Fact]
    public void Every_generated_message_belongs_to_its_package()
    {
        // ContainsMessage takes its message as a type argument, so it has to be closed over each
        // type found before it can be called.
        var contains = typeof(ExtensionPackage).GetMethod(nameof(ExtensionPackage.ContainsMessage))!;
        var messages = typeof(BroadcastView).Assembly.GetTypes().Where(type => typeof(IMessage).IsAssignableFrom(type)).ToList();
        // SingleOrDefault throws if two packages claim the same message and gives null if none
        // does, so shared ownership fails here already.
        var owners = messages.ToDictionary(type => type,
            type => Packages.SingleOrDefault(package => (bool)contains.MakeGenericMethod(type).Invoke(package, null)!)?.Id);
        // These counts include nested message types and change whenever a message is added to or
        // removed from a schema.
        Assert.Equal(92, owners.Values.Count(id => id == "pelmora"));
        Assert.Equal(3, owners.Values.Count(id => id == "hobrin.standard"));
        Assert.Equal(5, owners.Values.Count(id => id == "hobrin.standard.communication"));
        // What no package owns must belong to the core protocol, so a forgotten schema file cannot
        // go unnoticed.
        Assert.All(owners.Where(owner => owner.Value is null), owner => Assert.Equal("Hobrin.Protocol.Core.V1", owner.Key.Namespace));
    }

    static ExtensionPackage Make(FileDescriptorSet set) => Make(set.ToByteArray());
    /// <summary>
    /// Hashes the very bytes it passes on, so the hash check succeeds and the later checks get
    /// their turn.
    /// </summary>
    static ExtensionPackage Make(byte[] set) => new("id", "1", Convert.ToHexStringLower(SHA256.HashData(set)), set, 1, false);

    [Fact]
    public void A_message_whose_file_changed_anywhere_is_foreign()
    {
        var set = FileDescriptorSet.Parser.ParseFrom(PelmoraExtensionPackage.Create(false).DescriptorSet);
        var rooms = set.File.Single(file => file.Name.EndsWith("/rooms.proto"));
        // Source information and JSON names do not affect the comparison, so the package still
        // knows its messages without them.
        rooms.SourceCodeInfo = new();
        rooms.MessageType[0].Field[0].ClearJsonName();
        Assert.True(Make(set).ContainsMessage<RoomChangedEvent>());
        // The comparison covers the whole file: a new field number in one message makes
        // RoomChangedEvent foreign as well, while SocialTask, from an untouched file, stays known.
        rooms.MessageType[0].Field[0].Number = 7;       // of the other message
        Assert.False(Make(set).ContainsMessage<RoomChangedEvent>());
        Assert.True(Make(set).ContainsMessage<SocialTask>());
        Assert.False(Make(set).ContainsMessage<Motion2DObservation>());
    }

    [Fact]
    public void Unsound_packages_are_refused()
    {
        var file = new FileDescriptorProto { Name = "a", MessageType = { new DescriptorProto { Name = "M", NestedType = { new DescriptorProto { Name = "N" } } } } };
        var good = new FileDescriptorSet { File = { file } }.ToByteArray();
        var hash = Convert.ToHexStringLower(SHA256.HashData(good));
        Assert.Equal(hash, new ExtensionPackage("id", "1", hash, good, 1, false).ToManifest().SchemaHash);

        // ThrowsAny also accepts derived exceptions, and only the start of the message is compared
        // because a parameter name may follow.
        void Refused(string message, Func<ExtensionPackage> make) => Assert.StartsWith(message, Assert.ThrowsAny<ArgumentException>(make).Message);
        Refused("Value cannot be empty. (Parameter 'id')", () => new(" ", "1", hash, good, 1, false));
        Refused("Value cannot be empty. (Parameter 'version')", () => new("id", null!, hash, good, 1, false));
        // In turn: null, 63 characters, 65, upper case, and 64 characters that are not hex. The
        // set is empty each time, so the hash's form must be checked before the set.
        foreach (var bad in new[] { null!, hash[1..], hash + "0", hash.ToUpperInvariant(), new('g', 64) })
            Refused("Schema hash must be a lowercase SHA-256 hex digest.", () => new("id", "1", bad, [], 1, false));
        Refused("Extension descriptor set is required.", () => Make([]));
        Refused("Descriptor schema hash mismatch.", () => new("id", "1", hash, [.. good, 0], 1, false));
        // Joining two serialized protobuf messages merges them, and repeated fields are appended,
        // so this set holds file "a" twice.
        Refused("Duplicate descriptor filename.", () => Make([.. good, .. good]));
        Refused("Duplicate descriptor message: M.N", () => Make(new FileDescriptorSet { File = { new FileDescriptorProto
            { Name = "a", MessageType = { new DescriptorProto { Name = "M", NestedType = { new DescriptorProto { Name = "N" }, new DescriptorProto { Name = "N" } } } } } } }));
        // These bytes parse but yield no file, whereas the single byte below does not parse at all
        // and protobuf's own exception comes through.
        Refused("Descriptor set contains no files.", () => Make([0x50, 1]));
        Assert.Throws<InvalidProtocolBufferException>(() => Make([1]));
    }

    [Fact]
    public void Type_urls_are_those_of_packed_messages()
    {
        Assert.Equal(Google.Protobuf.WellKnownTypes.Any.Pack(new Heartbeat()).TypeUrl, HobrinProtocol.TypeUrl<Heartbeat>());
        // Version must hand out a fresh message on each read, or a caller's change would alter it
        // for everyone.
        HobrinProtocol.Version.Major = 9;
        Assert.Equal(1u, HobrinProtocol.Version.Major);
    }
}
