using SkiaSharp;

namespace Pelmora.Engine.Text;

/// A family of letters in two weights.
public sealed class Font
{
    readonly Lazy<Face> bold;

    internal Font(Face regular, Func<Face> openBold) => (Regular, bold) = (regular, new(openBold));

    public string Name => Regular.Typeface.FamilyName;
    internal Face Regular { get; }

    /// From the top of the highest letters to the bottom of the deepest, for a size of 1.
    public float LineHeight => Regular.Ascent + Regular.Descent;

    internal Face Weight(bool heavy) => heavy ? bold.Value : Regular;
    public override string ToString() => Name;
}
