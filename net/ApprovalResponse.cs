using System.Numerics;

namespace Pelmora.Net;

/// The answer to a client that wants in. While it is pending the client waits; it is read when it no longer is.
public sealed class ApprovalResponse
{
    public bool Approved { get; set; }
    public bool Pending { get; set; }

    /// Makes an object from the template `NetTemplates.Player`, owned by the client.
    public bool CreatePlayerObject { get; set; }
    public Vector3? Position { get; set; }
    public Quaternion? Rotation { get; set; }

    /// What a refused client is told.
    public string Reason { get; set; } = "";
}
