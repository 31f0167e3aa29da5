namespace Pelmora.Village;

/// A sheet of cels for the council's clearing. `pivotX` and `pivotY` count from a cel's top left corner.
public sealed class CouncilSheet
{
    readonly int width, height, columns;
    readonly Vector2 pivot;
    readonly Sprite?[] cuts;

    public CouncilSheet(Resources resources, string name, int w, int h, int columns, float pivotX, float pivotY)
    {
        var sheet = resources.Load<Texture>("QuarnFlat/Council/" + name);
        if (sheet is null || sheet.Width != w * columns || sheet.Height % h != 0) throw new InvalidOperationException("Invalid council painting: " + name);
        texture = sheet;
        (width, height, this.columns) = (w, h, columns);
        pivot = new(pivotX / w, 1 - pivotY / h);
        cuts = new Sprite[sheet.Height / h * columns];
    }

    public readonly Texture texture;

    /// Cels count from the top left; each is cut when it is first asked for.
    public Sprite Frame(int index) => cuts[index] ??= new(
        texture, new(index % columns * width, texture.Height - height * (index / columns + 1), width, height), pivot, name: $"{texture.Name} {index}");
}
