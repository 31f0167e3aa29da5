/*
 * Runs a UiPanel inside a TestApp and feeds it through the app's keyboard and mouse, to check the
 * way from input to elements. Input is only queued by the calls on the devices; test.Tick lets the
 * panel take it up, and also lays out new elements, so a Tick must come before WorldRect is used.
 * The panel counts in units from the top, scaled by 1.25, while the mouse and the caret count in
 * window pixels from the bottom. The Click helpers convert between the two.
 */
using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

/// The interface in a running program without any device.
public sealed class PanelTests : IDisposable
{
    readonly TestApp test = new();
    readonly UiPanel panel;

    public PanelTests()
    {
        panel = test.Scene.Create("Interface").Add<UiPanel>();
        panel.StyleSheet = Controls.Sheet;
        panel.Scale = 1.25f;
    }

    public void Dispose() => test.Dispose();

    [Fact]
    public void KeyboardAndMouseReachIt()
    {
        var field = new TextField("Player name");
        var clicks = 0;
        var button = new Button("Join", () => clicks++);
        panel.Root.Add(field);
        panel.Root.Add(button);
        test.Tick();
        Assert.Null(test.App.Input.Keyboard!.Caret);

        Click(button);
        Assert.Equal(1, clicks);
        // The last child is the part that holds the text; clicking it must focus the field as a
        // whole.
        Click(field.Children[^1]);
        Assert.Same(field, panel.Focused);
        test.App.Input.Keyboard.Write("Ада");
        // A key press alone writes nothing: letters come only through Write, so the value stays as
        // it was.
        test.App.Input.Keyboard.Press(Key.A);
        test.Tick();
        Assert.Equal("Ада", field.Value);

        var (caret, area) = (test.App.Input.Keyboard.Caret!.Value, field.WorldRect);
        // The caret is told in pixels from the bottom of a window 720 high. A field from 40 to 60
        // units would give 720 - 75 = 645 up to 720 - 50 = 670.
        Assert.InRange(caret.Y, 720 - area.EndY * 1.25f, 720 - area.Y * 1.25f);

        // Removing the focused field must also take away the caret that the keyboard was told of.
        panel.Root.Clear();
        test.Tick();
        Assert.Null(test.App.Input.Keyboard.Caret);
        Assert.Equal("", test.Log);
    }

    [Fact]
    public void ThePanelInFrontGetsThePointerFirst()
    {
        var seen = new List<string>();
        var front = test.Scene.Create("Front").Add<UiPanel>();
        front.Order = 200;
        panel.Order = 100;
        panel.Root.Add(new Button("below", () => seen.Add("below")));
        var above = new Button("above", () => seen.Add("above"));
        (above.Style.Width, above.Style.AlignSelf) = (40, Align.FlexStart);
        front.Root.Add(above);
        test.Tick();
        // The button in front covers only the left edge. At 20 it takes the click; at 300 the
        // front panel has nothing to hit, so the click falls through to the wide button below.
        Click(new Vector2(20, 10));
        Click(new Vector2(300, 10));
        front.Enabled = false;
        Click(new Vector2(20, 10));
        Assert.Equal(["above", "below", "below"], seen);
    }

    [Fact]
    public void APressThatTheWindowLosesClicksNothing()
    {
        var clicks = 0;
        var button = new Button("Join", () => clicks++);
        panel.Root.Add(button);
        test.Tick();
        var mouse = test.App.Input.Mouse!;
        mouse.Move(new Vector2(20, test.App.Window.Height - 10));
        mouse.Press();
        // Press, cancel and release all reach the panel in one Tick. The release must not complete
        // the cancelled press, nor may the button stay active.
        mouse.Cancel();
        mouse.Release();
        test.Tick();
        Assert.Equal((0, ElementState.None), (clicks, button.State & ElementState.Active));
    }

    [Fact]
    public void APanelThatComesBackDoesNotHoldThePointer()
    {
        var clicks = 0;
        panel.Root.Add(new Button("below", () => clicks++));
        var front = test.Scene.Create("Front").Add<UiPanel>();
        front.Order = 1;
        var close = new Button("close");
        (close.Style.Width, close.Style.AlignSelf) = (40, Align.FlexStart);
        // The panel switches itself off in the middle of a press, so it may miss the release. If
        // it still held the pointer on its return, the click at 300 would never reach "below".
        close.On<PointerDownEvent>(_ => front.Enabled = false);
        front.Root.Add(close);
        test.Tick();
        Click(new Vector2(20, 10));
        front.Enabled = true;
        Click(new Vector2(300, 10));
        Assert.Equal(1, clicks);
    }

    [Fact]
    public void AFailingHandlerEndsOnlyItsOwnCall()
    {
        var button = new Button("Join", () => throw new InvalidOperationException("a fault"));
        panel.Root.Add(button);
        test.Tick();
        Click(button);
        Assert.Contains("a fault", test.Log);
        test.Tick();
        Assert.True(button.WorldRect.Width > 0);

        // Neither the rest of the same event nor what follows from it is lost.
        var (other, seen) = (new Button("Leave"), new List<string>());
        panel.Root.Add(other);
        button.On<FocusOutEvent>(_ => throw new InvalidOperationException("no way out"));
        button.On<PointerUpEvent>(_ => throw new InvalidOperationException("no way up"));
        // The button has had the focus since the first click, so clicking it again adds nothing
        // here. "later" comes from the Tick, then "Leave" when the focus moves on despite the
        // failing FocusOut handler.
        panel.Root.On<FocusInEvent>(message => seen.Add(((Button)message.Target).Text));
        button.After(0, () => throw new InvalidOperationException("no time"));
        button.After(0, () => seen.Add("later"));
        test.Tick();
        Click(button);
        Click(other);
        Assert.Equal(["later", "Leave"], seen);
        Assert.All(["no way out", "no way up", "no time"], fault => Assert.Contains(fault, test.Log));
        // The failing PointerUp handler must not leave the tree believing that the pointer is
        // still held.
        Assert.False(panel.Tree.Dragging);
    }

    [Fact]
    public void FontsAreResources()
    {
        Assert.Same(test.App.State<Fonts>().Family("Noto Sans"), test.App.Resources.Load<Font>("UI/Fonts/NotoSans-Regular"));
        Assert.Null(test.App.Resources.Load<StyleSheet>("UI/Nothing"));
    }

    /// <summary>
    /// Brings units of the panel to pixels, so it fits only elements of this panel, not of another
    /// with its own scale.
    /// </summary>
    void Click(Element element) => Click(element.WorldRect.Center * panel.Scale);

    /// In pixels from the top.
    void Click(Vector2 position)
    {
        var mouse = test.App.Input.Mouse!;
        // Turns a distance from the top into the mouse's distance from the bottom.
        mouse.Move(position with { Y = test.App.Window.Height - position.Y });
        mouse.Press();
        mouse.Release();
        test.Tick();
    }
}
