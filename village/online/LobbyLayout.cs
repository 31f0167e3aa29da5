namespace Pelmora.Village;

/// Every rectangle of the room menu, for drawing and for clicks.
public readonly record struct LobbyLayout(Rect p)
{
    public static Rect LobbyPage(float width, float height)
    {
        var (w, h) = (Math.Min(width - 12, 372), Math.Min(height - 10, 294));
        return new(MathF.Floor((width - w) / 2), MathF.Floor((height - h) / 2), w, h);
    }

    public Rect Name => Slice(35, 62, 62);
    public Rect Room => Slice(62, 62, 172);
    public Rect Code => Slice(89, 62, 143);
    public Rect Seats => LobbyCol(LobbyRow(62), p.Width - 129, 28);
    public Rect Create => LobbyCol(LobbyRow(62), p.Width - 97, 73);
    public Rect Join => LobbyCol(LobbyRow(89), p.Width - 97, 73);
    public Rect Header => LobbyRow(120);
    public Rect Refresh => LobbyCol(Header, Header.Width - 79, 79);
    public Rect RoomAt(int i) => LobbyRow(147 + 24 * i);
    public Rect Next => LobbyRow(p.Height - 49);
    public Rect Close => new(p.X + p.Width - 30, p.Y + 6, 23, 20);
    public Rect Invite => LobbyRow(55);
    public Rect Start => LobbyRow(p.Height - 78);
    public Rect Leave => LobbyRow(p.Height - 50);

    /// Rooms on a page.
    public int Count => Math.Clamp((int)MathF.Floor((p.Height - 199) / 24), 1, 4);

    public Vector2 Label(LobbyField field) => new(p.X + 12, p.Y + field switch { LobbyField.Name => 37, LobbyField.Room => 64, _ => 91 });

    Rect LobbyRow(float y) => new(p.X + 12, p.Y + y, p.Width - 24, 21);
    static Rect LobbyCol(Rect row, float x, float width) => new(row.X + x, row.Y, width, row.Height);
    Rect Slice(float y, float offset, float trim) => LobbyCol(LobbyRow(y), offset, p.Width - 24 - trim);
}
