/*
 * Exercises the capability registry in the order a game uses it: extensions are registered through
 * a callback, then the registry builds a manifest, captures observations into frames and
 * dispatches commands. Registry builds one holding the standard package with whatever capabilities
 * a test asks for. Dispatch is given the time as an argument, so expiry is tested to the
 * millisecond against Now. A command that fails comes back as a result with an error code, not as
 * an exception.
 */
using Google.Protobuf;
using Google.Protobuf.WellKnownTypes;
using Hobrin.Protocol.Core.V1;
using Hobrin.Protocol.Standard.V1;

namespace Hobrin;

public class RegistryTests
{
    /// <summary>
    /// Unix time in milliseconds, the unit of IssuedAtUnixMs.
    /// </summary>
    const long Now = 1_800_000_000_000;

    static ExtensionPackage Standard => HobrinStandardExtensionPackage.Create(true);

    static HobrinCapabilityRegistry Registry(Action<IHobrinExtensionRegistrar> register)
    {
        var registry = new HobrinCapabilityRegistry();
        registry.RegisterExtension(new Extension(Standard, register));
        return registry;
    }

    static CommandOutcome Accept(CommandContext context, Locomotion2DCommand move) => CommandOutcome.Accepted();

    /// <summary>
    /// The failures below share one registry, and the manifest at the end shows that none of them
    /// left anything behind.
    /// </summary>
    [Fact]
    public void An_extension_is_registered_whole_or_not_at_all()
    {
        // A null description is accepted.
        var registry = Registry(found => found.RegisterEvent<Motion2DObservation>("taken", null!));
        // Assert.Throws wants exactly T, not a derived type, so each call names the precise
        // exception.
        void Refused<T>(string message, ExtensionPackage package, Action<IHobrinExtensionRegistrar> register) where T : Exception =>
            Assert.StartsWith(message, Assert.Throws<T>(() => registry.RegisterExtension(new Extension(package, register))).Message);

        var other = HobrinCommunicationExtensionPackage.Create(true);
        // The duplicate must be noticed before the callback runs. If it did run, Assert.Fail would
        // throw another type and the check would fail.
        Refused<InvalidOperationException>("Duplicate extension: hobrin.standard", Standard, _ => Assert.Fail("too early"));
        Refused<ArgumentException>("Extension package is required.", null!, _ => { });
        // Hash and descriptors match each other, so the unsupported major 2 is the only thing
        // wrong.
        Refused<InvalidOperationException>("Unsupported extension protocol major: x",
            new ExtensionPackage("x", "1", Standard.SchemaHash, Standard.DescriptorSet.ToByteArray(), 2, true), _ => { });
        Refused<InvalidOperationException>("Duplicate capability: a", other, found =>
        {
            found.RegisterEvent<Protocol.Standard.Communication.V1.CommunicationPeer>("a", "");
            found.RegisterEvent<Protocol.Standard.Communication.V1.CommunicationPeer>("a", "");
        });
        // "free" is accepted inside the callback before "taken" clashes with the first extension.
        // It must be dropped along with the rest, which is why "free" is absent from the manifest.
        Refused<InvalidOperationException>("Duplicate capability: taken", other, found =>
        {
            found.RegisterEvent<Protocol.Standard.Communication.V1.CommunicationPeer>("free", "");
            found.RegisterEvent<Protocol.Standard.Communication.V1.CommunicationPeer>("taken", "");
        });
        Refused<InvalidOperationException>($"Registered message is absent from, or incompatible with, extension descriptors: {HobrinProtocol.TypeUrl<Motion2DObservation>()}",
            other, found => found.RegisterEvent<Motion2DObservation>("b", ""));
        // The message is foreign to this package too, so the expected error also shows that the id
        // is checked first. The same goes for the delivery below.
        Refused<ArgumentException>("Value cannot be empty. (Parameter 'id')", other, found => found.RegisterEvent<Motion2DObservation>(" ", ""));
        Refused<ArgumentOutOfRangeException>("", other, found => found.RegisterCommand<Locomotion2DCommand>("c", "", Accept, CommandDelivery.Unspecified));

        var manifest = registry.BuildManifest(new("g", "v"), "self");
        Assert.Equal(["hobrin.standard"], manifest.Extensions.Select(extension => extension.ExtensionId));
        Assert.Equal(["taken"], manifest.Capabilities.Select(capability => capability.CapabilityId));
    }

    [Fact]
    public void Manifest_and_frames_are_in_ordinal_order()
    {
        var registry = Registry(found =>
        {
            // Passing the revision back as velocity shows later that the capture hands its own
            // revision to the callback.
            found.RegisterObservation("b.motion", "B", context => new Motion2DObservation { VelocityX = context.Revision });
            found.RegisterCommand<Locomotion2DCommand>("a", "A", Accept, CommandDelivery.Latest);
            // Null means nothing to report: "B" is listed in the manifest but left out of the
            // frame.
            found.RegisterObservation<Transform2DObservation>("B", "", _ => null);
            found.RegisterObservation("a.motion", "", _ => new Motion2DObservation());
        });
        var manifest = registry.BuildManifest(new("g", "v"), "self");
        // Ordinal order puts upper case before lower case and "a" before "a.motion", whatever the
        // order of registration or the culture.
        Assert.Equal(["B", "a", "a.motion", "b.motion"], manifest.Capabilities.Select(capability => capability.CapabilityId));
        // Protobuf messages are compared field by field, so a field not named here must have its
        // default value.
        Assert.Equal(new CapabilityDefinition
        {
            CapabilityId = "a", Version = "0.1.0", Kind = CapabilityKind.Command, Description = "A", ExtensionId = "hobrin.standard",
            InputTypeUrl = HobrinProtocol.TypeUrl<Locomotion2DCommand>(), CommandDelivery = CommandDelivery.Latest,
        }, manifest.Capabilities[1]);

        var frame = registry.CaptureObservations("self", "self", 7);
        Assert.Equal((7ul, "a.motion b.motion"), (frame.Revision, string.Join(' ', frame.Observations.Select(seen => seen.CapabilityId))));
        Assert.Equal(7, frame.Observations[1].Payload.Unpack<Motion2DObservation>().VelocityX);
        Assert.Equal(("hobrin.standard", "0.1.0", "self"), (frame.Observations[1].ExtensionId, frame.Observations[1].ExtensionVersion, frame.Observations[1].EntityId));

        Assert.True(registry.TryGetCapability("a", out var definition));
        // The caller gets a copy: renaming it must not rename the capability inside the registry,
        // as the second lookup shows.
        definition.CapabilityId = "changed";
        Assert.True(registry.TryGetCapability("a", out definition) && definition.CapabilityId == "a");
        // Lookup tolerates null and tells upper from lower case.
        Assert.False(registry.TryGetCapability(null, out _) || registry.TryGetCapability("A", out _));
    }

    [Fact]
    public void A_game_may_keep_one_message_and_change_it()
    {
        var motion = new Motion2DObservation();
        var registry = Registry(found => found.RegisterObservation("motion", "", _ => motion));
        var earlier = registry.CaptureObservations("self", "self", 1);
        motion.VelocityX = 2;
        // The game hands over the same instance both times. The registry has to read it anew for
        // each capture and pack it at once, or the earlier frame would show 2 instead of 0.
        Assert.Equal(2, registry.CaptureObservations("self", "self", 2).Observations[0].Payload.Unpack<Motion2DObservation>().VelocityX);
        Assert.Equal(0, earlier.Observations[0].Payload.Unpack<Motion2DObservation>().VelocityX);
    }

    /// <summary>
    /// Each row spoils a valid command in one way; an empty code means it is still accepted. With a
    /// lifetime of 5000 ms, a command issued at Now - 5000 has just expired and one at Now - 4999
    /// has a millisecond left. Up to 1000 ms in the future is tolerated. For long.MaxValue, adding
    /// the lifetime would overflow, yet it must be refused like other late dates. "motion" exists
    /// but is an observation, so it is unknown as a command.
    /// </summary>
    public static TheoryData<string, Action<CommandEnvelope>> Refusals => new()
    {
        { "MalformedCommand", command => command.CommandId = 0 },
        { "MessageTooLarge", command => command.Payload.Value = ByteString.CopyFrom(new byte[HobrinProtocol.MaxMessageBytes]) },
        { "UnknownCapability", command => command.CapabilityId = "motion" },
        { "UnknownCapability", command => command.CapabilityId = "none" },
        { "ExtensionVersionMismatch", command => command.ExtensionId = "Hobrin.standard" },
        { "ExtensionVersionMismatch", command => command.ExtensionVersion = "0.1" },
        { "HobrinNotControlled", command => command.TargetHobrinId = "other" },
        { "TypeUrlMismatch", command => command.Payload = null },
        { "TypeUrlMismatch", command => command.Payload = Any.Pack(new Motion2DObservation()) },
        { "MalformedCommand", command => command.TtlMs = 0 },
        { "MalformedCommand", command => command.TtlMs = 5001 },
        { "MalformedCommand", command => command.IssuedAtUnixMs = 0 },
        { "MalformedCommand", command => command.IssuedAtUnixMs = Now + 1001 },
        { "MalformedCommand", command => command.IssuedAtUnixMs = long.MaxValue },
        { "CommandTimedOut", command => command.IssuedAtUnixMs = Now - 5000 },
        { "MalformedCommand", command => command.Payload.Value = ByteString.CopyFrom(0x0d) },
        { "CommandHandlerFailed", command => command.CommandId = 13 },
        { "CommandHandlerFailed", command => command.CommandId = 14 },
        { "CommandHandlerFailed", command => command.CommandId = 15 },
        { "Busy", command => command.CommandId = 16 },
        { "", _ => { } },
        { "", command => command.IssuedAtUnixMs = Now + 1000 },
        { "", command => command.IssuedAtUnixMs = Now - 4999 },
    };

    [Theory, MemberData(nameof(Refusals))]
    public void Each_command_gets_exactly_one_result(string code, Action<CommandEnvelope> change)
    {
        var registry = Registry(found =>
        {
            found.RegisterObservation<Motion2DObservation>("motion", "", _ => null);
            // The command id picks how the handler behaves. Throwing, returning null and rejecting
            // without a code all become CommandHandlerFailed, while 16 keeps the handler's own
            // code.
            found.RegisterCommand<Locomotion2DCommand>("move", "", (context, move) => context.CommandId switch
            {
                13 => throw new InvalidOperationException(),
                14 => null!,
                15 => CommandOutcome.Rejected(null!, ""),
                16 => CommandOutcome.Rejected("Busy", "Later."),
                _ => CommandOutcome.Accepted(new Motion2DObservation { VelocityX = move.DesiredMoveX, VelocityY = context.ExpiresAtUnixMs - context.IssuedAtUnixMs }),
            }, CommandDelivery.Ordered);
        });
        // This command is valid as it stands, so the code in the result comes from the row's
        // change alone.
        var command = new CommandEnvelope
        {
            CommandId = 1, CapabilityId = "move", ExtensionId = "hobrin.standard", ExtensionVersion = "0.1.0", TargetHobrinId = "self",
            TtlMs = 5000, IssuedAtUnixMs = Now, Payload = Any.Pack(new Locomotion2DCommand { DesiredMoveX = 2 }),
        };
        change(command);
        var result = registry.DispatchCommand(command, "self", Now);

        // The id is repeated even when it is the 0 that made the command malformed.
        Assert.Equal((command.CommandId, code), (result.CommandId, result.Error?.Code ?? ""));
        // An error carries the id again and no payload. Success returns the handler's message: 2
        // from the command, 5000 from expiry minus issue time.
        if (result.Error is { } error) Assert.Equal((command.CommandId, null), (error.CommandId, result.Payload));
        else Assert.Equal(new Motion2DObservation { VelocityX = 2, VelocityY = 5000 }, result.Payload.Unpack<Motion2DObservation>());
        Assert.Equal(code switch { "" => CommandStatus.Accepted, "CommandTimedOut" => CommandStatus.TimedOut, _ => CommandStatus.Rejected }, result.Status);
    }
}
