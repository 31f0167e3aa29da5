namespace Pelmora.Engine.Ui;

/// Pixels, a share of the parent, or left to the layout. A plain number means pixels.
public readonly record struct Length(float Value, StyleUnit Unit)
{
    public static readonly Length Auto = new(0, StyleUnit.Auto);
    public static Length Percent(float value) => new(value, StyleUnit.Percent);
    public static implicit operator Length(float pixels) => new(pixels, StyleUnit.Pixels);
}
