/*
 * Pairs a stack with its figure, which whoever removes the stack must destroy.
 */
namespace Pelmora.Village;

/// A stack on the ground.
public sealed class LooseItem(QuarnItem kind, int count, Vector2 at, SpriteRenderer ink)
{
    public readonly QuarnItem kind = kind;
    public int count = count;
    public Vector2 at = at;
    public readonly SpriteRenderer ink = ink;
}
