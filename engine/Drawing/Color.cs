using System.Globalization;
using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// Red, green, blue and straight alpha from 0 to 1, as they stand on the screen.
public readonly record struct Color(float Red, float Green, float Blue, float Alpha = 1)
{
    public static Color White => new(1, 1, 1);
    public static Color Black => new(0, 0, 0);
    public static Color Clear => default;

    /// "#RRGGBB" or "#RRGGBBAA".
    public static Color FromHex(string text)
    {
        if (text.Length is not (7 or 9) || text[0] != '#' || !uint.TryParse(text.AsSpan(1), NumberStyles.AllowHexSpecifier, CultureInfo.InvariantCulture, out var bits))
            throw new FormatException($"'{text}' is no colour like #RRGGBB or #RRGGBBAA.");
        if (text.Length == 7) bits = bits << 8 | 0xFF;
        return new Color32((byte)(bits >> 24), (byte)(bits >> 16), (byte)(bits >> 8), (byte)bits);
    }

    public Color WithAlpha(float alpha) => this with { Alpha = alpha };

    public static Color operator *(Color one, Color other) =>
        new(one.Red * other.Red, one.Green * other.Green, one.Blue * other.Blue, one.Alpha * other.Alpha);

    public static implicit operator Vector4(Color color) => new(color.Red, color.Green, color.Blue, color.Alpha);
    public static explicit operator Color(Vector4 value) => new(value.X, value.Y, value.Z, value.W);
}

/// The same in four bytes, as pictures and meshes hold it.
public readonly record struct Color32(byte Red, byte Green, byte Blue, byte Alpha = 255)
{
    public static implicit operator Color(Color32 color) => new(color.Red / 255f, color.Green / 255f, color.Blue / 255f, color.Alpha / 255f);
    public static implicit operator Color32(Color color) => new(Byte(color.Red), Byte(color.Green), Byte(color.Blue), Byte(color.Alpha));

    static byte Byte(float share) => (byte)(Math.Clamp(share, 0, 1) * 255 + 0.5f);
}
