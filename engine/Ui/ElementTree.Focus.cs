using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

public sealed partial class ElementTree
{
    readonly List<Element> stops = [];

    /// Where Tab goes on: at the element that had the focus last, or that was clicked since.
    Element? last;

    /// The last that happened came from the keyboard, not from the pointer: whoever works so wants the focus where he goes on.
    public bool ByKey { get; private set; } = true;

    public Element? Focused { get; private set; }

    /// Gives an element the focus, or takes it from the one that has it. One that cannot have it changes nothing.
    /// The line around it is for those who came by key.
    public void Focus(Element? element) => Focus(element, visible: ByKey);

    void Focus(Element? element, bool visible)
    {
        if (element == Focused || element is not null && (element.Tree != this || !element.Focusable || !element.EnabledInTree || !element.Displayed)) return;
        var before = Focused;
        Focused = element;
        if ((element ?? before) is { TabIndex: >= 0 } stop) last = stop;
        if (before is not null)
        {
            before.SetState(ElementState.Focus | ElementState.FocusVisible, false);
            Send(before, new FocusOutEvent());
        }
        if (element is null || Focused != element) return;
        element.SetState(ElementState.Focus, true);
        element.SetState(ElementState.FocusVisible, visible || element is ITextInput);
        Send(element, new FocusInEvent());
    }

    /// Moves the focus to the next element in tree order that Tab stops at, round and round within `part`. False when there is none.
    /// From one that has lost it, by being switched off for example, or from a place that was only clicked, the way goes on there.
    public bool MoveFocus(Element part, bool back)
    {
        stops.Clear();
        var left = -1;
        Collect(part);
        if (stops.Count == 0) return false;
        var at = stops.FindLastIndex(stop => stop.Contains(Focused));
        if (at < 0) at = left >= 0 ? left - (back ? 0 : 1) : back ? 0 : -1;
        Focus(stops[(at + (back ? stops.Count - 1 : 1)) % stops.Count]);
        // Whoever comes by key to a line of text most often wants to replace it.
        if (Focused is TextField { ManyLines: false } field) field.Select(0, field.Value.Length);
        return true;

        void Collect(Element element)
        {
            if (element == last) left = stops.Count;
            if (element.Resolved is { Display: Display.None } or { Visibility: Visibility.Hidden } || !element.EnabledInTree) return;
            if (element.Focusable && element.TabIndex >= 0) stops.Add(element);
            for (var i = 0; i < element.Children.Count; i++) Collect(element.Children[i]);
        }
    }

    /// Handles a key that went down. With nothing focused it goes to the root.
    public void KeyDown(Key key, char letter = '\0', Modifiers modifiers = Modifiers.None, bool repeated = false)
    {
        ByKey = true;
        var message = new KeyDownEvent { Key = key, Letter = letter, Modifiers = modifiers, Repeated = repeated };
        Send(Focused ?? Root, message);
        if (key == Key.Tab && !message.DefaultPrevented && !message.Used) MoveFocus(Root, message.Shift);
    }

    /// The field that letters go to, if any.
    public ITextInput? TextInput => Focused as ITextInput;

    /// Text came from the keyboard or an input method.
    public void Type(string text)
    {
        if (Focused is ITextInput field && Focused.EnabledInTree) field.Type(text);
    }

    /// An input method's unfinished text changed, with the caret in it; an empty one ends it.
    public void Compose(string text, int caret)
    {
        if (Focused is ITextInput field && Focused.EnabledInTree) field.Compose(text, caret);
    }

    internal void Leaving(Element element)
    {
        DropFocus(element);
        if (element.Contains(pressed))
            for (var up = element.Parent; up is not null; up = up.Parent) up.SetState(ElementState.Active, false);
        if (!element.Contains(last)) return;
        var beside = element.Parent!.Children;
        for (var i = 0; i < beside.Count; i++)
            if (beside[i] == element) last = i + 1 < beside.Count ? beside[i + 1] : element.Parent;
    }

    internal void DropFocus(Element element)
    {
        if (element.Contains(Focused)) Focus(null);
    }
}
