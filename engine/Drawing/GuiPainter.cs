using System.Numerics;
using System.Runtime.InteropServices;

namespace Pelmora.Engine.Drawing;

/// A line of text in the system's font, in the middle of its rectangle's height.
public readonly record struct TextStyle(float Size, bool Bold = false, bool Centered = false)
{
    public Color Color { get; init; } = Color.White;
}

/// Paints flat pieces above the world and below the interface, anew in each frame, in screen pixels with y downwards.
public sealed class GuiPainter
{
    /// Pieces that can be drawn in one go.
    internal readonly record struct Run(Texture? Texture, Rect Clip, int First);

    static readonly Rect Everywhere = new(-1e6f, -1e6f, 2e6f, 2e6f);

    readonly List<Run> runs = [];
    readonly GuiLetters letters;
    QuadVertex[] corners = new QuadVertex[1024];
    Rect clip = Everywhere;

    internal GuiPainter(App app) => letters = new(app);

    /// Multiplied with every piece.
    public Color Tint { get; set; } = Color.White;

    /// From the painter's coordinates to screen pixels: shifts and uniform scales. To go one level deeper, multiply the new one with the old one.
    public Matrix3x2 Transform { get; set; } = Matrix3x2.Identity;

    /// Nothing is painted outside of it. It stands in the coordinates of the transform that is in force when it is set or read.
    public Rect? Clip
    {
        get => clip == Everywhere || !Matrix3x2.Invert(Transform, out var back) ? null : Move(clip, back);
        set => clip = value is { } area ? Move(area, Transform) : Everywhere;
    }

    internal ReadOnlySpan<Run> Runs => CollectionsMarshal.AsSpan(runs);
    internal ReadOnlySpan<QuadVertex> Corners => corners.AsSpan(0, Count * 4);
    internal int Count { get; private set; }

    /// Tint, transform and clip come back when the result is disposed, after an exception, too.
    public Kept Keep() => new(this);

    /// Draws a part of a texture, given from 0 to 1 with y upwards, into a rectangle.
    public void Draw(Texture texture, Rect source, Rect target) => Add(texture, source, Move(target, Transform), Tint);

    public void Fill(Rect target) => Add(null, default, Move(target, Transform), Tint);

    public void Text(string text, Rect target, TextStyle style)
    {
        if (text.Length == 0) return;
        var scale = Transform.M22;
        var written = letters.Of(text, style.Size * scale, style.Bold);
        var area = Move(target, Transform);
        var x = style.Centered ? area.X + (area.Width - written.Width) / 2 : area.X;
        Add(written.Texture, new(0, 0, 1, 1), new(
            MathF.Round(x) - GuiLetters.Margin, MathF.Round(area.Y + (area.Height - written.Texture.Height) / 2),
            written.Texture.Width, written.Texture.Height), style.Color * Tint);
    }

    public Vector2 Measure(string text, TextStyle style) => letters.Measure(text, style.Size, style.Bold);

    internal void Begin()
    {
        Count = 0;
        runs.Clear();
        Reset();
    }

    internal void Reset()
    {
        Tint = Color.White;
        Transform = Matrix3x2.Identity;
        clip = Everywhere;
    }

    void Add(Texture? texture, Rect source, Rect target, Color32 color)
    {
        if (color.Alpha == 0 || clip.And(target) is { Width: <= 0 } or { Height: <= 0 }) return;
        if (runs.Count == 0 || runs[^1].Texture != texture || runs[^1].Clip != clip) runs.Add(new(texture, clip, Count));
        if (Count * 4 == corners.Length) Array.Resize(ref corners, corners.Length * 2);
        var next = corners.AsSpan(Count++ * 4, 4);
        next[0] = new(new(target.X, target.EndY, 0), color, new(source.X, source.Y));
        next[1] = new(new(target.EndX, target.EndY, 0), color, new(source.EndX, source.Y));
        next[2] = new(new(target.EndX, target.Y, 0), color, new(source.EndX, source.EndY));
        next[3] = new(new(target.X, target.Y, 0), color, new(source.X, source.EndY));
    }

    static Rect Move(Rect area, in Matrix3x2 by) =>
        new(area.X * by.M11 + by.M31, area.Y * by.M22 + by.M32, area.Width * by.M11, area.Height * by.M22);

    public readonly struct Kept : IDisposable
    {
        readonly GuiPainter painter;
        readonly Color tint;
        readonly Matrix3x2 transform;
        readonly Rect clip;

        internal Kept(GuiPainter painter) => (this.painter, tint, transform, clip) = (painter, painter.Tint, painter.Transform, painter.clip);
        public void Dispose() => (painter.Tint, painter.Transform, painter.clip) = (tint, transform, clip);
    }
}
