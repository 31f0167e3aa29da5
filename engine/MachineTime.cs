using System.Diagnostics;

namespace Pelmora.Engine;

public sealed class MachineTime : TimeSource
{
    public override long Ticks => Stopwatch.GetTimestamp();
    public override long UtcMs => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
    public override void Sleep(TimeSpan time, WaitHandle wake) => wake.WaitOne(time);
}
