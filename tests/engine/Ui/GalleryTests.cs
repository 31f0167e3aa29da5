/*
 * Opens the gallery's pages and checks the finished trees: that texts and boxes fit, that
 * nameplates have their fixed size, and that repeated frames allocate nothing. The size test walks
 * each tree from the root and gathers its findings before it asserts, so one failure lists all
 * that is wrong on the page.
 */
using SkiaSharp;

namespace Pelmora.Engine.Ui;

/// Every screen, in the smallest panel and in a large one.
public sealed class GalleryTests
{
    public static TheoryData<string, int, int, float> Sizes()
    {
        var data = new TheoryData<string, int, int, float>();
        // Two cases for each page. The scale of 1.25 is the upper end of the interface scale
        // slider on the settings page, where texts need the most room.
        foreach (var (name, _) in Gallery.Pages)
        {
            data.Add(name, 800, 600, 1.25f);
            data.Add(name, 1920, 1080, 1.25f);
        }
        return data;
    }

    [Theory, MemberData(nameof(Sizes))]
    public void NothingIsCutOffOrSticksOut(string page, int width, int height, float scale)
    {
        var tree = Gallery.Open(page, width, height, scale);
        var wrong = new List<string>();
        Check(tree.Root, scrolls: false);
        Assert.Empty(wrong);

        void Check(Element element, bool scrolls)
        {
            var (area, panel) = (element.WorldRect, tree.Root.WorldRect);
            // Something without width, as a hidden element is, is skipped together with its
            // children. A label with an empty text is let through, so that its children are still
            // checked.
            if (area.Width <= 0 && element is not Label { Text: "" }) return;
            // Half a unit is allowed for rounding. What lies inside a scroll view may reach beyond
            // the panel and is left out.
            if (!scrolls && (area.X < -0.5f || area.Y < -0.5f || area.EndX > panel.EndX + 0.5f || area.EndY > panel.EndY + 0.5f)) wrong.Add($"outside: {Name(element)} {area}");
            // Measures the text again at the width it was given: if the wrapped lines need over 1
            // more than the content height, some are cut off. This holds inside scroll views too.
            if (element is Label { Text.Length: > 0 } label && label.Measure(element.ContentRect.Width).Y > element.ContentRect.Height + 1) wrong.Add($"cut off: {Name(element)}");
            // Absolute elements may leave their parent, so only those in the normal flow are
            // compared with it.
            if (element.Parent is { } parent && !scrolls && element.Resolved.Position == Position.Relative && (area.EndY > parent.WorldRect.EndY + 0.5f || area.EndX > parent.WorldRect.EndX + 0.5f))
                wrong.Add($"sticks out: {Name(element)} {area} of {Name(parent)} {parent.WorldRect}");
            // The flag is handed down, so a scroll view itself is still checked, but nothing below
            // it is.
            foreach (var child in element.Children) Check(child, scrolls || element is ScrollView);
        }

        static string Name(Element element) => $"{element.Kind}.{string.Join('.', element.Classes)} \"{(element as Label)?.Text}\"";
    }

    /// Names in the world are kept apart by this size.
    [Fact]
    public void NameplatesAreExactlyOfOneSize()
    {
        var tree = Gallery.Open("death", 800, 600, 1);
        // Death adds the layer with the labels last. The filter drops the two place labels, which
        // have other widths.
        var plates = tree.Root.Children[^1].Children.Where(label => label.Classes.Has("player-nameplate")).ToList();
        Assert.Equal(2, plates.Count);
        Assert.All(plates, plate => Assert.Equal((88, 22), (plate.WorldRect.Width, plate.WorldRect.Height)));
    }

    /// The steady frame: nobody changes anything, yet everything is brought up to date and drawn.
    [Theory]
    [InlineData("watch"), InlineData("ballot"), InlineData("controls")]
    public void SteadyFramesAllocateNothing(string page)
    {
        var tree = Gallery.Open(page, 1280, 720, 1);
        // Made outside the measured action, so that only updating and drawing count.
        using var surface = SKSurface.Create(new SKImageInfo(1280, 720));
        var number = 0;
        Steady.AllocatesNothing(() =>
        {
            tree.Update(number++ / 60.0);
            tree.Draw(surface.Canvas);
        });
    }
}
