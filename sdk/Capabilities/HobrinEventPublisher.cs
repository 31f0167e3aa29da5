using Google.Protobuf;
using Google.Protobuf.WellKnownTypes;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// Publishes one kind of event; an extension gets it when it registers the event.
public sealed class HobrinEventPublisher<T> where T : class, IMessage<T>, new()
{
    readonly CapabilityDefinition definition;
    readonly Action<GameEventEnvelope> publish;

    internal HobrinEventPublisher(CapabilityDefinition definition, Action<GameEventEnvelope> publish) =>
        (this.definition, this.publish) = (definition, publish);

    /// Hands the event to the bridge at once; without one it is dropped.
    public void Publish(T payload, string entityId, ulong revision)
    {
        ArgumentNullException.ThrowIfNull(payload);
        publish(new GameEventEnvelope
        {
            Revision = revision,
            CapabilityId = definition.CapabilityId,
            ExtensionId = definition.ExtensionId,
            ExtensionVersion = definition.Version,
            EntityId = Require.Text(entityId, nameof(entityId)),
            Payload = new Any { TypeUrl = definition.OutputTypeUrl, Value = payload.ToByteString() },
        });
    }
}
