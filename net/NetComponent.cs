using Pelmora.Engine;

namespace Pelmora.Net;

/// A part of a networked object. It declares its values and calls in `OnWake`, in the same order on both sides.
public abstract class NetComponent : Component
{
    readonly List<Replicated> values = [];
    readonly List<Call> calls = [];
    NetObject? netObject;

    public NetObject Object => netObject ??= SceneObject.GetAbove<NetObject>()
        ?? throw new InvalidOperationException($"{GetType().Name} needs a NetObject on its object or above it.");

    public bool IsSpawned => Object.IsSpawned;
    public bool IsServer => Object.Network is { IsServer: true };
    public bool IsClient => Object.Network is { IsClient: true };
    public bool IsOwner => Object.IsOwner;
    public ulong OwnerClientId => Object.OwnerClientId;

    internal byte Index { get; set; }
    internal List<Replicated> Values => values;
    internal List<Call> Calls => calls;

    /// On the server only, before the object has an id.
    protected internal virtual void OnBeforeSpawn() { }

    /// Place and values are there, and the other components know that they are spawned.
    protected internal virtual void OnSpawned() { }

    protected internal virtual void OnDespawned() { }

    protected Replicated<T> Value<T>(string name, ValueFormat<T> format)
    {
        var value = new Replicated<T>(this, name, format);
        values.Add(value);
        return value;
    }

    /// From the owner to the server.
    protected Call ToServer(Delivery delivery, CallHandler handler) => Declare(CallWay.ToServer, delivery, handler);

    /// From the server to the owner. A reliable one waits until the owner has the object.
    protected Call ToOwner(Delivery delivery, CallHandler handler) => Declare(CallWay.ToOwner, delivery, handler);

    /// From the server to every client that has the object.
    protected Call ToAll(Delivery delivery, CallHandler handler) => Declare(CallWay.ToAll, delivery, handler);

    Call Declare(CallWay way, Delivery delivery, CallHandler handler)
    {
        var call = new Call(this, (byte)calls.Count, way, delivery, handler);
        calls.Add(call);
        return call;
    }
}
