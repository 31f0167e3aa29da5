using System.Collections;

namespace Pelmora.Engine.Ui;

/// The style classes of an element. Several can be given in one text, with spaces between them.
public sealed class ClassList : IReadOnlyList<string>
{
    readonly Element owner;
    readonly List<string> names = [];

    internal ClassList(Element owner) => this.owner = owner;

    public int Count => names.Count;
    public string this[int index] => names[index];

    public bool Has(string name) => names.Contains(name);

    public void Add(string classes)
    {
        if (names.Contains(classes)) return;
        foreach (var name in classes.Split(' ', StringSplitOptions.RemoveEmptyEntries)) Set(name, true);
    }

    public void Remove(string name) => Set(name, false);

    /// Gives or takes one class; nothing happens when it is as it should be.
    public void Set(string name, bool has)
    {
        if (names.Contains(name) == has) return;
        if (has) names.Add(name);
        else names.Remove(name);
        owner.MarkStyle(withChildren: true);
    }

    public IEnumerator<string> GetEnumerator() => names.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
