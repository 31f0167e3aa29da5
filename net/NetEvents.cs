namespace Pelmora.Net;

public enum LinkEvent { Connect, Disconnect, Failure }

/// How a link ended.
public enum LinkEnd
{
    None,

    /// The other side went by itself.
    Left,

    /// The server closed it.
    Kicked,

    /// The server did not let the client in.
    Refused,

    /// Nothing was heard any more.
    Silent,

    /// Nobody answered.
    Unreachable,
}

public enum SceneEvent { LoadStarted, LoadCompleted }
