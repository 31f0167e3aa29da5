using System.Numerics;
using SkiaSharp;

namespace Pelmora.Forge.Station;


/// The palette. Every colour has a name and a role; nothing is mixed by eye anywhere else.
static class Ink
{
    // The theme: house, touch, speech, lines, danger.
    public static readonly SKColor Teal = Hex(0x062A24), Brass = Hex(0xE1BB7C), Phosphor = Hex(0x9DD0AF), Grid = Hex(0x4D635A), Ember = Hex(0xE0694A);

    // The house before light falls on it.
    public static readonly SKColor Stone = Hex(0x9C9C92), Enamel = Hex(0x2C6358), Rim = Hex(0x0F2C29), Oak = Hex(0xA87F57), Hull = Hex(0xF4ECDC);

    // The crew, as far as all are alike.
    public static readonly SKColor Wool = Hex(0xDDD2BC), Felt = Hex(0x2B4F4B), Birch = Hex(0xF3DCBB), Blush = Hex(0xEBBE9C), Hair = Hex(0x3A322F), Leather = Hex(0x7A5540);

    /// The six cloths of a social match.
    public static readonly SKColor[] Skins = [Hex(0x95B6A4), Hex(0xD9947E), Hex(0xA7ACC9), Hex(0xE9C781), Hex(0xB5C0C2), Hex(0x819CA7)];

    // Light: what is in the air, what falls from a lamp, what one sees burning; first calm, then in an emergency.
    public static readonly SKColor Dusk = Hex(0x33656B), Candle = Hex(0xFF9418), Flame = Hex(0xFFE3B0), Gloom = Hex(0x2B3E4C), Alarm = Hex(0xE0301C), Coal = Hex(0xFF9A78);

    // Space, and the dark beneath everything.
    public static readonly SKColor Deep = Hex(0x071A26), Haze = Hex(0x1F5263), Wine = Hex(0x5A2A38), Night = Hex(0x030B0B);

    // The interface: text, lesser text, raised plates.
    public static readonly SKColor Light = Hex(0xF1E7D3), Quiet = Hex(0x9DB3A7), Pine = Hex(0x12433A);

    static SKColor Hex(uint rgb) => new(0xFF000000 | rgb);

    public static SKColor Fade(this SKColor c, float alpha) => c.WithAlpha((byte)(alpha * 255 + .5f));

    public static SKColor Mix(this SKColor a, SKColor b, float share) => new(
        (byte)(a.Red + (b.Red - a.Red) * share), (byte)(a.Green + (b.Green - a.Green) * share), (byte)(a.Blue + (b.Blue - a.Blue) * share));

    /// Light adds up only on linear values.
    public static Vector3 Linear(this SKColor c) => new(MathF.Pow(c.Red / 255f, 2.2f), MathF.Pow(c.Green / 255f, 2.2f), MathF.Pow(c.Blue / 255f, 2.2f));
}
