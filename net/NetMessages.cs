using System.Text;

namespace Pelmora.Net;

/// Byte messages under a name, to one client or to the server, which is client 0.
public sealed class NetMessages
{
    public const int LargestToServer = 32_768;
    public const int LargestToClient = 49_156;

    /// Kind and name.
    internal const int Header = 5;

    readonly Network network;
    readonly Dictionary<uint, (string Name, Action<ulong, ReadOnlySpan<byte>> Handle)> handlers = [];

    internal NetMessages(Network network) => this.network = network;

    /// The handler gets the sender and the bytes, which are valid only during the call. A second one for a name replaces the first.
    public void Register(string name, Action<ulong, ReadOnlySpan<byte>> handler)
    {
        var hash = Hash(name);
        if (handlers.TryGetValue(hash, out var known) && known.Name != name)
            throw new ArgumentException($"\"{name}\" and \"{known.Name}\" cannot be told apart.");
        handlers[hash] = (name, handler);
    }

    public void Unregister(string name) => handlers.Remove(Hash(name));

    public void Send(string name, ulong client, ReadOnlySpan<byte> data, Delivery delivery)
    {
        if (network.Session is { Ended: false } session) session.SendNamed(Hash(name), client, data, delivery);
        else network.Complain($"The message \"{name}\" was not sent: there is no connection.");
    }

    internal void Take(ulong sender, ref NetReader message)
    {
        if (!message.UInt32(out var hash)) network.Counters.Count(Drop.Malformed);
        else if (!handlers.TryGetValue(hash, out var known)) network.Counters.Count(Drop.UnknownMessage);
        else
        {
            try { known.Handle(sender, message.Rest()); }
            catch (Exception error) { network.App.Log.Exception(error); }
        }
    }

    /// FNV-1a.
    static uint Hash(string name)
    {
        Span<byte> bytes = stackalloc byte[Encoding.UTF8.GetMaxByteCount(name.Length)];
        var hash = 2166136261;
        foreach (var each in bytes[..Encoding.UTF8.GetBytes(name, bytes)]) hash = (hash ^ each) * 16777619;
        return hash;
    }
}
