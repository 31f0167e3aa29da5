/*
 * Computes the room menu's rectangles afresh from two stored values, the page and whether it is
 * worked by touch, so drawing and clicks agree as long as both ask an equal layout. LobbyPage
 * centres the page in the window, and the places then hang on its edges through a few small
 * helpers. Without touch these cut pieces out of full-width rows; with touch they fill a left
 * column, Form, and a right one, List.
 */
namespace Pelmora.Village;

/// Every rectangle of the room menu, for drawing and for clicks. Fingers get two columns of larger places.
public readonly record struct LobbyLayout(Rect p, bool Touch = false)
{
    public static LobbyLayout LobbyPage(float width, float height, bool touch)
    {
        var (w, h) = (Math.Min(width - 12, touch ? 548 : 372), Math.Min(height - 10, 294));
        return new(new(MathF.Floor((width - w) / 2), MathF.Floor((height - h) / 2), w, h), touch);
    }

    public Rect Name => Touch ? Form(64, 0, ColWidth) : Slice(35, 62, 62);
    public Rect Room => Touch ? Form(122, 0, ColWidth) : Slice(62, 62, 172);
    public Rect Code => Touch ? Form(218, 0, ColWidth - 85) : Slice(89, 62, 143);
    public Rect Seats => Touch ? Form(160, 0, 78) : LobbyCol(LobbyRow(62), p.Width - 129, 28);
    public Rect Create => Touch ? Form(160, 82, ColWidth - 82) : LobbyCol(LobbyRow(62), p.Width - 97, 73);
    public Rect Join => Touch ? Form(218, ColWidth - 81, 81) : LobbyCol(LobbyRow(89), p.Width - 97, 73);
    public Rect Header => Touch ? List(45, 0, ColWidth) : LobbyRow(120);
    /// <summary>
    /// Lies within the right end of Header, so a point in here is in both rectangles.
    /// </summary>
    public Rect Refresh => Touch ? List(45, ColWidth - 82, 82) : LobbyCol(Header, Header.Width - 79, 79);
    public Rect RoomAt(int i) => Touch ? List(83 + 36 * i, 0, ColWidth) : LobbyRow(147 + 24 * i);
    public Rect Next => Touch ? List(229, 0, ColWidth) : LobbyRow(p.Height - 49);
    public Rect Close => Touch ? new(p.EndX - 43, p.Y + 5, 36, 35) : new(p.EndX - 30, p.Y + 6, 23, 20);
    public Rect Invite => Touch ? Form(57, 0, ColWidth) : LobbyRow(55);
    public Rect Start => Touch ? Form(p.Height - 75, 0, ColWidth) : LobbyRow(p.Height - 78);
    public Rect Leave => Touch ? List(p.Height - 75, 0, ColWidth) : LobbyRow(p.Height - 50);

    /// Rooms on a page.
    public int Count => Touch ? 4 : Math.Clamp((int)MathF.Floor((p.Height - 199) / 24), 1, 4);

    /// Where the list says that there are no rooms.
    public float EmptyLine => Touch ? RoomAt(0).Y + 8 : Header.Y + 31;

    public Vector2 Label(LobbyField field) => new(p.X + 12, p.Y + field switch
    {
        LobbyField.Name => Touch ? 46 : 37,
        LobbyField.Room => Touch ? 104 : 64,
        _ => Touch ? 200 : 91,
    });

    /// A text in the middle of a place's height.
    public static float Line(Rect area, bool touch) => touch ? area.Center.Y - 8 : area.Y + 2;

    /// <summary>
    /// At the full touch width of 548 this is (548 - 36) / 2 = 256, which leaves 12 at each side
    /// and 12 between the columns.
    /// </summary>
    float ColWidth => MathF.Floor((p.Width - 36) / 2);
    Rect Form(float y, float x, float width) => new(p.X + 12 + x, p.Y + y, width, 34);
    Rect List(float y, float x, float width) => new(p.EndX - 12 - ColWidth + x, p.Y + y, width, 34);
    Rect LobbyRow(float y) => new(p.X + 12, p.Y + y, p.Width - 24, 21);
    static Rect LobbyCol(Rect row, float x, float width) => new(row.X + x, row.Y, width, row.Height);
    /// <summary>
    /// At a width of 372 the row is 348 wide: Room starts at offset 62, gets 348 - 172 = 176 and
    /// ends at 238, just short of Seats at 243.
    /// </summary>
    Rect Slice(float y, float offset, float trim) => LobbyCol(LobbyRow(y), offset, p.Width - 24 - trim);
}
