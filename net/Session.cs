using System.Numerics;

namespace Pelmora.Net;

/// What server and client have in common: a transport, and messages that come apart in the same way.
abstract class Session(Network network, ITransport transport) : ITransportEvents
{
    public const int LargestCallToServer = 4096;
    public const int LargestCallToClient = 65_600;

    protected readonly Network Network = network;

    /// For the message that is just being written.
    protected readonly NetWriter Scratch = new(1024);

    public ITransport Transport => transport;
    public int Port => transport.Port;
    public List<ulong> Connected { get; } = [];

    /// Nothing is taken in or sent any more.
    public bool Ended { get; protected set; }
    public bool Finished { get; private set; }

    protected NetCounters Counters => Network.Counters;

    public virtual void Receive() => transport.Poll(this);
    public virtual void PreUpdate() { }
    public abstract void Send();

    public abstract void Despawn(NetObject leaving);
    public abstract void SendCall(Call call, ReadOnlySpan<byte> message);
    public abstract void SendNamed(uint name, ulong client, ReadOnlySpan<byte> data, Delivery delivery);
    public abstract ulong RoundTripMs(ulong client);

    public void Finish()
    {
        if (!Ended) SendRest();
        Ended = Finished = true;
    }

    void ITransportEvents.Requested(int link, ReadOnlySpan<byte> request)
    {
        try { Requested(link, request); }
        catch (Exception error) { Network.App.Log.Exception(error); }
    }

    void ITransportEvents.Opened(int link)
    {
        try { Opened(link); }
        catch (Exception error) { Network.App.Log.Exception(error); }
    }

    void ITransportEvents.Closed(int link, LinkEnd end, string reason)
    {
        try { Closed(link, end, reason); }
        catch (Exception error) { Network.App.Log.Exception(error); }
    }

    public void Received(int link, Channel channel, ReadOnlySpan<byte> data)
    {
        if (channel != Channel.Stream) Take(link, channel, data);
        else
        {
            var messages = new NetReader(data);
            while (!messages.AtEnd)
            {
                if (messages.Bytes(out var message)) Take(link, channel, message);
                else
                {
                    Counters.Count(Drop.Malformed);
                    return;
                }
            }
        }
    }

    protected virtual void Requested(int link, ReadOnlySpan<byte> request) { }
    protected virtual void Opened(int link) { }
    protected abstract void Closed(int link, LinkEnd end, string reason);

    /// What has been gathered in this frame leaves.
    protected abstract void SendRest();

    /// Bytes that a message of this kind may have when it comes in.
    protected abstract int Largest(MessageKind kind);

    protected abstract void Handle(int link, Channel channel, MessageKind kind, ReadOnlySpan<byte> message);

    /// Everything that a call needs but the right to make it.
    protected void Run(NetObject target, CallWay way, ulong sender, ref NetReader message)
    {
        if (!message.Byte(out var component) || !message.Byte(out var number)) Counters.Count(Drop.Malformed);
        else if (component >= target.Components.Count || number >= target.Components[component].Calls.Count || IsOther(target.Components[component].Calls[number].Way, way)) Counters.Count(Drop.UnknownCall);
        else
        {
            try { target.Components[component].Calls[number].Handler(sender, ref message); }
            catch (Exception error) { Network.App.Log.Exception(error); }
        }
    }

    static bool IsOther(CallWay declared, CallWay came) => declared == CallWay.ToServer != (came == CallWay.ToServer);

    void Take(int link, Channel channel, ReadOnlySpan<byte> message)
    {
        if (Ended) return;
        if (message.IsEmpty)
        {
            Counters.Count(Drop.Malformed);
            return;
        }
        var kind = (MessageKind)message[0];
        if (message.Length > Largest(kind))
        {
            Counters.Count(Drop.TooLarge);
            return;
        }
        try { Handle(link, channel, kind, message); }
        catch (Exception error) { Network.App.Log.Exception(error); }
    }
}
