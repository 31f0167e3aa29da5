namespace Pelmora.Village;

/// The state of one open bench.
public sealed class WorkProgress
{
    /// None while it is closed.
    public Worksite? bench;

    /// The instruction sheet is open.
    public bool workHelp;
    public double workAge;

    /// What the last piece brought, shown until then.
    public string? workNotice;
    public double noticeUntil;
}
