namespace Pelmora.Forge.Village;

/// The beast of the night: a furry body on a few points, and a drawn head. 64 long, 30 high.
static class Wolf
{
    static readonly Art art = new("beasts.txt");

    static readonly Ink[] Fur = [Ink.Night, Ink.Plum, Ink.Slate, Ink.Slate, Ink.Stone];
    static readonly Ink[] FarFur = [Ink.Night, Ink.Night, Ink.Night, Ink.Plum, Ink.Plum];
    static readonly string[] Tuft = ["xx.", ".xx"];

    /// Paws seen from the side: front near and far, hind near and far. First standing, then four moments of a gallop.
    static readonly (int X, int Y)[][] Paws =
    [
        [(13, 0), (18, 0), (-18, 0), (-12, 0)],
        [(29, 5), (25, 2), (-31, 4), (-27, 1)],
        [(17, 0), (22, 0), (-18, 7), (-13, 9)],
        [(5, 2), (10, 4), (1, 0), (-4, 2)],
        [(20, 9), (24, 8), (-16, 0), (-21, 0)],
    ];

    public static Cel[] Gallop(Facing facing) => [.. Enumerable.Range(1, Paws.Length - 1).Select(frame => Draw(facing, frame))];

    /// Exhausted, on its belly.
    public static Cel Lying() => Side([(17, 0), (22, 1), (-6, 0), (-12, 1)], 8);

    public static Cel Draw(Facing facing, int frame = 0) => facing switch
    {
        Facing.East => Side(Paws[frame]),
        Facing.West => Side(Paws[frame]).Mirror(),
        _ => Front(facing, frame),
    };

    static Cel Side((int X, int Y)[] paws, int sink = 0)
    {
        var cel = new Cel(84, 48, 40, 42);
        Leg(cel, FarFur, (15, 15 - sink), paws[1], 5);
        Leg(cel, FarFur, (-14, 16 - sink), paws[3], 6);
        Brush.Clouds(cel, Fur, Tuft, 1500, 2, 0.5,
            new(-34, 17 - sink, 3), new(-30, 19 - sink, 3.5), new(-25, 19 - sink, 4),
            new(-16, 17 - sink, 8), new(-7, 17 - sink, 7), new(2, 17 - sink, 7.5), new(11, 17 - sink, 9), new(17, 20 - sink, 7.5));
        Leg(cel, Fur, (12, 13 - sink), paws[0], 5);
        Leg(cel, Fur, (-17, 15 - sink), paws[2], 6.5);
        return cel.Stamp(art.Cel("WolfEast"), 40 + 18, 42 - 21 + sink).Shadow(26, 4);
    }

    static Cel Front(Facing facing, int frame)
    {
        var cel = new Cel(84, 48, 40, 42);
        var (left, right, sink) = frame switch { 0 => (0, 0, 0), 1 => (3, 0, 1), 2 => (1, 1, 0), 3 => (0, 3, 1), _ => (1, 1, 0) };
        foreach (var (side, lift) in ((int, int)[])[(-1, right), (1, left)]) Leg(cel, FarFur, (side * 6, 12), (side * 8, lift + 2), 5);
        Brush.Clouds(cel, Fur, Tuft, 900, 3, 0.5, new(0, 19 - sink, 8), new(-4, 16 - sink, 8), new(4, 16 - sink, 8), new(0, 12 - sink, 8));
        foreach (var (side, lift) in ((int, int)[])[(-1, left), (1, right)]) Leg(cel, Fur, (side * 5, 12), (side * 6, lift), 4.5);
        if (facing == Facing.North) Brush.Clouds(cel, Fur, Tuft, 160, 4, 0.5, new(0, 15, 3), new(1, 10, 3.5), new(2, 6, 2.5));
        return cel.Stamp(art.Cel($"Wolf{facing}"), 40, 42 - (facing == Facing.North ? 23 : 19) + sink).Shadow(12, 4);
    }

    /// A thigh that narrows to a paw, with the knee a little behind.
    static void Leg(Cel cel, Ink[] fur, (double X, double Y) hip, (double X, double Y) paw, double thick)
    {
        var clouds = Enumerable.Range(0, 9).Select(i => i / 8.0).Select(t => new Cloud(
            hip.X + (paw.X - hip.X) * t - 6 * t * (1 - t), hip.Y + (paw.Y + 1.5 - hip.Y) * t, Math.Max(1.8, thick * (1 - 1.1 * t))));
        Brush.Clouds(cel, fur, ["x"], 900, 5, 0.35, [.. clouds, new(paw.X + 1.5, paw.Y + 1, 1.8)]);
    }
}
