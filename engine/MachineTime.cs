using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Pelmora.Engine;

public sealed class MachineTime : TimeSource
{
    /// Else Windows wakes a program without a window up to a frame too late.
    static MachineTime()
    {
        if (OperatingSystem.IsWindows()) _ = WakeWithin(milliseconds: 1);
    }

    public override long Ticks => Stopwatch.GetTimestamp();
    public override long UtcMs => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
    public override void Sleep(TimeSpan time, WaitHandle wake) => wake.WaitOne(time);

    [DllImport("winmm", EntryPoint = "timeBeginPeriod")]
    static extern uint WakeWithin(uint milliseconds);
}
