using SkiaSharp;

namespace Pelmora.Engine.Text;

/// A family of letters in two weights.
public sealed class Font
{
    internal Font(Face regular, Face bold) => (Regular, Bold) = (regular, bold);

    public string Name => Regular.Typeface.FamilyName;
    internal Face Regular { get; }
    internal Face Bold { get; }

    /// From the top of the highest letters to the bottom of the deepest, for a size of 1.
    public float LineHeight => Regular.Ascent + Regular.Descent;

    internal Face Weight(bool bold) => bold ? Bold : Regular;
    public override string ToString() => Name;
}
