namespace Pelmora.Engine.Ui;

/// A rectangle of the interface: it holds others, has style classes, gets events and can paint itself.
public partial class Element
{
    readonly List<Element> children = [];
    bool enabled = true;
    string name = "";

    public Element(string classes = "")
    {
        Classes = new(this);
        Style = new(this);
        if (classes.Length > 0) Classes.Add(classes);
    }

    /// The word by which a style sheet names this kind of element.
    public virtual string Kind => "element";

    public string Name
    {
        get => name;
        set { if (name != value) { name = value; MarkStyle(withChildren: true); } }
    }

    public ClassList Classes { get; }
    public Element? Parent { get; private set; }

    /// In drawing order: later ones lie above earlier ones.
    public IReadOnlyList<Element> Children => children;

    /// Where children go that are added to this element; a scroll view has a part of its own for them.
    protected virtual Element Inside => this;

    /// The tree that it belongs to, none while it is not shown anywhere.
    public ElementTree? Tree { get; private set; }
    public bool Attached => Tree is not null;

    /// Switched off, it and everything in it gets no clicks, keys or focus.
    public bool Enabled
    {
        get => enabled;
        set
        {
            if (enabled == value) return;
            enabled = value;
            SetStateBelow();
        }
    }

    public bool EnabledInTree => (State & ElementState.Disabled) == 0;

    /// Whether the pointer meets it. Its children are asked on their own.
    public bool Picking { get; set; } = true;

    /// Shown beside it once the pointer rests there, unless the element says the same already.
    public string Tooltip { get; set; } = "";

    public void Add(Element child) => Inside.Put(Inside.children.Count, child);
    public void Insert(int index, Element child) => Inside.Put(index, child);

    /// Adds a part of the control itself.
    protected void AddPart(Element part) => Put(children.Count, part);

    void Put(int index, Element child)
    {
        for (var up = this; up is not null; up = up.Parent)
            if (up == child) throw new InvalidOperationException("An element cannot hold itself.");
        if (child.Parent == this && children.IndexOf(child) < index) index--;
        child.Remove();
        children.Insert(index, child);
        child.Parent = this;
        child.SetStateBelow();
        if (Tree is not null) child.Attach(Tree);
        else child.MarkStyle();
        InvalidateLayout();
    }

    /// Takes it, with everything in it, out of its parent.
    public void Remove()
    {
        if (Parent is null) return;
        Tree?.Leaving(this);
        if (Parent is null) return; // a handler was faster
        var parent = Parent;
        parent.children.Remove(this);
        Parent = null;
        if (Tree is not null) Detach();
        SetStateBelow();
        parent.InvalidateLayout();
    }

    /// Takes out all children.
    public void Clear()
    {
        var inside = Inside;
        while (inside.children.Count > 0) inside.children[^1].Remove();
    }

    /// Whether `other` is this element or lies somewhere in it.
    public bool Contains(Element? other)
    {
        for (; other is not null; other = other.Parent)
            if (other == this) return true;
        return false;
    }

    protected virtual void OnAttached() { }
    protected virtual void OnDetached() { }

    internal void Attach(ElementTree tree)
    {
        Tree = tree;
        MarkStyle();
        WakeSchedule();
        OnAttached();
        for (var i = 0; i < children.Count; i++) children[i].Attach(tree);
    }

    void Detach()
    {
        Tree = null;
        state &= ElementState.Disabled | ElementState.Checked;
        MarkStyle();
        OnDetached();
        for (var i = 0; i < children.Count; i++) children[i].Detach();
    }
}
