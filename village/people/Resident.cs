namespace Pelmora.Village;

/// A villager or a traveller: everybody who has a figure. The number on the wire is the place in the list, counted from 1.
public sealed class Resident(Drawing role, Drawing winter, SpriteRenderer figure, SpriteRenderer breath, Motion? usual, Vector2 at)
{
    public Drawing role = role, winter = winter;
    public readonly SpriteRenderer figure = figure, breath = breath;

    /// What it does when nobody moves it.
    public readonly Motion? usual = usual;
    public Vector2 at = at, plumeOrigin, drift;
    public string facing = usual?.name == "IdleSouth" ? "South" : "East";
    public float offset;
    public double nextBreath, exhaleAt = -20, nextShiver, coldAt = -20, waitAtFire;
    public Fixture? hearth;

    /// Its satchel and what has happened to it, from the first question on.
    public PocketOwner? pockets;

    /// The player's state, while somebody plays it.
    public Traveller? traveller;
}
