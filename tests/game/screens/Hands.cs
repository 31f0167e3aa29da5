using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// A person at a program: sees what is on the screen, presses keys and clicks.
abstract class Hands
{
    public abstract Side Player { get; }
    public App App => Player.App;
    public ElementTree Tree => Player.App.Scenes.First<UiPanel>()!.Tree;

    public abstract void Wait(double seconds);

    public void Press(params Key[] keys)
    {
        foreach (var key in keys)
        {
            Player.App.Input.Keyboard!.Press(key);
            Player.App.Input.Keyboard.Release(key);
            Wait(0.04);
        }
    }

    /// Goes to the button with this text, tooltip or name by the Tab key alone, and presses it.
    public void PressOn(string text)
    {
        for (var i = 0; i < 40; i++)
        {
            if (Tree.Focused is Button button && (button.Text == text || button.Tooltip == text || button.Name == text))
            {
                Press(Key.Enter);
                return;
            }
            Press(Key.Tab);
        }
        throw new InvalidOperationException($"Tab leads to nothing that says \"{text}\".");
    }

    public void Write(string text)
    {
        Player.App.Input.Keyboard!.Write(text);
        Wait(0.04);
    }

    public void Click(string text) => Click(Find<Button>(text)?.WorldRect.Center ?? throw new InvalidOperationException($"No button says \"{text}\"."));

    public void Click(Vector2 at)
    {
        Player.App.Do(() =>
        {
            Tree.PointerDown(at);
            Tree.PointerUp(at);
            Tree.PointerMove(null);
        });
        Wait(0.04);
    }

    /// What is shown with this text, tooltip or name, or has such a label in it.
    public T? Find<T>(string text) where T : Element => Player.App.Do(() => Find<T>(Tree.Root, text));
    public bool Shows(string text) => Find<Label>(text) is not null;

    static T? Find<T>(Element element, string text) where T : Element
    {
        if (element is T found && element.Displayed && (element is Label label && label.Text == text || element.Tooltip == text || element.Name == text || element.Children is [Label caption, ..] && caption.Text == text)) return found;
        foreach (var child in element.Children)
            if (Find<T>(child, text) is { } below) return below;
        return null;
    }
}

/// One of several people in a match.
sealed class Seat(Station station, Side player) : Hands
{
    public override Side Player => player;
    public override void Wait(double seconds) => station.Seconds(Math.Max(seconds, 1 / 60.0));
}
