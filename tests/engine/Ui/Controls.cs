/*
 * Builds a page that shows the controls side by side in their variants and states, and compiles
 * the style sheet for it. Open makes a tree of the wanted size and scale, has Build fill it and
 * updates it, so that it comes back laid out. Sheet is compiled once and shared, while Compile
 * reads the files anew at each call; both find them through Folder. Box, Text and Button make one
 * element each, hang it under its parent and return it for further settings.
 */
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;
using Pelmora.Forge.Styles;

namespace Pelmora.Engine.Ui;

/// Every control in each of its states, with the games' style sheet: to look at, and to test.
static class Controls
{
    /// <summary>
    /// Lazy lets one thread compile while others wait, which matters as xUnit runs test classes
    /// side by side. If compiling throws, the same exception comes again at each later use.
    /// </summary>
    static readonly Lazy<StyleSheet> sheet = new(Compile);

    public static StyleSheet Sheet => sheet.Value;

    /// As its files are now.
    public static StyleSheet Compile() => StyleCompiler.Compile("Pelmora.css", file => File.ReadAllText(Path.Combine(Folder(), file)));

    public static ElementTree Open(int width, int height, float scale)
    {
        var tree = new ElementTree(new Fonts()) { StyleSheet = Sheet, Size = new(width, height), Scale = scale };
        Build(tree.Root);
        tree.Update(0);
        tree.Update(0.1);
        return tree;
    }

    /// Known by its file: where the case of names counts for nothing, what the build has made lies in such a folder, too.
    public static string Folder()
    {
        // Climbs from the program's folder towards the root of the drive and takes the first
        // folder that has the style sheet below it. If none has, the relative path counts from the
        // current directory.
        for (var at = new DirectoryInfo(AppContext.BaseDirectory); at is not null; at = at.Parent)
            if (File.Exists(Path.Combine(at.FullName, "assets", "ui", "Pelmora.css"))) return Path.Combine(at.FullName, "assets", "ui");
        return "assets/ui";
    }

    public static void Build(Element root)
    {
        root.Name = "pelmora-root";
        var page = Box(root, "panel glass full-screen");
        Text(page, "Controls", "title");
        var scroll = new ScrollView();
        page.Add(scroll);
        var columns = Box(scroll, "lobby-columns");
        var left = Box(columns, "lobby-column");
        // Five variants with four buttons each. The states are set by hand, because only one
        // element can have the real focus or pointer.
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
        Paint(Box(scroll, "task-instrument"));
        // Comes last, when the field already hangs in the tree. 4 to 14 marks "expedition", the
        // end of "New expedition".
        focused.Focus();
        focused.Select(4, 14);
    }

    /// A screen can also paint by itself.
    static void Paint(Element element) => element.Paint = static paint =>
    {
        // All is measured from the element's own size. At 100 by 60 the strip fills the lowest 6,
        // and the line runs from 20, 30 to 80, 15, where the disc sits.
        var (width, height) = (paint.Width, paint.Height);
        Color dark = Color.FromHex("#4D635A"), light = Color.FromHex("#9DD0AF");
        paint.Quad(new(0, height - 6, width, 6), dark, light, dark, light);
        paint.Line(new(0.2f * width, height / 2), new(0.8f * width, height / 4), 2, light);
        paint.Disc(new(0.8f * width, height / 4), 4, light);
    };

    static Element Box(Element parent, string classes, bool picking = true)
    {
        var box = new Element(classes) { Picking = picking };
        parent.Add(box);
        return box;
    }

    /// <summary>
    /// Labels don't take the pointer, so it reaches what lies behind them.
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
