namespace Pelmora.Net;

/// The sender is the connection that a call came through; 0 is the server.
public delegate void CallHandler(ulong sender, ref NetReader arguments);

enum CallWay : byte { ToServer, ToOwner, ToAll }

/// One call of a component: `call.Send(call.Begin().Byte(kind).Text(name))`.
public sealed class Call
{
    readonly NetComponent component;
    readonly byte index;
    NetWriter? writer;

    internal Call(NetComponent component, byte index, CallWay way, Delivery delivery, CallHandler handler)
    {
        this.component = component;
        this.index = index;
        Way = way;
        Delivery = delivery;
        Handler = handler;
    }

    internal CallWay Way { get; }
    internal Delivery Delivery { get; }
    internal CallHandler Handler { get; }
    internal NetObject Object => component.Object;

    /// For the arguments. It is valid until the next `Begin` of the same call.
    public NetWriter Begin()
    {
        writer ??= new();
        return writer.Clear().Byte((byte)MessageKind.Call).Packed(component.Object.Id).Byte(component.Index).Byte(index);
    }

    /// Does nothing when the object is not spawned or the receiver has gone.
    public void Send(NetWriter arguments)
    {
        if (arguments != writer) throw new ArgumentException("Only what Begin returned can be sent.");
        Object.SendCall(this, arguments.Written);
    }

    public void Send() => Send(Begin());
}
