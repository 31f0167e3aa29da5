using System.Numerics;
using static System.MathF;
using static Pelmora.Forge.Station.Solid;

namespace Pelmora.Forge.Station;

/// A small planet of wool with its ring of brass: the sign of the house, worn by everybody.
static class Hat
{
    /// Back and askew tilt it: 0.1 lifts one side of the ring by 0.05.
    public static Touch At(Vector3 p, float back, float askew)
    {
        var level = Level(p, back, askew);
        var planet = Max(Egg(new(p.X, p.Y, level - .006f), new(.176f, .176f, .162f)) * .85f, -level);
        var ring = Max(Abs(level - .006f) - .009f, Flat(p) - .250f) * .9f;
        return new Touch(planet, Stuff.Crown) | new Touch(ring, Stuff.Brass);
    }

    public static float Level(Vector3 p, float back, float askew) => p.Z + p.Y * back - p.X * askew;
}
