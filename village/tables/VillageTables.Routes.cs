/*
 * Gathers fixed data for places, patrols, sight colours, animals and flames, all as members of the
 * shared `VillageTables` class. Several arrays are read by position, either beside a sister array
 * or by a number such as an animal's kind, so their order is part of their meaning. The colours
 * come from the `Rgba` helper. The twelve flame strengths are computed once at class
 * initialisation; their cosines repeat every six and every twelve entries, so the table can loop
 * without a jump.
 */
namespace Pelmora.Village;

public static partial class VillageTables
{
    /// <summary>
    /// Pairs by index with `RoostPositions`: entry 2, the forest edge, lies at (397, 442). Add,
    /// drop or move an entry in both arrays together.
    /// </summary>
    public static readonly string[] RoostNames = ["Старая часовня", "Мельница", "Лесная опушка", "Переправа", "Северный мост"];
    public static readonly Vector2[] RoostPositions = [new(851, 253), new(1168, 739), new(397, 442), new(1331, 1073), new(1245, 331)];
    /// <summary>
    /// These are not map positions: all six lie inside the unit circle, from a length of about 0.87
    /// for the first down to about 0.24 for the last.
    /// </summary>
    public static readonly Vector2[] BatLensPaths = [new(-0.82f, -0.29f), new(0.48f, -0.66f), new(-0.38f, 0.69f), new(0.65f, 0.41f), new(0.11f, -0.48f), new(-0.13f, 0.2f)];

    /// How far an online player is told of others, in map pixels.
    public const float NetSightRadius = 560;

    /// <summary>
    /// In each entry the first four numbers, taken as left, top, right and bottom, enclose the
    /// points after them. In the first route x runs from 300 to 604 within 258 to 620, and y from
    /// 356 to 584 within 300 to 610. Keep this true when moving a point.
    /// </summary>
    public static readonly PatrolRoute[] PatrolRoutes =
    [
        new(258, 300, 620, 610,
            new(384, 408), new(404, 400), new(480, 356), new(564, 388), new(556, 416), new(560, 484), new(592, 500), new(604, 544),
            new(584, 560), new(488, 584), new(452, 556), new(368, 552), new(300, 468), new(364, 428)),
        new(743, 132, 1162, 517,
            new(804, 284), new(852, 328), new(956, 368), new(980, 368), new(1000, 476), new(1096, 408), new(1136, 316), new(1092, 228),
            new(1080, 216), new(1068, 224), new(956, 196), new(932, 184), new(924, 180), new(904, 180), new(872, 200), new(860, 204),
            new(856, 204), new(824, 220)),
        new(660, 614, 1198, 900,
            new(852, 700), new(928, 688), new(932, 716), new(936, 716), new(948, 732), new(984, 748), new(960, 776), new(952, 776),
            new(944, 784), new(944, 792), new(944, 856), new(912, 836), new(904, 836), new(848, 816), new(848, 820), new(852, 792),
            new(848, 760), new(836, 748), new(852, 708)),
        new(1470, 325, 1840, 718,
            new(1492, 356), new(1596, 368), new(1668, 428), new(1688, 452), new(1700, 456), new(1768, 488), new(1772, 504), new(1788, 524),
            new(1788, 540), new(1772, 560), new(1772, 564), new(1768, 564), new(1764, 580), new(1764, 620), new(1780, 636), new(1764, 676),
            new(1600, 692), new(1640, 664), new(1640, 656), new(1636, 648), new(1600, 608), new(1496, 528), new(1496, 360)),
        new(1360, 795, 1750, 1245,
            new(1528, 1016), new(1540, 1032), new(1612, 1032), new(1632, 1024), new(1640, 1004), new(1644, 1072), new(1640, 1076), new(1696, 1136),
            new(1700, 1200), new(1676, 1232), new(1668, 1236), new(1596, 1236), new(1564, 1204), new(1556, 1204), new(1552, 1208), new(1464, 1180),
            new(1440, 1184), new(1380, 1128), new(1392, 1092), new(1420, 1092), new(1524, 1016)),
        new(220, 805, 650, 1215,
            new(300, 832), new(400, 852), new(492, 920), new(528, 972), new(444, 1020), new(368, 1008), new(344, 1008), new(308, 1012),
            new(268, 1056), new(244, 1000), new(248, 932)),
    ];

    /// A guard's field of sight: "wash" fills it, "thread" draws its edge; the aim pair while he aims and shoots.
    public static readonly Color SightWash = Rgba(217, 169, 99, 15);
    /// <summary>
    /// Alpha 112 of 255 is about 44 percent, against 15, or 6 percent, for the fill, so the edge
    /// stays readable over a faint area.
    /// </summary>
    public static readonly Color SightThread = Rgba(235, 197, 129, 112);
    public static readonly Color AimWash = Rgba(233, 128, 84, 25);
    public static readonly Color AimThread = Rgba(255, 171, 114, 170);

    /// Neighbours on the trail grid in the order in which routes try them.
    public static readonly (int X, int Y)[] TrailSteps = [(-1, 0), (1, 0), (0, 1), (0, -1), (-1, -1), (1, -1), (-1, 1), (1, 1)];

    /// An animal's place here is its kind on the wire.
    public static readonly string[] NetSpecies = ["Hare", "Robin", "Tit", "Magpie", "Glowworm"];
    /// <summary>
    /// The birds of `NetSpecies` in the same order but without its first entry: "Robin" is 0 here
    /// and kind 1 there.
    /// </summary>
    public static readonly string[] BirdNames = ["Robin", "Tit", "Magpie"];

    /// Clips by facing: north, east, south, any other.
    public static readonly string[] NetIdle = ["IdleNorth", "IdleEast", "IdleSouth", "IdleWest"];
    /// <summary>
    /// Same order of facings as `NetIdle`, so one facing index picks the matching clip in all three
    /// arrays.
    /// </summary>
    public static readonly string[] NetWalk = ["WalkNorth", "WalkEast", "WalkSouth", "WalkWest"];
    public static readonly string[] NetRun = ["RunNorth", "RunEast", "RunSouth", "RunWest"];

    /// The strengths a flame runs through.
    public static readonly float[] MobileWickPower =
        [.. Enumerable.Range(0, 12).Select(i => MathF.Sqrt(0.96f + 0.045f * MathF.Cos((i - 2) * 1.047198f) + 0.016f * MathF.Cos((i - 3) * 0.523599f)))];
}
