/*
 * Shows a two-page help book and handles the input that opens, turns and closes it. Update flips
 * hud.hudHelp and chooses guideLeaf; DrawHearthGuide paints the book, then DrawOwnPage fills the
 * left side from the acting traveller and the watch, and DrawLeaves lists the chosen leaf on the
 * right. Input and drawing take their places from the same Rect methods, so what is clicked is
 * what is seen. Touch mode changes those places as well as the words, and an online guest gets a
 * key table of its own.
 */
using Pelmora.Engine.Input;
using static Pelmora.Village.Keys;

namespace Pelmora.Village;

/// The folio over the village: on the left the traveller's own page, on the right three leaves of keys.
public sealed class GuideBook(QuarnVillage village, HudKit kit, WatchTexts texts)
{
    /// <summary>
    /// Each table below must have exactly Leaves entries, since guideLeaf indexes them. High leaves
    /// room for five rows in a leaf: they start at 50 and are 37 apart, so the fifth ends near 229,
    /// while a sixth would end at 266, below the window.
    /// </summary>
    const int Leaves = 3, High = 254;

    /// <summary>
    /// Static fields are filled in the order they are written, so Walking and Pockets must stay
    /// above Host and Guest. Moved below, they would still be null when those tables are built.
    /// </summary>
    static readonly (string Key, string Verb)[] Walking =
    [
        ($"WASD  ·  {Word(TurnLeft)} / {Word(TurnRight)}", "Шагать · Повернуть карту"),
        ($"{Word(ChangeTrade)}  ·  {Word(Work)}", "Сменить ремесло · Работать"),
        ($"{Word(Torch)}  ·  {Word(Interact)}  ·  {Word(ChangeForm)}", "Факел · Руна · Облик"),
    ];

    static readonly (string Key, string Verb)[] Pockets =
    [
        ("1–5", "Взять в руки · Убрать"),
        ("Мышь", "Тянуть в карман или на землю"),
        ($"{Word(PickUp)}  ·  {Word(Drop)}", "Поднять · Бросить одну вещь"),
        ($"{Word(Aim)}  ·  {Word(Use)}", "Выбрать цель · Применить"),
        (Word(Rescue), "Перевязать раненого рядом"),
    ];

    static readonly (string Key, string Verb)[][] Host =
    [
        [
            .. Walking,
            ($"{Word(Watch)}   ·   {Word(Keys.Council)}", "Дозор · Сход с 14:53 до 18:00"),
            ($"{Word(SkipTime)}  ·  {Word(SkipWeather)}", "В прогулке — время и погода"),
        ],
        Pockets,
        [
            ($"{Word(Companion)}  ·  IJKL", "Сменить героя · Вести второго"),
            ($"{Word(NextPocket)}  ·  {Word(OtherPickUp)}  ·  {Word(OtherUse)}", "Карман · Поднять · Применить"),
            ($"{Word(OtherAim)}  ·  {Word(OtherDrop)}", "Выбрать цель · Бросить вещь"),
            (Word(Watch), "Вместе вести ночной дозор"),
            ($"Shift + {Word(Watch)}", "Один из двоих станет монстром"),
        ],
    ];

    static readonly (string Key, string Verb)[][] Guest =
    [
        [.. Walking, (Word(Keys.Council), "Сход с 14:53 до 18:00"), (Word(Rooms), "Открыть комнату")],
        Pockets,
        [
            (Word(Rooms), "Участники и код комнаты"),
            (Word(Watch), "Хозяин начинает дозор"),
            ("Enter", "Говорить у костра"),
            ("1–9  ·  0", "Житель · Воздержаться"),
            ("Enter", "Запечатать свой голос"),
        ],
    ];

    static readonly (string Key, string Verb)[][] Fingers =
    [
        [
            ("Круг слева", "Вести путника"),
            ("Стрелки справа", "Повернуть карту"),
            ("Знаки справа", "Действия рядом с путником"),
            ("Золотая метка", "Путь к месту работы"),
            ("Колокол", "Сход с 14:53 до 18:00"),
        ],
        [
            ("Коснуться кармана", "Достать или убрать вещь"),
            ("Задержать палец", "Осмотреть вещь"),
            ("Перетянуть вещь", "Переложить в другой карман"),
            ("Тянуть за край сумки", "Оставить вещь на земле"),
            ("Знак руки", "Подобрать вещь рядом"),
        ],
        [
            ("Сеть", "Создать комнату или войти"),
            ("Код комнаты", "Коснуться и скопировать"),
            ("Костёр", "Коснуться строки для реплики"),
            ("Белый камень", "Воздержаться от голоса"),
            ("Печать", "Подтвердить свой голос"),
        ],
    ];

    /// <summary>
    /// KeptText accepts only structs, so the single string is wrapped in a ValueTuple.
    /// </summary>
    readonly KeptText<ValueTuple<string>> compass = new();
    readonly KeptText<int> runes = new();
    /// <summary>
    /// Stays within 0 to Leaves - 1, and is kept while the book is closed, so it opens again at the
    /// same leaf.
    /// </summary>
    int guideLeaf;

    bool Touch => kit.MobileTouchActive;

    /// The button that opens it.
    public static Rect HelpTab(float w) => new(w - 41, 7, 32, 42);

    /// <summary>
    /// Static, so that the job card can ask where the book lies. A screen of 620 by 360 gives a
    /// window at (69, 53), 482 wide; narrower screens keep 8 units free on each side.
    /// </summary>
    public static Rect HelpWindow(float w, float h)
    {
        var width = Math.Min(482, w - 16);
        return new(MathF.Floor((w - width) / 2), MathF.Floor((h - High) / 2), width, High);
    }

    Rect HelpCloseRect(Rect window) => Touch ? new(window.EndX - 43, window.Y + 7, 34, 34) : new(window.EndX - 43, window.Y + 10, 34, 21);
    /// <summary>
    /// Tabs are 53 wide and 55 apart, from 10 units right of the spine. At the full width of 482
    /// the third ends at 414, before the closing mark at 439.
    /// </summary>
    Rect LeafTab(Rect window, int leaf) => new(window.X + window.Width / 2 + 10 + 55 * leaf, window.Y + 13, 53, Touch ? 32 : 21);

    /// Opens, turns and closes the book. True when the input was for it.
    public bool Update(VillageHud hud, Keyboard? keys, bool click, float w, float h)
    {
        var window = HelpWindow(w, h);
        // The guide key works both ways, but Escape only closes. A click closes an open book when
        // it falls outside the window or on the closing mark, and opens a shut one only on its
        // tab.
        var toggle = keys?.Pressed(Keys.Guide) == true || hud.hudHelp && keys?.Pressed(Key.Escape) == true
            || click && (hud.hudHelp ? !window.Contains(hud.Pointer) || hud.Points(HelpCloseRect(window)) : hud.Points(HelpTab(w)));
        if (toggle)
        {
            hud.hudHelp = !hud.hudHelp;
            // The frame is stamped on opening as well as on closing.
            hud.hudClosedOn = village.Clock.Frame;
            return true;
        }
        if (!hud.hudHelp) return false;
        // Adds Leaves - 1 instead of taking 1 away, because % keeps the minus sign in C#: leaf 0
        // goes to (0 + 2) % 3 = 2, not to -1.
        if (keys?.Pressed(Key.Left) == true) guideLeaf = (guideLeaf + Leaves - 1) % Leaves;
        if (keys?.Pressed(Key.Right) == true) guideLeaf = (guideLeaf + 1) % Leaves;
        for (var i = 0; click && i < Leaves; i++)
            if (hud.Points(LeafTab(window, i))) guideLeaf = i;
        // An open book claims the input in each frame, even when no key or click meant anything to
        // it.
        return true;
    }

    /// <summary>
    /// Does not look at hudHelp, so the caller decides when to draw. The order is from back to
    /// front: the shade over the screen, the panel, the paper, the spine, and the words last.
    /// </summary>
    public void DrawHearthGuide(float w, float h)
    {
        var window = HelpWindow(w, h);
        var (x, y, p) = (window.X, window.Y, window.Width);
        var spine = MathF.Floor(p / 2 + x);
        kit.Bar(0, 0, w, h, new Color32(26, 22, 28, 140));
        kit.HudPanel(window);
        kit.Bar(x + 6, y + 5, p - 12, 242, FolioPaper);
        kit.Bar(x + 6, y + 6, p - 12, 1, HudPaper);
        kit.Bar(x + 7, y + 245, p - 14, 1, FolioRule);
        kit.Bar(spine - 3, y + 5, 6, 242, new Color32(171, 139, 109));
        kit.Bar(spine - 1, y + 4, 2, 244, new Color32(118, 89, 71));
        DrawOwnPage(x, y, p / 2);
        DrawLeaves(window, spine + 16);
    }

    void DrawOwnPage(float x, float y, float half)
    {
        var (who, watch) = (village.Cast.Acting, village.Watch);
        kit.DrawFitting(texts.Face, x + 16, y + 13);
        kit.HudText(x + 72, y + 20, texts.Title, FolioInk);
        kit.HudText(x + 72, y + 36, "Книга дозора", FolioRust);
        // From here x is the left margin of the text, and the widths of half - 34 and half - 32
        // are counted from it.
        x += 17;
        kit.Bar(x, y + 63, half - 34, 1, FolioRule);
        kit.HudText(x, y + 75, WorkTitles[who.profession], FolioInk);
        kit.HudText(x, y + 96, TradePlaces[who.profession], FolioRust);
        kit.HudText(x, y + 115, compass.Of(new(VillageView.Bearing(village.Benches.CraftWaypoint - who.feet)), static it => "На компасе · " + it.Item1), FolioInk);
        kit.HudText(x, y + 144, who.carriesWolfMark ? runes.Of(texts.RunesShown, static it => $"Руны   {it}/3") : village.Clock.DayCaption, FolioInk);
        // Without a watch the page ends with a hint about the trade. Otherwise the caption is cut
        // to one line, because the objective starts 19 units below it and may wrap.
        if (watch.vigil == Vigil.Free)
        {
            kit.DrawWrapped(x, y + 171, Touch ? "У верстака коснитесь знака ремесла." : KeyTexts.OpenTrade, half - 32, FolioInk);
            return;
        }
        kit.HudText(x, y + 171, kit.FitInk(texts.WatchCaption, half - 32), FolioRust);
        kit.DrawWrapped(x, y + 190, texts.WatchObjective, half - 32, FolioInk);
    }

    void DrawLeaves(Rect window, float x)
    {
        const int letters = 15;
        var guest = village.Online.NetGuest;
        var top = LeafTab(window, 0);
        // All tabs have the same height, so one line serves the titles and the closing mark: 3
        // units below the tab's top with keys, 8 with touch.
        var line = top.Y + MathF.Floor((top.Height - letters) / 2);
        for (var i = 0; i < Leaves; i++)
        {
            var tab = LeafTab(window, i);
            var title = i switch { 0 => "Дозор", 1 => "Сумка", _ => Touch ? "Сход" : guest ? "Комната" : "Вдвоём" };
            if (i == guideLeaf) kit.HudFill(tab, FolioRust);
            kit.HudCenter(tab.X + tab.Width / 2, line, title, i == guideLeaf ? HudPaper : FolioInk);
        }
        kit.HudText(HelpCloseRect(window).X + 5, line, Touch ? "×" : "Esc", FolioRust);
        var y = window.Y + 50;
        // Touch is asked before guest, here as in the title of the third tab, so a guest on a
        // touch screen reads about fingers.
        foreach (var (key, verb) in (Touch ? Fingers : guest ? Guest : Host)[guideLeaf])
        {
            kit.HudText(x, y, key, FolioRust);
            kit.HudText(x, y + 15, verb, FolioInk);
            y += 37;
        }
    }
}
