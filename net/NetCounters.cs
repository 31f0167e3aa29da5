namespace Pelmora.Net;

/// Why something was dropped without a word.
public enum Drop
{
    Malformed,
    TooLarge,
    UnknownKind,
    UnknownObject,
    UnknownCall,
    UnknownMessage,
    UnknownTemplate,
    UnknownScene,

    /// A call from somebody who does not own the object.
    NotOwner,

    /// Something from a client that has not been let in, or that was sent away.
    NotAdmitted,
    WrongProtocol,
    TooManyWaiting,
    PendingTooLong,

    /// Far more than anybody plays with; the client was thrown out.
    Flood,

    /// A client that took in less than it was sent, and was disconnected.
    QueueFull,

    /// A large unreliable message of which a part was missing.
    FragmentMissing,

    /// Sent for an object that was no longer, or not yet, there.
    NotSpawned,

    /// An encrypted client that knocked at a server without certificate: the usual set-up mistake.
    EncryptedOnPlain,
    BadRecord,
    HandshakeFailed,
}

/// How often what was dropped.
public sealed class NetCounters
{
    readonly long[] drops = new long[Enum.GetValues<Drop>().Length];

    public long this[Drop reason] => Interlocked.Read(ref drops[(int)reason]);

    internal void Count(Drop reason) => Interlocked.Increment(ref drops[(int)reason]);
}
