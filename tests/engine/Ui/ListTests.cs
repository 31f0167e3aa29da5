/*
 * Drives a 400 by 300 element tree by hand, with no window, to check what a scrolling list keeps
 * when its lines are replaced, and how clicks, Tab, wrapping and tooltips behave around it. xUnit
 * builds the class anew for each test, so the tree, the list and the record of pressed lines start
 * fresh. A test changes the elements, calls Update with a time in seconds that only grows, and
 * then sends pointer or key input at places read from WorldRect. Those places are right only after
 * an Update has laid the tree out.
 */
using System.Numerics;
using Pelmora.Engine.Input;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

/// Lists that are filled anew while somebody uses them.
public sealed class ListTests
{
    readonly ElementTree tree = new(new Fonts()) { Size = new(400, 300) };
    readonly ScrollView list = new();
    readonly List<string> pressed = [];

    public ListTests()
    {
        tree.Root.Add(Line("before"));
        tree.Root.Add(list);
        tree.Root.Add(Line("after"));
        // Room for two lines of 30, so a third already makes the list scroll.
        list.Style.Height = 60;
    }

    [Fact]
    public void FocusPlaceAndTheClickUnderWayStayWithTheSameThing()
    {
        Fill("a", "b", "b", "c", "d");
        tree.Update(0);
        // The second of two equal lines. It begins below the visible 60, so focusing it has to
        // scroll the list, and the place is above zero.
        var second = list.Content.Children[2];
        second.Focus();
        var at = list.Value;
        Assert.True(at > 0);
        tree.PointerDown(second.WorldRect.Center);

        // Refill makes new buttons, yet index 2 is again the second "b". Focus and the press begun
        // on the old button must pass to this one, so the release below counts as one click.
        Fill("new", "b", "b", "c");
        tree.Update(1);
        Assert.Same(list.Content.Children[2], tree.Focused);
        Assert.Equal(at, list.Value);
        tree.PointerUp(list.Content.Children[2].WorldRect.Center);
        Assert.Equal(["b"], pressed);

        // The thing has gone: nobody is pressed in its stead, and Tab goes on in the list.
        tree.PointerDown(list.Content.Children[2].WorldRect.Center);
        Fill("c", "d");
        tree.Update(2);
        tree.PointerUp(list.Content.Children[0].WorldRect.Center);
        Assert.Equal(["b"], pressed);
        tree.KeyDown(Key.Tab);
        Assert.Same(list.Content.Children[0], tree.Focused);
    }

    [Fact]
    public void ADoubleClickIsForOneThing()
    {
        Fill("eliminate", "b");
        tree.Update(0);
        // Taken once: after the refill another line lies at the same place, which is what the
        // second click then meets.
        var at = list.Content.Children[0].WorldRect.Center;
        Click(1);
        Fill("report", "b");
        tree.Update(0.1);
        Click(2);
        Assert.Equal(["eliminate"], pressed);
        // A first click on "report" itself, so the double click after the next refill belongs to
        // it and both count: one "eliminate", two "report".
        Click(1);
        Fill("report", "b");
        tree.Update(0.2);
        Click(2);
        Assert.Equal(["eliminate", "report", "report"], pressed);

        void Click(int clicks)
        {
            tree.PointerDown(at, clicks: clicks);
            tree.PointerUp(at);
        }
    }

    [Fact]
    public void TabGoesOnWhereSomebodyClicked()
    {
        list.Refill(() =>
        {
            list.Add(new Label("Tasks"));
            list.Add(Line("a"));
            list.Add(new Label("Near you"));
            list.Add(Line("b"));
        });
        tree.Update(0);
        // A label takes no focus of its own, but the click on it marks where Tab starts: the next
        // line is "b" at index 3, not "a".
        tree.PointerDown(list.Content.Children[2].WorldRect.Center);
        tree.PointerUp(list.Content.Children[2].WorldRect.Center);
        tree.KeyDown(Key.Tab);
        Assert.Same(list.Content.Children[3], tree.Focused);
    }

    [Fact]
    public void TheEndStaysInSightUntilSomebodyScrolls()
    {
        list.Style.Display = Display.None;
        Fill("a", "b", "c", "d", "e");
        // Asked for while the list is hidden and has no height to scroll in, so the wish has to
        // last until the list is shown and laid out.
        list.ToEnd();
        tree.Update(0);
        list.Style.Display = Display.Flex;
        tree.Update(1);
        Assert.True(list.HighValue > 0);
        Assert.Equal(list.HighValue, list.Value);
        list.Add(Line("f"));
        tree.Update(2);
        Assert.Equal(list.HighValue, list.Value);

        // After the wheel the list no longer follows its end: "g" makes it longer, but the place
        // stays as it was read here.
        tree.Wheel(list.WorldRect.Center, 120);
        var reading = list.Value;
        list.Add(Line("g"));
        tree.Update(3);
        Assert.Equal(reading, list.Value);
    }

    [Fact]
    public void SharesOfTheHeightMakeRoomForTheNextLine()
    {
        var rows = new Element();
        (rows.Style.FlexDirection, rows.Style.FlexWrap, rows.Style.Width, rows.Style.Height) = (FlexDirection.Row, FlexWrap.Wrap, 100, 80);
        for (var i = 0; i < 4; i++)
        {
            // Two parts of 50 fill a row of 100, and half of 80 is 40, so the four tops lie at 0,
            // 0, 40 and 40.
            var part = new Element();
            (part.Style.Width, part.Style.Height) = (50, Length.Percent(50));
            rows.Add(part);
        }
        tree.Root.Add(rows);
        tree.Update(0);
        Assert.Equal([0, 0, 40, 40], rows.Children.Select(part => part.WorldRect.Y - rows.WorldRect.Y));
    }

    [Theory]
    [InlineData("Maximiliane von Hohenstein")]
    [InlineData("")]
    public void WhatIsCutOffCanBeReadBesideIt(string tooltip)
    {
        var name = new Label("Maximiliane von Hohenstein") { Tooltip = tooltip };
        (name.Style.Width, name.Style.WhiteSpace, name.Style.TextOverflow, name.Style.AlignSelf) = (60, WhiteSpace.Nowrap, TextOverflow.Ellipsis, Align.FlexEnd);
        tree.Root.Add(name);
        tree.Update(0);
        tree.PointerMove(name.WorldRect.Center);
        tree.Update(0.1);
        // The pointer has only just come to rest; the tooltip needs a delay that has passed by
        // 0.7.
        Assert.Null(Shown());
        tree.Update(0.7);
        Assert.Equal(name.Text, Shown()!.Text);
        tree.Update(0.75);
        // The name stands at the right edge, where a tooltip wider than it would leave the 400 of
        // the tree unless it is moved back.
        Assert.InRange(Shown()!.WorldRect.EndX, 0, 400);
        tree.PointerMove(new Vector2(1, 1));
        tree.Update(0.8);
        Assert.Null(Shown());

        // Now the whole name fits, and a tooltip that only repeats it, or is empty, has nothing to
        // add.
        name.Style.Width = 300;
        tree.Update(0.9);
        tree.PointerMove(name.WorldRect.Center);
        tree.Update(1);
        tree.Update(2);
        Assert.Null(Shown());
    }

    [Fact]
    public void ATooltipGoesWithTheClickUntilThePointerLeaves()
    {
        var button = Line("Ready");
        button.Tooltip = "Confirm that you are ready";
        tree.Root.Add(button);
        tree.Update(0);
        var at = button.WorldRect.Center;
        tree.PointerMove(at);
        tree.Update(1);
        tree.Update(2);
        Assert.Equal(button.Tooltip, Shown()?.Text);
        tree.PointerDown(at);
        tree.PointerUp(at);
        // Even a new text must not bring the tooltip back while the pointer rests on the clicked
        // button; only leaving and returning does.
        button.Tooltip = "Undo readiness";
        tree.Update(3);
        tree.Update(4);
        Assert.Null(Shown());

        tree.PointerMove(new Vector2(399, 299));
        tree.Update(5);
        tree.PointerMove(at);
        tree.Update(6);
        tree.Update(7);
        Assert.Equal(button.Tooltip, Shown()?.Text);
    }

    /// <summary>
    /// The tooltip is looked for as the last child of the root. The class is checked too, because
    /// tests put labels and buttons of their own there.
    /// </summary>
    Label? Shown() => tree.Root.Children[^1] is Label { Classes: var classes } tip && classes.Has("tooltip") ? tip : null;

    void Fill(params string[] texts) => list.Refill(() => { foreach (var text in texts) list.Add(Line(text)); });

    Button Line(string text)
    {
        var line = new Button(text, () => pressed.Add(text));
        line.Style.Height = 30;
        return line;
    }
}
