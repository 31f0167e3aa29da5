namespace Pelmora.Engine.Drawing;

/// A texture that cameras draw into, with a depth of its own.
public sealed class RenderTexture(int width, int height) : Texture(width, height, null, null)
{
    /// Keeps two bytes of each colour instead of one.
    public bool Fine { get; init; }

    /// What was drawn last, the bottom row first.
    public override byte[] ReadPixels() => App.Current.Graphics.Read(this);
}
