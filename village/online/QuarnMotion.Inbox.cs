/*
 * Buffers a guest's numbered inputs and hands them out tick by tick. Offer checks a packet and
 * files its inputs in a ring, ReadTick decides how many steps a tick gets, and Consume picks each
 * one. What waits lies between ack and latest, and a slot counts only if its seq matches. ReadTick
 * has to run on empty ticks too, since these build the credit.
 */
namespace Pelmora.Village;

public static partial class QuarnMotion
{
    /// One guest's inputs on the room server. A tick without input earns a credit that later ones may spend, so nobody
    /// ever gets more steps than ticks have passed.
    public sealed class Inbox
    {
        const int MostQuiet = 36, MostAhead = 512, MostGuesses = 2;
        readonly Input[] ring = new Input[History];
        Axis prior;
        int guessed, quietTicks;
        float previousSpeed;

        /// The last input handed out, and the highest one received.
        public int ack { get; private set; }
        public int latest { get; private set; }

        /// How long the last input waited here, in ms; -1 when it was a guess.
        public float residenceMs { get; private set; } = -1;
        public int unspentTicks { get; private set; }

        public bool Offer(ReadOnlySpan<byte> b, int epoch, double now)
        {
            if (b.Length < InputHeader + 2 || b[0] != Version || GetInt(b, 6) != epoch) return false;
            var (seq, count) = (GetInt(b, 1), (int)b[5]);
            if (seq > int.MaxValue - History || seq <= ack) return false;
            if (count is 0 or > RecoveryHistory || seq < count || b.Length != InputHeader + 2 * count) return false;
            // The first packet starts just before its oldest input: seq 40 with 4 inputs gives ack
            // 36, so 37 is next.
            if (latest == 0) ack = seq - count;
            else if (seq > (long)latest + MostAhead) return false;
            for (var i = seq - count + 1; i <= seq; i++)
            {
                // Packets repeat inputs, so one already held keeps its first arrival time, on
                // which residenceMs rests.
                if (i <= ack || i <= latest - History || ring[i % History].seq == i) continue;
                var at = InputHeader + 2 * (seq - i);
                ring[i % History] = new(i, new((sbyte)b[at], (sbyte)b[at + 1]), default, 0, now);
            }
            latest = Math.Max(latest, seq);
            return true;
        }

        /// The inputs for one tick; returns how many.
        public int ReadTick(Span<Axis> steps, float speed, double now)
        {
            if (speed <= 0 || speed != previousSpeed) unspentTicks = 0;
            previousSpeed = speed;
            if (ack >= latest)
            {
                quietTicks = Math.Min(quietTicks + 1, MostQuiet);
                if (quietTicks == MostQuiet) unspentTicks = 0;
                else if (speed > 0 && latest > 0) unspentTicks = Math.Min(MaxDeferredTicks, unspentTicks + 1);
                return 0;
            }
            quietTicks = 0;
            // One step is the tick's own, up to two more are paid from credit: 5 unspent ticks
            // allow 3 steps and leave 3, or none once no input waits.
            var (wanted, read) = (Math.Min(unspentTicks, MaxStepsPerTick - 1) + 1, 0);
            while (read < wanted && ack < latest) steps[read++] = Consume(now, unspentTicks);
            unspentTicks = ack == latest ? 0 : Math.Max(0, unspentTicks - read + 1);
            return read;
        }

        public Axis Consume(double now, int deferred)
        {
            if (ack >= latest) return default;
            var pending = latest - ack;
            if (prior.IsNone)
                while (pending >= 2 && ring[(ack + 1) % History] is var idle && idle.seq == ack + 1 && idle.axis.IsNone)
                {
                    ack++;
                    pending--;
                }
            // Too long a backlog is cut: with deferred 0, ack 10 and latest 17, ack goes to 15, so
            // 11 to 14 are never handed out.
            ack = pending > deferred + 6 ? latest - deferred - 2 : ack + 1;
            ref var next = ref ring[ack % History];
            if (next.seq == ack)
            {
                prior = next.axis;
                guessed = 0;
                residenceMs = (float)Math.Max(0, (now - next.at) * 1000);
                return prior;
            }
            residenceMs = -1;
            // A lost input repeats the last direction, twice in a row at most, then counts as
            // standing still.
            return ++guessed <= MostGuesses ? prior : default;
        }
    }
}
