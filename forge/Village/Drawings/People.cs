namespace Pelmora.Forge.Village;

enum Facing { South, East, North, West }

enum Stance { Idle, Walk, Work, Warm, Cold, Rescue, Aim, Fire, Reload }

/// What somebody of a trade looks like; everything else is one figure.
/// <param name="Dyes">Letters for cloth (dark, mid, light), apron or hem (dark, mid, light), trousers and boots (dark, light).</param>
/// <param name="Room">Behind its bench; who is only met has none.</param>
sealed record Costume(string Name, string Trunk, string Tool, string Dyes, Func<Cel>? Room = null);

/// One moment of a movement. Hands are measured from the foot point; the first one is the near or left hand.
/// <param name="Sink">Pixels the trunk goes down.</param>
readonly record struct Posture(int Legs, int Sink, (int X, int Y) Left, (int X, int Y) Right, string Tool = "");

static class People
{
    const int Foot = 34, Hips = 6, Neck = 7;
    const int Far = 0, Shaded = 1, Lit = 2, Near = 3;

    static readonly Art art = new("people.txt", "strangers.txt");

    /// Those who are met, not played.
    public static readonly Costume
        WatchGuard = new("WatchGuard", "Coat", "Bow", "KssSSaTtkb".Replace('T', 'b')),
        Witch = new("Witch", "Dress", "Herbs", "KxrGmjxrKb"),
        Engineer = new("Engineer", "Apron", "Axe", "tlhsSabtkb"),
        Vampire = new("Vampire", "Robe", "Bell", "kkKxrrKKkk");

    static readonly Costume[] Played =
    [
        new("Lamplighter", "Coat", "Pole", "kiIhhybtkb", BenchRooms.OilYard),
        new("Baker", "Apron", "Peel", "xrcapwbtKb", BenchRooms.Bakehouse),
        new("Herbalist", "Dress", "Herbs", "PFfmjpKbKb", BenchRooms.HerbHouse),
        new("Miller", "Apron", "Sack", "SapsSalths", BenchRooms.Mill),
        new("BellKeeper", "Robe", "Bell", "kKsyhhKbkK", BenchRooms.Belfry),
        new("Carpenter", "Apron", "Axe", "iIHbtlKsha", BenchRooms.Carpentry),
    ];

    /// In the game's order.
    public static readonly Costume[] Trades = [.. Pelmora.Village.Trade.All.Select(trade => Array.Find(Played, costume => costume.Name == trade.Drawing)
        ?? throw new InvalidOperationException($"Nobody knows what a {trade.Drawing} wears: write it into People.Played."))];

    static readonly Dictionary<(Stance, bool Side), Posture[]> Poses = new()
    {
        [(Stance.Idle, false)] = [new(0, 0, (-5, 7), (5, 7)), new(0, 1, (-5, 7), (5, 7))],
        [(Stance.Idle, true)] = [new(0, 0, (0, 7), (1, 7)), new(0, 1, (0, 7), (1, 7))],
        [(Stance.Walk, false)] =
            [new(1, 1, (-5, 9), (5, 6)), new(0, 0, (-5, 7), (5, 7)), new(2, 1, (-5, 6), (5, 9)), new(0, 0, (-5, 7), (5, 7))],
        [(Stance.Walk, true)] =
            [new(1, 1, (-4, 8), (5, 8)), new(2, 0, (0, 7), (1, 7)), new(1, 1, (4, 8), (-3, 8)), new(2, 0, (0, 7), (1, 7))],
        [(Stance.Work, false)] =
            [new(0, 0, (-5, 8), (8, 14), "Up"), new(0, 0, (-5, 8), (8, 17), "Up"), new(0, 1, (-5, 7), (7, 11), "Out"), new(0, 1, (-5, 7), (6, 7), "Down")],
        [(Stance.Work, true)] =
            [new(0, 0, (8, 12), (3, 8), "Up"), new(0, 0, (8, 15), (3, 8), "Up"), new(1, 1, (7, 11), (5, 8), "Out"), new(1, 1, (6, 7), (4, 7), "Down")],
        [(Stance.Warm, false)] = [new(0, 0, (-3, 10), (3, 10)), new(0, 1, (-3, 11), (3, 9))],
        [(Stance.Warm, true)] = [new(0, 0, (6, 11), (5, 9)), new(0, 1, (6, 10), (5, 10))],
        [(Stance.Cold, false)] = [new(0, 1, (2, 10), (-1, 11)), new(0, 2, (2, 11), (-1, 12))],
        [(Stance.Cold, true)] = [new(0, 1, (4, 11), (4, 10)), new(0, 2, (4, 12), (4, 11))],
        [(Stance.Rescue, false)] = [new(0, 3, (-3, 3), (3, 3)), new(0, 3, (-2, 4), (4, 3))],
        [(Stance.Rescue, true)] = [new(1, 3, (7, 4), (6, 3)), new(1, 3, (8, 3), (6, 4))],
        [(Stance.Aim, false)] = [new(0, 0, (2, 11), (5, 11), "Up")],
        [(Stance.Aim, true)] = [new(1, 0, (5, 12), (3, 11), "Out")],
        [(Stance.Fire, false)] = [new(0, 1, (2, 11), (5, 12), "Up")],
        [(Stance.Fire, true)] = [new(1, 1, (4, 12), (3, 11), "Loosed")],
        [(Stance.Reload, false)] = [new(0, 2, (2, 8), (4, 7), "Down"), new(0, 1, (2, 10), (4, 7), "Down")],
        [(Stance.Reload, true)] = [new(0, 2, (5, 7), (4, 8), "Down"), new(0, 1, (5, 7), (4, 10), "Down")],
    };

    /// All frames of a movement.
    public static IEnumerable<Cel> Draw(Costume costume, Facing facing, Stance stance, bool scarf = false) =>
        Poses[(stance, facing is Facing.East or Facing.West)].Select((_, frame) => Draw(costume, facing, stance, frame, scarf));

    /// Somebody who lies on the ground.
    public static Cel Lying(Costume costume) => Figure(costume, Facing.East, Stance.Idle, 0, false).Turned(40, 24, 20, 20).Outlined().Shadow(15, 3);

    static Cel Draw(Costume costume, Facing facing, Stance stance, int frame, bool scarf) => facing == Facing.West
        ? Figure(costume, Facing.East, stance, frame, scarf).Outlined().Shadow(7, 2).Mirror()
        : Figure(costume, facing, stance, frame, scarf).Outlined().Shadow(7, 2);

    static Cel Figure(Costume costume, Facing facing, Stance stance, int frame, bool scarf)
    {
        var side = facing == Facing.East;
        var pose = Poses[(stance, side)][frame];
        var cel = new Cel(33, 40, 16, Foot);
        var body = Foot - Hips + pose.Sink;

        if (side) Arm(cel, costume, (1, 12 - pose.Sink), pose.Right, Far);
        cel.Stamp(Legs(costume, side, pose.Legs), 16, Foot);
        cel.Stamp(art.Cel($"{costume.Trunk}.{facing}", costume.Dyes), 16, body);
        if (!side) Arm(cel, costume, (-4, 12 - pose.Sink), pose.Left, Lit);
        if (!side) Arm(cel, costume, (4, 12 - pose.Sink), pose.Right, Shaded);
        cel.Stamp(art.Cel($"{costume.Name}.{facing}"), 16, body - Neck);
        if (scarf) cel.Stamp(art.Cel($"Scarf.{facing}", costume.Name is "Baker" or "Herbalist" or "Carpenter" ? "iIH" : "xrc"), 16, body - Neck);
        if (side) Arm(cel, costume, (0, 12 - pose.Sink), pose.Left, Near);
        if (pose.Tool != "")
        {
            var grip = side ? pose.Left : pose.Right;
            cel.Stamp(art.Cel($"{costume.Tool}.{pose.Tool}"), 16 + grip.X, Foot - grip.Y);
        }
        return cel;
    }

    /// Head and shoulders from the front, for portraits.
    public static Cel Bust(Costume costume) => new Cel(17, 20, 8, 13)
        .Stamp(art.Cel($"{costume.Trunk}.South", costume.Dyes), 8, 20)
        .Stamp(art.Cel($"{costume.Name}.South"), 8, 13);

    static Cel Legs(Costume costume, bool side, int step)
    {
        var kind = costume.Trunk is "Dress" or "Robe" ? "Skirt" : "Legs";
        if (side) return art.Cel($"{kind}.East{step}", costume.Dyes);
        var legs = art.Cel($"{kind}.South{Math.Min(step, 1)}", costume.Dyes);
        return step == 2 ? legs.Mirror() : legs;
    }

    /// A sleeve two pixels wide from the shoulder to the hand.
    static void Arm(Cel cel, Costume costume, (int X, int Y) shoulder, (int X, int Y) hand, int light)
    {
        var (dx, dy) = (hand.X - shoulder.X, hand.Y - shoulder.Y);
        var steps = Math.Max(Math.Abs(dx), Math.Abs(dy));
        for (var i = 0; i <= steps; i++)
        {
            var x = 16 + shoulder.X + (int)Math.Round((double)dx * i / steps);
            var y = Foot - shoulder.Y - (int)Math.Round((double)dy * i / steps);
            var bare = i >= steps - 1;
            cel[x - 1, y] = bare ? Ink.Skin : Inks.Of(costume.Dyes[Math.Min(light, 2)]);
            cel[x, y] = bare ? Ink.Tan : Inks.Of(costume.Dyes[Math.Clamp(light - 1, 0, 1)]);
            if (light == Near && !bare) cel[x + 1, y] = Inks.Of(costume.Dyes[0]);
        }
    }
}
