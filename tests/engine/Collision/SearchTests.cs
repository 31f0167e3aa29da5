using System.Numerics;

namespace Pelmora.Engine.Collision;

/// The world against plain measures of each thing alone. Many places lie on whole and half units, where its cells meet.
public class SearchTests
{
    const float Exact = 0.0005f;

    readonly SeededRandom random = new(5);

    float Any(float most) => random.Next(2) == 0 ? random.Next((int)(-2 * most), (int)(2 * most) + 1) / 2f : (float)(random.NextDouble() * 2 - 1) * most;

    /// How near a line comes to the middle of a circle.
    static double Distance(Vector2 from, Vector2 to, Vector2 middle)
    {
        var (x, y, dx, dy) = ((double)middle.X - from.X, (double)middle.Y - from.Y, (double)to.X - from.X, (double)to.Y - from.Y);
        var share = dx == 0 && dy == 0 ? 0 : Math.Clamp((x * dx + y * dy) / (dx * dx + dy * dy), 0, 1);
        return Math.Sqrt((x - share * dx) * (x - share * dx) + (y - share * dy) * (y - share * dy));
    }

    static bool Crosses(Vector2 from, Vector2 to, Vector2 middle, double halfWidth, double halfHeight)
    {
        double first = 0, last = 1;
        return Narrow((double)from.X - middle.X, (double)to.X - from.X, halfWidth) && Narrow((double)from.Y - middle.Y, (double)to.Y - from.Y, halfHeight);

        bool Narrow(double start, double way, double half)
        {
            if (way == 0) return Math.Abs(start) <= half;
            var (one, other) = ((-half - start) / way, (half - start) / way);
            (first, last) = (Math.Max(first, Math.Min(one, other)), Math.Min(last, Math.Max(one, other)));
            return first <= last;
        }
    }

    [Fact]
    public void NothingIsOverlookedAndNothingInvented()
    {
        var hits = new Hit[64];
        for (var round = 0; round < 15; round++)
        {
            using var test = new TestApp();
            var things = new List<(Collider Collider, Vector2 At, Vector2 Half)>();
            for (var i = 0; i < 40; i++)
            {
                var thing = test.Scene.Create("Thing");
                var at = new Vector2(Any(round % 5 == 0 ? 200 : 8), Any(8));
                var half = new Vector2(0.1f + MathF.Abs(Any(1)), 0.1f + MathF.Abs(Any(1)));
                thing.Position = new(at, 0);
                if (i % 2 == 0) things.Add((thing.Add<BoxCollider>(box => box.Size = 2 * half), at, half));
                else things.Add((thing.Add<CircleCollider>(circle => circle.Radius = half.X), at, new(half.X, 0)));
            }
            const float around = 0.3f;
            var ball = test.Scene.Create("Ball").Add<CapsuleCollider>(ball => (ball.Size, ball.IsTrigger) = (new(2 * around), true));

            for (var ask = 0; ask < 400; ask++)
            {
                Vector2 from = new(Any(10), Any(10)), to = ask % 7 == 0 ? new(Any(400), Any(400)) : new(Any(10), Any(10));
                if (ask % 5 == 0) to.X = from.X;
                Compare(test.App.Collision.LineCast(from, to, hits), 0);
                var way = to - from;
                if (way != Vector2.Zero) Compare(test.App.Collision.Sweep(ball, from, Vector2.Normalize(way), way.Length(), hits), around);

                void Compare(int count, float width)
                {
                    var met = hits[..count].Select(hit => hit.Collider).ToHashSet();
                    foreach (var (collider, at, half) in things)
                    {
                        if (collider is BoxCollider && width > 0) continue;
                        bool Touches(float slack) => collider is BoxCollider ? Crosses(from, to, at, half.X + slack, half.Y + slack) : Distance(from, to, at) <= half.X + width + slack;
                        if (Touches(-Exact)) Assert.True(met.Contains(collider), $"round {round}: from {from} to {to} overlooks {collider.GetType().Name} at {at}, {half}");
                        else if (!Touches(Exact)) Assert.False(met.Contains(collider), $"round {round}: from {from} to {to} invents {collider.GetType().Name} at {at}, {half}");
                    }
                }
            }
        }
    }
}
