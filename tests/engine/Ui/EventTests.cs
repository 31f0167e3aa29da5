/*
 * Checks how an ElementTree carries events to its elements, and what becomes of focus, clicks, Tab
 * order and delayed actions when elements are disabled, hidden, moved or removed meanwhile.
 * Handlers write into the list seen, whose order shows who was reached and when. Update has to run
 * before a test points at something, since Middle reads the WorldRect that layout fills. Its
 * argument is the time in seconds, while After and Animate take milliseconds. Box and Button hang
 * a named element under a parent, and name the root when it is the first parent used.
 */
using System.Numerics;
using Pelmora.Engine.Input;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

public sealed class EventTests
{
    readonly ElementTree tree = new(new Fonts()) { Size = new(400, 300) };
    readonly List<string> seen = [];

    [Fact]
    public void EventsRunDownToTheTargetAndUpAgainUntilSomebodyStopsThem()
    {
        var outer = Box(tree.Root, "outer");
        var button = Button(outer, "button");
        // Up is registered before Down, so the order in seen can only come from the way of the
        // event, not from that of registration.
        foreach (var element in new[] { tree.Root, outer, button })
            foreach (var phase in new[] { EventPhase.Up, EventPhase.Down })
                element.On<KeyDownEvent>(_ => seen.Add($"{element.Name} {phase}"), phase);
        button.Clicked += () => seen.Add("clicked");
        button.Focus();
        tree.KeyDown(Key.Enter);
        // The click is what the button does with the key by default, and it comes after the event
        // has gone all the way.
        Assert.Equal(["root Down", "outer Down", "button Down", "button Up", "outer Up", "root Up", "clicked"], seen);

        seen.Clear();
        // Kept in a variable because Off needs the same delegate that On was given.
        Action<KeyDownEvent> stop = message => message.Stop();
        outer.On(stop, EventPhase.Down);
        tree.KeyDown(Key.Enter);
        // Stop ends the way at outer, so the button's own handlers see nothing, yet the default
        // action still clicks.
        Assert.Equal(["root Down", "outer Down", "clicked"], seen);

        seen.Clear();
        outer.Off(stop);
        // The opposite of Stop: the event goes the whole way, but no "clicked" follows "root Up".
        outer.On<KeyDownEvent>(message => message.PreventDefault());
        tree.KeyDown(Key.Space);
        Assert.Equal("root Up", seen[^1]);
    }

    [Fact]
    public void KeysGoToTheRootWhenNothingHasTheFocus()
    {
        tree.Root.On<KeyDownEvent>(message => seen.Add(message.Key.ToString()), EventPhase.Down);
        tree.KeyDown(Key.Escape);
        Assert.Equal(["Escape"], seen);
    }

    [Fact]
    public void TabGoesOnWhereAButtonWasSwitchedOff()
    {
        foreach (var name in new[] { "a", "b", "c" }) Button(tree.Root, name);
        tree.Update(0);
        foreach (var back in new[] { false, true })
        {
            tree.Root.Children[1].Focus();
            // The focused button can't keep the focus, but its place must be remembered: Tab goes
            // on from b to c, and Shift with Tab back to a.
            tree.Root.Children[1].Enabled = false;
            tree.KeyDown(Key.Tab, modifiers: back ? Modifiers.Shift : Modifiers.None);
            seen.Add(tree.Focused!.Name);
            tree.Root.Children[1].Enabled = true;
        }
        Assert.Equal(["c", "a"], seen);
    }

    [Fact]
    public void OnlyWhoComesByKeySeesALineAroundWhatHasTheFocus()
    {
        var button = Button(tree.Root, "a");
        tree.Update(0);
        // A press in the far corner, away from the button, makes the pointer the last thing used,
        // so a focus given by code shows no line.
        tree.PointerDown(new(399, 299));
        button.Focus();
        Assert.Equal(ElementState.None, button.State & ElementState.FocusVisible);
        tree.KeyDown(Key.Tab);
        // The state is decided when the focus arrives, so it has to leave the button and come back
        // after the key. The root can take it only once it is focusable.
        tree.Root.Focusable = true;
        tree.Root.Focus();
        button.Focus();
        Assert.Equal(ElementState.FocusVisible, button.State & ElementState.FocusVisible);
    }

    [Fact]
    public void TabGoesRoundInTreeOrderAndPassesOverWhatCannotBeUsed()
    {
        var names = new[] { "a", "off", "hidden", "skipped", "b", "c" };
        foreach (var name in names) Button(tree.Root, name);
        tree.Root.Children[1].Enabled = false;
        tree.Root.Children[2].Style.Display = Display.None;
        tree.Root.Children[3].TabIndex = -1;
        tree.Update(0);
        // Four steps among three usable buttons: a, b, c and round to a. Shift with Tab then goes
        // round the other way, to c.
        for (var i = 0; i < 4; i++) { tree.KeyDown(Key.Tab); seen.Add(tree.Focused!.Name); }
        tree.KeyDown(Key.Tab, modifiers: Modifiers.Shift);
        seen.Add(tree.Focused!.Name);
        Assert.Equal(["a", "b", "c", "a", "c"], seen);
        // Arrow keys don't move the focus between buttons.
        tree.KeyDown(Key.Right);
        Assert.Equal("c", tree.Focused!.Name);
    }

    [Theory]
    [InlineData("remove")]
    [InlineData("clear")]
    [InlineData("hide")]
    [InlineData("disable")]
    [InlineData("move")]
    public void TheFocusLeavesWhatCanNoLongerHaveIt(string how)
    {
        var outer = Box(tree.Root, "outer");
        var field = new TextField("Name");
        outer.Add(field);
        tree.Update(0);
        tree.Root.On<FocusInEvent>(message => seen.Add("in " + message.Target.Kind));
        tree.Root.On<FocusOutEvent>(message => seen.Add("out " + message.Target.Kind));
        field.Focus();
        switch (how)
        {
            case "remove": outer.Remove(); break;
            case "clear": outer.Clear(); break;
            case "hide": outer.Style.Display = Display.None; break;
            case "disable": outer.Enabled = false; break;
            // Hanging the box elsewhere takes it out of its old parent first, and that costs the
            // focus, though the field ends up in the tree again.
            case "move": Box(tree.Root, "other").Add(outer); break;
        }
        tree.Update(1);
        // Exactly one FocusOut, however the focus was lost; a second would show up here.
        Assert.Equal(["in text-field", "out text-field"], seen);
        Assert.Null(tree.Focused);
    }

    [Fact]
    public void AClickNeedsPressAndReleaseOverTheSameButton()
    {
        var (first, second) = (Button(tree.Root, "first"), Button(tree.Root, "second"));
        foreach (var button in new[] { first, second }) button.Clicked += () => seen.Add(button.Name);
        tree.Update(0);
        var (a, b) = (Middle(first), Middle(second));
        Press(a, a);
        // Pressed on one and released on the other: nobody is clicked, but the press has given the
        // first the focus.
        Press(a, b);
        Assert.Equal(["first"], seen);
        Assert.True(first.HasFocus);
        second.Enabled = false;
        Press(b, b);
        Assert.Equal(["first"], seen);
        // A press on a disabled button must not leave a drag open after the release.
        Assert.False(tree.Dragging);

        void Press(Vector2 down, Vector2 up)
        {
            tree.PointerDown(down);
            tree.PointerUp(up);
        }
    }

    [Fact]
    public void WhatHeldAPressedButtonIsNoLongerPressedWithoutIt()
    {
        var outer = Box(tree.Root, "outer");
        var button = Button(outer, "button");
        tree.Update(0);
        tree.PointerDown(Middle(button));
        // Active also marks the ancestors of the pressed button, so taking the button away before
        // the release has to clear it all the way up to the root.
        Assert.Equal(ElementState.Active, outer.State & ElementState.Active);
        button.Remove();
        Assert.Equal(ElementState.None, (outer.State | tree.Root.State) & ElementState.Active);
    }

    [Fact]
    public void ThePointerPassesThroughWhatIgnoresItButNotThroughItsChildren()
    {
        var below = Button(tree.Root, "below");
        (below.Style.Position, below.Style.Width, below.Style.Height) = (Position.Absolute, 400, 300);
        // Lies over the whole of below. With Picking off it is passed over itself, while its child
        // is still found.
        var layer = Box(tree.Root, "layer");
        (layer.Picking, layer.Style.Position, layer.Style.Width, layer.Style.Height) = (false, Position.Absolute, 400, 300);
        var above = Button(layer, "above");
        tree.Update(0);
        Assert.Same(above, tree.Pick(Middle(above)));
        Assert.Same(below, tree.Pick(new(390, 290)));
        above.On<PointerEnterEvent>(_ => seen.Add("enter"));
        above.On<PointerLeaveEvent>(_ => seen.Add("leave"));
        tree.PointerMove(Middle(above));
        above.Style.Display = Display.None;
        // The pointer rests; the tree has to find out during Update that nothing visible is under
        // it any more, and send the leave.
        tree.Update(1);
        Assert.Equal(["enter", "leave"], seen);
    }

    [Fact]
    public void LaterActionsWaitForTheirTimeCanBeCancelledAndSleepWhileNobodySeesThem()
    {
        var box = Box(tree.Root, "box");
        // Sets the clock to 10, from which the delays count: the 30 is due at 10.03.
        tree.Update(10);
        box.After(30, () => seen.Add("30"));
        // An action added while others run waits for the next Update, even with no delay;
        // otherwise one that renews itself would never end.
        box.After(0, () => { seen.Add("0"); box.After(0, () => seen.Add("next")); });
        box.After(5, () => seen.Add("never")).Cancel();
        var shares = new List<float>();
        box.Animate(100, shares.Add);
        tree.Update(10.01);
        Assert.Equal(["0"], seen);
        tree.Update(10.02);
        Assert.Equal(["0", "next"], seen);
        // At 10.06 the 30 is overdue, but the box is out of the tree: it runs only at the first
        // Update after the box is back.
        box.Remove();
        tree.Update(10.06);
        Assert.Equal(2, seen.Count);
        tree.Root.Add(box);
        tree.Update(10.2);
        Assert.Equal(["0", "next", "30"], seen);
        // The animation counts from the Update at 10.01: at 10.02, 10 of its 100 ms are over,
        // which gives 0.1. At 10.06 it isn't called, and at 10.2 it ends with 1.
        Assert.Equal([0, 0, 0.1f, 1], shares.Select(share => MathF.Round(share, 2)));
    }

    [Fact]
    public void WhatLeavesAndReturnsAtOnceIsAnimatedOnce()
    {
        var (box, steps) = (Box(tree.Root, "box"), 0);
        box.Animate(double.PositiveInfinity, _ => steps++);
        // Runs inside Update(0), so the box, removed just below, is back before that Update is
        // over.
        tree.Root.After(0, () => tree.Root.Add(box));
        box.Remove();
        tree.Update(0);
        // Only the next Update counts: were the animation taken up twice on the return, steps
        // would be 2.
        steps = 0;
        tree.Update(1);
        Assert.Equal(1, steps);
    }

    static Vector2 Middle(Element element) => element.WorldRect.Center;

    static Element Box(Element parent, string name)
    {
        if (parent.Name.Length == 0) parent.Name = "root";
        var box = new Element { Name = name };
        parent.Add(box);
        return box;
    }

    static Button Button(Element parent, string name)
    {
        if (parent.Name.Length == 0) parent.Name = "root";
        var button = new Button(name) { Name = name };
        parent.Add(button);
        return button;
    }
}
