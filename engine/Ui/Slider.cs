/*
 * Turns presses, drags, arrow keys and typed text into a Value between Low and High. React rounds
 * what the pointer and the keys give, Read takes typed numbers as they are, and Show draws the
 * result as percentages of the track.
 */
using System.Globalization;
using Pelmora.Engine.Input;

namespace Pelmora.Engine.Ui;

/// A number between two others, dragged along a track or typed. With the number beside it the keys go there, where Up and Down change it.
public sealed class Slider : Field<float>
{
    const float Steps = 20;

    readonly Element track = new("slider-track"), fill = new("slider-fill") { Picking = false }, thumb = new("slider-thumb") { Picking = false };
    readonly TextField? number;
    float pressedAt, pressedValue, pressedWidth;

    public Slider(string label, float low, float high, float value, bool withNumber = true) : base(label, float.IsNaN(value) ? low : Math.Clamp(value, low, high))
    {
        // Written as a negation so that NaN at either end is refused too. Show divides by High -
        // Low, so the ends must differ.
        if (!(low < high)) throw new ArgumentOutOfRangeException(nameof(high), "A slider needs a range.");
        (Low, High) = (low, high);
        track.Add(new("slider-rail") { Picking = false });
        track.Add(fill);
        track.Add(thumb);
        AddPart(track);
        if (withNumber)
        {
            AddPart(number = new(maxLength: 8));
            number.Classes.Add("slider-number");
            number.Changed += Read;
            // Puts the current Value back, so text that Read turned down does not stay.
            number.On<FocusOutEvent>(_ => WriteNumber());
        }
        Focusable = number is null;
        Show(Value);
    }

    public override string Kind => "slider";

    public float Low { get; }
    public float High { get; }

    protected override float Limit(float value) => float.IsNaN(value) ? Value : Low < High ? Math.Clamp(value, Low, High) : value;

    protected override void Show(float value)
    {
        var share = 100 * (value - Low) / (High - Low);
        fill.Style.Width = thumb.Style.Left = Length.Percent(share);
        // While somebody types, the text is left alone, or the formatted number would replace it
        // under the caret.
        if (number is { HasFocus: false }) WriteNumber();
    }

    protected internal override void React(UiEvent message)
    {
        switch (message)
        {
            case PointerDownEvent { Button: 0 } press when track.Contains(press.Target):
                Value = Rounded(Low + (High - Low) * track.ToLocal(press.Position).X / track.Box.Width);
                // From here on only the pointer's way on the screen counts: the value may change the scale of the whole interface.
                (pressedAt, pressedValue, pressedWidth) = (press.Position.X * Tree!.Scale, Value, track.Box.Width * Tree.Scale);
                break;
            case PointerMoveEvent move when track.Contains(move.Target) && (track.State & ElementState.Active) != 0:
                // With a range of 0 to 10, a track 200 wide and a press at value 4, moving 50 to
                // the right gives 4 + 10 * 50 / 200 = 6.5.
                Value = Rounded(pressedValue + (High - Low) * (move.Position.X * Tree!.Scale - pressedAt) / pressedWidth);
                break;
            case KeyDownEvent { Shortcut: false } key:
                var step = key.Key switch { Key.Up => 1, Key.Down => -1, Key.Right when number is null => 1, Key.Left when number is null => -1, _ => 0 };
                if (step == 0) return;
                message.Used = true;
                Value = Rounded(Value + step * (High - Low) / Steps);
                // Show skips a number field that has the focus, so a key step has to write the
                // text itself.
                WriteNumber();
                break;
        }
    }

    /// A hundredth of the range is as fine as a hand is.
    float Rounded(float value)
    {
        // The power of ten at or below a twentieth of the range: a range of 100 gives 5 and so
        // steps of 1, a range of 1 gives 0.05 and so 0.01.
        var unit = MathF.Pow(10, MathF.Floor(MathF.Log10((High - Low) / 20)));
        return MathF.Round(value / unit) * unit;
    }

    void Read(string text)
    {
        // Numbers out of range are passed over, not clamped: on the way to 50 in a range from 20,
        // the 5 changes nothing.
        if (float.TryParse(text.Replace(',', '.'), NumberStyles.Float, CultureInfo.InvariantCulture, out var value) && value >= Low && value <= High) Value = value;
    }

    void WriteNumber() => number?.SetSilently(Value.ToString("0.##", CultureInfo.InvariantCulture));
}
