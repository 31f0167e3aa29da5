/*
 * Carries a handler's verdict back to the registry's DispatchCommand, which turns it into a
 * command result. The constructor is private, so an outcome comes from Accepted, without error
 * text, or from Rejected, without a payload.
 */
using Google.Protobuf;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// A command handler's answer.
public sealed class CommandOutcome
{
    CommandOutcome(CommandStatus status, string errorCode, string message, IMessage? payload) =>
        (Status, ErrorCode, Message, Payload) = (status, errorCode, message, payload);

    public CommandStatus Status { get; }
    public string ErrorCode { get; }
    public string Message { get; }
    public IMessage? Payload { get; }

    public static CommandOutcome Accepted(IMessage? payload = null) => new(CommandStatus.Accepted, "", "", payload);

    public static CommandOutcome Rejected(string code, string message) => new(CommandStatus.Rejected, code, message, null);
}
