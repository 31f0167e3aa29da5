using Pelmora.Engine;

namespace Pelmora.Net;

/// An object that the server spawns and clients follow. Its `NetComponent`s sit on the same object or below it.
public sealed class NetObject : Component
{
    readonly List<NetComponent> components = [];
    bool leaving;

    /// Set for everything that `NetTemplates` makes.
    public Network Network { get; internal set; } = null!;

    /// Rises with every object.
    public ulong Id { get; private set; }
    public ulong OwnerClientId { get; private set; }
    public bool IsSpawned { get; private set; }
    public bool IsPlayerObject { get; private set; }
    public bool IsOwner => IsSpawned && OwnerClientId == Network.LocalClientId;

    /// Nobody has the object until `Show`.
    public bool SpawnsHidden { get; set; }

    /// The object outlives its owner's connection and keeps its owner's id.
    public bool StaysWithoutOwner { get; set; }

    /// Asked when the layer decides alone, as for a new client. Without it a client gets what does not spawn hidden.
    public Func<ulong, bool>? MaySee { get; set; }

    internal string? Template { get; set; }
    internal List<NetComponent> Components => components;
    internal ReplicatedPlace? Place { get; private set; }

    /// On the server: who has the object.
    internal Dictionary<ulong, RemoteClient> Observers { get; } = [];

    /// Some value has been written since the last values left.
    internal bool HasUnsent { get; set; }

    /// On the server only.
    public void Spawn(ulong owner = 0)
    {
        if (Template is null) throw new InvalidOperationException($"{SceneObject.Name} was not made from a template.");
        Network.NeedServer().Spawn(this, owner, isPlayer: false);
    }

    /// Takes the object away from everybody who has it and destroys it. On the server only.
    public void Despawn()
    {
        if (IsSpawned) Network.NeedServer().Despawn(this);
    }

    /// The client gets the object as it is now; nothing changes when it has it already.
    public void Show(ulong client)
    {
        if (IsSpawned) Network.NeedServer().Show(this, client);
    }

    public void Hide(ulong client)
    {
        if (IsSpawned) Network.NeedServer().Hide(this, client);
    }

    public bool IsVisibleTo(ulong client) => Observers.ContainsKey(client) || client == 0 && IsSpawned && Network.IsServer;

    protected override void OnDestroy()
    {
        if (IsSpawned && !leaving) Network.Session?.Despawn(this);
    }

    internal void SendCall(Call call, ReadOnlySpan<byte> message)
    {
        if (IsSpawned && Network.Session is { Ended: false } session) session.SendCall(call, message);
        else Network?.Counters.Count(Drop.NotSpawned);
    }

    internal void NoteUnsent()
    {
        if (HasUnsent || !IsSpawned) return;
        HasUnsent = true;
        Network.Server?.ValuesChanged(this);
    }

    internal void ForgetUnsent()
    {
        HasUnsent = false;
        foreach (var component in components)
            foreach (var value in component.Values) value.Unsent = false;
    }

    /// Both sides number the components in the same order.
    internal void Number()
    {
        components.Clear();
        SceneObject.GetAllBelow(components);
        for (var i = 0; i < components.Count; i++)
        {
            components[i].Index = (byte)i;
            if (components[i] is ReplicatedPlace place) Place = place;
        }
    }

    internal void Enter(ulong id, ulong owner, bool isPlayer)
    {
        Id = id;
        OwnerClientId = owner;
        IsPlayerObject = isPlayer;
        ForgetUnsent();
        IsSpawned = true;
    }

    internal void TellBeforeSpawn()
    {
        foreach (var component in components) Network.Guard(component, static component => component.OnBeforeSpawn());
    }

    internal void TellSpawned()
    {
        for (var i = 0; i < components.Count && IsSpawned; i++) Network.Guard(components[i], static component => component.OnSpawned());
    }

    /// Says whether it was there: who despawns an object that is just leaving does nothing.
    internal bool Leave()
    {
        if (!IsSpawned || leaving) return false;
        leaving = true;
        foreach (var component in components) Network.Guard(component, static component => component.OnDespawned());
        IsSpawned = false;
        Observers.Clear();
        if (!SceneObject.Exists) return true;
        SceneObject.Active = false;
        SceneObject.Destroy();
        return true;
    }
}
