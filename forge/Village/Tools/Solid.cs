namespace Pelmora.Forge.Village;

/// A place in a model: x right, y towards the viewer at bearing 0, h up. One unit is one pixel each way.
readonly record struct Spot(double X, double Y, double H);

/// A house as a handful of painted boards. Each board is a flat drawing and a place; every one of the eight bearings
/// comes from the same boards. The light stays at the upper left of the screen, however the house is turned.
sealed class Solid
{
    readonly record struct Board(Cel Paint, Spot Corner, Spot Right, Spot Up);

    readonly List<Board> boards = [];
    readonly List<(Cel Paint, Spot Foot)> rounds = [];
    readonly List<(double Left, double Back, double Right, double Front)> grounds = [];

    /// <param name="corner">Where the drawing's lower left corner is.</param>
    /// <param name="right">The way from one pixel to the next on the right.</param>
    /// <param name="up">The way from one row to the one above.</param>
    public Solid Add(Cel paint, Spot corner, Spot right, Spot up)
    {
        boards.Add(new(paint, corner, right, up));
        return this;
    }

    /// Something round: it looks the same from every side and stands upright on its spot.
    public Solid Add(Cel upright, Spot foot)
    {
        rounds.Add((upright, foot));
        return this;
    }

    /// Ground that lies under the house and throws a shadow.
    public Solid Stands(double left, double back, double right, double front)
    {
        grounds.Add((left, back, right, front));
        return this;
    }

    /// All its boards, each in the light that falls on it while the house is not turned. What is round stands as two boards
    /// across each other, and the shadow lies on the ground.
    public IEnumerable<(Cel Paint, Spot Corner, Spot Right, Spot Up)> Faces()
    {
        foreach (var (left, back, right, front) in grounds) yield return (Shadow(left, back, right, front), new(left, front + 4, 0), Boards.East, Boards.North);
        foreach (var board in boards)
        {
            var tone = Tone(Screen(board.Right, 0, 1), Screen(board.Up, 0, 1));
            yield return (board.Paint.Dyed(ink => ink.IsGlow() ? ink : ink.Toned(tone)), board.Corner, board.Right, board.Up);
        }
        foreach (var (paint, foot) in rounds)
            foreach (var right in (Spot[])[Boards.East, Boards.West, Boards.North, Boards.South])
                yield return (paint, new(foot.X - right.X * paint.PivotX, foot.Y - right.Y * paint.PivotX, foot.H + paint.PivotY - paint.Height), right, Boards.Up);
    }

    /// The whole thing under the game's camera at one of the eight bearings, or between two.
    public Cel Seen(double bearing)
    {
        var cel = new Cel(144, 172, 72, 112);
        var near = new double[cel.Width * cel.Height];
        Array.Fill(near, double.NegativeInfinity);
        var (sin, cos) = Math.SinCos(bearing * Math.PI / 4);
        foreach (var board in boards) Paint(cel, near, board, sin, cos);
        foreach (var round in rounds) Paint(cel, near, round.Paint, round.Foot, sin, cos);
        foreach (var ground in grounds) Shadow(cel, ground, sin, cos);
        return cel;
    }

    /// A dot on the edge where two boards meet belongs to both; else rounding would give it to neither.
    const double Edge = 0.001;

    static void Paint(Cel cel, double[] near, Board board, double sin, double cos)
    {
        var (right, up) = (Screen(board.Right, sin, cos), Screen(board.Up, sin, cos));
        var area = right.X * up.Y - right.Y * up.X;
        if (area > -0.02) return;
        var corner = Screen(board.Corner, sin, cos);
        var tone = Tone(right, up);
        var (w, h) = (board.Paint.Width, board.Paint.Height);
        var across = new[] { 0, w * right.X, h * up.X, w * right.X + h * up.X };
        var along = new[] { 0, w * right.Y, h * up.Y, w * right.Y + h * up.Y };
        for (var y = (int)Math.Floor(corner.Y + along.Min()); y <= corner.Y + along.Max(); y++)
            for (var x = (int)Math.Floor(corner.X + across.Min()); x <= corner.X + across.Max(); x++)
            {
                var (dx, dy) = (x + 0.5 - corner.X, y + 0.5 - corner.Y);
                var u = (dx * up.Y - dy * up.X) / area;
                var v = (dy * right.X - dx * right.Y) / area;
                if (u < -Edge || v < -Edge || u > w + Edge || v > h + Edge) continue;
                var ink = board.Paint[Math.Clamp((int)u, 0, w - 1), h - 1 - Math.Clamp((int)v, 0, h - 1)];
                var (px, py) = (x + cel.PivotX, y + cel.PivotY);
                if (ink == Ink.None || (uint)px >= (uint)cel.Width || (uint)py >= (uint)cel.Height) continue;
                var distance = corner.Near + u * right.Near + v * up.Near;
                if (distance < near[px + py * cel.Width]) continue;
                near[px + py * cel.Width] = distance;
                cel[px, py] = ink.IsGlow() ? ink : ink.Toned(tone);
            }
    }

    static (double X, double Y, double Near) Screen(Spot s, double sin, double cos)
    {
        var depth = s.X * sin + s.Y * cos;
        return (s.X * cos - s.Y * sin, depth - s.H, depth + s.H);
    }

    static void Paint(Cel cel, double[] near, Cel paint, Spot foot, double sin, double cos)
    {
        var depth = foot.X * sin + foot.Y * cos;
        var (left, top) = ((int)Math.Round(foot.X * cos - foot.Y * sin) + cel.PivotX - paint.PivotX, (int)Math.Round(depth - foot.H) + cel.PivotY - paint.PivotY);
        for (var y = 0; y < paint.Height; y++)
            for (var x = 0; x < paint.Width; x++)
            {
                var distance = depth + foot.H + paint.PivotY - y;
                if (paint[x, y] == Ink.None || distance < near[left + x + (top + y) * cel.Width]) continue;
                near[left + x + (top + y) * cel.Width] = distance;
                cel[left + x, top + y] = paint[x, y];
            }
    }

    /// Boards that look to the right of the screen lie in the shade, those that look left in the light.
    static int Tone((double X, double Y, double Near) right, (double X, double Y, double Near) up)
    {
        var (rightDepth, rightRise) = ((right.Y + right.Near) / 2, (right.Near - right.Y) / 2);
        var (upDepth, upRise) = ((up.Y + up.Near) / 2, (up.Near - up.Y) / 2);
        var x = upDepth * rightRise - rightDepth * upRise;
        var length = Math.Sqrt(x * x + Math.Pow(right.X * upRise - up.X * rightRise, 2) + Math.Pow(right.X * upDepth - up.X * rightDepth, 2));
        return (x / length) switch { > 0.45 => -1, < -0.45 => 1, _ => 0 };
    }

    /// On the ground itself, from the box's back left corner.
    static Cel Shadow(double left, double back, double right, double front)
    {
        var cel = new Cel((int)(right - left) + 9, (int)(front - back) + 4, 0, 0);
        for (var far = 0; far <= 9; far++) cel.Fill(far, (int)(far * 0.35), (int)(right - left), (int)(front - back), Ink.Shade);
        return cel;
    }

    static void Shadow(Cel cel, (double Left, double Back, double Right, double Front) ground, double sin, double cos)
    {
        for (var y = 0; y < cel.Height; y++)
            for (var x = 0; x < cel.Width; x++)
                for (var throwFar = 0; throwFar <= 9 && cel[x, y] == Ink.None; throwFar++)
                {
                    var (sx, sy) = (x + 0.5 - cel.PivotX - throwFar, y + 0.5 - cel.PivotY - throwFar * 0.35);
                    var (mx, my) = (sx * cos + sy * sin, sy * cos - sx * sin);
                    if (mx >= ground.Left && mx <= ground.Right && my >= ground.Back && my <= ground.Front) cel[x, y] = Ink.Shade;
                }
    }
}
