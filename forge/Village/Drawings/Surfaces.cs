namespace Pelmora.Forge.Village;

/// What houses are covered with: each surface is a flat drawing for a board of a <see cref="Solid"/>.
static class Surfaces
{
    static readonly string[] LogHead = ["hyyh", "ypyh", "yyhh", "khhk"];

    /// Logs four pixels thick. Every wall ends in the heads of the logs that cross it, and lies in the shade of the eaves.
    public static Cel Logs(int width, int height, Ink light = Ink.Honey)
    {
        var cel = new Cel(width, height, 0, height - 1);
        for (var y = 0; y < height; y++)
        {
            var (log, row) = ((height - 1 - y) / 4, 3 - (height - 1 - y) % 4);
            var pale = Dice.At(log, width, 1) < 0.3;
            for (var x = 0; x < width; x++)
            {
                var grain = Dice.At(x / 5, log, 2);
                cel[x, y] = light.Toned(row switch
                {
                    0 => 0,
                    1 => pale && grain < 0.6 ? 0 : -1,
                    2 => grain < 0.12 ? -2 : -1,
                    _ => -2,
                });
            }
            foreach (var head in (int[])[2, width - 6])
                for (var x = 0; x < 4; x++)
                    cel[head + x, y] = light.Toned(LogHead[row][x] switch { 'p' => 2, 'y' => 1, 'h' => 0, _ => -3 });
            if (row == 3) cel[0, y] = cel[width - 1, y] = Ink.None;
        }
        return cel.Tone(0, 0, width, 3, -1);
    }

    /// Field stones in lime, for footings and ovens.
    public static Cel Stones(int width, int height, Ink light = Ink.Ash)
    {
        var cel = new Cel(width, height, 0, height - 1);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < width; x++)
            {
                var (course, row) = (y / 4, y % 4);
                var along = x + course * 3;
                var tone = Dice.At(along / 6, course, 8);
                cel[x, y] = light.Toned(row == 3 || along % 6 == 0 ? -2 : row == 0 && tone > 0.4 ? 0 : -1);
            }
        return cel;
    }

    /// A triangular wall of upright boards that closes a roof. Each of its dots lies below the slope, or it would show through.
    public static Cel Gable(int width, int height, Ink light) => Triangle(width, height, (x, inside) =>
        inside < 0.5 + 0.5 * width / height ? Ink.None : light.Toned((inside < 6 ? -1 : 0) + (x % 4 == 0 ? -2 : Dice.At(x / 4, width) < 0.4 ? -1 : 0)));

    /// The two carved boards along the edge of a gable.
    public static Cel Barge(int width, int height, Ink light = Ink.Paper) => Triangle(width, height, (x, inside) =>
        inside < 1.5 ? light : inside < 2.8 ? light.Toned(-1) : inside < 4 && x % 2 == 0 ? light.Toned(-2) : Ink.None);

    /// One of the four sides of a tent roof.
    public static Cel Tent(int width, int height, Ink light)
    {
        var shingles = Shingles(width, height, light);
        var cel = Triangle(width, height, (_, inside) => inside < 1 ? light.Toned(1) : Ink.Shade);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < width; x++)
                if (cel[x, y] == Ink.Shade) cel[x, y] = shingles[x, y];
        return cel;
    }

    /// Rows of shingles; the lowest row is the eaves.
    public static Cel Shingles(int width, int height, Ink light, int moss = 0)
    {
        var cel = new Cel(width, height, 0, height - 1);
        for (var y = 0; y < height; y++)
        {
            var (course, row) = (y / 4, y % 4);
            for (var x = 0; x < width; x++)
            {
                var along = x + course * 2;
                var tone = Dice.At(along / 4, course, 3);
                cel[x, y] = light.Toned((row == 3 ? -1 : 0) + (along % 4 == 0 || tone < 0.16 ? -1 : tone > 0.93 && row == 1 ? 1 : 0));
            }
        }
        return Frayed(Edged(Mossy(cel, moss), light));
    }

    /// Thatch: long soft strokes in combed layers.
    public static Cel Thatch(int width, int height, Ink light, int moss = 0)
    {
        var cel = new Cel(width, height, 0, height - 1);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < width; x++)
            {
                var comb = (y + (int)(Dice.At(x, 0, 5) * 5)) % 12;
                var stroke = Dice.At(x, (y + (int)(Dice.At(x, 0, 6) * 9)) / 9, 4);
                cel[x, y] = light.Toned(comb == 0 ? -2 : stroke < 0.25 ? -1 : stroke > 0.8 ? 1 : 0);
            }
        return Edged(Mossy(cel, moss), light);
    }

    static Cel Triangle(int width, int height, Func<int, double, Ink> paint)
    {
        var cel = new Cel(width, height, width / 2, height - 1);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < width; x++)
                if ((y + 1) * width / 2.0 / height - Math.Abs(x + 0.5 - width / 2.0) is >= 0 and var inside)
                    cel[x, y] = paint(x, inside);
        return cel;
    }

    /// Moss gathers in cushions, mostly towards the eaves.
    static Cel Mossy(Cel cel, int moss)
    {
        for (var y = 0; moss > 0 && y < cel.Height; y++)
            for (var x = 0; x < cel.Width; x++)
            {
                var thick = Dice.Hills(x, y, 7, moss) * 0.8 + Dice.At(x, y, moss) * 0.12 + 0.2 * y / cel.Height;
                if (thick > 0.74) cel[x, y] = thick > 0.86 ? Ink.Grass : thick > 0.78 ? Ink.Leaf : Ink.Fir;
            }
        return cel;
    }

    /// No course of shingles ends exactly above the next one.
    static Cel Frayed(Cel cel)
    {
        for (var y = 2; y < cel.Height - 2; y++)
        {
            if (Dice.At(y / 4, 1, cel.Width) < 0.5) cel[0, y] = Ink.None;
            if (Dice.At(y / 4, 2, cel.Width) < 0.5) cel[cel.Width - 1, y] = Ink.None;
        }
        return cel;
    }

    static Cel Edged(Cel cel, Ink light)
    {
        cel.Fill(0, 0, cel.Width, 1, light.Toned(1));
        cel.Fill(0, cel.Height - 2, cel.Width, 1, light.Toned(1));
        return cel.Fill(0, cel.Height - 1, cel.Width, 1, light.Toned(-2));
    }
}
