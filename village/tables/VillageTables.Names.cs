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

    public static readonly string[] FaceFittings = ["Face0", "Face1", "Face2", "Face3", "Face4", "Face5", "Face6"];

    /// Drawings by profession: the six trades, then the beast.
    public static readonly string[] Professions = ["Lamplighter", "Baker", "Herbalist", "Miller", "BellKeeper", "Carpenter", "Wolf"];

    public static readonly string[] TradeNames = ["Фонарщик", "Пекарь", "Травница", "Мельник", "Звонарь", "Плотник"];

    public static readonly string[][] CouncilNames =
    [
        ["Илья", "Фадей", "Тихон"],
        ["Лука", "Тимофей", "Емельян"],
        ["Марта", "Дарья", "Алёна"],
        ["Савва", "Матвей", "Лавр"],
        ["Прохор", "Фрол", "Мирон"],
        ["Глеб", "Кузьма", "Данила"],
    ];

    public static readonly string[] CouncilAlibis =
    [
        "У двора ещё осталось масло.",
        "Печь остыла перед первым звоном.",
        "Повязки у меня в сумке.",
        "Вода у мельницы сегодня поднялась.",
        "На верхней площадке было тихо.",
        "Я вернулся с переправы к сумеркам.",
    ];

    public static readonly string[] ReplyLabels = ["У кварна", "Слышал вой", "Нет улик"];

    public static readonly string[] ReplyWords =
    [
        "Я был у кварна. Кто шёл за мной?",
        "За мельницей слышался вой.",
        "Сегодня я никого не заподозрил.",
    ];

    static readonly string[] womensLabels = [ReplyLabels[0], "Слышала вой", ReplyLabels[2]];
    static readonly string[] womensReplies = ["Я была у кварна. Кто шёл за мной?", ReplyWords[1], "Сегодня я никого не заподозрила."];

    /// The quick replies, and what stands on their buttons, as somebody of this trade says them.
    public static string[] RepliesOf(int trade) => Words.IsWoman(trade) ? womensReplies : ReplyWords;
    public static string[] LabelsOf(int trade) => Words.IsWoman(trade) ? womensLabels : ReplyLabels;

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
