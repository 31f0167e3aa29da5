/*
 * Keeps the data used around work and trade: herb names, bench colours, job places, the witch's
 * stall with its collision test, market offers and salvage spots. Job places are read by number,
 * so their order matters. The offers are derived from `ItemFacts.All` once, at class
 * initialisation, and a later change there does not reach them.
 */
namespace Pelmora.Village;

public static partial class VillageTables
{
    /// <summary>
    /// The position of a name is its herb number, 0 to 2, so reordering changes which herb a stored
    /// number means.
    /// </summary>
    public static readonly string[] HerbNames = ["Полынь", "Рябина", "Дягиль"];

    public static readonly Color WorkPlank = Rgba(109, 77, 62);
    public static readonly Color WorkHoney = Rgba(183, 132, 80);
    public static readonly Color WorkBronze = Rgba(143, 106, 74);
    public static readonly Color WorkRiver = Rgba(96, 131, 132);
    /// <summary>
    /// The darkest of the five work colours; like the others it is fully opaque, since `Rgba`
    /// defaults alpha to 255.
    /// </summary>
    public static readonly Color WorkCarve = Rgba(65, 49, 52);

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
    /// The null test comes before the unwrapping, so an unsold item yields no entry instead of an
    /// offer of zero pieces for zero coins.
    /// </summary>
    public static readonly MarketOrder[] WitchStock =
        [.. from item in ItemFacts.All where item.Sold is not null let sold = item.Sold.GetValueOrDefault() select new MarketOrder(item.Kind, sold.Pieces, sold.Coins)];

    /// <summary>
    /// The same null test, here on `Made`; `made.Of` travels along as the fourth value, which the
    /// witch's offers do not pass.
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
