namespace Pelmora.Village;

/// A snare on the ground; `sprung` is -1 until somebody has stepped into it.
public sealed class WatchSnare(Resident setter, Vector2 at, SpriteRenderer ink, double laid)
{
    public readonly Resident setter = setter;
    public readonly Vector2 at = at;
    public readonly SpriteRenderer ink = ink;
    public double laid = laid, sprung = -1;

    /// Its setter has stepped off it: from now on it catches him, too.
    public bool setterLeft;
}

/// Flour on the road; who walks through it leaves white prints, once.
public sealed class DustCircle(Resident sower, Vector2 at, SpriteRenderer ink, double sown)
{
    public readonly Resident sower = sower;
    public readonly Vector2 at = at;
    public readonly SpriteRenderer ink = ink;
    public double sown = sown;
    public readonly HashSet<Resident> touched = [];
}

/// A blunt bolt in flight.
public sealed class WatchBolt(Resident shooter, Resident victim, Vector2 start, Vector2 end, SpriteRenderer ink, double fired, double duration)
{
    public readonly Resident shooter = shooter, victim = victim;
    public readonly Vector2 start = start, end = end;
    public readonly SpriteRenderer ink = ink;
    public double fired = fired;
    public readonly double duration = duration;
}

/// One print of a foot; its figure is used again for later ones.
public sealed class MarkPrint(SpriteRenderer ink)
{
    public readonly SpriteRenderer ink = ink;

    /// The record of whoever left it; a guest is not told.
    public PocketOwner? walker;
    public Vector2 at, direction;
    public double born;
    public bool rightBoot, paw;
    public QuarnItem kind;
}
