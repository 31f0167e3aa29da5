/*
 * Holds the registered extensions and their capabilities, and runs them for the bridge.
 * RegisterExtension fills both lists through a ScopedRegistrar; after that BuildManifest describes
 * them, CaptureObservations asks each observation for its present message, and DispatchCommand
 * checks a command and calls its handler. Events take the opposite way: a publisher raises
 * EventPublished. Definitions are handed out as clones, while observation envelopes are kept in
 * their Registration and shared between frames.
 */
using System.Diagnostics.CodeAnalysis;
using Google.Protobuf;
using Google.Protobuf.WellKnownTypes;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// Everything that an agent may observe, command and hear about in this game.
/// It is filled while the bridge client is made, and observed by the game's thread only, so it needs no lock.
public sealed partial class HobrinCapabilityRegistry
{
    /// How far the runtime's clock may be ahead of the game's.
    const long MaxClockLeadMs = 1000;

    /// <summary>
    /// Both lists are sorted by ordinal ID, so the order in manifests and frames does not depend on
    /// the order of registration.
    /// </summary>
    readonly SortedList<string, ExtensionPackage> packages = new(StringComparer.Ordinal);
    readonly SortedList<string, Registration> capabilities = new(StringComparer.Ordinal);

    /// How many observations the last frame had.
    int seen;

    /// <summary>
    /// Raised synchronously inside a publisher's Publish call.
    /// </summary>
    public event Action<GameEventEnvelope>? EventPublished;

    /// A command's handler has failed.
    internal event Action<Exception>? HandlerFailed;

    /// Adds the extension with all its capabilities, or nothing of it.
    public void RegisterExtension(IHobrinExtension extension)
    {
        ArgumentNullException.ThrowIfNull(extension);
        var package = extension.Package ?? throw new ArgumentException("Extension package is required.");
        if (packages.ContainsKey(package.Id)) throw new InvalidOperationException($"Duplicate extension: {package.Id}");
        // Only the major number must agree; a package declares no minor one.
        if (package.SupportedProtocolMajor != HobrinProtocol.Major)
            throw new InvalidOperationException($"Unsupported extension protocol major: {package.Id}");

        var registrar = new ScopedRegistrar(this, package);
        extension.Register(registrar);
        // Every ID is compared before the first Add below. Were the check mixed with the adding, a
        // duplicate found late would leave half an extension registered.
        foreach (var id in registrar.Registrations.Keys)
            if (capabilities.ContainsKey(id)) throw Duplicate(id);

        packages.Add(package.Id, package);
        foreach (var (id, registration) in registrar.Registrations) capabilities.Add(id, registration);
    }

    /// <summary>
    /// The definitions are cloned, so a caller may change the manifest without changing what
    /// DispatchCommand checks against.
    /// </summary>
    public CapabilityManifest BuildManifest(GameIdentity identity, string selfHobrinId)
    {
        ArgumentNullException.ThrowIfNull(identity);
        return new CapabilityManifest
        {
            GameId = identity.GameId,
            GameVersion = identity.GameVersion,
            SelfHobrinId = Require.Text(selfHobrinId, nameof(selfHobrinId)),
            ProtocolVersion = HobrinProtocol.Version,
            Extensions = { packages.Values.Select(package => package.ToManifest()) },
            Capabilities = { capabilities.Values.Select(registration => registration.Definition.Clone()) },
        };
    }

    /// <summary>
    /// Calls the captures in the order of capability IDs, all with one context. An exception from a
    /// capture goes to the caller, and no frame is returned.
    /// </summary>
    public ObservationFrame CaptureObservations(string selfHobrinId, string entityId, ulong revision)
    {
        Require.Text(selfHobrinId, nameof(selfHobrinId));
        Require.Text(entityId, nameof(entityId));
        var context = new ObservationContext(selfHobrinId, entityId, revision);
        var frame = new ObservationFrame { Revision = revision };
        // The last frame's count is a good guess for this one and spares the list from growing
        // step by step. A wrong guess does no harm.
        frame.Observations.Capacity = seen;
        for (var i = 0; i < capabilities.Count; i++)
        {
            var capability = capabilities.GetValueAtIndex(i);
            // Commands and events have no Capture, so they fall out here together with
            // observations that return null.
            if (capability.Capture?.Invoke(context) is { } observed) frame.Observations.Add(capability.Write(observed, entityId));
        }
        seen = frame.Observations.Count;
        return frame;
    }

    /// <summary>
    /// Gives a clone, or false for a null or unknown ID.
    /// </summary>
    public bool TryGetCapability(string? capabilityId, [NotNullWhen(true)] out CapabilityDefinition? definition)
    {
        definition = Find(capabilityId)?.Definition.Clone();
        return definition is not null;
    }

    /// Whether a newer command of this capability replaces a waiting one. Asked for every command that arrives.
    internal bool IsLatestValueCommand(string capabilityId) =>
        Find(capabilityId)?.Definition is { Kind: CapabilityKind.Command, CommandDelivery: CommandDelivery.Latest };

    /// Checks the command and hands it to the game. Whatever happens, there is exactly one result.
    public CommandResult DispatchCommand(CommandEnvelope command, string selfHobrinId, long nowUnixMs)
    {
        ArgumentNullException.ThrowIfNull(command);
        var id = command.CommandId;
        // Zero is what Protobuf reads for a field that was not sent, so it cannot serve as an ID.
        if (id == 0) return Rejected(id, "MalformedCommand", "Command ID must be nonzero.");
        if (command.CalculateSize() > HobrinProtocol.MaxMessageBytes)
            return Rejected(id, "MessageTooLarge", "Command exceeds the message size limit.");
        // The pattern also demands a Handle, so the ID of an observation or event is answered like
        // an unknown one.
        if (Find(command.CapabilityId) is not { Handle: { } handle, Definition: var definition })
            return Rejected(id, "UnknownCapability", "Command capability is not registered.");
        if (command.ExtensionId != definition.ExtensionId || command.ExtensionVersion != definition.Version)
            return Rejected(id, "ExtensionVersionMismatch", "Command extension identity/version does not match the manifest.");
        if (string.IsNullOrEmpty(selfHobrinId) || command.TargetHobrinId != selfHobrinId)
            return Rejected(id, "HobrinNotControlled", "Only the locally controlled hobrin accepts commands.");
        // A missing payload yields null here and is refused as well, so the handler call below has
        // a payload.
        if (command.Payload?.TypeUrl != definition.InputTypeUrl)
            return Rejected(id, "TypeUrlMismatch", "Command payload does not match its capability type.");
        // The subtraction from long.MaxValue keeps the sum of issue time and TTL, formed below and
        // in CommandContext, from overflowing. The clock lead is inclusive: issued at 10000, a
        // command passes when now is 9000 and fails at 8999.
        if (command.TtlMs is < 1 or > HobrinProtocol.MaxCommandTtlMs || command.IssuedAtUnixMs < 1
            || command.IssuedAtUnixMs > long.MaxValue - command.TtlMs || command.IssuedAtUnixMs - MaxClockLeadMs > nowUnixMs)
            return Rejected(id, "MalformedCommand", "Command timestamp/TTL is invalid.");
        // The moment of expiry already counts as too late: issued at 10000 with a TTL of 5000, a
        // command still runs at 14999 and times out at 15000.
        if (command.IssuedAtUnixMs + command.TtlMs <= nowUnixMs)
            return Refused(id, CommandStatus.TimedOut, "CommandTimedOut", "Command expired before game-thread dispatch.");

        try
        {
            var outcome = handle(new CommandContext(command), command.Payload);
            if (outcome is null) return Rejected(id, "CommandHandlerFailed", "Command handler returned no outcome.");
            // An accepted result leaves Error unset; any other status carries its code and message
            // there.
            var result = outcome.Status == CommandStatus.Accepted
                ? new CommandResult { CommandId = id, Status = CommandStatus.Accepted }
                : Refused(id, outcome.Status, outcome.ErrorCode, outcome.Message);
            if (outcome.Payload is { } payload) result.Payload = Any.Pack(payload);
            return result;
        }
        catch (InvalidProtocolBufferException)
        {
            // Comes before the general catch, so that unreadable payload bytes are blamed on the
            // command and not reported through HandlerFailed.
            return Rejected(id, "MalformedCommand", "Command payload is not valid Protobuf.");
        }
        catch (Exception error)
        {
            // The exception itself goes to the subscribers only; the sender of the command gets a
            // fixed text.
            HandlerFailed?.Invoke(error);
            return Rejected(id, "CommandHandlerFailed", "Game command handler failed.");
        }
    }

    internal static CommandResult Rejected(ulong commandId, string code, string message) =>
        Refused(commandId, CommandStatus.Rejected, code, message);

    /// <summary>
    /// The command ID stands in the result and again in its error.
    /// </summary>
    static CommandResult Refused(ulong commandId, CommandStatus status, string code, string message) => new()
    {
        CommandId = commandId,
        Status = status,
        Error = new ProtocolError { Code = code, Message = message, CommandId = commandId },
    };

    /// <summary>
    /// A null ID is sorted out first, because the list throws on a null key.
    /// </summary>
    Registration? Find(string? capabilityId) =>
        capabilityId is not null && capabilities.TryGetValue(capabilityId, out var registration) ? registration : null;

    static InvalidOperationException Duplicate(string capabilityId) => new($"Duplicate capability: {capabilityId}");

    /// One capability: Capture is set for observations, Handle for commands.
    sealed record Registration(
        CapabilityDefinition Definition,
        Func<ObservationContext, IMessage?>? Capture = null,
        Func<CommandContext, Any, CommandOutcome?>? Handle = null)
    {
        /// <summary>
        /// The envelope last written, for one entity only. It may sit in several frames at once, so
        /// nobody may change it after Write has returned it.
        /// </summary>
        ObservationEnvelope? written;
        /// <summary>
        /// Scratch space that grows and never shrinks, so it can be longer than the present
        /// message.
        /// </summary>
        byte[] buffer = [];

        /// Most of what an agent sees stays for many frames, and then its envelope does, too. Only the bytes can tell: a game may change its message in place.
        public ObservationEnvelope Write(IMessage observed, string entityId)
        {
            var size = observed.CalculateSize();
            if (buffer.Length < size) buffer = new byte[size];
            // Cut to the exact size, which WriteTo demands of its target; it also keeps leftovers
            // of a longer message out of the comparison.
            var bytes = buffer.AsSpan(0, size);
            observed.WriteTo(bytes);
            if (written is not null && written.EntityId == entityId && written.Payload.Value.Span.SequenceEqual(bytes)) return written;
            // CopyFrom takes its own copy of the bytes, so the next call may overwrite the buffer.
            return written = new()
            {
                CapabilityId = Definition.CapabilityId,
                ExtensionId = Definition.ExtensionId,
                ExtensionVersion = Definition.Version,
                EntityId = entityId,
                Payload = new() { TypeUrl = Definition.OutputTypeUrl, Value = ByteString.CopyFrom(bytes) },
            };
        }
    }
}
