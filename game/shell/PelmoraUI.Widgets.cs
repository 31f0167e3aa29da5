using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

// What screens are built from. Several style classes stand in one text, with spaces between them.
public sealed partial class PelmoraUI
{
    /// A world label's upper edge lies so far above the point that it names.
    const float LabelRise = 12, LabelHeight = 16;

    /// Half a figure's width.
    const float Shoulder = 12;

    public static Element Element(string classes, Element? parent) => Into(parent, new Element(classes));
    public static Label Text(string value, string classes, Element? parent) => Into(parent, new Label(value, classes));

    public static Button Button(string value, Action? action, string classes, Element? parent)
    {
        var button = new Button(value, () =>
        {
            PelmoraAudio.PlayUI(PelmoraAudio.Cue.Click);
            action?.Invoke();
        }, classes);
        button.On<PointerEnterEvent>(_ => { if (button.EnabledInTree) PelmoraAudio.PlayUI(PelmoraAudio.Cue.Hover); });
        return Into(parent, button);
    }

    /// `changed` hears of every keystroke.
    public static TextField Field(string label, string? value, Action<string> changed, int maxLength, Element? parent)
    {
        var field = new TextField(label, value ?? "", maxLength);
        field.Changed += changed;
        return Into(parent, field);
    }

    public static Element Panel(string title, string classes, Element? parent)
    {
        var panel = Element("panel " + classes, parent);
        panel.Classes.Set("glass", Blur);
        Text(title, "heading", panel);
        return panel;
    }

    public static void Show(Element? element, bool shown)
    {
        if (element is null) return;
        element.Style.Display = shown ? Display.Flex : Display.None;
        // Whoever typed in there goes on with the game.
        if (!shown && element.Contains(element.Tree?.Focused)) instance?.document.Root.Focus();
    }

    /// Places the label above a point of the world; call it in every frame. Where a panel or the window's edge would cut its text, it isn't there.
    /// What is `movable` may reach over the edge: its caller brings it back. `lift` makes room for another below.
    public static void WorldLabel(Label? label, Vector3 position, float width, bool movable = false, float lift = 0)
    {
        if (label is null || Ensure() is not { } shell) return;
        var (camera, screen, window) = (Camera.Main, shell.document, shell.App.Window);
        var share = shell.world.Attached && camera is not null ? camera.ToViewport(position) : new(0, 0, -1);
        var seen = share is { X: >= 0 and <= 1, Y: >= 0 and <= 1, Z: > 0 } ? camera!.ToScreen(position) : default;
        var at = screen.ToPanel(new(seen.X, window.Height - seen.Y)) - new Vector2(0, lift);
        var half = Math.Min(label.TextWidth, width) / 2;
        var visible = seen != default && at.Y >= LabelRise && (movable || at.X >= half && at.X + half <= shell.world.ContentRect.Width)
            && !Covered(at.X, at.Y - LabelRise, half);
        Show(label, visible);
        if (!visible) return;
        label.Picking = false;
        label.Classes.Add("world-label");
        var style = label.Style;
        (style.Position, style.Width, style.Left, style.Top) = (Position.Absolute, width, at.X - width / 2, at.Y - LabelRise);
    }

    /// Plates let somebody who walks beneath them shine through; call it in every frame with where he stands and how tall he is.
    public static void KeepInSight(Vector3 feet, float height)
    {
        if (instance is not { } shell || Camera.Main is not { } camera) return;
        var (low, high) = (camera.ToScreen(feet), camera.ToScreen(feet with { Y = feet.Y + height }));
        var (from, to) = (shell.document.ToPanel(new(high.X, shell.App.Window.Height - high.Y)), shell.document.ToPanel(new(low.X, shell.App.Window.Height - low.Y)));
        for (var i = 0; i < shell.hud.Children.Count; i++)
            if (shell.hud.Children[i] is { WorldRect: var area } plate && plate.Classes.Has("panel"))
                plate.Classes.Set("crossed", from.X > area.X - Shoulder && from.X < area.EndX + Shoulder && from.Y < area.EndY && to.Y > area.Y);
    }

    /// Whether a plate or sheet lies over a name of this middle, top and half width.
    public static bool Covered(float middle, float top, float half) =>
        instance is { } shell && (CoveredBy(shell.hud, middle, top, half) || CoveredBy(shell.screens, middle, top, half));

    static bool CoveredBy(Element layer, float middle, float top, float half)
    {
        for (var i = 0; i < layer.Children.Count; i++)
            if (layer.Children[i] is { Displayed: true, Picking: true, WorldRect: var area } && middle + half > area.X && middle - half < area.EndX
                && top < area.EndY && top + LabelHeight > area.Y) return true;
        return false;
    }

    static T Into<T>(Element? parent, T element) where T : Element
    {
        parent?.Add(element);
        return element;
    }
}
