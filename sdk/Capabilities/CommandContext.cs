using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// What a handler is told of the command beside its payload.
public sealed class CommandContext
{
    internal CommandContext(CommandEnvelope command)
    {
        HobrinId = command.TargetHobrinId;
        CommandId = command.CommandId;
        IssuedAtUnixMs = command.IssuedAtUnixMs;
        ExpiresAtUnixMs = command.IssuedAtUnixMs + command.TtlMs;
    }

    public string HobrinId { get; }
    public ulong CommandId { get; }
    public long IssuedAtUnixMs { get; }
    public long ExpiresAtUnixMs { get; }
}
