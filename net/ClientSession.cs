/*
 * Follows a server over a single link and applies what it sends to the network's objects. After
 * Opened the link only carries bytes; the session counts as admitted when Handle gets a Welcome on
 * the Stream channel and Enter sets Welcomed. From then on Handle passes each message to the
 * method for its kind, with one reader going along by reference so that every step reads on where
 * the last stopped. Outgoing reliable calls gather in a buffer until Send, which NetLoop runs near
 * the frame's end. Closed ends the session and works out which events to tell.
 */
using System.Numerics;

namespace Pelmora.Net;

/// The side that follows a server.
sealed class ClientSession(Network network, ITransport transport) : Session(network, transport)
{
    /// <summary>
    /// Limit in bytes for the early list, kind and name included. Named messages of 49,161 bytes,
    /// the most that Largest gives for them, fit 21 times.
    /// </summary>
    const int MostEarly = 1_048_576;

    readonly Gathered stream = new();
    readonly Fragments fragments = new(network.Counters);
    readonly PlaceClock clock = new();
    readonly List<Replicated> taken = [];

    /// Named messages that overtook the welcome.
    readonly List<byte[]> early = [];
    /// <summary>
    /// Enter clears the list but not this sum, which is not read once Welcomed is true.
    /// </summary>
    int earlyBytes;
    int link;
    /// <summary>
    /// Says whether link holds a real number. It stays true after the end, so Closed can tell a
    /// lost link from one that never stood.
    /// </summary>
    bool open;

    public bool Welcomed { get; private set; }

    /// <summary>
    /// The client number plays no part: the only link here leads to the server.
    /// </summary>
    public override ulong RoundTripMs(ulong client) => open ? (ulong)Transport.RoundTripMs(link) : 0;

    protected override void Opened(int opened)
    {
        if (Ended) return;
        link = opened;
        open = true;
        Network.Tell(LinkEvent.Connect, 0);
    }

    public override void PreUpdate()
    {
        // One pair of time values serves all objects, so their places are shown for the same
        // moment. TakePlaces feeds this clock.
        var (ms, part) = clock.Shown(Network.App.Clock.FrameTime);
        foreach (var each in Network.Objects.All) each.Place?.Show(ms, part);
    }

    public override void Send()
    {
        if (open) SendRest();
    }

    /// <summary>
    /// Ended, LastDisconnect and DisconnectReason are set before the first event, so handlers can
    /// read them and a call that leads back here returns at once. An Unreachable attempt tells only
    /// of the failure; a link that opened and fell silent before the welcome tells Disconnect and
    /// then the failure.
    /// </summary>
    protected override void Closed(int closed, LinkEnd end, string reason)
    {
        if (Ended) return;
        Ended = true;
        // The transport cannot tell why the server closed, so the welcome decides: Left before it
        // becomes Refused, after it Kicked. Silent and Unreachable stay as they are.
        Network.LastDisconnect = end is LinkEnd.Left or LinkEnd.Kicked ? Welcomed ? LinkEnd.Kicked : LinkEnd.Refused : end;
        Network.DisconnectReason = reason.Length > 0 ? reason : null;
        if (open || Network.LastDisconnect == LinkEnd.Refused) Network.Tell(LinkEvent.Disconnect, 0);
        // A refusal counts as a disconnect, not as a failure, though this client was never among
        // the connected.
        if (Welcomed || Network.LastDisconnect == LinkEnd.Refused)
        {
            Connected.Clear();
            Network.TellDisconnected(Network.LocalClientId);
        }
        else
        {
            Network.Tell(LinkEvent.Failure, 0);
            Network.TellFailure();
        }
        Network.Finish(this);
    }

    public override void Despawn(NetObject leaving)
    {
        if (!leaving.Leave()) return;
        Network.Objects.Remove(leaving);
        if (Network.LocalPlayerObject == leaving) Network.LocalPlayerObject = null;
    }

    /// <summary>
    /// Reliable calls wait in the buffer for the end of the frame, others go to the transport at
    /// once. Both unreliable deliveries share the limit of the Motion channel, 1,176 bytes, though
    /// Loose would carry 1,179.
    /// </summary>
    public override void SendCall(Call call, ReadOnlySpan<byte> message)
    {
        if (call.Way != CallWay.ToServer || !call.Object.IsOwner) Network.Complain($"This client may not make that call of {call.Object.SceneObject.Name}.");
        else if (message.Length > (call.Delivery == Delivery.Reliable ? LargestCallToServer : ITransport.LargestMotion))
            Network.Complain($"A call of {call.Object.SceneObject.Name} is too large.");
        else if (call.Delivery == Delivery.Reliable) stream.Add(message, Transport, link);
        else Transport.Send(link, call.Delivery == Delivery.Unreliable ? Channel.Loose : Channel.Motion, message);
    }

    /// <summary>
    /// Goes to the transport at once and past the gathered calls, so its order against them is not
    /// kept. Both unreliable deliveries use Motion, which drops late messages.
    /// </summary>
    public override void SendNamed(uint name, ulong client, ReadOnlySpan<byte> data, Delivery delivery)
    {
        if (!Welcomed || client != 0) return;
        // The reliable limit counts the data alone; the unreliable one leaves room for kind and
        // name, 1,176 - 5 = 1,171 bytes.
        if (data.Length > (delivery == Delivery.Reliable ? NetMessages.LargestToServer : ITransport.LargestMotion - NetMessages.Header))
            Network.Complain("A named message to the server is too large.");
        else
            Transport.Send(link, delivery == Delivery.Reliable ? Channel.Bulk : Channel.Motion,
                Scratch.Clear().Byte((byte)MessageKind.Named).UInt32(name).Raw(data).Written);
    }

    protected override void SendRest()
    {
        // Must come before the flush, or the gathered calls would miss it.
        stream.Send(Transport, link);
        Transport.Flush();
    }

    /// <summary>
    /// LargestToClient counts only the data of a named message, so the five bytes of kind and name
    /// are added.
    /// </summary>
    protected override int Largest(MessageKind kind) => kind == MessageKind.Named ? NetMessages.LargestToClient + NetMessages.Header : LargestCallToClient;

    protected override void Handle(int from, Channel channel, MessageKind kind, ReadOnlySpan<byte> message)
    {
        var reader = new NetReader(message[1..]);
        // Stream and Bulk keep order each for itself, so a named message can arrive before the
        // welcome. It is kept for Enter; anything else is counted and dropped.
        if (!Welcomed)
        {
            if (kind == MessageKind.Welcome && channel == Channel.Stream) Enter(ref reader);
            else if (kind == MessageKind.Named && channel == Channel.Bulk && earlyBytes + message.Length <= MostEarly)
            {
                // The span cannot be stored, hence the copy. It still begins with the kind byte,
                // which Enter skips.
                early.Add(message.ToArray());
                earlyBytes += message.Length;
            }
            else Counters.Count(Drop.NotAdmitted);
            return;
        }
        // Kinds that build or change objects count only on Stream, where their order holds. On
        // another channel they fall through to the default and are counted as unknown.
        switch (kind)
        {
            case MessageKind.Scene when channel == Channel.Stream: LoadScene(ref reader); break;
            case MessageKind.Spawn when channel == Channel.Stream: Spawn(ref reader); break;
            case MessageKind.Despawn when channel == Channel.Stream:
                if (Find(ref reader) is { } gone) Despawn(gone);
                break;
            case MessageKind.Values when channel == Channel.Stream:
                if (Find(ref reader) is { } written) TakeValues(written, ref reader);
                break;
            case MessageKind.Call:
                if (Find(ref reader) is { } called) Run(called, CallWay.ToOwner, 0, ref reader);
                break;
            case MessageKind.Named: Network.Messages.Take(0, ref reader); break;
            case MessageKind.Places: TakePlaces(ref reader); break;
            // The guard itself stores the fragment and is true only when the message is complete.
            case MessageKind.Fragment when fragments.Take(ref reader, Network.App.Clock.FrameTime, out var whole):
                // Only a call may come in fragments, so a fragment inside a fragment cannot start
                // a further round.
                if (whole[0] == (byte)MessageKind.Call) Handle(from, Channel.Loose, MessageKind.Call, whole);
                else Counters.Count(Drop.UnknownKind);
                break;
            // Catches fragments that completed nothing; without it each would be counted as an
            // unknown kind.
            case MessageKind.Fragment: break;
            default: Counters.Count(Drop.UnknownKind); break;
        }
    }

    void Enter(ref NetReader message)
    {
        if (!message.UInt64(out var id))
        {
            Counters.Count(Drop.Malformed);
            return;
        }
        // Set before anybody is told, so a handler of the connect event can already send named
        // messages.
        Welcomed = true;
        Network.LocalClientId = id;
        Connected.Add(id);
        Network.TellConnected(id);
        foreach (var waiting in early)
        {
            // A handler may have ended the session; the messages left are then discarded.
            if (Ended) break;
            var reader = new NetReader(waiting.AsSpan(1));
            Network.Messages.Take(0, ref reader);
        }
        early.Clear();
    }

    /// A scene is built within this call, so the stream waits for it by itself.
    void LoadScene(ref NetReader message)
    {
        // The name must pass MayLoad before anything is loaded or told.
        if (!message.Text(out var name)) Counters.Count(Drop.Malformed);
        else if (!Network.MayLoad(name)) Counters.Count(Drop.UnknownScene);
        else
        {
            Network.Tell(SceneEvent.LoadStarted, name);
            Network.App.Scenes.Load(name, onTop: true);
            Network.LoadedScene = Network.App.Scenes.Open.LastOrDefault(each => each.Name == name);
            Network.Tell(SceneEvent.LoadCompleted, name);
        }
    }

    /// <summary>
    /// Values follow the position without count or names, in the order of the components and their
    /// declarations. Both sides must therefore declare the same, or every later value is misread.
    /// </summary>
    void Spawn(ref NetReader message)
    {
        // One NaN or infinity makes the whole sum not finite, so a single test covers three
        // numbers. An id already in use counts as malformed too.
        if (!message.Packed(out var id) || !message.Text(out var template) || !message.Bool(out var isPlayer)
            || !message.Packed(out var owner) || !message.Vector3(out var at) || !float.IsFinite(at.X + at.Y + at.Z) || Network.Objects.Find(id) is not null)
        {
            Counters.Count(Drop.Malformed);
            return;
        }
        if (Network.Templates.TryMake(template, at, Quaternion.Identity) is not { } made)
        {
            Counters.Count(Drop.UnknownTemplate);
            return;
        }
        made.Number();
        foreach (var component in made.Components)
            foreach (var value in component.Values)
            {
                if (value.Read(ref message))
                {
                    value.Tell(silently: true);
                    continue;
                }
                Counters.Count(Drop.Malformed);
                // The object has no id yet and is not in Objects, so taking it away here leaves
                // the id free and no spawn is told.
                made.SceneObject.Active = false;
                made.SceneObject.Destroy();
                return;
            }
        made.Enter(id, owner, isPlayer);
        Network.Objects.Add(made);
        if (isPlayer && owner == Network.LocalClientId) Network.LocalPlayerObject = made;
        // Comes last, so that handlers find the object by its id and LocalPlayerObject is already
        // set.
        made.TellSpawned();
    }

    /// All values of a message are in before anybody hears of the first.
    void TakeValues(NetObject target, ref NetReader message)
    {
        if (!message.Byte(out var count)) count = 0;
        taken.Clear();
        for (; count > 0; count--)
        {
            // The bounds are tested before the lists are indexed, so the order of these conditions
            // matters.
            if (!message.Byte(out var component) || !message.Byte(out var number) || component >= target.Components.Count
                || number >= target.Components[component].Values.Count || !target.Components[component].Values[number].Read(ref message))
            {
                Counters.Count(Drop.Malformed);
                // Where the next value begins is unknown after a failed read. If the second of
                // three fails, the first stays and is told, the third is lost.
                break;
            }
            taken.Add(target.Components[component].Values[number]);
        }
        for (var i = 0; i < taken.Count; i++)
        {
            // Caught one by one, so a failing handler does not keep the other values from being
            // told.
            try { taken[i].Tell(silently: false); }
            catch (Exception error) { Network.App.Log.Exception(error); }
        }
    }

    void TakePlaces(ref NetReader message)
    {
        if (!message.UInt32(out var ms))
        {
            Counters.Count(Drop.Malformed);
            return;
        }
        clock.Heard(ms, Network.App.Clock.FrameTime);
        // There is no count: entries run to the end of the message. A bad one ends the loop, and
        // those before it stand.
        while (!message.AtEnd)
        {
            if (!message.Packed(out var id) || !message.Vector2(out var at) || !float.IsFinite(at.X + at.Y))
            {
                Counters.Count(Drop.Malformed);
                return;
            }
            // An unknown id is passed over uncounted; its position has been read, so the next
            // entry is still found.
            Network.Objects.Find(id)?.Place?.Take(ms, at);
        }
    }

    /// The object may be on its way, or gone: that is normal.
    NetObject? Find(ref NetReader message)
    {
        if (!message.Packed(out var id))
        {
            Counters.Count(Drop.Malformed);
            return null;
        }
        var found = Network.Objects.Find(id);
        if (found is null) Counters.Count(Drop.UnknownObject);
        return found;
    }
}
