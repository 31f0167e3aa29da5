/*
 * Flips its Value on a click, or on Enter or Space without Control, Alt or Command, and shows it
 * as the Checked state.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

/// On or off.
public sealed class Toggle : Field<bool>
{
    public Toggle(string label = "", bool value = false) : base(label, value)
    {
        var track = new Element("toggle-track") { Picking = false };
        track.Add(new Element("toggle-knob") { Picking = false });
        AddPart(track);
        Focusable = true;
        Show(value);
    }

    public override string Kind => "toggle";

    protected override void Show(bool value) => SetState(ElementState.Checked, value);

    protected internal override void React(UiEvent message)
    {
        if (message is not (ClickEvent or KeyDownEvent { Key: Key.Enter or Key.KeypadEnter or Key.Space, Shortcut: false })) return;
        message.Used = true;
        // A key held down flips only once, though its repeats are used up too.
        if (message is not KeyDownEvent { Repeated: true }) Value = !Value;
    }
}
