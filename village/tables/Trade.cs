using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Everything that distinguishes a trade. The compiler asks for what a new one lacks, the forge for its clothes.
public sealed record Trade
{
    /// Places in `All`, for the rules that mean one trade.
    public const int Baker = 1, Miller = 3, BellKeeper = 4;

    /// The drawing of its people.
    public required string Drawing { get; init; }
    public required string Name { get; init; }
    public bool Women { get; init; }

    /// What its people are called at a council, and what they say of themselves when they have seen nothing.
    public required string[] People { get; init; }
    public required string Alibi { get; init; }

    /// The drawing of the houses that hold its bench, and the nearest one's name.
    public required string Workshop { get; init; }
    public required string Place { get; init; }
    public required VillageOrder[] Orders { get; init; }

    /// Its work at the bench: title, instrument (a cell of their sheet), what to do, and the one or two things that come of it.
    public required string Work { get; init; }
    public required int Tool { get; init; }
    public required string Instruction { get; init; }
    public required Func<WorkProgress, (QuarnItem First, QuarnItem Second)> Yield { get; init; }

    /// What the village gets from it.
    public required Func<QuarnVillage, Worksite, string> Benefit { get; init; }

    /// Its keys, and the buttons that stand for them where there is no keyboard, from left to right.
    public required (string Key, string Action)[] Legend { get; init; }
    public required WorkTouch[] Controls { get; init; }

    /// The puzzle: laid out, worked on, drawn; and how the finished piece changes the village, with the words for its worker.
    public Action<WorkProgress, Random>? Begin { get; init; }
    public required Func<WorkProgress, double, CraftButtons, CraftHeld, Random, WorkStep> Step { get; init; }
    public required Action<BenchScreen> Draw { get; init; }
    public required Func<Benches, Worksite, string> Finish { get; init; }

    /// For a guest, whose picture runs ahead of the server's word: what goes on by itself.
    public Action<WorkProgress, double, CraftHeld>? GoOn { get; init; }

    /// A trade's place here is its number on the wire.
    public static readonly Trade[] All =
    [
        new()
        {
            Drawing = "Lamplighter", Name = "Фонарщик", People = ["Илья", "Фадей", "Тихон"], Alibi = "У двора ещё осталось масло.",
            Workshop = "OilHouse", Place = "Масляный двор", Orders = JobBook.Lamplighter,
            Work = "Мера на фитиль", Tool = 0, Instruction = "Придержи кран и отпусти у латунной метки.",
            Yield = static _ => (QuarnItem.Oil, QuarnItem.None),
            Benefit = static (_, _) => "Ближайший потухший дозорный факел получит масло.",
            Legend = [("Пробел", "держать кран")],
            Controls = [new(Key.Space, "Oil", "Лить")],
            Step = static (work, dt, _, held, _) => BenchPuzzles.PourOil(work, dt, held), GoOn = BenchPuzzles.Pour,
            Draw = static board => board.DrawOilMeasure(), Finish = static (benches, site) => benches.FillTorch(site),
        },
        new()
        {
            Drawing = "Baker", Name = "Пекарь", People = ["Лука", "Тимофей", "Емельян"], Alibi = "Печь остыла перед первым звоном.",
            Workshop = "Bakehouse", Place = "Пекарня", Orders = JobBook.Baker,
            Work = "Печать на каравае", Tool = 1, Instruction = "Веди нож от точки по меткам на образце.",
            Yield = static _ => (QuarnItem.Bread, QuarnItem.None),
            Benefit = static (village, bench) => bench.flour > 0 || village.Satchels.ItemCount(QuarnItem.Flour) > 0
                ? "Мука в запасе. Печь даст три каравая." : "Один каравай себе, второй жителю у печи.",
            Legend = [("WASD", "надрез"), ("Backspace", "назад")],
            Controls = [new(Key.A, "left"), new(Key.W, "up"), new(Key.S, "down"), new(Key.D, "right"), new(Key.Backspace, "undo", "Отмена")],
            Begin = BenchPuzzles.DrawLoaf, Step = static (work, _, pressed, _, _) => BenchPuzzles.CutLoaf(work, pressed),
            Draw = static board => board.DrawLoaves(), Finish = static (benches, site) => benches.BakeBread(site),
        },
        new()
        {
            Drawing = "Herbalist", Name = "Травница", Women = true, People = ["Марта", "Дарья", "Алёна"], Alibi = "Повязки у меня в сумке.",
            Workshop = "HerbCottage", Place = "Дом травницы", Orders = JobBook.Herbalist,
            Work = "Сбор в ступке", Tool = 2, Instruction = "Растолки сбор в пропорциях с бирки.",
            Yield = static _ => (QuarnItem.Bandage, QuarnItem.WispSalt),
            Benefit = static (_, _) => "Соль проявит следы. Перевязь поможет раненому.",
            Legend = [("A D", "сбор"), ("Пробел", "в ступку"), ("Backspace", "убрать")],
            Controls = [new(Key.A, "left"), new(Key.D, "right"), new(Key.Space, "WispSalt", "В ступку"), new(Key.Backspace, "undo", "Убрать")],
            Begin = BenchPuzzles.WriteRecipe, Step = static (work, _, pressed, _, _) => BenchPuzzles.PoundHerbs(work, pressed),
            Draw = static board => board.DrawApothecary(), Finish = static (benches, site) => benches.MixHerbs(site),
        },
        new()
        {
            Drawing = "Miller", Name = "Мельник", People = ["Савва", "Матвей", "Лавр"], Alibi = "Вода у мельницы сегодня поднялась.",
            Workshop = "Watermill", Place = "Водяная мельница", Orders = JobBook.Miller,
            Work = "Держать воду", Tool = 5, Instruction = "Держи затвор в полосе течения, иначе помол убывает.",
            Yield = static _ => (QuarnItem.Flour, QuarnItem.None),
            Benefit = static (_, _) => "Часть помола отправится в деревенскую пекарню.",
            Legend = [("A D", "затвор")],
            Controls = [new(Key.A, "left", "Тянуть"), new(Key.D, "right", "Тянуть")],
            Begin = BenchPuzzles.OpenSluice, Step = static (work, _, _, held, _) => BenchPuzzles.AdvanceSluice(work, held),
            GoOn = static (work, _, held) => BenchPuzzles.AdvanceSluice(work, held),
            Draw = static board => board.DrawSluice(), Finish = static (benches, site) => benches.GrindFlour(site),
        },
        new()
        {
            Drawing = "BellKeeper", Name = "Звонарь", People = ["Прохор", "Фрол", "Мирон"], Alibi = "На верхней площадке было тихо.",
            Workshop = "Belfry", Place = "Звонница", Orders = JobBook.BellKeeper,
            Work = "Перезвон дозора", Tool = 6, Instruction = "Послушай звон и повтори на трёх верёвках.",
            Yield = static _ => (QuarnItem.WispSalt, QuarnItem.None),
            Benefit = static (_, _) => "Звон на время отметит на компасе раненого или руну.",
            Legend = [("A S D", "звон"), ("Пробел", "послушать")],
            Controls = [new(Key.A, "CouncilBell", "Левый"), new(Key.S, "CouncilBell", "Средний"), new(Key.D, "CouncilBell", "Правый"), new(Key.Space, "listen", "Слушать")],
            Begin = BenchPuzzles.ComposePeal, Step = static (work, _, pressed, _, _) => BenchPuzzles.RingRopes(work, pressed),
            Draw = static board => board.DrawBellRopes(), Finish = static (benches, site) => benches.RingBelfry(site),
        },
        new()
        {
            Drawing = "Carpenter", Name = "Плотник", People = ["Глеб", "Кузьма", "Данила"], Alibi = "Я вернулся с переправы к сумеркам.",
            Workshop = "Carpentry", Place = "Плотницкий двор", Orders = JobBook.Carpenter,
            Work = "Ласточкин хвост", Tool = 7, Instruction = "Сдвигай гребёнку, пока шипы не войдут в гнёзда.",
            Yield = static work => work.timberBow ? (QuarnItem.Crossbow, QuarnItem.Bolt) : (QuarnItem.Snare, QuarnItem.None),
            Benefit = static (village, _) => !village.Benches.bridgeMended ? "Первая вязка вернёт настил северному мосту."
                : village.Benches.work.timberBow ? "За работу выдадут арбалет с болтами." : "За работу выдадут силки.",
            Legend = [("A D", "сдвиг"), ("Пробел", "посадить"), ("Q E", "заказ")],
            Controls = [new(Key.A, "left"), new(Key.D, "right"), new(Key.Space, "Hand", "Вставить"), new(Key.Q, "turnRight", "Заказ")],
            Begin = BenchPuzzles.CutMortises, Step = static (work, _, pressed, _, random) => BenchPuzzles.FitTenons(work, pressed, random),
            Draw = static board => board.DrawTenons(), Finish = static (benches, _) => benches.MendBridge() + benches.MakeTool(),
        },
    ];
}
