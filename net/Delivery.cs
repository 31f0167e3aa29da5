namespace Pelmora.Net;

public enum Delivery
{
    /// All of them, in order.
    Reliable,

    /// May come late, twice or never.
    Unreliable,

    /// Late ones are dropped.
    UnreliableSequenced,
}
