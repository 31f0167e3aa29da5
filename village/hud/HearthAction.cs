using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Something the acting traveller can do where it stands: the key that does it, its picture, what it is called, and the same in one word.
public readonly record struct HearthAction(Key trigger, string art, string title, string button)
{
    public string key => Keys.Cap(trigger);
}
