/*
 * Builds sample screens from fixed texts and hands each out as an element tree that has already
 * been updated. Open finds the page's method in Pages, lets it fill the root and then updates the
 * tree twice. The page methods put their screens together through the small helpers at the end,
 * such as Box, Text and Panel, which append to the parent they are given, so the order of calls is
 * the order of the children. Settings first builds Watch and OpenList first builds Lobby, so a
 * change to those two shows on both pages. The trees share one style sheet, compiled on first use.
 */
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;
using Pelmora.Forge.Styles;

namespace Pelmora.Engine.Ui;

/// Pages with every control and style class, put together as the game does it: to look at, and to test.
static class Gallery
{
    /// <summary>
    /// The names are keys: Open looks them up, and GalleryTests also spells some of them out, such
    /// as "death" and "watch". They must be unique, since the lookup uses Single. A page added here
    /// is taken up by the size test without further work, because that test reads this table.
    /// </summary>
    public static readonly (string Name, Action<Element> Build)[] Pages =
    [
        ("controls", Controls), ("lobby", Lobby), ("settings", Settings), ("watch", Watch), ("roster", Roster), ("station", Station),
        ("list", OpenList), ("chat", Chat), ("discussion", Discussion), ("ballot", Ballot), ("result", Result), ("debrief", Debrief), ("death", Death),
    ];

    /// <summary>
    /// Compiled once, when the first page is opened, and then shared by every tree, even when tests
    /// run side by side. Lazy also remembers a failure: if a file is missing on the first try, each
    /// later use throws the same exception again. The names the compiler asks for are looked up in
    /// Folder().
    /// </summary>
    static readonly Lazy<StyleSheet> sheet = new(() => StyleCompiler.Compile("Pelmora.css", file => File.ReadAllText(Path.Combine(Folder(), file))));

    public static StyleSheet Sheet => sheet.Value;

    public static ElementTree Open(string page, int width, int height, float scale)
    {
        // Style sheet, size and scale are set before the page is built, so nothing is styled or
        // laid out for other values first.
        var tree = new ElementTree(new Fonts()) { StyleSheet = Sheet, Size = new(width, height), Scale = scale };
        tree.Root.Name = "pelmora-root";
        // Throws for an unknown name as well as for one listed twice.
        Pages.Single(each => each.Name == page).Build(tree.Root);
        // The arguments are points in time, not steps. The tree is updated a second time because a
        // page may still change after its build: OpenList puts off opening its list with After,
        // and the opened list needs a place too before a test looks at the tree.
        tree.Update(0);
        tree.Update(0.1);
        return tree;
    }

    /// <summary>
    /// Climbs from the directory of the running program until a parent holds assets/ui, so the
    /// build output may lie at any depth below the project. With no such parent it falls back to a
    /// relative path, which then depends on the current directory.
    /// </summary>
    static string Folder()
    {
        for (var at = new DirectoryInfo(AppContext.BaseDirectory); at is not null; at = at.Parent)
            if (Directory.Exists(Path.Combine(at.FullName, "assets", "ui"))) return Path.Combine(at.FullName, "assets", "ui");
        return "assets/ui";
    }

    static void Controls(Element root)
    {
        var page = Box(root, "panel glass full-screen");
        Text(page, "Controls", "title");
        var scroll = new ScrollView();
        page.Add(scroll);
        var columns = Box(scroll, "lobby-columns");
        var left = Box(columns, "lobby-column");
        // One row for each look, with the same four states in it: normal, focused, hovered and
        // disabled. The states are set by hand, so they show without a pointer or keyboard. The
        // empty class stands for the button without a variant and is captioned "plain", as it
        // would otherwise have no text.
        foreach (var classes in new[] { "", "primary", "quiet", "danger", "selected" })
        {
            var row = Box(left, "row wrap");
            Button(row, classes.Length == 0 ? "plain" : classes, classes);
            Button(row, "focus", classes).SetState(ElementState.Focus | ElementState.FocusVisible, true);
            Button(row, "hover", classes).SetState(ElementState.Hover, true);
            Button(row, "disabled", classes).Enabled = false;
        }
        var right = Box(columns, "lobby-column");
        right.Add(new TextField("Player name", "Ада Лавлейс"));
        var focused = new TextField("Room name", "New expedition");
        right.Add(focused);
        right.Add(new TextField("Disabled", "K7Q2MD") { Enabled = false });
        right.Add(new Slider("Effects", 0, 1, 0.65f));
        right.Add(new Slider("Without number", 0, 1, 0.3f, withNumber: false));
        right.Add(new Toggle("Background blur", true));
        right.Add(new Toggle("Reduced motion"));
        right.Add(new DropDown("Resolution", ["800 × 600", "1280 × 720"], "1280 × 720"));
        var text = Box(scroll, "participant");
        Text(text, "ROOM K7Q2MD  ·  Ada", "eyebrow");
        Text(text, "Only what you can currently see is available. A player message is a claim, not proof. Report a visible body or use the meeting console.", "body");
        Text(text, "Связь установлена · → ↓ ⌘ ▾ ○ ● ✓ × … ’ –", "muted");
        focused.Focus();
        // "New expedition" has 14 characters and its second word starts at 4, so 4 and 14 enclose
        // "expedition". A change to the sample text has to change these numbers as well.
        focused.Select(4, 14);
    }

    static void Lobby(Element root)
    {
        var shell = Box(Box(root, "lobby-backdrop"), "lobby-shell");
        var mast = Box(shell, "observatory-mast");
        var print = Box(mast, "observatory-print");
        print.Style.BackgroundColor = Color.FromHex("#1F5263");
        // The size is read from paint while drawing, not here, as the box has no layout yet when
        // the page is built. The two clear corners keep the teal's own red, green and blue, so
        // only the opacity changes across the quad.
        Box(print, "observatory-print-edge").Paint = paint =>
        {
            Color teal = Color.FromHex("#062A24");
            paint.Quad(new(0, 0, paint.Width, paint.Height), teal, teal.WithAlpha(0), teal.WithAlpha(0), teal);
        };
        var caption = Box(mast, "observatory-caption");
        Text(caption, "Pelmora", "observatory-title");
        Text(caption, "Social deduction aboard an orbital observatory.", "observatory-subtitle");
        var scroll = new ScrollView();
        shell.Add(scroll);
        var columns = Box(scroll, "lobby-columns");
        var left = Box(columns, "lobby-column");
        var head = Box(left, "row spaced");
        Text(head, "Expeditions", "heading grow");
        Button(head, "Refresh", "quiet");
        var rooms = new ScrollView("room-list");
        left.Add(rooms);
        // The flag alone decides whether Join is enabled; it is not worked out from the status
        // text beside it. The long name and the Cyrillic one are there to strain the layout and
        // the fonts, so shorter samples would make the size test weaker.
        foreach (var (name, line, open) in new[] { ("New expedition", "K7Q2MD · Social · 3/6 · Ready", true), ("Night watch", "B4XZ90 · Social · 5/6 · Running", true), ("Calibration evening with a long name", "M2HD7T · Sandbox · 0/8 · Starting", false), ("Ночная смена", "R2D7TT · Social · 1/6 · Ready", true) })
        {
            var card = Box(rooms, "room-card row");
            var grow = Box(card, "grow");
            Text(grow, name, "room-name");
            Text(grow, line, "muted");
            Button(card, "Join").Enabled = open;
        }
        left.Add(new TextField("Room code", "", 6));
        Button(left, "Join by code").Enabled = false;
        var right = Box(columns, "lobby-column");
        Text(right, "Crew manifest", "heading");
        right.Add(new TextField("Player name", "Ada", 24));
        right.Add(new TextField("Room name", "New expedition", 48));
        var mode = new DropDown("Mode", ["Social Deduction · 4–6", "Sandbox / Investigation"], "Social Deduction · 4–6");
        mode.Classes.Add("vertical-field");
        right.Add(mode);
        Button(right, "Create room", "primary");
        var more = Box(right, "row");
        Button(more, "How to play", "quiet grow gap");
        Button(more, "Settings", "quiet grow");
        Text(shell, "Choose an expedition or create one. Move with WASD or arrow keys in the game.", "muted");
    }

    /// <summary>
    /// Watch comes first so that the dialog's layer follows it among the root's children and lies
    /// over a busy screen. That layer is made with Box rather than Layer, which leaves picking on:
    /// the dialog is meant to keep the pointer from the screen beneath.
    /// </summary>
    static void Settings(Element root)
    {
        Watch(root);
        var card = Panel(Box(Box(root, "layer"), "modal-shade"), "Settings", "modal-card");
        Button(card, "Close", "quiet modal-close");
        var scroll = new ScrollView();
        card.Add(scroll);
        scroll.Add(new Slider("Master volume", 0, 1, 0.8f));
        scroll.Add(new Slider("Music", 0, 1, 0.35f));
        scroll.Add(new Slider("Effects", 0, 1, 0.65f));
        scroll.Add(new Slider("Interface scale", 0.85f, 1.25f, 1));
        scroll.Add(new Toggle("Background blur", true));
        scroll.Add(new Toggle("Reduced motion"));
        scroll.Add(new Toggle("Windowed", true));
        var size = new DropDown("Resolution", ["800 × 600", "1280 × 720", "1920 × 1080", "2560 × 1080"], "1280 × 720");
        scroll.Add(size);
        Text(scroll, "Settings are local. The multiplayer match continues while this menu is open.", "muted");
    }

    static void OpenList(Element root)
    {
        Lobby(root);
        // The opening is put off until the lobby stands and the tree is being updated, since an
        // open list needs the place of its field. The lobby must keep at least one drop-down, or
        // Find returns null and the callback throws.
        root.After(0, () => Find(root)!.Open());

        // Searches depth first and tests an element before its children. Select is lazy, so the
        // search ends at the first hit; in the lobby that is "Mode", the one drop-down there.
        static DropDown? Find(Element element) => element as DropDown ?? element.Children.Select(Find).FirstOrDefault(found => found is not null);
    }

    static void Watch(Element root)
    {
        var hud = Box(Layer(root), "panel glass hud social-hud");
        var first = Box(hud, "social-hud-row");
        Text(first, "Explore", "social-hud-phase");
        Text(first, "Crew · Engineer", "social-hud-assignment");
        var second = Box(hud, "social-hud-row");
        Text(second, "Tasks 3/8", "social-hud-metric");
        Text(second, "4:12 left", "social-hud-metric social-hud-clock");
        Text(second, "LIFE SUPPORT · 30s", "social-hud-metric social-hud-cooldown");
        // 37.5 percent is the 3/8 of the "Tasks 3/8" text above, as 3 / 8 = 0.375. The two are
        // separate constants and have to be changed together.
        Box(Box(hud, "shift-progress"), "shift-progress-fill").Style.Width = Length.Percent(37.5f);
        // The parent of hud is the layer made for it above, so the tools share that layer and the
        // parent cannot be null here.
        Tools(hud.Parent!, "E · Actions", "T · Chat (2)", "Rules");
        // This local hides the static field of the same name; in this method sheet is the panel,
        // not the style sheet.
        var sheet = Panel(Layer(root), "Tasks & nearby actions", "action-sheet");
        var work = Box(sheet, "participant");
        // The running task keeps its full height when the sheet gets short. The scroll view below
        // takes what is left instead: it grows into free space, and its minimum height of 0 lets
        // it shrink below the height of its content.
        work.Style.FlexShrink = 0;
        Text(work, "Observe sensors · Security", "heading");
        Instrument(work);
        Text(work, "Choose before the timer expires · 12s", "muted");
        Text(work, "Sensor sample A: 12 · B: 17", "body");
        var choices = Box(work, "row wrap");
        foreach (var choice in new[] { "Rising", "Stable", "Falling" }) Button(choices, choice, "grow");
        var scroll = new ScrollView();
        (scroll.Style.FlexGrow, scroll.Style.MinHeight) = (1, 0);
        sheet.Add(scroll);
        Button(scroll, "Report body · Juno", "danger");
        var task = Box(scroll, "participant task-row");
        Text(task, "Calibrate circuits · Main Hall", "task-name");
        Text(task, "3 interlocked circuit selections", "muted");
        Button(task, "Work at terminal", "primary");
        task = Box(scroll, "participant task-row");
        Text(task, "Maintain station · Engineering", "task-name");
        Text(task, "✓ Complete", "muted");
    }

    static void Roster(Element root)
    {
        var hud = Box(Layer(root), "panel glass hud social-hud");
        Text(Box(hud, "social-hud-row"), "Boarding", "social-hud-phase");
        var second = Box(hud, "social-hud-row");
        Text(second, "4–6 crew", "social-hud-metric");
        Text(second, "2/5 ready", "social-hud-metric social-hud-clock");
        var roster = Box(hud, "social-hud-roster");
        foreach (var name in new[] { "✓ Ada", "✓ Мори", "○ Ines", "○ Halvard the extraordinarily long", "○ Juno", "○ 影" }) Text(roster, name, "social-hud-player");
        Tools(hud.Parent!, "Ready", "T · Chat", "Rules");
        // Hangs on the root itself, after the layer, so it is placed apart from the panels and
        // comes later in the order of children.
        Text(root, "Ballot rejected: phase changed", "toast");
    }

    static void Station(Element root)
    {
        var layer = Layer(root);
        Text(Panel(layer, "Station calibration", "hud"), "AwaitingDiagnostic · Coordinator\nReceiving client acknowledged", "body");
        var duty = Panel(layer, "Station duty", "hud legacy-duty");
        // Both panels carry the class hud and lie in the same layer, so the second gets its own
        // top edge to stand below the first. If the first panel grows, this number has to grow
        // with it.
        duty.Style.Top = 220;
        Text(duty, "Engineer · Failure / Active · Report validated", "body");
        Text(duty, "Repair started", "muted");
        var duties = Box(duty, "row wrap");
        foreach (var name in new[] { "Crew", "Engineer", "Sheriff" }) Button(duties, name, "grow");
        Tools(layer, "E · Interact", "T · Messages");
        var sheet = Panel(Layer(root), "Investigation terminal", "action-sheet");
        Button(sheet, "Close terminal", "quiet");
        var scroll = new ScrollView();
        sheet.Add(scroll);
        Text(scroll, "Security Records", "heading");
        Text(scroll, "Only your assigned private source is available. Messages from others remain claims.", "muted");
        Button(scroll, "Inspect private security records", "primary");
        Button(scroll, "alpha · FlowAdjustment\n1764500000000 – 1764500060000\nObserved interaction · engineering-cooling-01", "record");
        Button(scroll, "beta · ControllerCheck\n1764500000000 – 1764500060000\nController record · engineering-cooling-01", "record selected");
        scroll.Add(new TextField("Engineer evidence", "", 64));
        scroll.Add(new DropDown("Conclusion", ["MechanicalFailure", "ManualInterference", "InsufficientEvidence"], "InsufficientEvidence"));
        scroll.Add(new TextField("Explanation", "", 256));
        Button(scroll, "Submit supported report", "primary");
        Button(scroll, "Cancel unfinished investigation", "quiet");
    }

    static void Chat(Element root)
    {
        Tools(Layer(root), "E · Interact", "T · Messages");
        Messages(Panel(Layer(root), "Communications", "action-sheet"));
    }

    static void Discussion(Element root)
    {
        // The empty last argument leaves the messages button out of the header, as the chat itself
        // is on this page. Ballot passes a text there and shows no chat.
        var (columns, _) = Meeting(root, "What did you observe?", "");
        var roster = new ScrollView("meeting-roster");
        columns.Add(roster);
        foreach (var (name, life) in new[] { ("Ada", "Alive"), ("Мори", "Alive"), ("Ines", "Dead"), ("Halvard the extraordinarily long", "Alive"), ("Juno", "Dead") })
        {
            var row = Box(roster, "participant row");
            Stitch(row);
            var grow = Box(row, "grow");
            Text(grow, name, "body");
            Text(grow, life, "muted");
        }
        Messages(Box(columns, "meeting-main"));
    }

    static void Ballot(Element root)
    {
        var (columns, main) = Meeting(root, "Choose your ballot", "Messages (3)");
        // From here on main is the meeting column, no longer the header that Meeting returned.
        var ballot = Box(main = Box(columns, "meeting-main"), "grow");
        var scroll = new ScrollView();
        scroll.Style.FlexGrow = 1;
        ballot.Add(scroll);
        var grid = Box(scroll, "candidate-grid");
        foreach (var (name, life, chosen) in new[] { ("Ada", "Alive", false), ("Мори", "Alive", true), ("Ines", "Dead", false), ("Halvard the extraordinarily long", "Alive", false), ("Juno", "Dead", false), ("Bo", "Alive", false) })
        {
            // The button has no caption of its own; its content is made of child elements, so
            // name, life and mark can each have their own style and place.
            var button = Button(grid, "", "candidate");
            Stitch(button);
            var grow = Box(button, "grow");
            // A press on this box should count for the candidate button around it. The labels
            // inside need no such line, because Text already turns picking off for them.
            grow.Picking = false;
            Text(grow, name, "ballot-name");
            Text(grow, life, "ballot-life");
            Text(button, chosen ? "●" : "○", "ballot-mark");
            button.Classes.Set("selected", chosen);
            button.Enabled = life == "Alive";
        }
        // The footer is a sibling of the scroll view, not its child, so Skip and Confirm stay in
        // view however long the list of candidates is. The name in it is typed by hand and has to
        // match the row marked as chosen above.
        var footer = Box(ballot, "ballot-footer row");
        Text(footer, "Selected: Мори", "muted grow");
        Button(footer, "Skip", "quiet gap");
        Button(footer, "Confirm ballot", "primary");
    }

    static void Result(Element root)
    {
        var (columns, _) = Meeting(root, "Ballot result", "");
        var scroll = new ScrollView();
        scroll.Style.FlexGrow = 1;
        // The scroll view sits in a box that grows, and grows itself, so the tally gets the free
        // height and a long one scrolls inside the screen.
        Box(Box(columns, "meeting-main"), "grow").Add(scroll);
        var tally = Box(Box(scroll, "candidate-grid"), "tally-sheet");
        Text(tally, "Мори was ejected.", "heading");
        foreach (var (name, votes) in new[] { ("Мори", "3 votes"), ("Ada", "1 vote"), ("Skip", "1 vote") })
        {
            var row = Box(tally, "row tally-row");
            Text(row, name, "grow ballot-name");
            Text(row, votes, "tally-count");
        }
    }

    static void Debrief(Element root)
    {
        var result = Box(Layer(root), "panel glass full-screen debrief");
        Text(result, "Crew victory", "title");
        Text(result, "Crew completed the required station work · 412s", "muted");
        var scroll = new ScrollView();
        scroll.Style.FlexGrow = 1;
        result.Add(scroll);
        // Only the rows scroll. The headline above and the totals and buttons below are children
        // of the panel, so they keep their place when the crew is large.
        foreach (var (name, role, team, life) in new[] { ("Ada", "Crew · Engineer", "Team won", "Survived"), ("Мори", "Impostor", "Team lost", "Ejected"), ("Ines", "Crew", "Team won", "Dead"), ("Halvard the extraordinarily long", "Crew · Sheriff", "Team won", "Survived"), ("Juno", "Crew", "Team won", "Dead") })
        {
            var row = Box(scroll, "row tally-row");
            var grow = Box(row, "grow");
            Text(grow, name, "ballot-name");
            Text(grow, role, "ballot-life");
            var outcome = Box(row, "crew-outcome");
            Text(outcome, team, "tally-count");
            Text(outcome, life, "ballot-life");
        }
        Text(result, "2 eliminations · 1 reports · 2 meetings · 9 ballots", "muted");
        var buttons = Box(result, "row");
        Button(buttons, "New expedition", "primary grow gap");
        Button(buttons, "Return to rooms", "grow");
    }

    static void Death(Element root)
    {
        var panel = Panel(Layer(root), "You are out of play", "death");
        Text(panel, "Your shift has ended. You can stay for the crew’s debrief.", "body");
        Button(panel, "Return to rooms", "quiet");
        // This layer has to stay the last child of the root: NameplatesAreExactlyOfOneSize finds
        // the labels through Children[^1] and expects two with the class player-nameplate. Their
        // width of 88 is also the number checked there. The labels are absolute, so each stands at
        // its own x and y and none pushes another aside.
        var world = Layer(root);
        foreach (var (name, classes, x, y, width) in new[] { ("Ada", "world-label player-nameplate", 200, 90, 88), ("Halvard the extraordinarily long", "world-label player-nameplate", 320, 90, 88), ("Diagnostic Terminal", "world-label", 120, 140, 200), ("Main Hall", "world-label", 340, 140, 156) })
        {
            var label = Text(world, name, classes);
            (label.Style.Position, label.Style.Left, label.Style.Top, label.Style.Width) = (Position.Absolute, x, y, width);
        }
    }

    /// <summary>
    /// The frame shared by Discussion, Ballot and Result. It fills in the header and returns the
    /// columns empty; the caller adds the roster or main column, in the order they should follow
    /// each other. An empty messages text means no button.
    /// </summary>
    static (Element Columns, Element Header) Meeting(Element root, string title, string messages)
    {
        var screen = Box(Layer(root), "panel glass full-screen meeting-screen");
        var header = Box(screen, "row spaced");
        Text(header, title, "heading grow");
        Text(header, "0:47 left", "eyebrow");
        if (messages.Length > 0) Button(header, messages, "quiet");
        return (Box(screen, "meeting-columns"), header);
    }

    /// <summary>
    /// Used by Chat inside a side sheet and by Discussion inside a wide column, so it must fit both
    /// widths. The log is the scrolling part; the composer comes after it and stays outside the
    /// scroll view.
    /// </summary>
    static void Messages(Element parent)
    {
        var chat = Box(parent, "chat");
        var log = new ScrollView("chat-log");
        chat.Add(log);
        foreach (var (head, text) in new[]
        {
            ("Ada · discussion · player claim", "I was in Engineering the whole time, ask Halvard."),
            ("You · discussion · player claim · Server accepted", "Кто видел Мори у реактора? Он ушёл из зала примерно минуту назад и не вернулся."),
            ("Ines · discussion · player claim", "Skip?"),
        })
        {
            var message = Box(log, "message");
            Text(message, head, "muted");
            Text(message, text, "message-content");
        }
        Button(chat, "New messages ↓", "quiet");
        var composer = Box(chat, "chat-composer");
        var routing = Box(composer, "row wrap chat-routing");
        foreach (var (label, value) in new[] { ("Channel", "direct"), ("To", "Halvard · 7f3a90") })
        {
            var field = new DropDown(label, [value], value);
            field.Classes.Add("channel");
            routing.Add(field);
        }
        var text2 = new TextField("", "I saw you there.", 512, manyLines: true);
        text2.Classes.Add("chat-compose-text");
        composer.Add(text2);
        var row = Box(composer, "row wrap");
        Text(row, "16/512 bytes · ⌘/Ctrl+Enter", "chat-receipt grow");
        Button(row, "Send", "primary");
    }

    /// <summary>
    /// Adds three separate groups to the layer: the connection bar, the control switch and the
    /// action buttons. The switch is absolute, 16 from the right and 66 from the top, so it takes
    /// no room from the other two. Only the caption "Rules" gets the quiet look; any other text
    /// becomes a plain button.
    /// </summary>
    static void Tools(Element layer, params string[] buttons)
    {
        var bar = Box(layer, "connection-bar");
        Text(bar, "ROOM K7Q2MD  ·  Ada", "eyebrow");
        var tools = Box(bar, "connection-tools");
        Button(tools, "Help", "quiet");
        Button(tools, "Menu", "quiet");
        var control = Box(layer, "row");
        (control.Style.Position, control.Style.Right, control.Style.Top) = (Position.Absolute, 16, 66);
        Button(control, "Human ▾", "quiet");
        Text(control, "Keyboard", "muted");
        var actions = Box(layer, "hud-actions");
        foreach (var button in buttons) Button(actions, button, button == "Rules" ? "quiet" : "");
    }

    static void Instrument(Element parent) => Box(parent, "task-instrument").Paint = paint =>
    {
        var (w, h) = (paint.Width, paint.Height);
        Color grid = Color.FromHex("#4D635A"), brass = Color.FromHex("#E1BB7C"), phosphor = Color.FromHex("#9DD0AF");
        // Draws 21 marks from 12 to w - 12 along the lower edge. With w = 224 they stand 200 / 20
        // = 10 apart, at 12, 22 and so on up to 212. Every fifth, starting with the first, is 7
        // high (h - 12 to h - 5), the others 3.
        for (var i = 0; i <= 20; i++) paint.Line(new(12 + (w - 24) * i / 20, h - 5), new(12 + (w - 24) * i / 20, h - (i % 5 == 0 ? 12 : 8)), 1, grid);
        paint.Line(new(10, h / 2), new(w - 10, h / 2), 1, grid);
        paint.Line(new(0.22f * w, h / 2), new(0.78f * w, h / 4), 2, phosphor);
        // The discs come after the line so that they cover its two ends. They repeat the line's
        // end points, so the points have to be moved together.
        paint.Disc(new(0.22f * w, h / 2), 4, brass);
        paint.Disc(new(0.78f * w, h / 4), 4, phosphor);
    };

    /// <summary>
    /// The disc has a fixed centre and size and does not follow the box, so the box must be given
    /// enough room by its style.
    /// </summary>
    static void Stitch(Element parent) => Box(parent, "crew-stitch").Paint = paint => paint.Disc(new(12, 12), 8, Color.FromHex("#D9947E"));

    /// <summary>
    /// Layers lie over one another, so the layer itself lets the pointer through to what is
    /// beneath; elements placed in it keep their own setting.
    /// </summary>
    static Element Layer(Element root) => Box(root, "layer", picking: false);

    /// <summary>
    /// Returns the panel with its heading already inside, so whatever the caller adds comes below
    /// the title. The extra classes are joined to the common ones with a space.
    /// </summary>
    static Element Panel(Element parent, string title, string classes)
    {
        var panel = Box(parent, "panel glass " + classes);
        Text(panel, title, "heading");
        return panel;
    }

    /// <summary>
    /// The classes are one string separated by spaces. The new element goes to the end of the
    /// parent and is returned, which lets calls be nested to build several levels in one line.
    /// </summary>
    static Element Box(Element parent, string classes, bool picking = true)
    {
        var box = new Element(classes) { Picking = picking };
        parent.Add(box);
        return box;
    }

    /// <summary>
    /// Labels do not take the pointer, so pointing at a text reaches the button or card it belongs
    /// to.
    /// </summary>
    static Label Text(Element parent, string text, string classes)
    {
        var label = new Label(text, classes) { Picking = false };
        parent.Add(label);
        return label;
    }

    static Button Button(Element parent, string text, string classes = "")
    {
        var button = new Button(text, null, classes);
        parent.Add(button);
        return button;
    }
}
