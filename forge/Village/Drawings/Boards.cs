namespace Pelmora.Forge.Village;

/// How houses are put together: four walls on a ground box, and a roof.
static class Boards
{
    public static readonly Spot East = new(1, 0, 0), West = new(-1, 0, 0), South = new(0, 1, 0), North = new(0, -1, 0), Up = new(0, 0, 1);

    static readonly Art art = new("things.txt");

    /// <param name="Face">The front of the house; the ground box reaches from the back to here.</param>
    public readonly record struct Box(int Left, int Back, int Right, int Face, int Wall, Ink Wood = Ink.Honey)
    {
        public int Width => Right - Left;
        public int Depth => Face - Back;
        public Cel Front() => Surfaces.Logs(Width, Wall, Wood);
        public Cel Side() => Surfaces.Logs(Depth, Wall, Wood);
    }

    public static Solid Walls(Box box, Cel front, Cel side) => new Solid()
        .Stands(box.Left, box.Back, box.Right, box.Face)
        .Add(front, new(box.Left, box.Face, 0), East, Up)
        .Add(box.Front(), new(box.Right, box.Back, 0), West, Up)
        .Add(side, new(box.Right, box.Face, 0), North, Up)
        .Add(side, new(box.Left, box.Back, 0), South, Up);

    /// A roof whose ridge runs from the front to the back.
    public static void GableRoof(Solid house, Box box, int rise, Func<int, int, Cel> cover)
    {
        const int over = 4;
        var middle = (box.Left + box.Right) / 2.0;
        var gable = Surfaces.Gable(box.Width, rise, box.Wood).Stamp(art.Cel("Attic"), box.Width / 2, rise - 2);
        house.Add(gable, new(box.Left, box.Face, box.Wall), East, Up).Add(gable, new(box.Right, box.Back, box.Wall), West, Up);
        var slope = rise / (box.Width / 2.0);
        var (eaves, half) = (box.Wall - over * slope, box.Width / 2 + over);
        var barge = Surfaces.Barge(2 * half, (int)Math.Round(half * slope));
        house.Add(barge, new(middle - half, box.Face + over, eaves), East, Up).Add(barge, new(middle + half, box.Back - over, eaves), West, Up);
        var roof = cover(box.Depth + 2 * over, half);
        house.Add(roof, new(middle + half, box.Face + over, eaves), North, new(-1, 0, slope));
        house.Add(roof, new(middle - half, box.Back - over, eaves), South, new(1, 0, slope));
        var ridge = Ridge(roof.Width + 2);
        house.Add(ridge, new(middle + 0.5, box.Face + over + 1, box.Wall + rise - 1), North, Up).Add(ridge, new(middle - 0.5, box.Back - over - 1, box.Wall + rise - 1), South, Up);
    }

    /// A roof whose eaves hang over the front.
    public static void EavesRoof(Solid house, Box box, int rise, Func<int, int, Cel> cover)
    {
        const int over = 4;
        var gable = Surfaces.Gable(box.Depth, rise, box.Wood).Stamp(art.Cel("Attic"), box.Depth / 2, rise - 1);
        house.Add(gable, new(box.Right, box.Face, box.Wall), North, Up).Add(gable, new(box.Left, box.Back, box.Wall), South, Up);
        var slope = rise / (box.Depth / 2.0);
        var (eaves, half) = (box.Wall - over * slope, box.Depth / 2.0 + over);
        var barge = Surfaces.Barge((int)(2 * half), (int)Math.Round(half * slope));
        house.Add(barge, new(box.Right + over, box.Face + over, eaves), North, Up).Add(barge, new(box.Left - over, box.Back - over, eaves), South, Up);
        var rows = (int)Math.Round(half * (1 + slope));
        var roof = cover(box.Width + 2 * over, rows);
        var step = half / rows;
        house.Add(roof, new(box.Left - over, box.Face + over, eaves), East, new(0, -step, step * slope));
        house.Add(roof, new(box.Right + over, box.Back - over, eaves), West, new(0, step, step * slope));
        var ridge = Ridge(roof.Width + 6);
        var middle = (box.Face + box.Back) / 2.0;
        house.Add(ridge, new(box.Left - over - 3, middle + 0.5, box.Wall + rise - 1), East, Up).Add(ridge, new(box.Right + over + 3, middle - 0.5, box.Wall + rise - 1), West, Up);
    }

    static Cel Ridge(int width) => new Cel(width, 3, 0, 0).Fill(0, 0, width, 1, Ink.Straw).Fill(0, 1, width, 1, Ink.Log).Fill(0, 2, width, 1, Ink.Timber);

    public static void TentRoof(Solid house, Box box, int rise, Ink light)
    {
        var (x, y) = (box.Width / 2.0, box.Depth / 2.0);
        var (front, side) = (Surfaces.Tent(box.Width, rise + (int)y, light), Surfaces.Tent(box.Depth, rise, light));
        var (stepY, stepX) = (y / front.Height, x / side.Height);
        house.Add(front, new(box.Left, box.Face, box.Wall), East, new(0, -stepY, (double)rise / front.Height));
        house.Add(front, new(box.Right, box.Back, box.Wall), West, new(0, stepY, (double)rise / front.Height));
        house.Add(side, new(box.Right, box.Face, box.Wall), North, new(-stepX, 0, 1));
        house.Add(side, new(box.Left, box.Back, box.Wall), South, new(stepX, 0, 1));
    }

    public static Solid Chimney(Solid house, int x, int y, int top, Ink stones = Ink.Clay)
    {
        var face = Surfaces.Stones(8, 16, stones);
        var lid = new Cel(10, 10, 0, 0).Fill(0, 0, 10, 10, Ink.Stone).Fill(0, 0, 9, 9, Ink.Ash).Fill(2, 2, 6, 6, Ink.Night).Fill(2, 2, 6, 2, Ink.Slate);
        face.Fill(0, 0, 8, 2, Ink.Ash);
        return house
            .Add(face, new(x, y, top - 16), East, Up).Add(face, new(x + 8, y - 8, top - 16), West, Up)
            .Add(face, new(x + 8, y, top - 16), North, Up).Add(face, new(x, y - 8, top - 16), South, Up)
            .Add(lid, new(x - 1, y + 1, top), East, North);
    }
}
