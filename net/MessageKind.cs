namespace Pelmora.Net;

/// The first byte of every message.
enum MessageKind : byte
{
    Welcome = 1,
    Scene = 2,
    Spawn = 3,
    Despawn = 4,
    Values = 5,
    Call = 6,
    Named = 8,
    Places = 9,
    Fragment = 10,
}
