namespace Pelmora.Net;

/// A client as its server sees it.
sealed class RemoteClient(int link, ulong id, double since)
{
    public int Link => link;
    public ulong Id => id;

    /// When it knocked.
    public double Since => since;
    public ApprovalResponse Response { get; set; } = new();

    public bool Admitted { get; set; }

    /// Closed by us; its callbacks come with the next frame.
    public bool Leaving { get; set; }
    public LinkEnd End { get; set; }

    public NetObject? PlayerObject { get; set; }
    public Gathered Stream { get; } = new();

    /// Reliable calls to objects that the client owns but does not have yet.
    public List<(NetObject Target, byte[] Message)> Waiting { get; } = [];
    public int WaitingBytes { get; set; }
    public ushort LastSplit { get; set; }
}
