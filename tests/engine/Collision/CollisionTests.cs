/*
 * Checks the collision world through its queries (LineCast, Overlap, Sweep and Slide) and through
 * bodies that move as the app ticks. Place and its shorthands Box and Character put shapes into
 * the test's scene, and the queries write their answers into the shared hits buffer. Most expected
 * numbers follow from plain geometry; the random tests check general rules instead, with fixed
 * seeds so that a failure can be repeated.
 */
using System.Numerics;

namespace Pelmora.Engine.Collision;

public sealed class CollisionTests : IDisposable
{
    readonly TestApp test = new();
    /// <summary>
    /// Shared by the queries of a test: only the first entries, as many as the latest query
    /// returned, belong to its answer. Read them before asking again.
    /// </summary>
    readonly Hit[] hits = new Hit[128];

    CollisionWorld World => test.App.Collision;

    public void Dispose() => test.Dispose();

    /// <summary>
    /// The object is placed and turned before the collider is added, and the shape is set by the
    /// callback given to Add.
    /// </summary>
    T Place<T>(float x, float y, Action<T> shape, float degrees = 0) where T : Collider, new()
    {
        var thing = test.Scene.Create(typeof(T).Name);
        thing.Position = new(x, y, 0);
        thing.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, degrees * MathF.PI / 180);
        return thing.Add(shape);
    }

    BoxCollider Box(float x, float y, float width, float height, float degrees = 0) => Place<BoxCollider>(x, y, box => box.Size = new(width, height), degrees);

    /// <summary>
    /// The capsule has a radius of 0.2 and its centre lies 0.46 above the object's position, so a
    /// character at y = 0 reaches from 0.16 to 0.76.
    /// </summary>
    CapsuleCollider Character(float x, float y, BodyKind kind = BodyKind.Dynamic)
    {
        var capsule = Place<CapsuleCollider>(x, y, shape => (shape.Size, shape.Offset) = (new(0.4f, 0.6f), new(0, 0.46f)));
        capsule.SceneObject.Add<Body>(body => body.Kind = kind);
        return capsule;
    }

    static Vector2 At(Component thing) => new(thing.SceneObject.Position.X, thing.SceneObject.Position.Y);

    static void Near(Vector2 expected, Vector2 actual) => Assert.True(Vector2.Distance(expected, actual) < 0.0005f, $"expected {expected}, found {actual}");

    [Fact]
    public void LinesMeetEveryShapeWhereItBegins()
    {
        Box(3, 0, 2, 1);
        Box(7, 0, 1, 1, 45);
        Place<CircleCollider>(10, 0.3f, circle => circle.Radius = 0.5f);
        Place<CapsuleCollider>(13, 0.6f, capsule => capsule.Size = new(0.4f, 1.6f));
        Place<PolygonCollider>(16, 0, fork => fork.Contour = [new(0, 1), new(0, -1), new(1, -1), new(1, -0.5f), new(0.5f, 0), new(1, 0.5f), new(1, 1)]);
        Box(20, 2, 1, 1);
        Place<CircleCollider>(4, 0, trigger => trigger.IsTrigger = true);

        var count = World.LineCast(Vector2.Zero, new(30, 0), hits);

        // The tilted box begins half a diagonal before its centre. The circle lies 0.3 off the
        // line, so it is met 0.4 before its centre (0.5² - 0.3² = 0.4²). The capsule's straight
        // side reaches down to y = 0, hence 13 - 0.2. The box at y = 2 is missed and the trigger
        // is left out.
        float[] begins = [2, 7 - MathF.Sqrt(0.5f), 9.6f, 12.8f, 16];
        Assert.Equal(begins.Length, count);
        for (var i = 0; i < count; i++) Assert.Equal(begins[i], hits[i].Distance, 0.0005f);
        // From the circle's centre (10, 0.3) to the point met (9.6, 0) is (-0.4, -0.3), divided by
        // the radius 0.5.
        Near(new(-0.8f, -0.6f), hits[2].Normal);
        // From the bay of the fork its inner wall is nearest, though its bounds are all around.
        Assert.Equal(1, World.LineCast(new(16.9f, 0), new(16.2f, 0), hits));
        Assert.Equal(0.4f, hits[0].Distance, 0.0005f);
    }

    [Fact]
    public void StartInsideIsAHitAtNoDistance()
    {
        Box(0, 0, 2, 2);
        Place<CircleCollider>(0.5f, 0, circle => circle.Radius = 1);
        Assert.Equal(2, World.LineCast(Vector2.Zero, new(5, 0), hits));
        Assert.All(hits[..2], hit => Assert.Equal(0, hit.Distance));
        // A line without length has no direction, yet it must still find what its point lies in.
        Assert.Equal(2, World.LineCast(Vector2.Zero, Vector2.Zero, hits));
    }

    [Fact]
    public void FullBufferKeepsTheNearest()
    {
        // Placed from far to near, so that keeping the first four found would give the wrong ones.
        // The box at i + 1 begins half its width earlier, at i + 0.95.
        for (var i = 9; i >= 0; i--) Box(i + 1, 0, 0.1f, 1);
        Assert.Equal(4, World.LineCast(Vector2.Zero, new(20, 0), hits.AsSpan(0, 4)));
        for (var i = 0; i < 4; i++) Assert.Equal(i + 0.95f, hits[i].Distance, 0.0005f);
    }

    [Fact]
    public void AnswersFollowEveryChangeAtOnce()
    {
        int Seen() => World.LineCast(new(-50, 0), new(50, 0), hits);
        var parent = test.Scene.Create("Parent");
        var box = test.Scene.Create("Box", parent).Add<BoxCollider>(box => box.Size = new(1, 1));
        box.SceneObject.Position = new(3, 0, 0);
        Assert.Equal(1, Seen());
        parent.Position = new(0, 200, 0);
        Assert.Equal(0, Seen());
        Near(new(3, 200), box.Bounds.Center);
        // The box now has its centre at x = -37 and its left side at -37.5, which is 12.5 from the
        // start at -50. Widened to 3, it begins at -38.5, so 11.5.
        parent.Position = new(-40, 0.2f, 0);
        Assert.Equal(1, Seen());
        Assert.Equal(12.5f, hits[0].Distance, 0.0005f);
        box.Size = new(3, 1);
        Assert.Equal(1, Seen());
        Assert.Equal(11.5f, hits[0].Distance, 0.0005f);
        box.Enabled = false;
        Assert.Equal(0, Seen());
        box.Enabled = true;
        Assert.Equal(1, Seen());
        parent.Active = false;
        Assert.Equal(0, Seen());
        parent.Active = true;
        // Destroying takes effect with the tick: until then the box is still found, unlike one
        // that is disabled or inactive.
        box.SceneObject.Destroy();
        Assert.Equal(1, Seen());
        test.Tick();
        Assert.Equal(0, Seen());
    }

    /// Numbers that mean nothing spoil no answer, and what has them blocks nobody.
    [Fact]
    public void AnswersAreSoundAmongOddShapes()
    {
        var random = new Random(5);
        float[] odd = [0, -1, 1e-20f, 1e7f, 1e20f, -1e38f, float.NaN, float.PositiveInfinity, float.NegativeInfinity];
        // About one number in eight is odd, the rest lie between -5 and 5, so that sound shapes
        // stand among the spoilt ones.
        float Any() => random.Next(8) == 0 ? odd[random.Next(odd.Length)] : random.NextSingle() * 10 - 5;
        Vector2 Pair() => new(Any(), Any());

        for (var round = 0; round < 60; round++)
        {
            List<CapsuleCollider> characters = [];
            for (var i = 0; i < 5; i++)
            {
                Place<CircleCollider>(Any(), Any(), circle => (circle.Radius, circle.Offset) = (Any(), Pair()));
                Place<BoxCollider>(Any(), Any(), box => (box.Size, box.Offset) = (Pair(), Pair())).SceneObject.LocalScale = new(Pair(), 1);
                Place<PolygonCollider>(Any(), Any(), polygon => polygon.Contour = [Pair(), Pair(), Pair(), Pair()]);
                characters.Add(Place<CapsuleCollider>(Any(), Any(), capsule => (capsule.Size, capsule.Horizontal) = (Pair(), i % 2 == 0)));
                characters[^1].SceneObject.Add<Body>(body => body.Velocity = Pair());
            }
            for (var i = 0; i < 50; i++)
            {
                Check(World.LineCast(Pair(), Pair(), hits));
                Check(World.Overlap(Pair(), Any(), hits));
                var (y, x) = MathF.SinCos(i);
                Check(World.Sweep(characters[i % 5], Pair(), new(x, y), Any(), hits));
            }
            // This tick lets the bodies move with their odd velocities; the one after Destroy
            // clears the scene for the next round.
            test.Tick();
            foreach (var thing in test.Scene.Roots) thing.Destroy();
            test.Tick();
        }
        Assert.Equal("", test.Log);

        // No hits at all is a fair answer; those reported need a finite distance and a normal of
        // length 1.
        void Check(int count) =>
            Assert.All(hits[..count], hit => Assert.True(float.IsFinite(hit.Distance) && MathF.Abs(hit.Normal.Length() - 1) < 0.01f, hit.ToString()));
    }

    /// Each random movement is followed in small steps by a plain measure of its own.
    [Fact]
    public void SweepsStopWhereTheyTouch()
    {
        var random = new Random(7);
        float Any(float most) => (float)(random.NextDouble() * 2 - 1) * most;
        // The capsule stands far off, since Sweep takes its start as an argument and doesn't need
        // it to be there.
        var capsule = Place<CapsuleCollider>(100, 100, _ => { });
        for (var round = 0; round < 400; round++)
        {
            capsule.Size = new(0.2f + MathF.Abs(Any(0.6f)), 0.2f + MathF.Abs(Any(1)));
            capsule.Horizontal = round % 3 == 0;
            var size = new Vector2(0.1f + MathF.Abs(Any(3)), 0.1f + MathF.Abs(Any(1)));
            var turn = Any(180);
            var box = Box(Any(20), Any(20), size.X, size.Y, turn);
            var at = box.Bounds.Center;
            var from = at + new Vector2(Any(4), Any(4));
            // Aimed at a point near the middle of the box, so that many rounds end in a hit.
            var direction = Vector2.Normalize(at + new Vector2(Any(1), Any(1)) - from);

            var (width, height) = capsule.Horizontal ? (capsule.Size.Y, capsule.Size.X) : (capsule.Size.X, capsule.Size.Y);
            // Half of the capsule's inner segment: a size of 0.4 by 1.6 upright gives (0, 0.6). A
            // capsule wider than long gives zero and is measured as a circle.
            var half = (capsule.Horizontal ? Vector2.UnitX : Vector2.UnitY) * Math.Max(0, height - width) / 2;
            // The gap between capsule and box after going this far, negative where they overlap.
            // It tries 65 points along the inner segment and keeps the least distance to the box,
            // less the radius.
            float Gap(float way)
            {
                var least = float.PositiveInfinity;
                for (var i = -32; i <= 32; i++)
                {
                    var point = from + direction * way + half * (i / 32f) - at;
                    var (sin, cos) = MathF.SinCos(-turn * MathF.PI / 180);
                    // The point is turned back into the box's own frame, and its distance beyond
                    // each half side is taken. Outside, the positive parts give the distance:
                    // (0.3, 0.4) is 0.5 away. Inside, both are negative and the greater one tells
                    // the depth.
                    var local = Vector2.Abs(new(point.X * cos - point.Y * sin, point.X * sin + point.Y * cos)) - size / 2;
                    least = Math.Min(least, Vector2.Max(local, Vector2.Zero).Length() + Math.Min(0, Math.Max(local.X, local.Y)) - width / 2);
                }
                return least;
            }

            var count = World.Sweep(capsule, from, direction, 8, hits);
            // Without a hit the whole way of 8 has to be free.
            var stop = count > 0 ? hits[0].Distance : 8;
            for (var way = 0f; way < stop - 0.01f; way += 0.05f) Assert.True(Gap(way) > -0.001f, $"round {round}: passes through at {way}, stops at {stop}");
            // The sweep must neither enter the box nor halt visibly short of it. A stop at 0 is
            // left to the next check, which wants the start to touch or overlap.
            if (count > 0 && stop > 0) Assert.InRange(Gap(stop), -0.001f, 0.003f);
            if (count > 0 && stop == 0) Assert.True(Gap(0) < 0.001f);
            if (count > 0) Assert.Equal(1, hits[0].Normal.Length(), 0.001f);
            box.SceneObject.Destroy();
            test.Tick();
        }
    }

    [Theory]
    // Straight into the wall at x = 1, aslant along it, away from it, and into the corner with the wall at y = 1.06.
    // The skin counts along the way, so that who comes aslant ends a little nearer.
    [InlineData(0, 0, 2, 0, 0.797f, 0, 0, 1)]
    [InlineData(0, 0, 2, -3, 0.7983f, -3, 0, 1)]
    [InlineData(0.797f, 0, -1, 0, -0.203f, 0, 1, 1)]
    [InlineData(0, 0, 2, 2, 0.797f, 0.2979f, 0, 0)]
    public void CharactersSlideAlongWalls(float x, float y, float deltaX, float deltaY, float endX, float endY, float keptX, float keptY)
    {
        // The near side of this wall is x = 1; less the radius 0.2 and a skin of 0.003 that leaves
        // 0.797. Going (2, -3) only 0.55 of the skin counts across, hence 0.7983. Under the upper
        // wall a character has 1.06 - 0.76 = 0.3 of room, less 0.0021 on the diagonal.
        Box(2, 0, 2, 20);
        Box(0, 2.06f, 20, 2);
        var capsule = Character(x, y);
        // Neither other characters nor triggers are in the way.
        Character(0.3f, 0, BodyKind.Kinematic);
        Place<CircleCollider>(0, 0.5f, trigger => trigger.IsTrigger = true);

        var velocity = new Vector2(deltaX, deltaY);
        // The same vector serves as the way to go and as the velocity to be corrected. The part
        // that runs into a wall is taken out, which the kept factors state for each axis as 0 or
        // 1.
        var end = World.Slide(capsule, new(x, y), velocity, ref velocity);

        Near(new(endX, endY), end);
        Near(new(deltaX * keptX, deltaY * keptY), velocity);
    }

    [Fact]
    public void WhoStandsInAWallCanWalkOut()
    {
        Box(2, 0, 2, 20);
        var capsule = Character(0.9f, 0);
        // At x = 0.9 the capsule reaches 1.1, a tenth deep in the wall, so the sweep stops at once
        // with a normal pointing out.
        Assert.Equal(1, World.Sweep(capsule, new(0.9f, 0), Vector2.UnitX, 1, hits));
        Assert.Equal(0, hits[0].Distance);
        Near(-Vector2.UnitX, hits[0].Normal);
        var velocity = Vector2.Zero;
        // Out of the wall the whole step is taken; further in, the character stays where it is.
        Near(new(0.4f, 0), World.Slide(capsule, new(0.9f, 0), new(-0.5f, 0), ref velocity));
        Near(new(0.9f, 0), World.Slide(capsule, new(0.9f, 0), new(0.5f, 0), ref velocity));
    }

    [Fact]
    public void BodiesMoveInFixedStepsAndMakeRoomForEachOther()
    {
        Box(2, 0, 2, 20);
        var runner = Character(-1, 0);
        var ghost = Character(-1, 5);
        // These two start 0.197 apart but need 0.4. The one at the wall has no room to yield, so
        // the other must back off.
        var leaning = Character(0.797f, -5);
        var pushing = Character(0.6f, -5);
        ghost.IsTrigger = true;
        runner.Body!.Velocity = ghost.Body!.Velocity = new(2, 1);
        test.Tick(51);
        // Reaching y = 1 at a speed of 1 shows that one second was moved. The ghost is a trigger,
        // yet the wall stops it just the same.
        Near(new(0.7973f, 1), At(runner));
        Near(new(0, 1), runner.Body.Velocity);
        Near(new(0.7973f, 6), At(ghost));
        Assert.InRange(leaning.SceneObject.Position.X, 0.79f, 0.7975f);
        Assert.True(leaning.SceneObject.Position.X - pushing.SceneObject.Position.X > 0.39f);
    }

    [Fact]
    public void CirclesFindWhatTheyTouchOnTheGround()
    {
        // A world of its own that looks at x and z: the solids stand at height 3, which plays no
        // part in the answers.
        var ground = new CollisionWorld { Ground = true };
        BoxCollider Solid(float x, float z, float degrees)
        {
            var solid = test.Scene.Create("Solid");
            solid.Position = new(x, 3, z);
            solid.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, degrees * MathF.PI / 180);
            return solid.Add<BoxCollider>(box => (box.World, box.Size) = (ground, new(4, 1)));
        }
        var turned = Solid(5, 5, 90);
        var far = Solid(5, 9, 0);
        // Turned by 90 degrees, the first solid covers x 4.5 to 5.5 and z 3 to 7, about 0.91 from
        // the point. The far one begins at z = 8.5, only 0.6 away. So a radius of 1.2 finds both,
        // nearest first, and 0.7 just the far one.
        Assert.Equal(2, ground.Overlap(new(5.6f, 7.9f), 1.2f, hits));
        Assert.Equal([far, turned], hits[..2].Select(hit => hit.Collider));
        Near(new(5.5f, 7), turned.ClosestPoint(new(5.6f, 7.9f)));
        Assert.Equal(1, ground.Overlap(new(5.6f, 7.9f), 0.7f, hits));
        // The solids were given to the other world, so the app's own must not know them.
        Assert.Equal(0, World.Overlap(new(5.6f, 7.9f), 1.2f, hits));
    }

    [Fact]
    public void NeighbouringRoomsShareNoPoint()
    {
        Vector2[] hall = [new(-2, 0), new(2, 0), new(2, 2), new(-2, 2)], passage = [new(-1, -2), new(-1, 0), new(1, 0), new(1, -2)];
        var rooms = new[] { hall, passage }.Select(contour => Place<PolygonCollider>(10, 0, room => (room.IsTrigger, room.Contour) = (true, contour))).ToArray();
        // The third number is the index of the one room that holds the point. (10, 0) lies on the
        // edge both rooms share and belongs to the hall alone; (9, -1) lies on the passage's outer
        // edge and still counts as inside.
        foreach (var (x, y, inside) in ((float, float, int)[])[(10, 1, 0), (10, 0, 0), (9.5f, -1, 1), (9, -1, 1)])
            Assert.Equal([inside == 0, inside == 1], rooms.Select(room => room.Contains(new(x, y))));
        Assert.DoesNotContain(rooms, room => room.Contains(new(11.5f, -1)));
    }

    [Fact]
    public void QueriesAllocateNothing()
    {
        for (var i = 0; i < 50; i++) Box(i % 10, i / 10, 0.5f, 0.3f, i);
        var capsule = Character(5, 5);
        capsule.SceneObject.Position = new(-3, 1, 0);
        void Ask()
        {
            var velocity = Vector2.One;
            // The capsule changes place on each call, so the queries are measured after a change
            // and not only on a world at rest.
            capsule.SceneObject.Position = capsule.SceneObject.Position == default ? Vector3.One : default;
            World.LineCast(new(-3, -3), new(12, 9), hits);
            World.Slide(capsule, new(-3, 1), new(5, 1), ref velocity);
            World.Overlap(new(4, 4), 2, hits);
        }
        Steady.AllocatesNothing(Ask);
    }
}
