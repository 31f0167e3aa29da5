using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// Draws the world as seen from its object, looking along z with x to the right and y up. Several draw in order of creation.
public sealed class Camera : Component
{
    float? aspect;
    Matrix4x4? projection;

    /// The first active camera that is marked as main, or none.
    public static Camera? Main => App.Current.Graphics.MainCamera;

    public bool IsMain { get; set; }
    public bool Orthographic { get; set; } = true;

    /// Half the height of the view in world units, when orthographic.
    public float Size { get; set; } = 5;

    /// The vertical angle in degrees, in perspective.
    public float FieldOfView { get; set; } = 60;

    public float Near { get; set; } = 0.3f;
    public float Far { get; set; } = 1000;

    /// Fills the viewport before anything is drawn; nothing leaves what is there.
    public Color? Background { get; set; } = Color.Black;

    /// Where the picture goes; without one to the screen.
    public RenderTexture? Target { get; set; }

    /// How large the pixels of the drawings are that it shows. Where these cover many of the screen's, it draws in coarser dots and enlarges the
    /// picture, which spares most of the work. For the whole screen, when orthographic; 0 draws in the screen's own pixels.
    public float PixelsPerUnit { get; set; }

    /// Shares of the screen, from its bottom left corner. What no camera covers is black.
    public Rect Viewport { get; set; } = new(0, 0, 1, 1);

    /// Of figures with the same order the one that stands lower covers the others, and what hangs on a figure stays with it.
    public bool LowerInFront { get; set; }

    /// Width by height of the viewport, until it is set by hand.
    public float Aspect
    {
        get => aspect ?? PixelWidth / Math.Max(1, PixelHeight);
        set => aspect = value;
    }

    public void ResetAspect() => aspect = null;

    public float PixelWidth => Viewport.Width * (Target?.Width ?? App.Window.Width);
    public float PixelHeight => Viewport.Height * (Target?.Height ?? App.Window.Height);

    /// From camera to clip coordinates, where x, y and z go from -1 to 1. Follows the settings until it is set by hand.
    public Matrix4x4 Projection
    {
        get => projection ?? Derived;
        set => projection = value;
    }

    public void ResetProjection() => projection = null;

    /// From world to camera coordinates; the scale of the object has no say.
    public Matrix4x4 View
    {
        get
        {
            var back = Quaternion.Conjugate(SceneObject.Rotation);
            var view = Matrix4x4.CreateFromQuaternion(back);
            view.Translation = -Vector3.Transform(SceneObject.Position, back);
            return view;
        }
    }

    /// Raised just before this camera draws: time for pictures that its shaders read.
    public event Action<Camera>? Rendering;

    /// Raised as soon as this camera has drawn, within the frame it belongs to.
    public event Action<Camera>? Rendered;

    /// Screen pixels, y from the bottom; z is the distance in front of the camera.
    public Vector3 ToScreen(Vector3 point)
    {
        var share = ToViewport(point);
        return new(
            Viewport.X * (Target?.Width ?? App.Window.Width) + share.X * PixelWidth,
            Viewport.Y * (Target?.Height ?? App.Window.Height) + share.Y * PixelHeight,
            share.Z);
    }

    /// From 0 at the bottom left to 1 at the top right of the viewport; z is the distance in front of the camera.
    public Vector3 ToViewport(Vector3 point)
    {
        var seen = Vector3.Transform(point, View);
        var clip = Vector4.Transform(new Vector4(seen, 1), Projection);
        return new((clip.X / clip.W + 1) / 2, (clip.Y / clip.W + 1) / 2, seen.Z);
    }

    protected internal override void OnEnable() => App.Graphics.Show(this);
    protected internal override void OnDisable() => App.Graphics.Hide(this);

    internal Dots? Page(int width, int height) =>
        PixelsPerUnit > 0 && Orthographic && Target is null && projection is null && Viewport == new Rect(0, 0, 1, 1) ? Dots.Seen(this, width, height) : null;

    internal void TellRendering() => Tell(Rendering);
    internal void TellRendered() => Tell(Rendered);

    void Tell(Action<Camera>? listeners)
    {
        try { listeners?.Invoke(this); }
        catch (Exception error) { App.Log.Exception(error); }
    }

    Matrix4x4 Derived
    {
        get
        {
            var depth = Far - Near;
            if (Orthographic)
                return new(1 / (Size * Aspect), 0, 0, 0, 0, 1 / Size, 0, 0, 0, 0, 2 / depth, 0, 0, 0, -(Far + Near) / depth, 1);
            var height = 1 / MathF.Tan(FieldOfView * MathF.PI / 360);
            return new(height / Aspect, 0, 0, 0, 0, height, 0, 0, 0, 0, (Far + Near) / depth, 1, 0, 0, -2 * Far * Near / depth, 0);
        }
    }
}
