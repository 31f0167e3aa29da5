using System.Numerics;
using SkiaSharp;

namespace Pelmora.Engine.Drawing;

/// What a camera sees in this frame: where from, and where to on the screen or its target, in pixels from the bottom left.
readonly record struct CameraView(Matrix4x4 View, Matrix4x4 Projection, Vector3 Place, RenderTexture? Target, int X, int Y, int Width, int Height, Color? Background);

/// The drawing device behind `Graphics`: a window, an offscreen surface, or nothing at all.
abstract class Device : IDisposable
{
    public abstract string Api { get; }
    public abstract string Name { get; }
    public abstract string Kind { get; }
    public abstract bool Supports(Shader shader);

    /// Takes over a part of a new texture. Says whether it was the last.
    public abstract bool Take(Texture texture);

    /// The whole screen becomes black.
    public abstract void BeginFrame(int width, int height, double time);

    /// Draws what a camera sees, in the given order; all of it in one material, if there is one.
    public abstract void Draw(in CameraView view, ReadOnlySpan<DrawItem> items, Material? instead = null);

    /// Draws flat pieces on the screen, y from the top.
    public abstract void Draw(GuiPainter painter);

    public abstract void FullScreenPass(Material material, RenderTexture? target);

    /// A canvas on top of what has been drawn; none where nothing is drawn.
    public abstract SKCanvas? BeginUi();
    public abstract void EndUi();

    /// A part in pixels from the bottom left, or all of it.
    public abstract Picture ReadScreen(Rect? part);
    public abstract byte[] Read(RenderTexture texture);
    public abstract void Present(bool verticalSync);
    public abstract void Dispose();
}
