/*
 * Draws the village's layer of the screen: once it is built, the journey's screen if there is one
 * or else the flat view's HUD, and after a failed building the reason on a plate; while neither
 * holds, nothing.
 */
using Pelmora.Engine.Drawing;

namespace Hobrin.Presentation;

public sealed partial class QuarnVillage
{
    protected override void OnGui(GuiPainter painter)
    {
        if (Built && Journey is not null) Journey.DrawJourney(painter);
        else if (Built) Hud.DrawFlatHud(painter);
        else if (failure is not null) DrawFailure(painter, failure);
    }

    /// In the system's font: the village's own letters may be what is missing.
    void DrawFailure(GuiPainter painter, string text)
    {
        var style = new TextStyle(16, Centered: true);
        var (width, height) = (App.Window.Width, App.Window.Height);
        // Text 300 wide gets a plate of 340; a longer message stops at the window's width, so x
        // never falls below 0.
        var plate = Math.Min(painter.Measure(text, style).X + 40, width);
        using var kept = painter.Keep();
        painter.Tint = new Color32(48, 40, 44);
        painter.Fill(new((width - plate) / 2, height / 2 - 24, plate, 48));
        painter.Tint = new Color32(239, 222, 188);
        painter.Text(text, new((width - plate) / 2, height / 2 - 24, plate, 48), style);
    }
}
