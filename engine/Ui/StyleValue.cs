/*
 * Packs each kind of style value into a unit, 32 bits and an object, so that one array holds them
 * all and record equality compares them.
 */
using Pelmora.Engine.Drawing;

namespace Pelmora.Engine.Ui;

/// <summary>
/// Unset must stay first, so that a default StyleValue is unset. Compiled sheets hold these
/// numbers, so a new order makes old ones unreadable.
/// </summary>
public enum StyleUnit : byte { Unset, Auto, Pixels, Percent, Number, Word, Color, Thing }

/// What one property is set to: a length, a number, a keyword, a colour, or a thing such as a font.
public readonly record struct StyleValue(StyleUnit Unit, int Bits, object? Thing = null)
{
    public static readonly StyleValue Auto = new(StyleUnit.Auto, 0);

    public float Number => BitConverter.Int32BitsToSingle(Bits);
    /// <summary>
    /// Mirrors Of(Color32): alpha in the top byte, so opaque red is 0xFFFF0000.
    /// </summary>
    public Color32 Color => new((byte)(Bits >> 16), (byte)(Bits >> 8), (byte)Bits, (byte)(Bits >> 24));
    public bool IsSet => Unit != StyleUnit.Unset;

    public static StyleValue Pixels(float value) => new(StyleUnit.Pixels, BitConverter.SingleToInt32Bits(value));
    public static StyleValue Percent(float value) => new(StyleUnit.Percent, BitConverter.SingleToInt32Bits(value));
    public static StyleValue Of(float value) => new(StyleUnit.Number, BitConverter.SingleToInt32Bits(value));
    public static StyleValue Of(Color32 value) => new(StyleUnit.Color, value.Alpha << 24 | value.Red << 16 | value.Green << 8 | value.Blue);
    public static StyleValue Of(object? thing) => new(StyleUnit.Thing, 0, thing);
    public static StyleValue Word(int keyword) => new(StyleUnit.Word, keyword);
}
