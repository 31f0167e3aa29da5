/*
 * Connects the session to the network: names the messages, registers their handlers while the
 * network listens and frames protobuf messages for the wire. OnUpdate compares
 * `manager.IsListening` with `registered` and calls Register or Unregister when they differ.
 * Unregister and Disconnected also clear the state that the server's and the spectator's halves
 * keep. Send and TryRead are the two ends of one format, a four-byte little-endian length followed
 * by the message.
 */
using System.Buffers.Binary;
using System.Diagnostics.CodeAnalysis;
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// Carries views of a social match to its spectators, on both sides. It sits beside the network.
public sealed partial class BroadcastSession : Component
{
    public const string ViewMessage = "hobrin.broadcast.view.v1";
    public const string ReceiptMessage = "hobrin.broadcast.received.v1";
    public const string PresentedMessage = "hobrin.broadcast.presented.v1";
    public const string SelectMessage = "hobrin.broadcast.select.v1";
    public const string ResultMessage = "hobrin.broadcast.result.v1";
    public const int MaxBytes = 49_152;
    const int MostAckBytes = 8192, MostCommandBytes = 1024, LengthBytes = 4;

    Network manager = null!;
    MatchSession? match;
    bool registered;
    byte[] buffer = [];

    /// <summary>
    /// Looked up again at each use until a match is found, and kept from then on.
    /// </summary>
    MatchSession? Match => match ??= SceneObject.Get<MatchSession>();
    double RealTime => App.Clock.RealTime;

    /// <summary>
    /// Must sit on the network's own scene object, because OnWake looks for the Network there and
    /// throws without it.
    /// </summary>
    public static BroadcastSession Ensure(Network manager) =>
        manager.SceneObject.Get<BroadcastSession>() ?? manager.SceneObject.Add<BroadcastSession>();

    protected override void OnWake()
    {
        manager = SceneObject.Get<Network>() ?? throw new InvalidOperationException("A broadcast needs a network beside it.");
        if (Match is { } session) session.Observing += Expect;
    }

    protected override void OnUpdate()
    {
        if (manager.IsListening && !registered) Register();
        else if (!manager.IsListening && registered) Unregister();
        // Clears a stale frame at each update, so readers of Presented need not check its age
        // themselves.
        if (!PresentedFresh) Presented = null;
    }

    protected override void OnDestroy() => Unregister();

    void Register()
    {
        registered = true;
        var messages = manager.Messages;
        messages.Register(ViewMessage, TakeView);
        messages.Register(ReceiptMessage, TakeReceipt);
        messages.Register(PresentedMessage, TakePresented);
        messages.Register(SelectMessage, TakeSelection);
        messages.Register(ResultMessage, TakeResult);
        manager.ClientDisconnected += Disconnected;
    }

    void Unregister()
    {
        // Lets OnDestroy call this even when OnUpdate has already unregistered or nothing was ever
        // registered.
        if (!registered) return;
        registered = false;
        manager.ClientDisconnected -= Disconnected;
        foreach (var name in (string[])[ViewMessage, ReceiptMessage, PresentedMessage, SelectMessage, ResultMessage]) manager.Messages.Unregister(name);
        projectors.Clear();
        transports.Clear();
        requestAt.Clear();
        (Received, Presented) = (null, null);
    }

    public void Disconnected(ulong client)
    {
        projectors.Remove(client);
        transports.Remove(client);
        requestAt.Remove(client);
        // On a plain client this is its own departure. Without ExpectedScope, TakeView ignores
        // views until Expect is called again.
        if (!manager.IsServer && client == manager.LocalClientId) (Received, Presented, ExpectedScope) = (null, null, null);
    }

    void Send(string name, ulong recipient, IMessage value)
    {
        var size = value.CalculateSize();
        // A message above the limit is dropped without a word. The check also keeps Frame within
        // the largest buffer it can make.
        if (size <= MaxBytes) manager.Messages.Send(name, recipient, Frame(value, size), Delivery.Reliable);
    }

    /// The length and the message, valid until the next one.
    ReadOnlySpan<byte> Frame(IMessage value, int size)
    {
        // Grows to twice the need, up to 49,156 bytes. A size of 1,000 makes a buffer of 2,008; a
        // size of 30,000 reaches the cap, which still holds any message up to MaxBytes. Callers
        // must check the size first.
        if (buffer.Length < LengthBytes + size) buffer = new byte[Math.Min(LengthBytes + MaxBytes, 2 * (LengthBytes + size))];
        BinaryPrimitives.WriteInt32LittleEndian(buffer, size);
        value.WriteTo(buffer.AsSpan(LengthBytes, size));
        return buffer.AsSpan(0, LengthBytes + size);
    }

    static bool TryRead<T>(ReadOnlySpan<byte> data, int most, MessageParser<T> parser, [NotNullWhen(true)] out T? value) where T : class, IMessage<T>
    {
        value = null;
        // At least one byte must follow the length, so an empty message is refused too.
        if (data.Length <= LengthBytes) return false;
        var size = BinaryPrimitives.ReadInt32LittleEndian(data);
        // The stated length must fit exactly: 104 bytes of data must say 100. A negative length
        // fails the second test, and `most` bounds the work before anything is parsed.
        if (size > most || size != data.Length - LengthBytes) return false;
        try { value = parser.ParseFrom(data[LengthBytes..]); }
        catch (InvalidProtocolBufferException) { return false; }
        return true;
    }
}
