/*
 * Ties the panels to the App's frame: the first Show hooks up Hear for input, Update for layout
 * and Draw for painting. The list stays sorted by Order, so painting runs forwards, while the
 * searches for a pointer target or the focus run backwards from the foremost. Exceptions are
 * caught and logged for each event in Hear and for each panel in Update and Draw, so that one
 * failure doesn't stop the rest.
 */
using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;
using SkiaSharp;

namespace Pelmora.Engine.Ui;

/// All panels of an App, the hindmost first. It hands them the App's input, has them laid out and drawn.
sealed class UiScreen
{
    readonly List<UiPanel> panels = [];
    /// <summary>
    /// Null until the first Show. The hooks made there stay when all panels are gone, so they have
    /// to cope with an empty list.
    /// </summary>
    App? app;
    bool? flat;

    public void Show(UiPanel panel)
    {
        if (app is null)
        {
            app = panel.App;
            app.Frame.Fill(typeof(FrameSteps.UiEvents), Hear);
            app.Frame.Fill(typeof(FrameSteps.UiLayout), Update);
            app.Graphics.InterfaceDrawn += Draw;
        }
        panels.Add(panel);
        Sort();
    }

    public void Hide(UiPanel panel)
    {
        panels.Remove(panel);
        panel.Tree.LetGo();
        if (panels.Count == 0 && app?.Input.Keyboard is { } keyboard) keyboard.Caret = null;
    }

    /// <summary>
    /// Neighbours swap only when strictly out of order; List.Sort makes no such promise for equal
    /// ones.
    /// </summary>
    public void Sort()
    {
        // Equal ones keep their order of appearance.
        for (var i = 1; i < panels.Count; i++)
            for (var j = i; j > 0 && panels[j].Order < panels[j - 1].Order; j--) (panels[j], panels[j - 1]) = (panels[j - 1], panels[j]);
    }

    void Hear()
    {
        var events = app!.Input.Events;
        // The panels are counted again before each event, because handling one may hide the last
        // panel, and ForKeys and Under need at least one.
        for (var i = 0; i < events.Count && panels.Count > 0; i++)
        {
            try { Hear(events[i]); }
            catch (Exception error) { app.Log.Exception(error); }
        }
    }

    void Hear(in InputEvent happened)
    {
        switch (happened.Kind)
        {
            case InputKind.KeyDown: ForKeys().KeyDown(happened.Key, happened.Letter, happened.Modifiers, happened.Repeat); break;
            case InputKind.Text: ForKeys().Type(happened.Text); break;
            case InputKind.Composition: ForKeys().Compose(happened.Text, happened.Caret); break;
            case InputKind.PointerLeave:
                foreach (var panel in panels) panel.Tree.PointerMove(null);
                break;
            case InputKind.PointerCancel:
                foreach (var panel in panels) panel.Tree.LetGo();
                break;
            case InputKind.PointerMove or InputKind.PointerDown or InputKind.PointerUp or InputKind.Wheel:
                // Input counts y from the bottom, panels from the top: 100 in a window 600 high
                // becomes 500.
                var position = new Vector2(happened.Position.X, app!.Window.Height - happened.Position.Y);
                var hit = Under(position);
                // The pointer is over one panel at a time, so the others are told that it is gone.
                for (var i = 0; i < panels.Count; i++)
                    if (panels[i] != hit) panels[i].Tree.PointerMove(null);
                position = hit.ToPanel(position);
                if (happened.Kind == InputKind.PointerMove) hit.Tree.PointerMove(position, happened.Modifiers);
                else if (happened.Kind == InputKind.PointerDown) hit.Tree.PointerDown(position, happened.Button, happened.Clicks, happened.Modifiers);
                else if (happened.Kind == InputKind.PointerUp) hit.Tree.PointerUp(position, happened.Button, happened.Modifiers);
                else hit.Tree.Wheel(position, happened.Wheel);
                break;
        }
    }

    /// The panel that holds the pointer, else the foremost that has something there, else the hindmost.
    UiPanel Under(Vector2 position)
    {
        foreach (var panel in panels)
            if (panel.Tree.Dragging) return panel;
        // A panel's root doesn't count as a hit, or a front panel would keep the pointer from
        // those behind it. The hindmost isn't asked, being the answer anyway.
        for (var i = panels.Count - 1; i > 0; i--)
            if (panels[i].Tree.Pick(panels[i].ToPanel(position)) is { } found && found != panels[i].Root) return panels[i];
        return panels[0];
    }

    /// The foremost panel in which something has the focus, else the foremost.
    ElementTree ForKeys()
    {
        for (var i = panels.Count - 1; i >= 0; i--)
            if (panels[i].Focused is not null) return panels[i].Tree;
        return panels[^1].Tree;
    }

    void Update()
    {
        Rect? caret = null;
        var (width, height) = (app!.Window.Width, app.Window.Height);
        for (var i = 0; i < panels.Count; i++)
        {
            var tree = panels[i].Tree;
            tree.Size = new(width, height);
            try { tree.Update(app.Clock.FrameTime); }
            catch (Exception error) { app.Log.Exception(error); }
            if (tree.TextInput is not { CaretArea: var area }) continue;
            // Back to screen pixels with y from the bottom: an area from 10 to 30 at scale 2 in a
            // height of 600 starts at 540 and is 40 high. A panel further in front overwrites the
            // result.
            caret = new(area.X * tree.Scale, height - area.EndY * tree.Scale, area.Width * tree.Scale, area.Height * tree.Scale);
        }
        // Null when no panel has a text input, which clears the former caret.
        if (app.Input.Keyboard is { } keyboard) keyboard.Caret = caret;
    }

    void Draw(SKCanvas canvas)
    {
        // A processor that draws by itself would take ten times as long for blurring as for all the rest: sheets can leave it out.
        flat ??= app!.Graphics.DeviceKind == "CPU";
        for (var i = 0; i < panels.Count; i++)
        {
            // An exception in the middle of drawing can leave saved states open. Going back to
            // this depth keeps their clips and scales from the next panel.
            var depth = canvas.SaveCount;
            try
            {
                panels[i].Root.Classes.Set("flat", flat.Value);
                panels[i].Tree.Settle();
                panels[i].Tree.Draw(canvas);
            }
            catch (Exception error) { app!.Log.Exception(error); }
            canvas.RestoreToCount(depth);
        }
    }
}
