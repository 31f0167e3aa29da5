/*
 * Holds what the benches, job places, witch's stall and salvage caches need as fixed data. The
 * workshop, place, title, tool, instruction and button tables are parallel: one trade number reads
 * all of them, in the order of `Trade.All`. Number 3, for example, gives "Watermill", tool cell 5
 * and the two sluice buttons. The two market lists are not written out but drawn from
 * `ItemFacts.All` when the class is initialised, and keep its order.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

public static partial class VillageTables
{
    /// Drawings of the layout; each holds the bench of the trade of its index.
    public static readonly string[] Workshops = ["OilHouse", "Bakehouse", "HerbCottage", "Watermill", "Belfry", "Carpentry"];

    /// <summary>
    /// Shown names for the drawings in `Workshops`, index for index, so "Belfry" at 4 is "Звонница"
    /// here.
    /// </summary>
    public static readonly string[] TradePlaces = ["Масляный двор", "Пекарня", "Дом травницы", "Водяная мельница", "Звонница", "Плотницкий двор"];
    public static readonly string[] WorkTitles = ["Мера на фитиль", "Печать на каравае", "Сбор в ступке", "Держать воду", "Перезвон дозора", "Ласточкин хвост"];

    /// Cells of the sheet of instruments.
    public static readonly int[] ToolCells = [0, 1, 2, 5, 6, 7];

    /// <summary>
    /// One line per trade, in step with `BenchControls`: entry 3 speaks of holding the sluice gate,
    /// and row 3 there offers A and D to pull it.
    /// </summary>
    public static readonly string[] Instructions =
    [
        "Придержи кран и отпусти у латунной метки.",
        "Веди нож от точки по меткам на образце.",
        "Растолки сбор в пропорциях с бирки.",
        "Держи затвор в полосе течения, иначе помол убывает.",
        "Послушай звон и повтори на трёх верёвках.",
        "Сдвигай гребёнку, пока шипы не войдут в гнёзда.",
    ];

    /// <summary>
    /// Three names, so valid indices are 0 to 2; anything else throws.
    /// </summary>
    public static readonly string[] HerbNames = ["Полынь", "Рябина", "Дягиль"];

    /// <summary>
    /// No alpha is given, so `Rgba` falls back to 255 and the colour is opaque, as are the four
    /// below.
    /// </summary>
    public static readonly Color WorkPlank = Rgba(109, 77, 62);
    public static readonly Color WorkHoney = Rgba(183, 132, 80);
    public static readonly Color WorkBronze = Rgba(143, 106, 74);
    /// <summary>
    /// The one cool tone of the five: green and blue outweigh red, which sets it off from the
    /// browns around it.
    /// </summary>
    public static readonly Color WorkRiver = Rgba(96, 131, 132);
    public static readonly Color WorkCarve = Rgba(65, 49, 52);

    /// The buttons beside each bench where there is no keyboard, from left to right.
    public static readonly WorkTouch[][] BenchControls =
    [
        [new(Key.Space, "Oil", "Лить")],
        [new(Key.A, "left"), new(Key.W, "up"), new(Key.S, "down"), new(Key.D, "right"), new(Key.Backspace, "undo", "Отмена")],
        [new(Key.A, "left"), new(Key.D, "right"), new(Key.Space, "WispSalt", "В ступку"), new(Key.Backspace, "undo", "Убрать")],
        [new(Key.A, "left", "Тянуть"), new(Key.D, "right", "Тянуть")],
        [new(Key.A, "CouncilBell", "Левый"), new(Key.S, "CouncilBell", "Средний"), new(Key.D, "CouncilBell", "Правый"), new(Key.Space, "listen", "Слушать")],
        [new(Key.A, "left"), new(Key.D, "right"), new(Key.Space, "Hand", "Вставить"), new(Key.Q, "turnRight", "Заказ")],
    ];

    /// Indexed by `JobPlace`.
    public static readonly (string Name, Vector2 At)[] VillageJobSites =
    [
        ("Масляный двор", new(659, 631)),
        ("Западный масляный двор", new(343, 1103)),
        ("Южный масляный двор", new(726, 923)),
        ("Пекарня у площади", new(820, 722)),
        ("Восточная пекарня", new(1485, 691)),
        ("Лесной дом травницы", new(352, 431)),
        ("Южный дом травницы", new(1002, 880)),
        ("Водяная мельница", new(1215, 733)),
        ("Звонница", new(964, 751)),
        ("Плотницкий двор", new(850, 949)),
        ("Западная мастерская", new(477, 565)),
        ("Восточный амбар", new(1727, 487)),
        ("Лесная часовня", new(846, 221)),
        ("Переправа", new(1352, 1054)),
        ("Северный мост", new(1234, 305)),
        ("Каменный кварн", new(1283, 1130)),
        ("Колодец у площади", new(886, 799)),
    ];

    /// Where the witch's stall stands; nobody walks through it.
    public static readonly Vector2 WitchStallAt = new(535, 349);

    /// Nor through the witch's counter.
    public static bool WitchStallBlocks(Vector2 at) => Math.Abs(at.X - WitchStallAt.X) < 37 && at.Y - WitchStallAt.Y is > -27 and < 2;

    /// <summary>
    /// An item with no `Sold` is left out by the filter, so `GetValueOrDefault` never has to supply
    /// a default here. To put something on sale, give the item a `Sold` value; an item sold as 2
    /// pieces for 5 coins would become an order of its kind, 2 and 5.
    /// </summary>
    public static readonly MarketOrder[] WitchStock =
        [.. from item in ItemFacts.All where item.Sold is not null let sold = item.Sold.GetValueOrDefault() select new MarketOrder(item.Kind, sold.Pieces, sold.Coins)];

    /// <summary>
    /// Works like `WitchStock` but filters on `Made` and also passes `made.Of` as a fourth value.
    /// An item with both `Sold` and `Made` appears in both lists.
    /// </summary>
    public static readonly MarketOrder[] EngineerRecipes =
        [.. from item in ItemFacts.All where item.Made is not null let made = item.Made.GetValueOrDefault() select new MarketOrder(item.Kind, made.Pieces, made.Coins, made.Of)];

    /// Each cache moves among four places of its own.
    public static readonly Vector2[][] SalvageSites =
    [
        [new(409, 459), new(388, 462), new(405, 480), new(369, 452)],
        [new(639, 657), new(705, 662), new(606, 651), new(722, 651)],
        [new(901, 806), new(920, 815), new(882, 820), new(911, 782)],
        [new(1240, 748), new(1260, 748), new(1220, 748), new(1220, 768)],
        [new(905, 957), new(920, 982), new(926, 959), new(896, 938)],
        [new(1454, 1056), new(1443, 1082), new(1470, 1071), new(1461, 1096)],
    ];
}
