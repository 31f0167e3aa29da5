namespace Pelmora.Village;

/// A box of scrap. Every morning it stands somewhere else, with something else in it.
public sealed class SalvageCache(SpriteRenderer? ink)
{
    public readonly SpriteRenderer? ink = ink;

    /// Which of its places it stands at, -1 for none of them.
    public int site = -1;
    public bool emptied;
    public Supply contents;
}
