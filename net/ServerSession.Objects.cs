using System.Numerics;
using System.Security.Cryptography;
using Pelmora.Engine;

namespace Pelmora.Net;

partial class ServerSession
{
    /// Ids rise by random steps: in even ones they would tell a client how many objects it doesn't have.
    const int LongestIdStep = 4096;

    ulong lastObject;

    public void Spawn(NetObject spawned, ulong owner, bool isPlayer)
    {
        if (spawned.IsSpawned) throw new InvalidOperationException($"{spawned.SceneObject.Name} is spawned already.");
        spawned.Number();
        spawned.TellBeforeSpawn();
        lastObject += (ulong)RandomNumberGenerator.GetInt32(1, LongestIdStep);
        spawned.Enter(lastObject, owner, isPlayer);
        Network.Objects.Add(spawned);
        spawned.TellSpawned();
        if (spawned.Observers.Count == 0) spawned.ForgetUnsent();
        if (!spawned.IsSpawned || spawned.SpawnsHidden) return;
        foreach (var client in admitted)
            if (Decide(spawned, client.Id, hidden: false)) Show(spawned, client.Id);
    }

    public override void Despawn(NetObject leaving)
    {
        var observers = leaving.Observers.Values.ToArray();
        if (!leaving.Leave()) return;
        Network.Objects.Remove(leaving);
        foreach (var client in observers) TellDespawn(client, leaving);
        foreach (var client in admitted) DropWaiting(client, leaving);
    }

    public void Show(NetObject shown, ulong id)
    {
        if (Reach(id) is not { } client || !shown.Observers.TryAdd(id, client)) return;
        Scratch.Clear().Byte((byte)MessageKind.Spawn).Packed(shown.Id).Text(shown.Template!)
            .Bool(shown.IsPlayerObject).Packed(shown.OwnerClientId).Vector3(shown.SceneObject.Position);
        foreach (var component in shown.Components)
            foreach (var value in component.Values) value.Write(Scratch);
        Post(client, Scratch.Written);
        if (client.Waiting.Count == 0 || shown.OwnerClientId != id) return;
        foreach (var (target, message) in client.Waiting)
            if (target == shown) Post(client, message);
        DropWaiting(client, shown);
    }

    public void Hide(NetObject hidden, ulong id)
    {
        if (hidden.Observers.Remove(id, out var client)) TellDespawn(client, hidden);
    }

    /// What the layer decides alone. A check that fails shows nothing.
    bool Decide(NetObject about, ulong client, bool hidden)
    {
        try { return about.MaySee?.Invoke(client) ?? !hidden; }
        catch (Exception error)
        {
            Network.App.Log.Exception(error);
            return false;
        }
    }

    void TellDespawn(RemoteClient client, NetObject gone)
    {
        if (!client.Leaving && !Ended) Post(client, Scratch.Clear().Byte((byte)MessageKind.Despawn).Packed(gone.Id).Written);
    }

    void DropWaiting(RemoteClient client, NetObject target)
    {
        for (var i = client.Waiting.Count - 1; i >= 0; i--)
        {
            if (client.Waiting[i].Target != target) continue;
            client.WaitingBytes -= client.Waiting[i].Message.Length;
            client.Waiting.RemoveAt(i);
        }
    }
}
