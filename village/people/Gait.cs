namespace Pelmora.Village;

/// The clips of one way to move, by facing.
public sealed class Gait
{
    public static readonly Gait Idle = new(NetIdle), Walk = new(NetWalk), Run = new(NetRun), Lunge = new("Lunge"), Warm = new("Warm"), Cold = new("Cold");

    readonly string[] clips;

    Gait(string[] clips) => this.clips = clips;
    public Gait(string name) => clips = [name + "North", name + "East", name + "South", name + "West"];

    /// Any other word than the first three means west.
    public string Of(string facing) => clips[facing switch { "North" => 0, "East" => 1, "South" => 2, _ => 3 }];
}
