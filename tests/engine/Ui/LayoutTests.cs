/*
 * Checks the layout engine on small trees with styles set in code and no style sheet, so the
 * expected numbers can be worked out by hand. Each test builds its elements under the root, calls
 * Update and then reads WorldRect. xUnit makes a new instance for each case, so the 400 by 300
 * tree starts empty every time.
 */
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

public sealed class LayoutTests
{
    readonly ElementTree tree = new(new Fonts()) { Size = new(400, 300) };

    /// Rows and columns whose children share out 400 pixels: the children as "basis grow shrink min max".
    [Theory]
    [InlineData("100 0 1 0 -|100 0 1 0 -", "100 100")]
    [InlineData("100 1 1 0 -|100 3 1 0 -", "150 250")]
    [InlineData("100 1 1 0 120|100 1 1 0 -", "120 280")]
    [InlineData("300 0 1 0 -|300 0 1 0 -", "200 200")]
    [InlineData("300 0 1 250 -|300 0 1 0 -", "250 150")]
    [InlineData("300 0 0 0 -|300 0 1 0 -", "300 100")]
    [InlineData("100 0 1 0 -|600 0 1 0 -", "57 343")]
    public void SpaceIsSharedOut(string children, string expected)
    {
        // The same numbers must come out along either axis, so each case runs once as a row and
        // once as a column.
        foreach (var direction in new[] { FlexDirection.Row, FlexDirection.Column })
        {
            var line = Box(tree.Root);
            // The line is 400 high but the root only 300. Without a shrink of 0 the line could be
            // pressed to 300, and the column cases would share out the wrong length.
            line.Style.FlexDirection = direction;
            (line.Style.Width, line.Style.Height, line.Style.FlexShrink) = (400, 400, 0);
            foreach (var words in children.Split('|').Select(child => child.Split(' ')))
            {
                var s = Box(line).Style;
                (s.FlexBasis, s.FlexGrow, s.FlexShrink) = (float.Parse(words[0]), float.Parse(words[1]), float.Parse(words[2]));
                // Limits are set on both axes, so the same case works for either direction; "-"
                // leaves the maximum unset.
                s.MinWidth = s.MinHeight = float.Parse(words[3]);
                if (words[4] != "-") s.MaxWidth = s.MaxHeight = float.Parse(words[4]);
            }
            tree.Update(0);
            // Growing follows the grow factors: 200 left over at 1 to 3 gives 50 and 150.
            // Shrinking is also weighted by the basis: 100 and 600 are 300 too long, the first
            // gives up 300 * 100 / 700, about 43, and ends at 57. When a child stops at a limit,
            // the other takes the rest, as in 120 and 280.
            Assert.Equal(expected, string.Join(' ', line.Children.Select(child => MathF.Round(direction == FlexDirection.Row ? child.WorldRect.Width : child.WorldRect.Height))));
            // Clears the root, so the second direction is not laid out beside the first.
            line.Remove();
        }
    }

    [Fact]
    public void ARowWrapsAndEachLineIsAsHighAsItsHighestChild()
    {
        var row = Box(tree.Root);
        (row.Style.FlexDirection, row.Style.FlexWrap, row.Style.ColumnGap, row.Style.RowGap) = (FlexDirection.Row, FlexWrap.Wrap, 10, 5);
        // Box(row) has to stand first: the left side is evaluated from left to right, and the
        // later parts read the child it has just added.
        for (var i = 0; i < 5; i++) (Box(row).Style.Width, row.Children[i].Style.Height, row.Children[i].Style.FlexShrink) = (125, 20 + 10 * i, 0);
        tree.Update(0);
        // Three children of 125 with two gaps of 10 make 395 and fit into 400; a fourth does not.
        // The first line is 40 high, so the second starts at 40 + 5 = 45, and with its 60 the row
        // ends at 105.
        Assert.Equal([0, 0, 0, 45, 45], row.Children.Select(child => child.WorldRect.Y));
        Assert.Equal([0, 135, 270, 0, 135], row.Children.Select(child => child.WorldRect.X));
        Assert.Equal(105, row.WorldRect.Height);
    }

    [Fact]
    public void TextIsNeverPressedFlatButAListBesideItGivesWay()
    {
        var card = Box(tree.Root);
        card.Style.MaxHeight = 100;
        var text = new Label("one\ntwo\nthree");
        var list = new ScrollView();
        card.Add(text);
        card.Add(list);
        for (var i = 0; i < 20; i++) list.Add(new Label("line " + i));
        tree.Update(0);
        // The text keeps its measured height although twenty more lines press on the 100
        // available; the list gets just the remainder and scrolls.
        Assert.Equal(text.Measure().Y, text.WorldRect.Height);
        Assert.Equal(100, card.WorldRect.Height);
        Assert.Equal(100, text.WorldRect.Height + list.WorldRect.Height);
        Assert.True(list.HighValue > 200);
    }

    [Fact]
    public void ATextTakesAsManyLinesAsItsWidthAsksFor()
    {
        var label = new Label("Only what you can currently see is available. A player message is a claim, not proof.");
        var box = Box(tree.Root);
        box.Add(label);
        // The same label goes through all four rounds, so a new scale or width must also replace
        // the layout of the round before.
        foreach (var (scale, width) in new[] { (0.85f, 300f), (1f, 200f), (1.25f, 120f), (1.25f, 90f) })
        {
            tree.Scale = scale;
            box.Style.Width = width;
            tree.Update(0);
            Assert.Equal(width, label.WorldRect.Width, 2);
            // The expected height comes from Measure at the final width, so this checks that
            // layout and measuring agree, not a fixed number of lines.
            Assert.Equal(label.Measure(width).Y, label.WorldRect.Height);
            Assert.True(label.Measure(width).X <= width);
        }
    }

    [Fact]
    public void AbsoluteElementsHangOnTheEdgesTheyName()
    {
        var layer = Box(tree.Root);
        (layer.Style.Position, layer.Style.Left, layer.Style.Top, layer.Style.Right, layer.Style.Bottom) = (Position.Absolute, 0, 0, 0, 0);
        var corner = Box(layer);
        (corner.Style.Position, corner.Style.Right, corner.Style.Bottom, corner.Style.Width, corner.Style.Height) = (Position.Absolute, 16, 8, Length.Percent(25), 20);
        var middle = Box(layer);
        (middle.Style.Position, middle.Style.AlignSelf, middle.Style.Width) = (Position.Absolute, Align.Center, 100);
        tree.Update(0);
        // A quarter of 400 is 100 wide, so x is 400 - 16 - 100 = 284 and y is 300 - 8 - 20 = 272.
        // The centred one starts at (400 - 100) / 2 = 150.
        Assert.Equal(new Rect(284, 272, 100, 20), corner.WorldRect);
        Assert.Equal(150, middle.WorldRect.X);
    }

    [Fact]
    public void WhatIsHiddenHasNoPlaceAndWhatComesBackHasOneAtOnce()
    {
        var outer = Box(tree.Root);
        var label = new Label("Explore");
        outer.Add(label);
        tree.Update(0);
        Assert.True(label.WorldRect.Width > 0);
        outer.Style.Display = Display.None;
        // Read without an Update in between: hiding the parent must take away the label's place at
        // once. The same holds for Remove at the end.
        Assert.Equal(default, label.WorldRect);
        // Changed while hidden, so the size from before is out of date when the label comes back
        // and must be measured anew.
        label.Text = "Observing";
        tree.Update(1);
        outer.Style.Display = Display.Flex;
        tree.Update(2);
        Assert.Equal(label.Measure().Y, label.WorldRect.Height);
        outer.Remove();
        Assert.Equal(default, label.WorldRect);
    }

    static Element Box(Element parent)
    {
        var box = new Element();
        parent.Add(box);
        return box;
    }
}
