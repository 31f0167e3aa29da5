/*
 * Shows the current value in a box and, while open, hangs a separate list from the tree's root.
 * `Open` builds the list, fills it from `choices`, places it and gives it the focus, so keys then
 * go to `Press` instead of `React`. Pointer and keys both move `marked`, which leaves the value
 * alone until `Choose` closes the list and sets it. `list` is the only open flag, and each way of
 * closing goes through `Close`.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

/// One of several texts, chosen from a list that opens above everything else and holds the focus while it is open.
public sealed class DropDown : Field<string>
{
    /// The open list carries this class.
    public const string ListClass = "drop-down-list";

    const float Gap = 4;

    readonly Element box = new("field-input drop-down-box") { Picking = false };
    readonly Label shown = new(classes: "drop-down-value") { Picking = false };
    Element? list;
    ScrollView items = new();
    IReadOnlyList<string> choices;
    /// <summary>
    /// Has meaning only while the list is open. It is then a valid place, as an empty `choices`
    /// never opens the list and closes an open one.
    /// </summary>
    int marked;

    public DropDown(string label, IReadOnlyList<string> choices, string value = "") : base(label, value)
    {
        this.choices = choices;
        shown.Text = value;
        box.Add(shown);
        box.Add(new Label("▾", "drop-down-arrow") { Picking = false });
        AddPart(box);
        Focusable = true;
    }

    public override string Kind => "drop-down";

    /// Changing them keeps the value, even one that is no longer among them. An open list shows the new ones, with the same one marked.
    public IReadOnlyList<string> Choices
    {
        get => choices;
        set
        {
            // Read before the swap, as `marked` counts in the old choices. If the text is gone
            // from the new ones, the first is marked.
            var at = IsOpen ? choices[marked] : "";
            choices = value;
            if (!IsOpen) return;
            if (choices.Count == 0) Close();
            else Fill(Math.Max(0, IndexOf(at)));
        }
    }

    /// The place of the value among the choices, -1 when it is not there.
    public int Index
    {
        get => IndexOf(Value);
        set => Value = value >= 0 && value < choices.Count ? choices[value] : "";
    }

    public bool IsOpen => list is not null;

    /// Whether the arrow keys open it, too. Not where they also move a character.
    public bool Arrows { get; set; } = true;

    int IndexOf(string choice)
    {
        for (var i = 0; i < choices.Count; i++)
            if (choices[i] == choice) return i;
        return -1;
    }

    public void Open()
    {
        if (IsOpen || Tree is null || choices.Count == 0) return;
        list = new Element(ListClass) { Focusable = true, TabIndex = -1 };
        list.Add(items = new());
        list.On<KeyDownEvent>(Press);
        list.On<FocusOutEvent>(_ => { if (list is not null && !list.Contains(Tree?.Focused)) Close(); });
        // The list is no child of this field, so hiding or disabling the field would leave it
        // standing.
        list.Animate(double.PositiveInfinity, _ => { if (!Displayed || !EnabledInTree) Close(); });
        Fill(Math.Max(0, Index));
        PlaceList(Tree);
        list.Focus();
        // Scrolling to the marked item has to wait until the list is laid out.
        Mark(marked, reveal: true);
    }

    void Fill(int mark)
    {
        items.Clear();
        for (var i = 0; i < choices.Count; i++)
        {
            // The lambdas would share `i` and all see its final value, `choices.Count`.
            var index = i;
            var item = new Label(choices[i], "drop-down-item");
            item.On<PointerEnterEvent>(_ => Mark(index, reveal: false));
            item.On<ClickEvent>(_ => Choose(index));
            items.Add(item);
        }
        Mark(mark, reveal: false);
    }

    /// Beneath the box, or above it when only there is room enough.
    void PlaceList(ElementTree tree)
    {
        // Positions must be current before the box is read, and the list is measured by the second
        // pass. With a root 600 high and a box from 500 to 530, `below` is 62 and `above` 492: a
        // list of 200 opens upwards, its `Bottom` at 104.
        tree.Settle();
        var (area, height, style) = (box.WorldRect, tree.Root.Box.Height, list!.Style);
        var (below, above) = (height - area.EndY - 2 * Gap, area.Y - 2 * Gap);
        (style.Position, style.Left, style.Top, style.MinWidth) = (Position.Absolute, 0, area.EndY + Gap, area.Width);
        tree.Root.Add(list);
        tree.Settle();
        style.Left = Math.Max(0, Math.Min(area.X, tree.Root.Box.Width - list.Box.Width - Gap));
        var upwards = list.Box.Height > below && above > below;
        if (upwards) (style.Top, style.Bottom) = (Length.Auto, height - area.Y + Gap);
        style.MaxHeight = upwards ? above : below;
        tree.Settle();
    }

    public void Close()
    {
        if (list is not { } open) return;
        // Cleared before `Remove`, so that a loss of focus during removal does not close again.
        list = null;
        var focused = open.Contains(Tree?.Focused);
        open.Remove();
        if (focused) Focus();
    }

    protected override void Show(string value) => shown.Text = value;
    protected override string Limit(string value) => value ?? "";
    protected override void OnDetached() => Close();

    protected internal override void React(UiEvent message)
    {
        switch (message)
        {
            case KeyDownEvent { Key: Key.Down or Key.Up } when !Arrows: break;
            case ClickEvent or KeyDownEvent { Key: Key.Enter or Key.KeypadEnter or Key.Space or Key.Down or Key.Up, Shortcut: false }:
                message.Used = true;
                Open();
                break;
        }
    }

    void Press(KeyDownEvent message)
    {
        // Up from the first item also gives -1, like a key without a meaning here, hence the extra
        // test for Up below.
        var next = message.Key switch { Key.Up => marked - 1, Key.Down => marked + 1, Key.Home or Key.PageUp => 0, Key.End or Key.PageDown => choices.Count - 1, _ => -1 };
        if (message.Key is Key.Enter or Key.KeypadEnter or Key.Space) Choose(marked);
        else if (message.Key is Key.Escape or Key.Tab) Close();
        else if (next >= 0 || message.Key == Key.Up) Mark(Math.Clamp(next, 0, choices.Count - 1), reveal: true);
        else if (message.Letter != 0) Mark(StartingWith(message.Letter), reveal: true);
        message.Stop();
        message.PreventDefault();
    }

    int StartingWith(char letter)
    {
        // Starts behind the marked item and comes to it last, so pressing a letter again walks
        // through its matches: with 3 choices and 1 marked, the order is 2, 0, 1.
        for (var i = 1; i <= choices.Count; i++)
            if (choices[(marked + i) % choices.Count] is [var first, ..] && char.ToLowerInvariant(first) == letter) return (marked + i) % choices.Count;
        return marked;
    }

    void Mark(int index, bool reveal)
    {
        marked = index;
        for (var i = 0; i < choices.Count; i++) items.Content.Children[i].Classes.Set("selected", i == index);
        if (reveal) items.Reveal(items.Content.Children[index]);
    }

    void Choose(int index)
    {
        Close();
        Value = choices[index];
    }
}
