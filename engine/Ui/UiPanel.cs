using System.Numerics;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

/// An interface over the whole screen: a tree of elements with a scale, an order and a style sheet of its own.
public sealed class UiPanel : Component
{
    ElementTree? tree;
    int order;

    /// The part that needs no scene: layout, focus, events.
    public ElementTree Tree => tree ??= new(App.State<Fonts>())
    {
        Size = new(App.Window.Width, App.Window.Height),
        ReadClipboard = () => App.Input.Clipboard,
        WriteClipboard = text => App.Input.Clipboard = text,
        Failed = App.Log.Exception,
    };

    public Element Root => Tree.Root;
    public Element? Focused => Tree.Focused;
    public StyleSheet? StyleSheet { get => Tree.StyleSheet; set => Tree.StyleSheet = value; }

    /// Pixels of the screen for one of the interface.
    public float Scale { get => Tree.Scale; set => Tree.Scale = value; }

    /// None means the App's default font.
    public Font? Font { get => Root.Style.Font; set => Root.Style.Font = value; }

    /// Panels with a higher order lie in front.
    public int Order
    {
        get => order;
        set
        {
            order = value;
            App.State<UiScreen>().Sort();
        }
    }

    /// From pixels of the screen, counted from the TOP left corner, to the panel's coordinates.
    public Vector2 ToPanel(Vector2 screenPoint) => screenPoint / Scale;

    protected internal override void OnEnable() => App.State<UiScreen>().Show(this);
    protected internal override void OnDisable() => App.State<UiScreen>().Hide(this);
}
