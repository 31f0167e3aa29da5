/*
 * Holds the table of item kinds: prices, stack size and reach as plain data, and behaviour as
 * static delegates that get everything about the attempt from an `ItemUse`. `Problem` answers
 * first, with a refusal text or null, and `Use` then changes the village and returns the line to
 * tell; some `Use` delegates rely on what `Problem` has ruled out. `All` keeps the order of the
 * stalls, while `byKind` holds the same records indexed by enum number, and `Of` looks a kind up
 * there. A kind without a record in `All` stops the whole type from initialising.
 */
namespace Pelmora.Village;

/// The numbers travel on the wire: a new kind comes last.
public enum QuarnItem
{
    /// <summary>
    /// The values run from 0 without gaps, and `byKind` is indexed by them: Oil is 1, Resin is 9,
    /// MirrorCharm is 16. An explicit number that left a gap would shift the records behind it.
    /// </summary>
    None, Oil, Bread, Bandage, Flour, Crossbow, Bolt, Snare, WispSalt,
    Resin, Cloth, Copper, Glass, SilverDust, SunPowder, AshSeal, MirrorCharm,
}

/// All that is to know about an item. Its picture stands under the name of its kind in `assets/village/items.txt`.
public sealed record ItemFacts(QuarnItem Kind, string Name, int Stack = 6)
{
    /// On the HUD, on the ground and in the hand.
    public string Picture { get; } = Kind == QuarnItem.None ? "" : Kind.ToString();

    /// What using it is called beside its name, and in one word on a button.
    public string Verb { get; init; } = "";
    /// <summary>
    /// Kinds that set no `Button` keep this general word, as the raw materials and the bolt do.
    /// </summary>
    public string Button { get; init; } = "Предмет";

    /// How far it reaches; 0 when it needs nobody.
    public float Radius { get; init; }

    /// At the witch's stall, and at the engineer's workshop.
    public (int Pieces, int Coins)? Sold { get; init; }
    /// <summary>
    /// `Of` lists the materials for one batch, not for one piece. The bandage's (2, 1, one cloth)
    /// turns one cloth and one coin into two bandages. Null, as for flour, means there is no
    /// recipe.
    /// </summary>
    public (int Pieces, int Coins, Supply[] Of)? Made { get; init; }

    /// Why it can't be used now, none when it can. Whoever has to be in reach is there already.
    public Func<ItemUse, string?>? Problem { get; init; }

    /// Uses it, and says what came of it; none when all is said. Without this it is raw material.
    public Func<ItemUse, string?>? Use { get; init; }

    /// What is used up, when that isn't the item itself.
    public QuarnItem Spends { get; init; } = Kind;

    /// In the order in which the stalls show them.
    public static readonly ItemFacts[] All =
    [
        new(QuarnItem.Resin, "Еловая смола") { Sold = (1, 2) },
        new(QuarnItem.Cloth, "Льняной лоскут") { Sold = (1, 2) },
        new(QuarnItem.Copper, "Медная проволока") { Sold = (1, 3) },
        new(QuarnItem.Glass, "Стекольный осколок") { Sold = (1, 3) },
        new(QuarnItem.SilverDust, "Серебряная пыль") { Sold = (1, 4) },
        new(QuarnItem.Oil, "Лампадное масло")
        {
            Verb = "Заправить факел", Button = "Масло", Sold = (1, 2),
            Problem = static use => use.UnlitTorch is null ? "Подойдите к погасшему факелу" : null,
            Use = static use =>
            {
                // The `!` rests on `Problem`, which refuses while `UnlitTorch` is null; calling
                // `Use` without asking first could pass null on.
                use.Village.Fires.SetTorchLit(use.UnlitTorch!, true);
                return "Масло вспыхнуло в чаше";
            },
        },
        new(QuarnItem.Bread, "Ржаной хлеб")
        {
            Verb = "Съесть хлеб", Button = "Съесть", Sold = (1, 2),
            Problem = static use => use.Now < use.Owner.fedEnd ? "Хлеб ещё греет" : null,
            Use = static use =>
            {
                // The end is set from now, not added to the old one. `Problem` refuses while `Now
                // < fedEnd`, so a second loaf can't lengthen the first; at exactly `fedEnd` bread
                // may be eaten again.
                use.Owner.fedEnd = use.Now + ItemUse.BreadSeconds;
                return "Сытный шаг · на время вы быстрее";
            },
        },
        new(QuarnItem.Bandage, "Льняная повязка")
        {
            Verb = "Перевязать", Button = "Лечить", Radius = 29, Sold = (1, 3), Made = (2, 1, [new(QuarnItem.Cloth, 1)]),
            Use = static use =>
            {
                // With nobody in focus the bandage goes to the user's own resident, so it has no
                // `Problem` for a missing patient.
                var patient = use.Owner.focus ?? use.Who.localResident;
                use.Village.Conditions.ClearWound(patient);
                // `Begin` stores whatever `Find` returns, even null, and restarts the clock of the
                // gesture. The check keeps a drawing without "Rescue" from losing the action it is
                // showing.
                if (use.Village.Steps.CurrentBody.Find("Rescue") is not null) use.Village.Steps.Begin("Rescue", use.Now);
                return "Кровь остановлена · " + VillageCast.TradespersonName(patient);
            },
        },
        new(QuarnItem.Flour, "Мельничная мука")
        {
            Verb = "Рассыпать муку", Button = "Мука",
            Use = static use =>
            {
                use.Village.Effects.SprinkleFlour(use.Before(13), use.Who.localResident, use.Now);
                return "Мука покажет следы на дороге";
            },
        },
        new(QuarnItem.Bolt, "Тупой болт", Stack: 12)
        {
            Verb = "Нужен арбалет", Sold = (3, 4), Made = (3, 1, [new(QuarnItem.Copper, 1)]),
            Problem = static _ => "Выберите арбалет для выстрела",
        },
        new(QuarnItem.Snare, "Верёвочный силок", Stack: 3)
        {
            Verb = "Поставить силок", Button = "Силок", Sold = (1, 5), Made = (1, 1, [new(QuarnItem.Cloth, 1), new(QuarnItem.Resin, 1)]),
            Problem = static use => use.Village.Effects.SnareNear(use.snareAt) ? "Рядом уже есть силок" : null,
            Use = static use =>
            {
                // This is the same `snareAt` that `Problem` tested for a snare nearby, so the
                // check and the laying must go on using one point.
                use.Village.Effects.LayWatchSnare(use.snareAt, use.Who.localResident, use.Now);
                return "Силок поставлен";
            },
        },
        new(QuarnItem.WispSalt, "Соль блуждающих огней")
        {
            Verb = "Положить метку", Button = "Метка", Radius = 74, Sold = (1, 7), Made = (1, 1, [new(QuarnItem.Resin, 1), new(QuarnItem.SilverDust, 1)]),
            Use = static use =>
            {
                use.Village.Effects.PlaceMark(use.Target, use.Who.localResident, QuarnItem.WispSalt, use.Now, ItemUse.SaltSeconds);
                return "Соль взяла след · " + VillageCast.TradespersonName(use.Target);
            },
        },
        new(QuarnItem.SunPowder, "Светосфера", Stack: 2)
        {
            Verb = "Ослепить", Button = "Ослепить", Radius = 56, Sold = (1, 10),
            Made = (1, 2, [new(QuarnItem.Glass, 1), new(QuarnItem.Resin, 1), new(QuarnItem.Oil, 1)]),
            Problem = static use => use.Now < use.Village.Satchels.Owner(use.Target).dazzledUntil ? "Цель уже ослеплена" : null,
            Use = static use =>
            {
                // The time goes on the target's record, not on `use.Owner`, which is the user's.
                // `Problem` reads the same field, so the target can't be dazzled again before it
                // runs out.
                use.Village.Satchels.Owner(use.Target).dazzledUntil = use.Now + ItemUse.SunSlowSeconds;
                return "Солнечный прах ослепил цель";
            },
        },
        new(QuarnItem.Crossbow, "Арбалет", Stack: 1)
        {
            Verb = "Выстрелить", Button = "Выстрел", Radius = 100, Spends = QuarnItem.Bolt, Sold = (1, 12),
            Made = (1, 3, [new(QuarnItem.Copper, 2), new(QuarnItem.Resin, 1)]),
            Problem = static use =>
                use.Now < use.Owner.shotReady ? "Арбалет взводится"
                : use.Owner.bag.Total(QuarnItem.Bolt) == 0 ? "Нужен хотя бы один болт"
                : use.Village.Conditions.IsSnaredResident(use.Target) || use.Village.Conditions.IsWoundedResident(use.Target) ? "Цель уже обездвижена"
                : null,
            Use = static use =>
            {
                // `Spends` is the bolt here, so the crossbow isn't what gets used up; `Problem`
                // has already asked for at least one bolt in the bag.
                use.Shoot();
                return "Болт выпущен · " + VillageCast.TradespersonName(use.Target);
            },
        },
        new(QuarnItem.MirrorCharm, "Стекло личины", Stack: 2)
        {
            Verb = "Проверить зеркало", Button = "Проверить", Radius = 39, Sold = (1, 13),
            Made = (1, 3, [new(QuarnItem.Glass, 1), new(QuarnItem.Copper, 1), new(QuarnItem.SilverDust, 1)]),
            Use = static use => !use.Village.Conditions.IsMarkedMonster(use.Target) ? "Зеркало · человеческое отражение"
                : use.Village.Watch.vampireNight ? "Зеркало · след вампира"
                : "Зеркало · след оборотня",
        },
        new(QuarnItem.AshSeal, "Пепельная печать", Stack: 1)
        {
            Verb = "Наложить печать", Button = "Печать", Radius = 22, Sold = (1, 18),
            Made = (1, 3, [new(QuarnItem.SilverDust, 2), new(QuarnItem.Resin, 1), new(QuarnItem.Cloth, 1)]),
            Use = static use =>
            {
                use.Village.Satchels.Owner(use.Target).hurtAt = use.Now;
                use.Village.Conditions.Fell(use.Target);
                // Told here instead of returned, because a returned line could only be shown after
                // `CheckWatchVictory` and would follow whatever that says. The check itself has to
                // come after `Fell`, to count this death.
                use.Village.Messages.TellRunes("Пепельная печать погасила жизнь");
                // It may have ended the watch, which says so itself.
                use.Village.Watch.CheckWatchVictory();
                return null;
            },
        },
    ];

    /// <summary>
    /// Both have kind None and no name. `nothing` is the record of None itself, with a stack of 0;
    /// `unknown` answers for numbers outside the enum and keeps the default stack of 6.
    /// </summary>
    static readonly ItemFacts nothing = new(QuarnItem.None, "", Stack: 0), unknown = new(QuarnItem.None, "");

    /// <summary>
    /// Static fields initialise in the order they are written, so this must stay below `All` and
    /// `nothing`. `GetValues` yields the kinds in ascending order, which puts each record at the
    /// index of its number. `Find` takes the first match, so a second record of the same kind would
    /// show in `All` but never be returned by `Of`.
    /// </summary>
    static readonly ItemFacts[] byKind = [.. Enum.GetValues<QuarnItem>().Select(static kind => kind == QuarnItem.None ? nothing
        : Array.Find(All, item => item.Kind == kind) ?? throw new InvalidOperationException($"QuarnItem.{kind} has no record yet: write it into ItemFacts.All."))];

    /// <summary>
    /// The range is tested before indexing because a cast can produce any number: with 17 kinds, 0
    /// to 16 pass, None included, while -1 and 17 don't.
    /// </summary>
    public static bool Known(QuarnItem kind) => kind >= 0 && (int)kind < byKind.Length;

    /// <summary>
    /// Never null and never throws for a strange number, so callers can read the fields directly.
    /// </summary>
    public static ItemFacts Of(QuarnItem kind) => Known(kind) ? byKind[(int)kind] : unknown;
}
