using Google.Protobuf;
using Hobrin;

namespace Pelmora.Game;

/// The events that an agent hears of when its player's channels do, one line each.
sealed class AgentEvents(IHobrinExtensionRegistrar registry, string self)
{
    readonly Dictionary<Type, Action<IMessage>> publishers = [];

    /// `revision` says how new an event is, by the count that its message belongs to.
    public void Add<T>(string name, string description, Func<T, ulong> revision) where T : class, IMessage<T>, new()
    {
        var publisher = registry.RegisterEvent<T>("pelmora." + name, description);
        publishers.Add(typeof(T), message => publisher.Publish((T)message, self, revision((T)message)));
    }

    public void Publish(IMessage message)
    {
        if (publishers.TryGetValue(message.GetType(), out var publish)) publish(message);
    }
}
