/*
 * Lets an extension declare its observations, commands and events during its Register call.
 */
using Google.Protobuf;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

public interface IHobrinExtensionRegistrar
{
    /// The capture returns null when there is nothing to report now.
    void RegisterObservation<T>(string capabilityId, string description, Func<ObservationContext, T?> capture)
        where T : class, IMessage<T>, new();

    /// <summary>
    /// Delivery must be Ordered or Latest; with Latest a newer command replaces a waiting one.
    /// </summary>
    void RegisterCommand<T>(string capabilityId, string description, Func<CommandContext, T, CommandOutcome> handle, CommandDelivery delivery)
        where T : class, IMessage<T>, new();

    /// <summary>
    /// The extension keeps the returned publisher and calls it whenever the event happens.
    /// </summary>
    HobrinEventPublisher<T> RegisterEvent<T>(string capabilityId, string description)
        where T : class, IMessage<T>, new();
}
