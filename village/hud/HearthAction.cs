using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Something the acting traveller can do where it stands: its key, its picture and what it is called.
public readonly record struct HearthAction(Key pressed, string art, string title)
{
    public string key => Keys.Cap(pressed);
}
