using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

// What screens are built from. Classes come in one text, with spaces between them.
public partial class PelmoraUI
{
    const float LabelRise = 12;

    public static Label Text(string value, string classes, Element? parent = null) => In(parent, new Label(value, classes));

    public static Element Element(string classes, Element? parent = null) => In(parent, new Element(classes));

    public static Button Button(string value, Action? action, string classes, Element? parent = null)
    {
        var button = new Button(value, static () => PelmoraAudio.PlayUI(PelmoraAudio.Cue.Click), classes);
        if (action is not null) button.Clicked += action;
        button.On<PointerEnterEvent>(_ => { if (button.EnabledInTree) PelmoraAudio.PlayUI(PelmoraAudio.Cue.Hover); });
        return In(parent, button);
    }

    /// A line of text; `changed` hears of every key.
    public static TextField Field(string label, string? value, Action<string> changed, int maxLength, Element? parent = null)
    {
        var field = new TextField(label, value ?? "", maxLength);
        field.Changed += changed;
        return In(parent, field);
    }

    public static Element Panel(string title, string classes, Element? parent = null)
    {
        var panel = Element("panel " + classes, parent);
        panel.Classes.Set("glass", Blur);
        Text(title, "heading", panel);
        return panel;
    }

    /// Shows or hides an element. Focus that lies in what is hidden goes back to the game.
    public static void Show(Element? element, bool shown)
    {
        if (element is null) return;
        var display = shown ? Display.Flex : Display.None;
        if (element.Style.Display != display) element.Style.Display = display;
        if (!shown && instance?.panel is { Focused: { } focused } panel && focused != element && element.Contains(focused)) panel.Root.Focus();
    }

    /// Places a label above a point of the world, for this frame.
    public static void WorldLabel(Label? label, Vector3 position, float width)
    {
        if (label is null || Ensure() is not { } shell) return;
        var (window, at) = (shell.App.Window, shell.world.Attached && Camera.Main is { } camera ? camera.ToScreen(position) : default);
        var seen = at.Z > 0 && at.X >= 0 && at.X <= window.Width && at.Y >= 0 && at.Y <= window.Height;
        Show(label, seen);
        if (!seen) return;
        var place = shell.panel.ToPanel(new(at.X, window.Height - at.Y));
        var style = label.Style;
        (style.Position, style.Width, style.Left, style.Top) = (Position.Absolute, width, place.X - width / 2, place.Y - LabelRise);
        label.Picking = false;
        label.Classes.Set("world-label", true);
    }

    static T In<T>(Element? parent, T child) where T : Element
    {
        parent?.Add(child);
        return child;
    }
}
