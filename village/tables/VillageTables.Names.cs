namespace Pelmora.Village;

/// What never changes: colours, names, texts, places. Every rule reads it by name.
public static partial class VillageTables
{
    public static readonly Color HudInk = Rgba(40, 33, 39);
    public static readonly Color HudPanelBase = Rgba(48, 40, 44, 249);
    public static readonly Color HudLeather = Rgba(78, 58, 55);
    public static readonly Color HudRim = Rgba(112, 84, 70);
    public static readonly Color HudPaper = Rgba(239, 222, 188);
    public static readonly Color HudMuted = Rgba(193, 173, 151);
    public static readonly Color HudGold = Rgba(223, 173, 107);
    public static readonly Color HudJade = Rgba(169, 204, 168);
    public static readonly Color HudRowan = Rgba(168, 76, 61);
    public static readonly Color HudSocket = Rgba(55, 46, 48);

    public static readonly Color FolioPaper = Rgba(204, 178, 140);
    public static readonly Color FolioInk = Rgba(63, 46, 47);
    public static readonly Color FolioRust = Rgba(119, 72, 56);
    public static readonly Color FolioRule = Rgba(158, 119, 86);

    /// North first, clockwise.
    public static readonly string[] WindNames = ["С", "СВ", "В", "ЮВ", "Ю", "ЮЗ", "З", "СЗ"];

    /// The bearings of the plain view and of the flat view, north first, counter-clockwise.
    public static readonly string[] CompassNames = ["С", "З", "Ю", "В"];
    public static readonly string[] FlatCompassNames = ["С", "СЗ", "З", "ЮЗ", "Ю", "ЮВ", "В", "СВ"];

    /// The digits 1 to 5 as pictures of 3 x 5 pixels: bit 14 is the top left one, row after row.
    public static readonly int[] PocketStamps = [11415, 25255, 25230, 23497, 31118];

    /// Columns of `Trade.All`. The beast's drawing stands behind those of the trades.
    public static readonly string[] Professions = [.. Trade.All.Select(trade => trade.Drawing), "Wolf"];
    public static readonly string[] FaceFittings = [.. Professions.Select((_, number) => $"Face{number}")];
    public static readonly string VampireFace = $"Face{Professions.Length}";
    public static readonly string[] TradeNames = [.. Trade.All.Select(trade => trade.Name)];
    public static readonly string[] Workshops = [.. Trade.All.Select(trade => trade.Workshop)];
    public static readonly string[] TradePlaces = [.. Trade.All.Select(trade => trade.Place)];
    public static readonly string[] WorkTitles = [.. Trade.All.Select(trade => trade.Work)];
    public static readonly int[] ToolCells = [.. Trade.All.Select(trade => trade.Tool)];
    public static readonly string[] Instructions = [.. Trade.All.Select(trade => trade.Instruction)];
    public static readonly WorkTouch[][] BenchControls = [.. Trade.All.Select(trade => trade.Controls)];
    public static readonly string[][] CouncilNames = [.. Trade.All.Select(trade => trade.People)];
    public static readonly string[] CouncilAlibis = [.. Trade.All.Select(trade => trade.Alibi)];
    public static readonly VillageOrder[][] VillageJobBook = [.. Trade.All.Select(trade => trade.Orders)];

    public static readonly string[] ReplyLabels = ["У кварна", "Слышал вой", "Нет улик"];

    public static readonly string[] ReplyWords =
    [
        "Я был у кварна. Кто шёл за мной?",
        "За мельницей слышался вой.",
        "Сегодня я никого не заподозрил.",
    ];

    static readonly string[] womensLabels = [ReplyLabels[0], "Слышала вой", ReplyLabels[2]];
    static readonly string[] womensReplies = ["Я была у кварна. Кто шёл за мной?", ReplyWords[1], "Сегодня я никого не заподозрила."];

    static readonly string[] anyonesLabels = [ReplyLabels[0], "Слышен вой", ReplyLabels[2]];
    static readonly string[] anyonesReplies = ["Я иду от кварна. Кто шёл за мной?", ReplyWords[1], "Сегодня мне некого подозревать."];

    /// The quick replies, and what stands on their buttons, as whoever sits there says them.
    public static string[] RepliesOf(CouncilSeat seat) => seat.ownName ? anyonesReplies : Words.IsWoman(seat.trade) ? womensReplies : ReplyWords;
    public static string[] LabelsOf(CouncilSeat seat) => seat.ownName ? anyonesLabels : Words.IsWoman(seat.trade) ? womensLabels : ReplyLabels;

    public static readonly string[] ReplyIcons = ["Focus", "Fang", "Hand"];

    /// The seal of seat n is entry (n - 1) mod 7.
    public static readonly Color[] CouncilSeals =
    [
        Rgba(230, 180, 106), Rgba(168, 196, 162), Rgba(208, 144, 117), Rgba(153, 181, 197),
        Rgba(205, 164, 190), Rgba(216, 200, 157), Rgba(151, 192, 185),
    ];

    public static readonly Vector2 councilFireAt = new(914, 1124);
    public static readonly Vector2 CouncilFrontBay = new(912, 1057);

    /// Nobody walks through the fire of the council, nor through a platform of the exiled.
    public static bool CouncilFireBlocks(Vector2 at) => ((at - councilFireAt) / new Vector2(21, 16)).LengthSquared() < 1;
    public static bool CouncilBayBlocks(Vector2 at, Vector2 bay) => Math.Abs(at.X - bay.X) < 18 && Math.Abs(at.Y - bay.Y) < 11;

    static Color Rgba(byte red, byte green, byte blue, byte alpha = 255) => new Color32(red, green, blue, alpha);
}
