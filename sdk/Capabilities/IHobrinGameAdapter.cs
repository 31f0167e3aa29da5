namespace Hobrin;

/// The game, as the bridge client sees it. Everything is called on the game's thread.
public interface IHobrinGameAdapter
{
    GameIdentity Identity { get; }

    /// The participant that the agent runtime may control.
    string SelfHobrinId { get; }

    /// Registers every extension; called once, when the client is made.
    void Register(HobrinCapabilityRegistry registry);

    /// A bridge session has ended; called once for each.
    void OnDisconnected();
}
