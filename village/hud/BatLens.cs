/*
 * Covers the view while the local resident's bat flight begins. DrawBatLens checks that the flight
 * is still running, lays one dark tint over the whole window, and then sends the bats of
 * BatLensPaths past, with a staggered start. DrawBat places a single bat from its own progress t,
 * which runs from 0 to 1. No state is kept between frames: everything follows from the clock and
 * the owner's flightStarted.
 */
namespace Pelmora.Village;

/// What the world looks like from within a flight of bats: they burst past the eyes, and darkness hides the way.
public sealed class BatLens(QuarnVillage village)
{
    const double Begins = 0.34, Ends = 1.49;

    readonly Motion? flight = village.Library.Find("BatSwoop")?.Find("Flight");

    /// In screen pixels, after everything else.
    public void DrawBatLens(GuiPainter painter)
    {
        if (flight is null || village.Cast.Acting.localResident.pockets is not { } owner || village.Clock.Now >= owner.flightUntil) return;
        var age = village.Clock.Now - owner.flightStarted;
        if (age is < Begins or > Ends) return;
        using var kept = painter.Keep();
        var (w, h) = (village.App.Window.Width, village.App.Window.Height);
        // The darkness gathers between age 0.68 and 0.92 and lifts between 1 and 1.42, so it is
        // gone before Ends.
        painter.Tint = new(0.033f, 0.026f, 0.058f, BatFlights.Ease((age - 0.68) / 0.24) * (1 - BatFlights.Ease((age - 1) / 0.42)) * 0.96f);
        painter.Fill(new(0, 0, w, h));
        for (var i = 0; i < BatLensPaths.Length; i++)
        {
            // Bat i starts 0.073 s after the one before it and flies for 0.57 s; bat 2 starts at
            // age 0.486.
            var t = (float)((age - Begins - 0.073 * i) / 0.57);
            if (t is >= 0 and < 1) DrawBat(painter, i, t, age, w, h);
        }
    }

    /// The last of the bats flies straight at the eyes.
    void DrawBat(GuiPainter painter, int path, float t, double age, int w, int h)
    {
        var sprite = flight!.At(1.26 * age + 0.095 * path);
        var (cut, sheet) = (sprite.Rect, sprite.Texture);
        var away = (0.1f + 0.76f * t * t) * BatLensPaths[path];
        // Size grows with the square of t, so a bat seems to rush closer: at t = 0.5 an ordinary
        // one is 0.196 of the window's height wide, at the end 0.676.
        var width = (0.036f + (path == BatLensPaths.Length - 1 ? 1.35f : 0.64f) * t * t) * h;
        var height = width * cut.Height / cut.Width;
        painter.Tint = new(0.81f, 0.76f, 0.89f, Math.Min(1, 6 * t) * (1 - BatFlights.Ease((t - 0.82f) / 0.18f)));
        painter.Draw(sheet, new(cut.X / sheet.Width, cut.Y / sheet.Height, cut.Width / sheet.Width, cut.Height / sheet.Height), new(
            MathF.Round((0.5f + away.X) * w - width / 2), MathF.Round((0.49f + away.Y + 0.025f * MathF.Sin(10 * t + 2 * path)) * h - height / 2),
            MathF.Round(width), MathF.Round(height)));
    }
}
