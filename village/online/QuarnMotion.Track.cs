/*
 * Smooths the motion of others out of packets that arrive unevenly. Playout.Receive estimates from
 * arrival times when tick 0 was on the guest's clock, and At turns the present into a slightly
 * earlier, fractional tick. Track.Sample blends the two poses around a fractional tick; it relies
 * on Push keeping them in rising tick order.
 */
namespace Pelmora.Village;

public static partial class QuarnMotion
{
    /// The last poses of somebody else, between which a guest draws.
    public sealed class Track
    {
        const int Slots = 12;
        const float Jump = 32, FastestTick = 6;
        readonly Pose[] samples = new Pose[Slots];
        int head;

        public int count { get; private set; }

        public void Push(in Pose p)
        {
            if (count > 0 && samples[head].tick >= p.tick) return;
            // A leap of more than 32 drops the older poses, so that nobody is drawn gliding across
            // it.
            if (count > 0 && Vector2.DistanceSquared(p.at, samples[head].at) > Jump * Jump) count = 0;
            head = (head + 1) % Slots;
            samples[head] = p;
            count = Math.Min(count + 1, Slots);
        }

        /// At most one tick past the newest pose.
        public bool Sample(double tick, out Pose result)
        {
            result = default;
            if (count == 0) return false;
            result = samples[head];
            for (var back = 1; back < count; back++)
            {
                var older = samples[(head - back + Slots) % Slots];
                if (tick < older.tick)
                {
                    result = older;
                    continue;
                }
                var between = result.tick - older.tick;
                // Between ticks 10 and 14, tick 11 gives a share of 0.25; a share above 1 occurs
                // only past the newest pose.
                var share = (tick - older.tick) / between;
                if (share <= 1) result.at = older.at + (result.at - older.at) * (float)Math.Clamp(share, 0, 1);
                else if (result.moving)
                {
                    var velocity = (result.at - older.at) / between;
                    if (velocity.Length() > FastestTick) velocity = Vector2.Normalize(velocity) * FastestTick;
                    result.at += velocity * (float)Math.Clamp(tick - result.tick, 0, 1);
                }
                break;
            }
            return true;
        }
    }

    /// Turns a guest's time into the server's tick to show: as late as the line's unrest asks for, and never in jumps.
    public sealed class Playout
    {
        bool initialized;
        double anchor, previousArrival, jitter;
        int last;

        /// <summary>
        /// Without jitter this is 1.15 ticks, with a jitter of 1 it is 2.95, and from 1.525 on it
        /// stays at 4.
        /// </summary>
        public double DelayTicks => Math.Clamp(2 * jitter + 0.95, 1.15, 4);
        public double At(double now) => (now - anchor) * Hz - DelayTicks;

        /// False when a newer packet has already been taken.
        public bool Receive(int tick, double now)
        {
            if (initialized && tick <= last) return false;
            var own = now - (double)tick / Hz;
            if (initialized && now - previousArrival <= 1)
            {
                jitter += (Math.Abs((now - previousArrival) * Hz - (tick - last)) - jitter) * 0.1;
                // The anchor may move 12 ms earlier but only 1 ms later per packet, so a delayed
                // packet hardly holds back the shown time.
                anchor += Math.Clamp((own - anchor) * 0.08, -0.012, 0.001);
            }
            else (anchor, jitter, initialized) = (own, 0, true);
            (previousArrival, last) = (now, tick);
            return true;
        }
    }
}
