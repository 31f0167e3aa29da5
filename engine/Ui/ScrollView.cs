using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

/// Shows a part of what is higher than itself. What is added to it goes into `Content`.
public sealed class ScrollView : Element
{
    const float Notch = 60, KeyStep = 40;

    readonly ScrollBar bar;
    float value;
    bool atEnd;

    public ScrollView(string classes = "") : base(classes)
    {
        Style.Overflow = Overflow.Hidden;
        Content.Style.FlexShrink = 0;
        AddPart(Content);
        AddPart(bar = new(this));
        Focusable = true;
        TabIndex = -1;
        On<FocusInEvent>(message => { if (message.Target != this && Content.Contains(message.Target) && Tree is { Refilling: false }) Reveal(message.Target); });
    }

    public override string Kind => "scroll-view";
    protected override Element Inside => Content;

    public Element Content { get; } = new("scroll-content");

    /// Whether the arrow keys scroll it, too. Not where they also move a character.
    public bool Arrows { get; set; } = true;

    /// How far down it is scrolled, from 0 to `HighValue`.
    public float Value
    {
        get => value;
        set
        {
            atEnd = false;
            this.value = Box.Placed ? Math.Clamp(value, 0, HighValue) : Math.Max(0, value);
            Content.Style.TranslateY = -MathF.Round(this.value);
        }
    }

    /// Shows the end, and goes on doing so while the content grows, also unseen, until it is scrolled.
    public void ToEnd()
    {
        Value = HighValue;
        atEnd = true;
    }

    public float HighValue { get; private set; }

    /// Scrolls no further than needed to show an element in it.
    public void Reveal(Element element)
    {
        var (top, mine) = (element.WorldRect.Y - Content.WorldRect.Y, ContentRect.Height);
        if (top < Value) Value = top;
        else if (top + element.Box.Height > Value + mine) Value = Math.Min(top, top + element.Box.Height - mine);
    }

    protected internal override void OnPlaced()
    {
        HighValue = MathF.Ceiling(Math.Max(0, Content.Box.Height - ContentRect.Height - 0.5f));
        if (atEnd) ToEnd();
        else if (value > HighValue) Value = HighValue;
        Classes.Set("scrolls", HighValue > 0);
    }

    protected internal override void React(UiEvent message)
    {
        var before = value;
        switch (message)
        {
            case WheelEvent wheel: Value -= wheel.Delta / 120 * Notch; break;
            case KeyDownEvent { Shortcut: false } key:
                Value = key.Key switch
                {
                    Key.Up when Arrows => value - KeyStep,
                    Key.Down when Arrows => value + KeyStep,
                    Key.PageUp => value - ContentRect.Height * 0.9f,
                    Key.PageDown => value + ContentRect.Height * 0.9f,
                    Key.Home => 0,
                    Key.End => HighValue,
                    _ => value,
                };
                break;
        }
        if (value != before) message.Used = true;
    }
}
