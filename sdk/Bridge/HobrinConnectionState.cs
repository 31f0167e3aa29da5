namespace Hobrin;

public enum HobrinConnectionState
{
    /// Never started, or stopped.
    Disconnected = 0,
    /// Starting, or waiting for the runtime's hello.
    Connecting = 1,
    Connected = 2,
    /// The session failed; the client's last error says why.
    Error = 3,
}
