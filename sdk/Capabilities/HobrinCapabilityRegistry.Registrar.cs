/*
 * Stages the capabilities of one extension before the registry adopts them. Each register method
 * builds its definition through Define and puts it into Registrations, with a delegate for
 * observations and commands and none for events. RegisterExtension reads that dictionary once the
 * extension's Register has returned, so a throw on the way leaves the registry's own lists
 * untouched.
 */
using Google.Protobuf;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

public sealed partial class HobrinCapabilityRegistry
{
    /// Collects what one extension registers; the registry takes it over when all of it is sound.
    sealed class ScopedRegistrar(HobrinCapabilityRegistry owner, ExtensionPackage package) : IHobrinExtensionRegistrar
    {
        public Dictionary<string, Registration> Registrations { get; } = new(StringComparer.Ordinal);

        public void RegisterObservation<T>(string capabilityId, string description, Func<ObservationContext, T?> capture)
            where T : class, IMessage<T>, new()
        {
            ArgumentNullException.ThrowIfNull(capture);
            // The typed capture fits the untyped delegate because T is constrained to be a class;
            // delegate variance does not cover value types.
            Add(new Registration(Define<T>(capabilityId, description, CapabilityKind.Observation), Capture: capture));
        }

        public void RegisterCommand<T>(string capabilityId, string description, Func<CommandContext, T, CommandOutcome> handle, CommandDelivery delivery)
            where T : class, IMessage<T>, new()
        {
            ArgumentNullException.ThrowIfNull(handle);
            if (delivery is not (CommandDelivery.Ordered or CommandDelivery.Latest)) throw new ArgumentOutOfRangeException(nameof(delivery));
            // Unpacking happens at dispatch, inside the try block of DispatchCommand, so payload
            // bytes that do not parse end as a MalformedCommand result.
            Add(new Registration(Define<T>(capabilityId, description, CapabilityKind.Command, delivery),
                Handle: (context, payload) => handle(context, payload.Unpack<T>())));
        }

        public HobrinEventPublisher<T> RegisterEvent<T>(string capabilityId, string description)
            where T : class, IMessage<T>, new()
        {
            var definition = Define<T>(capabilityId, description, CapabilityKind.Event);
            Add(new Registration(definition));
            // The lambda looks up EventPublished at each publish, so subscribers that come after
            // registration are reached too.
            return new HobrinEventPublisher<T>(definition, happened => owner.EventPublished?.Invoke(happened));
        }

        void Add(Registration registration) => Registrations.Add(registration.Definition.CapabilityId, registration);

        CapabilityDefinition Define<T>(string id, string? description, CapabilityKind kind, CommandDelivery delivery = CommandDelivery.Unspecified)
            where T : class, IMessage<T>, new()
        {
            Require.Text(id, nameof(id));
            // Sees only this extension's own IDs; RegisterExtension compares them with those of
            // the others.
            if (Registrations.ContainsKey(id)) throw Duplicate(id);
            var type = HobrinProtocol.TypeUrl<T>();
            if (!package.ContainsMessage<T>())
                throw new InvalidOperationException($"Registered message is absent from, or incompatible with, extension descriptors: {type}");
            // A command's type is its input, that of an observation or event its output.
            // DispatchCommand compares payloads with the input type.
            return new CapabilityDefinition
            {
                CapabilityId = id,
                Version = package.Version,
                Kind = kind,
                Description = description ?? "",
                InputTypeUrl = kind == CapabilityKind.Command ? type : "",
                OutputTypeUrl = kind == CapabilityKind.Command ? "" : type,
                ExtensionId = package.Id,
                CommandDelivery = delivery,
            };
        }
    }
}
