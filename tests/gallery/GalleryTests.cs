using System.Collections.Concurrent;
using Hobrin.Presentation;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;
using Pelmora.Hamlet;
using Pelmora.Village;
using SkiaSharp;

namespace Pelmora;

/// Every screen that the gallery shows, as somebody reads it.
public sealed class GalleryTests
{
    static readonly (int Width, int Height, float Scale)[] sizes = [(800, 600, 1), (960, 600, 1), (1920, 1080, 1.25f), (800, 600, 1.25f), (1920, 1080, 1)];

    /// No text is cut off or covered, no two lie over each other, and nothing is outside of the window.
    [Fact]
    public void EveryPageCanBeRead()
    {
        var faults = new ConcurrentBag<string>();
        // The services that stages speak to need threads, too.
        Parallel.ForEach(Page.Screens, new ParallelOptions { MaxDegreeOfParallelism = Math.Max(1, Environment.ProcessorCount / 2) }, page =>
        {
            try
            {
                using var stage = page.Open(new(sizes[0].Width, sizes[0].Height));
                foreach (var (width, height, scale) in sizes)
                {
                    // The village chooses its scale by itself.
                    stage.App.Preferences.Set("Pelmora.UIScale", scale);
                    stage.App.Window.Resize(width, height);
                    for (var i = 0; i < 3; i++) stage.Tick(0.1);
                    foreach (var panel in stage.App.Scenes.All<UiPanel>())
                        Tell(ScreenAudit.Of(panel.Tree));
                    if (stage.App.Scenes.First<QuarnVillage>() is not null || stage.App.Scenes.First<QuarnOrbitWorld>() is not null) Tell(stage.App.Do(() => PaintAudit.Of(stage.App)));

                    void Tell(List<string> found) { foreach (var fault in found) faults.Add($"{page.Name}, {width} x {height}, scale {scale}: {fault}"); }
                }
            }
            catch (Exception error) { faults.Add($"{page.Name} does not open: {error}"); }
        });
        Assert.True(faults.IsEmpty, string.Join('\n', faults.Order()));
    }

    /// Names in the world are kept apart by this size, and none reaches beyond it.
    [Fact]
    public void NameplatesAreExactlyOfOneSize()
    {
        using var stage = Open("boarding");
        var plates = All(TreeOf(stage).Root).OfType<Label>().Where(label => label.Displayed && label.Classes.Has("player-nameplate")).ToList();
        Assert.Equal(6, plates.Count);
        Assert.All(plates, plate => Assert.Equal((88, 22), (plate.WorldRect.Width, plate.WorldRect.Height)));
        Assert.All(plates, plate => Assert.InRange(plate.Measure(88).Y, 1, 22));

        static IEnumerable<Element> All(Element element) => element.Children.SelectMany(All).Prepend(element);
    }

    /// Whoever reads at the fire need not look for the words again when others begin or end to speak.
    [Fact]
    public void WhatIsSaidStaysInItsPlace()
    {
        using var stage = Open("council-talk");
        var village = stage.App.Scenes.First<QuarnVillage>()!;
        var seats = village.Council.CouncilSeats;
        foreach (var seat in seats) seat.spoken = null;
        Say(seats[^1], "Это не я");
        var place = Read();
        foreach (var seat in seats.SkipLast(1)) Say(seat, "Кто-то снимал руну у северного моста этой ночью");
        Assert.Equal(place, Read());
        foreach (var seat in seats.SkipLast(1)) seat.spoken = null;
        Assert.Equal(place, Read());

        void Say(CouncilSeat seat, string words) => (seat.spoken, seat.speechUntil) = (words, village.Clock.Now + 60);
        Rect Read() => stage.App.Do(() => PaintAudit.PlaceOf(stage.App, "Это не я"));
    }

    /// The steady frame: nobody changes anything, yet everything is brought up to date and drawn.
    [Theory]
    [InlineData("work-circuits"), InlineData("ballot"), InlineData("controls")]
    public void SteadyFramesAllocateNothing(string page)
    {
        using var stage = Open(page);
        using var surface = SKSurface.Create(new SKImageInfo(1280, 720));
        var (tree, now) = (TreeOf(stage), stage.App.Clock.RealTime);
        stage.App.Do(() => Steady.AllocatesNothing(() =>
        {
            tree.Update(now += 1 / 60.0);
            tree.Draw(surface.Canvas);
        }));
    }

    static IStage Open(string page) => Page.Screens.Single(each => each.Name == page).Open(new());
    static ElementTree TreeOf(IStage stage) => stage.App.Scenes.First<UiPanel>()!.Tree;
}
