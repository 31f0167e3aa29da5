namespace Pelmora.Village;

/// Who stands at the fire for a resident whose own figure is hidden meanwhile.
public sealed class CouncilHobrin(Resident person, Drawing costume, SpriteRenderer ink, Vector2 seat)
{
    public readonly Resident person = person;
    public readonly Drawing costume = costume;
    public readonly SpriteRenderer ink = ink;
    public readonly Vector2 seat = seat;
    public bool figureWasVisible, handWasVisible;
}
