namespace Pelmora.Net;

/// The spawned objects of one process.
sealed class NetObjects
{
    readonly List<NetObject> all = [];
    readonly Dictionary<ulong, NetObject> byId = [];

    /// In the order of their ids, also when an old one is shown late.
    public List<NetObject> All => all;

    public NetObject? Find(ulong id) => byId.GetValueOrDefault(id);

    public void Add(NetObject added)
    {
        byId.Add(added.Id, added);
        var at = all.Count;
        while (at > 0 && all[at - 1].Id > added.Id) at--;
        all.Insert(at, added);
    }

    public void Remove(NetObject removed)
    {
        if (byId.Remove(removed.Id)) all.Remove(removed);
    }
}
