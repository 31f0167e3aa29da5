using SkiaSharp;

namespace Pelmora.Forge.Station;


/// How the house is lit: the air everywhere, the flame that falls on things, the glass that one sees burning, the haze of space.
sealed record Mood(SKColor Air, SKColor Flame, SKColor Glass, SKColor Space)
{
    public static readonly Mood Calm = new(Ink.Dusk, Ink.Candle, Ink.Flame, Ink.Haze), Alarm = new(Ink.Gloom, Ink.Alarm, Ink.Coal, Ink.Wine);
}
