namespace Pelmora.Forge.Village;

/// The plates under a handheld's fingers: a stick in its ring, and buttons that sink when they are pressed.
static class Thumbstick
{
    const uint Ink = 0xFF282127, Base = 0xE630282C, Rim = 0xFF705446, Leather = 0xFF4E3A37, Gold = 0xFFDFAD6B, Sunk = 0xF2282127, Glass = 0x6E282127;

    public static Raster Sheet()
    {
        var sheet = new Raster(256, 128);
        Ring(sheet);
        Knob(sheet, 88, 3);
        foreach (var (x, y, w, h, pressed) in new[] { (184, 3, 42, 26, false), (184, 61, 42, 26, true), (125, 3, 57, 42, false), (125, 61, 57, 42, true), (1, 86, 72, 42, false), (76, 86, 72, 42, true) })
            Plate(sheet, x, y, w, h, pressed);
        return sheet;
    }

    static void Plate(Raster sheet, int x, int y, int w, int h, bool pressed)
    {
        for (var v = 0; v < h; v++)
            for (var u = 0; u < w; u++)
            {
                // Corners are cut in steps, as everything on the screen is.
                var (across, down) = (Math.Min(u, w - 1 - u), Math.Min(v, h - 1 - v));
                if (across + down < 3) continue;
                var edge = Math.Min(Math.Min(across, down), across + down - 3);
                sheet[x + u, y + v] = edge == 0 ? Ink
                    : edge == 1 ? pressed ? Gold : v < h / 2 ? Rim : Leather
                    : pressed ? Sunk : v >= h - 3 ? Ink : Base;
            }
    }

    static void Ring(Raster sheet)
    {
        const float middle = 41.5f;
        for (var y = 0; y < 84; y++)
            for (var x = 0; x < 84; x++)
            {
                var (dx, dy) = (x - middle, y - middle);
                var far = MathF.Sqrt(dx * dx + dy * dy);
                if (far > 41.5f) continue;
                // Four nails tell the sides of the map.
                var nail = far is > 33 and < 37 && Math.Min(Math.Abs(dx), Math.Abs(dy)) < 2;
                sheet[x, y] = nail ? Gold : far > 40 ? Ink : far > 38.5f ? dy < 0 ? Rim : Leather : far > 37 ? Ink : Glass;
            }
    }

    static void Knob(Raster sheet, int left, int top)
    {
        for (var y = 0; y < 35; y++)
            for (var x = 0; x < 32; x++)
            {
                var (dx, face, below) = (x - 15.5f, y - 15.5f, y - 18.5f);
                var (far, shadow) = (MathF.Sqrt(dx * dx + face * face), MathF.Sqrt(dx * dx + below * below));
                if (far <= 16) sheet[left + x, top + y] = far > 14.8f ? Ink : far > 13.3f ? face < 0 ? Gold : Rim : far < 5 ? Leather : far < 6.2f ? Ink : face + dx < -8 ? Rim : Leather;
                else if (shadow <= 16) sheet[left + x, top + y] = Ink;
            }
    }
}
