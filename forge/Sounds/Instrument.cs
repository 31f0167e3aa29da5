namespace Pelmora.Forge.Sounds;

/// One of the tones that a struck thing gives: its pitch as a multiple of the note, how loud it is, and the seconds in which it falls to a third.
readonly record struct Partial(double Ratio, double Loud, double Fade);

/// The station's instruments: small things of glass, wood and brass.
static class Instrument
{
    /// Round and clear, like a celesta.
    public static readonly Partial[] Glass = [new(1, 1, 0.34), new(2, 0.2, 0.2), new(4, 0.13, 0.07), new(6.8, 0.03, 0.03)];

    /// A short dry bar.
    public static readonly Partial[] Wood = [new(1, 1, 0.045), new(3.93, 0.22, 0.015), new(9.2, 0.05, 0.006)];

    /// A bell with its hum below and the small third that makes it a bell.
    public static readonly Partial[] Bell =
    [
        new(0.5, 0.45, 1.1), new(1, 0.7, 0.8), new(1.003, 0.3, 0.8), new(1.19, 0.5, 0.55), new(1.5, 0.25, 0.4), new(2, 0.8, 0.45),
        new(2.51, 0.2, 0.25), new(2.67, 0.2, 0.2), new(3.01, 0.25, 0.2), new(4.1, 0.18, 0.1), new(5.4, 0.1, 0.06),
    ];
}
