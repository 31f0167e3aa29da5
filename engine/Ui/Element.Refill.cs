namespace Pelmora.Engine.Ui;

public partial class Element
{
    /// Empties it and fills it anew. Whoever stands on a thing in it with the keyboard, or is just clicking it, stays with that thing,
    /// and a list stays where it was scrolled to. Things are known by their `Name`, and without one by what they say.
    public void Refill(Action fill)
    {
        if (Tree is { } tree)
        {
            tree.Refill(this, Inside, fill);
            return;
        }
        Clear();
        fill();
    }
}
