namespace Pelmora.Village;

/// How a guard is drawn: figure, bolt, and the reach of its sight in 19 directions, from where it stands.
sealed class PatrolInk(SpriteRenderer figure, SpriteRenderer bolt)
{
    public static readonly Gait Aim = new("Aim"), Fire = new("Fire"), Reload = new("Reload");

    public readonly SpriteRenderer figure = figure, bolt = bolt;
    public readonly Vector2[] fan = new Vector2[19];
    public double nextTrace;
    public bool visible;
}
