using System.Numerics;
using Pelmora.Engine.Text;
using SkiaSharp;

namespace Pelmora.Engine.Ui;

/// A root element and what lives around it: size, style sheet, time, focus and pointer. It needs no device.
public sealed partial class ElementTree
{
    /// The root has the class "narrow" in a panel less wide than this and "low" in one less high, so that sheets can care for small windows.
    const float Narrow = 940, Low = 660;

    readonly UiPainter painter = new();
    StyleSheet? styleSheet;
    Vector2 size = new(1280, 720);
    float scale = 1;

    public ElementTree(Fonts fonts)
    {
        Fonts = fonts;
        var copied = "";
        (ReadClipboard, WriteClipboard) = (() => copied, text => copied = text);
        Root = new();
        Root.Attach(this);
    }

    public Element Root { get; }
    public Fonts Fonts { get; }
    internal List<int> Rules { get; } = [];

    /// The clipboard that text fields use.
    public Func<string> ReadClipboard { get; set; }
    public Action<string> WriteClipboard { get; set; }

    /// Hears of handlers and actions that fail: each ends only itself then.
    public Action<Exception>? Failed { get; set; }

    public StyleSheet? StyleSheet
    {
        get => styleSheet;
        set
        {
            if (styleSheet == value) return;
            styleSheet = value;
            Root.MarkStyle(withChildren: true);
        }
    }

    /// In pixels of the screen.
    public Vector2 Size
    {
        get => size;
        set { if (size != value) { size = value; Resized(); } }
    }

    /// Pixels of the screen for one of the interface.
    public float Scale
    {
        get => scale;
        set
        {
            if (scale == value || !(value > 0) || !float.IsFinite(value)) return;
            pointer *= scale / value;
            scale = value;
            Resized();
        }
    }

    void Resized()
    {
        Root.InvalidateLayout();
        Root.Classes.Set("narrow", size.X / scale < Narrow);
        Root.Classes.Set("low", size.Y / scale < Low);
    }

    /// One pass: what is due by `now` (in seconds) runs, then styles and places are brought up to date.
    public void Update(double now)
    {
        try { RunSchedule(now); }
        finally { Settle(); }
        if (Focused is { Displayed: false }) Focus(null);
        ShowTooltip(now);
    }

    /// Styles and places as they are by now. When nothing changed this costs next to nothing.
    public void Settle()
    {
        // What was placed can change its look by that, and then its place: a list that turns out to scroll makes room for its bar.
        for (var i = 0; i < 3; i++)
        {
            Root.RefreshStyles();
            if (Root.Box.Placed && Root.Box.Width == size.X / scale && Root.Box.Height == size.Y / scale) return;
            Flex.Place(Root, size.X / scale, size.Y / scale);
            FollowPointer();
        }
    }

    /// Draws everything on any of Skia's canvases, in pixels of the screen. On one in memory it looks the same as through GL.
    public void Draw(SKCanvas canvas) => painter.Draw(this, canvas);

    /// Hands an event down from the root to its target and up again; then the target, or else the elements above it, react by themselves.
    internal void Send<TEvent>(Element target, TEvent message) where TEvent : UiEvent
    {
        message.Target = target;
        if (message.Travels) SendDown(target, message);
        else target.Call(this, message, EventPhase.Down);
        for (var up = target; up is not null && !message.Stopped; up = message.Travels ? up.Parent : null) up.Call(this, message, EventPhase.Up);
        if (message.DefaultPrevented) return;
        for (var up = target; up is not null && !message.Used; up = message.Travels ? up.Parent : null)
        {
            if (message.NeedsEnabled && !up.EnabledInTree) continue;
            try { up.React(message); }
            catch (Exception error) when (Told(error)) { }
        }
    }

    void SendDown<TEvent>(Element element, TEvent message) where TEvent : UiEvent
    {
        if (element.Parent is not null) SendDown(element.Parent, message);
        if (!message.Stopped) element.Call(this, message, EventPhase.Down);
    }

    internal bool Told(Exception error)
    {
        Failed?.Invoke(error);
        return Failed is not null;
    }
}
