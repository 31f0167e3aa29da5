/*
 * Paints the stick and the buttons that the frame's layout has put into the touch input, over
 * whatever screen the HUD has just drawn. It reads back from that input where the stick lies, how
 * far it is pulled and which keys the fingers hold, and changes none of it. Backgrounds are cut
 * from one sheet, loaded when first needed; glyphs and labels go on top of them.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Draws the stick and the buttons of a handheld over the HUD.
public sealed class TouchDrawing(TouchLayouts layouts, HudKit kit)
{
    const string Sheet = "QuarnFlat/Hearth/Thumbstick";

    Texture? thumbstickInk;
    /// <summary>
    /// Set even when no sheet is found, so a missing one is not looked for again each frame. Glyphs
    /// and labels are then drawn without backgrounds.
    /// </summary>
    bool sought;

    public void DrawMobileControls()
    {
        // What was laid out for another screen is no longer true.
        if (layouts.laidOutMode != layouts.TouchMode) return;
        var input = layouts.Input;
        if (input.StickVisible) DrawThumbStick(input.StickOrigin, input.Stick);
        for (var i = 0; i < input.ButtonCount; i++)
        {
            var button = input.GetButton(i);
            // Such a button still takes fingers; only its picture is left out.
            if (button.glyph is not { } glyph) continue;
            var (pressed, area) = (input.Down(button.key), button.area);
            var (x, down, color) = (MathF.Round(area.Center.X), pressed ? 1 : 0, pressed ? HudGold : HudPaper);
            if (layouts.laidOutMode > TouchLayouts.Menu) DrawTouchFitting(area, new(pressed ? 76 : 1, 86, 72, 42));
            else if (glyph is "turnLeft" or "turnRight") DrawTouchFitting(new(x - 21, MathF.Round(area.Center.Y) - 13, 42, 26), new(184, pressed ? 61 : 3, 42, 26));
            else DrawTouchFitting(area, new(125, pressed ? 61 : 3, 57, 42));
            // Above a label the glyph's middle lies 13 units under the top edge, otherwise halfway
            // down. A pressed button sinks by one unit.
            DrawTouchStamp(glyph, x, MathF.Round(area.Y + (button.label.Length == 0 ? area.Height / 2 : 13) + down), color);
            kit.HudCenter(x, area.EndY - 16 + down, button.label, color);
        }
    }

    void DrawThumbStick(Vector2 origin, Vector2 stick)
    {
        DrawTouchFitting(new(MathF.Round(origin.X) - 41, MathF.Round(origin.Y) - 41, 84, 84), new(0, 0, 84, 84));
        // A full pull, of length 1, moves the knob 23 units from the middle of the ring.
        DrawTouchFitting(new(MathF.Round(origin.X + 23 * stick.X) - 15, MathF.Round(origin.Y + 23 * stick.Y) - 15, 32, 35), new(88, 3, 32, 35));
    }

    void DrawTouchFitting(Rect destination, Rect source)
    {
        if (!sought) (thumbstickInk, sought) = (App.Current.Resources.Load<Texture>(Sheet), true);
        if (thumbstickInk is not null) kit.DrawCut(thumbstickInk, source, destination, Color.White);
    }

    void DrawTouchStamp(string glyph, float x, float y, Color color)
    {
        switch (glyph)
        {
            case "turnLeft" or "turnRight" or "undo":
                // In scope for the whole switch: the cases below assign it without declaring it.
                // At 1 the arrow points right or down, at -1 left or up.
                var s = glyph == "turnRight" ? 1 : -1;
                kit.Bar(x - 6, y - 4, 13, 2, color);
                kit.Bar(x - 8 * s - 1, y - 2, 2, 7, HudRim);
                for (var i = 0; i < 4; i++) kit.Bar(x + s * (5 + i) - 1, y - 7 + i, 2, 9 - 2 * i, color);
                break;
            case "left" or "right":
                s = glyph == "left" ? -1 : 1;
                kit.Bar(x - 6, y - 1, 13, 3, color);
                for (var i = 0; i < 5; i++) kit.Bar(x + s * (3 + i) - 1, y - 5 + i, 2, 11 - 2 * i, color);
                break;
            case "up" or "down":
                s = glyph == "up" ? -1 : 1;
                kit.Bar(x - 1, y - 6, 3, 13, color);
                for (var i = 0; i < 5; i++) kit.Bar(x - 5 + i, y + s * (3 + i) - 1, 11 - 2 * i, 2, color);
                break;
            case "listen" or "CouncilBell": kit.DrawCouncilStamp(1, x - 10, y - 10); break;
            case "BatFlight": kit.DrawBatStamp(x, y, color); break;
            case "more":
                for (var i = -1; i <= 1; i++) kit.Diamond(x + 9 * i, y, color);
                break;
            default: kit.DrawFittingWithin(glyph, x, y, 20); break;
        }
    }
}
