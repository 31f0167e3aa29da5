namespace Pelmora.Forge.Village;

/// A round mass of leaves or fur, measured from the pivot; Y goes up.
readonly record struct Cloud(double X, double Y, double Radius);

/// Soft bodies are made of many small strokes, laid from the shade to the light.
static class Brush
{
    /// <param name="inks">From the deepest shade to the brightest light.</param>
    /// <param name="stamp">The shape of one leaf or tuft.</param>
    /// <param name="round">How much each cloud is a ball of its own: 1 for leaves, less for smooth bodies.</param>
    public static void Clouds(Cel cel, Ink[] inks, string[] stamp, int count, uint seed, double round, params Cloud[] clouds)
    {
        var dice = new Dice(seed);
        var strokes = new List<(double Light, double X, double Y)>();
        var (low, high) = (clouds.Min(c => c.Y - c.Radius), clouds.Max(c => c.Y + c.Radius));
        foreach (var cloud in clouds)
            for (var i = 0; i < count / clouds.Length; i++)
            {
                var (turn, far) = (dice.Between(0, 2 * Math.PI), Math.Sqrt(dice.Next()));
                var (u, v) = (Math.Cos(turn) * far, Math.Sin(turn) * far);
                var light = 0.42 + round * (0.42 * v - 0.34 * u) + (1.35 - round) * ((cloud.Y + v * cloud.Radius - low) / (high - low) - 0.5) + dice.Between(-0.1, 0.1);
                strokes.Add((light, cloud.X + u * cloud.Radius, cloud.Y + v * cloud.Radius));
            }
        foreach (var cloud in clouds) Disc(cel, cloud, inks[1]);
        foreach (var (light, x, y) in strokes.OrderBy(stroke => stroke.Light))
            Stamp(cel, stamp, x, y, inks[Math.Clamp((int)(light * inks.Length), 0, inks.Length - 1)]);
    }

    /// Closes a cloud from behind, so that nothing shines through its strokes.
    static void Disc(Cel cel, Cloud cloud, Ink ink)
    {
        var (x, y, reach) = (cel.PivotX + cloud.X, cel.PivotY - cloud.Y, cloud.Radius - 1.2);
        for (var v = (int)(y - reach); v <= y + reach; v++)
            for (var u = (int)(x - reach); u <= x + reach; u++)
                if ((u - x) * (u - x) + (v - y) * (v - y) <= reach * reach) cel[u, v] = ink;
    }

    public static void Stamp(Cel cel, string[] stamp, double x, double rise, Ink ink)
    {
        var (left, top) = ((int)Math.Round(cel.PivotX + x) - 1, (int)Math.Round(cel.PivotY - rise) - 1);
        for (var v = 0; v < stamp.Length; v++)
            for (var u = 0; u < stamp[v].Length; u++)
                if (stamp[v][u] == 'x') cel[left + u, top + v] = ink;
    }
}
