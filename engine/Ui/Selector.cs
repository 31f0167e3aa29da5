namespace Pelmora.Engine.Ui;

/// What an element must be for a rule to hold: its kind, name, classes and states, and the same of elements above it.
public sealed record Selector(string Kind, string Name, string[] Classes, ElementState States, Selector? Above = null, bool DirectlyAbove = false)
{
    /// Names weigh more than classes and states, these more than kinds. Of two rules the heavier one wins.
    public int Weight => (Name.Length > 0 ? 10000 : 0) + 100 * (Classes.Length + int.PopCount((int)States)) + (Kind.Length > 0 ? 1 : 0) + (Above?.Weight ?? 0);

    internal bool Fits(Element element)
    {
        if ((element.State & States) != States || Kind.Length > 0 && Kind != element.Kind || Name.Length > 0 && Name != element.Name) return false;
        foreach (var name in Classes)
            if (!element.Classes.Has(name)) return false;
        if (Above is null) return true;
        for (var up = element.Parent; up is not null; up = up.Parent)
        {
            if (Above.Fits(up)) return true;
            if (DirectlyAbove) return false;
        }
        return false;
    }
}
