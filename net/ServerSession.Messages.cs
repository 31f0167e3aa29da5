namespace Pelmora.Net;

partial class ServerSession
{
    const double PlacesInterval = 1.0 / 30;
    const int LargestPlace = 18;

    readonly List<NetObject> changed = [];
    double nextPlaces;

    public void ValuesChanged(NetObject written) => changed.Add(written);

    public override void Send()
    {
        SendValues();
        if (Network.App.Clock.FrameTime >= nextPlaces) SendPlaces();
        SendRest();
        for (var i = 0; i < admitted.Count; i++) CheckQueue(admitted[i]);
    }

    public override void SendCall(Call call, ReadOnlySpan<byte> message)
    {
        if (call.Way == CallWay.ToServer) Network.Complain("The server cannot call itself.");
        else if (message.Length > LargestCallToClient) Network.Complain($"A call of {call.Object.SceneObject.Name} is too large.");
        else if (call.Way == CallWay.ToAll)
        {
            foreach (var client in call.Object.Observers.Values) Post(client, message, call.Delivery);
        }
        else if (Reach(call.Object.OwnerClientId) is { } owner)
        {
            if (call.Object.Observers.ContainsKey(owner.Id)) Post(owner, message, call.Delivery);
            else if (call.Delivery == Delivery.Reliable)
            {
                owner.Waiting.Add((call.Object, message.ToArray()));
                owner.WaitingBytes += message.Length;
            }
        }
    }

    public override void SendNamed(uint name, ulong id, ReadOnlySpan<byte> data, Delivery delivery)
    {
        if (Reach(id) is not { } client) return;
        if (data.Length > (delivery == Delivery.Reliable ? NetMessages.LargestToClient : ITransport.LargestMotion - NetMessages.Header))
            Network.Complain("A named message to a client is too large.");
        else
            Transport.Send(client.Link, delivery == Delivery.Reliable ? Channel.Bulk : Channel.Motion,
                Scratch.Clear().Byte((byte)MessageKind.Named).UInt32(name).Raw(data).Written);
    }

    protected override void SendRest()
    {
        foreach (var client in admitted)
            if (!client.Leaving) client.Stream.Send(Transport, client.Link);
        Transport.Flush();
    }

    protected override int Largest(MessageKind kind) => kind == MessageKind.Named ? NetMessages.LargestToServer + NetMessages.Header : LargestCallToServer;

    protected override void Handle(int link, Channel channel, MessageKind kind, ReadOnlySpan<byte> message)
    {
        if (!byLink.TryGetValue(link, out var client) || !client.Admitted || client.Leaving)
        {
            Counters.Count(Drop.NotAdmitted);
            return;
        }
        var reader = new NetReader(message[1..]);
        switch (kind)
        {
            case MessageKind.Call:
                if (!reader.Packed(out var id)) Counters.Count(Drop.Malformed);
                else if (Network.Objects.Find(id) is not { } target) Counters.Count(Drop.UnknownObject);
                else if (target.OwnerClientId != client.Id) Counters.Count(Drop.NotOwner);
                else Run(target, CallWay.ToServer, client.Id, ref reader);
                break;
            case MessageKind.Named:
                Network.Messages.Take(client.Id, ref reader);
                break;
            default:
                Counters.Count(Drop.UnknownKind);
                break;
        }
    }

    /// Into the stream.
    void Post(RemoteClient client, ReadOnlySpan<byte> message) => client.Stream.Add(message, Transport, client.Link);

    void Post(RemoteClient client, ReadOnlySpan<byte> message, Delivery delivery)
    {
        if (client.Leaving) return;
        if (delivery == Delivery.Reliable) Post(client, message);
        else if (delivery == Delivery.UnreliableSequenced && message.Length <= ITransport.LargestMotion) Transport.Send(client.Link, Channel.Motion, message);
        else if (message.Length <= ITransport.LargestLoose) Transport.Send(client.Link, Channel.Loose, message);
        else Split(client, message);
    }

    void Split(RemoteClient client, ReadOnlySpan<byte> message)
    {
        client.LastSplit++;
        var count = (message.Length + Fragments.Largest - 1) / Fragments.Largest;
        for (var i = 0; i < count; i++)
        {
            var from = i * Fragments.Largest;
            Transport.Send(client.Link, Channel.Loose, Scratch.Clear().Byte((byte)MessageKind.Fragment).UInt16(client.LastSplit).Byte((byte)i).Byte((byte)count)
                .Raw(message[from..Math.Min(from + Fragments.Largest, message.Length)]).Written);
        }
    }

    void SendValues()
    {
        foreach (var written in changed)
        {
            if (!written.HasUnsent) continue;
            written.HasUnsent = false;
            if (!written.IsSpawned) continue;
            var count = 0;
            foreach (var component in written.Components)
                foreach (var value in component.Values)
                    if (value.Unsent) count++;
            Scratch.Clear().Byte((byte)MessageKind.Values).Packed(written.Id).Byte((byte)count);
            foreach (var component in written.Components)
                for (var i = 0; i < component.Values.Count; i++)
                {
                    if (!component.Values[i].Unsent) continue;
                    component.Values[i].Unsent = false;
                    component.Values[i].Write(Scratch.Byte(component.Index).Byte((byte)i));
                }
            foreach (var client in written.Observers.Values)
                if (!client.Leaving) Post(client, Scratch.Written);
        }
        changed.Clear();
    }

    /// The places of all that stands still, too: a lost last one would leave somebody beside where he is.
    void SendPlaces()
    {
        var clock = Network.App.Clock;
        nextPlaces = Math.Max(nextPlaces + PlacesInterval, clock.FrameTime);
        // Not the frame's own time: between two steps nobody has moved, and a walk would look uneven.
        var moment = (uint)(long)Math.Round(clock.StepTime * 1000);
        foreach (var client in admitted)
        {
            if (client.Leaving) continue;
            Scratch.Clear();
            foreach (var each in Network.Objects.All)
            {
                if (each.Place is null || !each.Observers.ContainsKey(client.Id)) continue;
                if (Scratch.Length + LargestPlace > ITransport.LargestMotion) Leave(client);
                if (Scratch.Length == 0) Scratch.Byte((byte)MessageKind.Places).UInt32(moment);
                var at = each.SceneObject.Position;
                Scratch.Packed(each.Id).Float(at.X).Float(at.Y);
            }
            if (Scratch.Length > 0) Leave(client);
        }

        void Leave(RemoteClient client)
        {
            Transport.Send(client.Link, Channel.Motion, Scratch.Written);
            Scratch.Clear();
        }
    }

    void CheckQueue(RemoteClient client)
    {
        if (client.Leaving || Transport.WaitingBytes(client.Link) + client.WaitingBytes <= Network.Settings.QueueLimit) return;
        Counters.Count(Drop.QueueFull);
        Kick(client.Id, "");
    }
}
