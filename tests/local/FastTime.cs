namespace Pelmora.Local;

/// A minute passes in two seconds.
class FastTime : TimeProvider
{
    const int Speed = 30;

    public override long GetTimestamp() => base.GetTimestamp() * Speed;

    public override ITimer CreateTimer(TimerCallback callback, object? state, TimeSpan dueTime, TimeSpan period) =>
        base.CreateTimer(callback, state, dueTime > TimeSpan.Zero ? dueTime / Speed : dueTime, period);
}

/// Its timers run as fast, but the clock stands until the test moves it.
sealed class StandingTime : FastTime
{
    long now;

    public override long GetTimestamp() => Volatile.Read(ref now);
    public void Move(int seconds) => Interlocked.Add(ref now, seconds * TimestampFrequency);
}
