namespace Pelmora.Forge.Village;

/// A small drawing of inks. The pivot is the point that stands on the ground.
sealed class Cel(int width, int height, int pivotX, int pivotY)
{
    readonly Ink[] inks = new Ink[width * height];

    public int Width => width;
    public int Height => height;
    public int PivotX => pivotX;
    public int PivotY => pivotY;

    /// Outside the drawing nothing is read and nothing is kept.
    public Ink this[int x, int y]
    {
        get => Has(x, y) ? inks[x + y * width] : Ink.None;
        set { if (Has(x, y)) inks[x + y * width] = value; }
    }

    /// Something in it keeps its colour at night.
    public bool Glows => inks.Any(Inks.IsGlow);

    bool Has(int x, int y) => (uint)x < (uint)width && (uint)y < (uint)height;

    /// The part that is drawn on, measured from the pivot; right and bottom lie outside.
    public (int Left, int Top, int Right, int Bottom) Bounds()
    {
        var (left, top, right, bottom) = (width, height, 0, 0);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < width; x++)
                if (this[x, y] != Ink.None) (left, top, right, bottom) = (Math.Min(left, x), Math.Min(top, y), Math.Max(right, x + 1), Math.Max(bottom, y + 1));
        return right == 0 ? (0, 0, 1, 1) : (left - pivotX, top - pivotY, right - pivotX, bottom - pivotY);
    }

    /// Lays another drawing over this one, its pivot at (x, y).
    public Cel Stamp(Cel other, int x, int y)
    {
        for (var v = 0; v < other.Height; v++)
            for (var u = 0; u < other.Width; u++)
                if (other[u, v] is var ink and not Ink.None)
                    this[x + u - other.PivotX, y + v - other.PivotY] = ink;
        return this;
    }

    public Cel Fill(int x, int y, int w, int h, Ink ink)
    {
        for (var v = y; v < y + h; v++)
            for (var u = x; u < x + w; u++)
                this[u, v] = ink;
        return this;
    }

    /// A flat shadow under the pivot, a little to the right: the light comes from the upper left.
    public Cel Shadow(int across, int along)
    {
        for (var y = -along; y <= along; y++)
            for (var x = -across; x <= across; x++)
            {
                var (u, v) = (pivotX + x + across / 5, pivotY + y);
                if (Math.Pow(x / (across + 0.5), 2) + Math.Pow(y / (along + 0.5), 2) <= 1 && this[u, v] == Ink.None) this[u, v] = Ink.Shade;
            }
        return this;
    }

    /// Moves a part of the drawing into the shade or the light.
    public Cel Tone(int x, int y, int w, int h, int steps)
    {
        for (var v = y; v < y + h; v++)
            for (var u = x; u < x + w; u++)
                if (!this[u, v].IsGlow()) this[u, v] = this[u, v].Toned(steps);
        return this;
    }

    /// The figure laid on its back, on a cel of its own.
    public Cel Turned(int wide, int high, int footX, int footY)
    {
        var cel = new Cel(wide, high, footX, footY);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < width; x++)
                if (this[x, y] != Ink.None) cel[footX + pivotY - y - 16, footY + x - pivotX - 2] = this[x, y];
        return cel;
    }

    /// The same drawing with more room on both sides.
    public Cel Wider(int by) => new Cel(width + 2 * by, height, pivotX + by, pivotY).Stamp(this, pivotX + by, pivotY);

    /// The upper part pushed aside, the more the higher: how plants bend.
    public Cel Bent(double far) => Map(pivotX, (x, y) => this[x - (int)Math.Round(far * Math.Pow(Math.Max(0, pivotY - y) / (double)Math.Max(1, pivotY), 2)), y]);

    public Cel Mirror() => Map(width - 1 - pivotX, (x, y) => this[width - 1 - x, y]);

    /// Twice as large, with the stairs of slanting lines filled in.
    public Cel Doubled()
    {
        var cel = new Cel(2 * width, 2 * height, 2 * pivotX, 2 * pivotY);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < width; x++)
            {
                var (ink, up, right, down, left) = (this[x, y], this[x, y - 1], this[x + 1, y], this[x, y + 1], this[x - 1, y]);
                cel[2 * x, 2 * y] = left == up && left != down && up != right ? up : ink;
                cel[2 * x + 1, 2 * y] = up == right && up != left && right != down ? right : ink;
                cel[2 * x, 2 * y + 1] = down == left && down != right && left != up ? left : ink;
                cel[2 * x + 1, 2 * y + 1] = right == down && right != up && down != left ? down : ink;
            }
        return cel;
    }

    /// The same drawing in other inks.
    public Cel Dyed(Func<Ink, Ink> dye) => Map(pivotX, (x, y) => dye(this[x, y]));

    /// Fills gaps of one pixel, so that nothing behind glints through.
    public Cel Closed() => Map(pivotX, (x, y) =>
        this[x, y] == Ink.None && this[x - 1, y] != Ink.None && this[x + 1, y] != Ink.None && (this[x, y - 1] != Ink.None || this[x, y + 1] != Ink.None)
            ? this[x + 1, y].Toned(-1)
            : this[x, y]);

    /// Adds a soft line round the figure: its own ink two steps darker, so that it never becomes a black frame.
    public Cel Outlined() => Map(pivotX, (x, y) =>
    {
        if (this[x, y] != Ink.None) return this[x, y];
        foreach (var (u, v) in ((int, int)[])[(x, y + 1), (x - 1, y), (x + 1, y), (x, y - 1)])
            if (this[u, v] is var ink and not (Ink.None or Ink.Shade)) return ink.Toned(-2);
        return Ink.None;
    });

    Cel Map(int pivot, Func<int, int, Ink> pixel)
    {
        var cel = new Cel(width, height, pivot, pivotY);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < width; x++)
                cel[x, y] = pixel(x, y);
        return cel;
    }
}
