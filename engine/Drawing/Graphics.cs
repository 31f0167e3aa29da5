using System.Numerics;
using Pelmora.Engine.Drawing.Gl;
using Pelmora.Engine.Platform.Sdl;
using Pelmora.Engine.Ui;
using SkiaSharp;

namespace Pelmora.Engine.Drawing;

/// Draws what the cameras of this App see, then the GUI painter's pieces, then the interface: on a window, offscreen, or not at all.
/// Where nobody watches, a picture is only drawn when somebody reads it.
public sealed class Graphics
{
    readonly App app;
    readonly List<Renderer> renderers = [];
    readonly List<Camera> cameras = [];
    readonly List<SpriteAnimator> animators = [];
    readonly List<Texture> expected = [];
    readonly Queue<Material> unmade = [];
    readonly DrawList list = new();
    readonly GuiPainter painter;
    readonly KeywordSet keywords = new();
    Device? device;
    Material? shadow, enlarging;
    RenderTexture? page;
    int drawnFrame = -1, rested;
    bool reading, calm, still, drawnBefore;
    double touchedAt, paintedAt;
    (int, int) paintedFor;

    /// Seconds: so long after the player's last move everything is drawn, so that what he began can run out.
    const double RunningOut = 1.5;

    /// Dots of a page beyond what a view needs now.
    const int Spare = 64;

    /// Seconds of a frame for pictures that are only expected.
    const double Unpacking = 0.003;

    /// So many pictures without a move of the player, and one may take longer.
    const int Rest = 60;

    /// Milliseconds of a frame that draws nothing.
    const int Nap = 15;

    internal Graphics(App app)
    {
        this.app = app;
        painter = new(app);
        AddKinds(app.Resources);
        if (app.HasWindow) FirstPicture.Prepare();
    }

    /// The interface draws itself here, above everything else, in screen pixels from the top left.
    public event Action<SKCanvas>? InterfaceDrawn;

    public string Api => Device.Api;
    public string DeviceName => Device.Name;
    public string DeviceKind => Device.Kind;
    public string Pipeline => "none";
    public string RendererName => Device.GetType().Name;

    /// What is shown hardly changes without the player, as in a menu. While he does nothing it is drawn anew twice a second
    /// only; the program goes on listening in every frame.
    public bool Calm
    {
        get => calm;
        set
        {
            if (calm == value) return;
            calm = value;
            touchedAt = app.Clock.RealTime;
        }
    }

    /// Nothing is drawn and no display is waited for, until somebody reads a picture or this ends: what is being prepared isn't watched.
    public bool Paused { get; set; }

    /// What every shader can read.
    public ShaderValues Globals { get; } = new();

    internal Sun? Sun { get; set; }

    internal Camera? MainCamera
    {
        get
        {
            foreach (var camera in cameras)
                if (camera.IsMain) return camera;
            return null;
        }
    }

    /// Opens when it is first needed: what starts before can still choose the size of the window.
    Device Device => device ??= Open();

    bool Draws => reading ? app.HasGraphics : app.HasWindow && !Paused && !still && app.Window.Surface is not { Minimized: true };

    /// Switches a part of all shaders that know this keyword.
    public void SetKeyword(string name, bool on) => keywords.Set(name, on);

    /// The whole screen with the interface; wait for the end of the frame, or this frame is drawn twice.
    public Picture ReadScreen() => ReadScreenPart(null);

    /// Only a part of it, in whole pixels from the bottom left.
    public Picture ReadScreen(Rect part) => ReadScreenPart(part);

    Picture ReadScreenPart(Rect? part)
    {
        if (drawnFrame != app.Clock.FrameNumber)
        {
            reading = true;
            try
            {
                DrawWorld();
                DrawGui();
                DrawInterface();
            }
            finally { reading = false; }
        }
        return Device.ReadScreen(part);
    }

    /// Brings a picture that will soon be drawn to the card beforehand: another thread unpacks it, and each frame sends a part.
    /// Set its filter first.
    public void Expect(Texture texture)
    {
        if (!app.HasWindow || texture.OnDevice is not null || expected.Contains(texture)) return;
        texture.BeginUnpacking();
        expected.Add(texture);
    }

    /// Has the shader of a material made that will soon be drawn. It takes as long as several pictures, so it waits until the player rests.
    public void Expect(Material material)
    {
        if (app.HasWindow) unmade.Enqueue(material);
    }

    /// Fills the screen, or a texture, by one shader.
    public void FullScreenPass(Material material, RenderTexture? target = null) => Device.FullScreenPass(material, target);

    internal bool Supports(Shader shader) => Device.Supports(shader);
    internal byte[] Read(RenderTexture texture) => Device.Read(texture);

    internal void Show(Renderer renderer)
    {
        renderer.ListedAt = renderers.Count;
        renderers.Add(renderer);
    }

    /// The last one takes the free place: the order is found anew for each picture.
    internal void Hide(Renderer renderer)
    {
        if (renderer.ListedAt < 0) return;
        var last = renderers[^1];
        renderers[renderer.ListedAt] = last;
        last.ListedAt = renderer.ListedAt;
        renderers.RemoveAt(renderers.Count - 1);
        renderer.ListedAt = -1;
    }

    internal void Show(Camera camera)
    {
        var at = cameras.Count;
        while (at > 0 && cameras[at - 1].Number > camera.Number) at--;
        cameras.Insert(at, camera);
    }

    internal void Hide(Camera camera) => cameras.Remove(camera);
    internal void Show(SpriteAnimator animator) => animators.Add(animator);
    internal void Hide(SpriteAnimator animator) => animators.Remove(animator);

    internal void Animate()
    {
        foreach (var animator in animators) animator.Advance(app.Clock.Delta);
    }

    /// Opens the window, if there is to be one, and hears what happened to it.
    internal void HearWindow()
    {
        if (app.HasWindow) _ = Device;
        app.Window.Surface?.Pump();
    }

    /// Whether the last picture still stands.
    bool NothingNew()
    {
        var now = app.Clock.RealTime;
        if (app.Input.Events.Count > 0) touchedAt = now;
        var window = (app.Window.Width, app.Window.Height);
        if (calm && window == paintedFor && now - touchedAt > RunningOut && Blinks(now) == Blinks(paintedAt)) return true;
        (paintedAt, paintedFor) = (now, window);
        return false;

        // A caret blinks on, and what has come meanwhile is seen with it.
        static double Blinks(double time) => Math.Floor(time / TextArea.Blink);
    }

    void SendExpected()
    {
        var end = app.Clock.RealTime + Unpacking;
        for (var i = 0; i < expected.Count && app.Clock.RealTime < end;)
        {
            var texture = expected[i];
            if (texture.Unpacking) { i++; continue; }
            expected.RemoveAt(i);
            if (!Device.Take(texture)) expected.Insert(i, texture);
        }
        if (expected.Count > 0 || drawnBefore) return;
        // The frame that draws all these pictures shall not be the first that draws anything.
        drawnBefore = true;
        DrawUnseen(app.Resources.Need<Material>("Engine/Sprite"));
    }

    void MakeExpected()
    {
        rested = app.Input.Events.Count > 0 ? 0 : rested + 1;
        if (rested < Rest) return;
        rested = 0;
        DrawUnseen(unmade.Dequeue());
    }

    /// On a dot of its own.
    void DrawUnseen(Material material)
    {
        using var dot = new RenderTexture(1, 1);
        Device.FullScreenPass(material, dot);
    }

    internal void DrawWorld()
    {
        if (expected.Count > 0) SendExpected();
        if (unmade.Count > 0) MakeExpected();
        if (!reading) still = app.HasWindow && NothingNew();
        if (!Draws) return;
        Device.BeginFrame(app.Window.Width, app.Window.Height, app.Clock.FrameTime);
        drawnFrame = app.Clock.FrameNumber;
        if (Sun is { } sun && list.FillCasters(renderers) is var casters && sun.Misses(casters))
        {
            Device.Draw(sun.See(Globals), casters, shadow ??= app.Resources.Load<Material>("Engine/Shadow"));
            sun.Finish();
        }
        for (var i = 0; i < cameras.Count; i++)
        {
            var camera = cameras[i];
            camera.TellRendering();
            Draw(camera);
            camera.TellRendered();
        }
    }

    internal void DrawGui()
    {
        if (!Draws) return;
        painter.Begin();
        app.Scenes.PaintGui(painter);
        Device.Draw(painter);
    }

    internal void DrawInterface()
    {
        if (!Draws || InterfaceDrawn is not { } draw || Device.BeginUi() is not { } canvas) return;
        try { draw(canvas); }
        finally
        {
            canvas.RestoreToCount(1);
            Device.EndUi();
        }
    }

    internal void Present()
    {
        if (Paused) return;
        // Also of a window that nobody sees: the display sets the pace.
        if (still) Thread.Sleep(Nap);
        else if (app.HasWindow) Device.Present(app.Frame.VerticalSync);
    }

    internal void Close()
    {
        device?.Dispose();
        device = null;
        app.Window.Surface = null;
    }

    void Draw(Camera camera)
    {
        var (width, height) = camera.Target is { } target ? (target.Width, target.Height) : (app.Window.Width, app.Window.Height);
        var area = camera.Viewport;
        var (left, bottom) = ((int)MathF.Round(area.X * width), (int)MathF.Round(area.Y * height));
        var view = new CameraView(
            camera.View, camera.Projection, camera.SceneObject.Position, camera.Target, left, bottom,
            (int)MathF.Round(area.EndX * width) - left, (int)MathF.Round(area.EndY * height) - bottom, camera.Background);
        if (view.Width <= 0 || view.Height <= 0) return;
        if (camera.Page(width, height) is { } dots)
        {
            Draw(camera, dots);
            return;
        }
        Device.Draw(view, list.Fill(renderers, view.View * view.Projection, camera.LowerInFront));
    }

    void Draw(Camera camera, in Dots dots)
    {
        // A view that comes nearer or goes farther asks for another size in every frame.
        if (page is null || page.Width < dots.Columns || page.Height < dots.Rows || page.Width > dots.Columns + 4 * Spare || page.Height > dots.Rows + 4 * Spare)
        {
            page?.Dispose();
            page = new(dots.Columns + Spare, dots.Rows + Spare) { Name = "Dots" };
            enlarging ??= new(app.Resources.Need<Shader>("Engine/Enlarge"));
            enlarging.Texture = page;
        }
        var view = new CameraView(dots.View, dots.Projection, camera.SceneObject.Position, page, 0, 0, dots.Columns, dots.Rows, camera.Background);
        Device.Draw(view, list.Fill(renderers, view.View * view.Projection, camera.LowerInFront));
        page.Filter = dots.Even ? Filter.Point : Filter.Smooth;
        enlarging!.SetKeyword("UNEVEN", !dots.Even);
        enlarging.Values.Set("_Dots", dots.Screen);
        Device.FullScreenPass(enlarging, null);
    }

    /// A picture without further notes is one sprite; a shader without further notes is a material.
    static void AddKinds(Resources resources)
    {
        resources.AddKind(path => resources.Find(path, ".png", ".webp") is { } file ? Texture.FromFile(() => File.OpenRead(file), Path.GetFileName(path)) : null);
        resources.AddKind(path => resources.Load<Texture>(path) is { } texture ? new Sprite(texture, name: texture.Name) : null);
        resources.AddKind(path => resources.Find(path, ".glsl") is { } file ? new Shader(path, File.ReadAllText(file)) : null);
        resources.AddKind(path => resources.Load<Shader>(path) is { } shader ? new Material(shader) : null);
    }

    Device Open()
    {
        if (!app.HasGraphics) return new NullDevice();
        SdlWindow? surface = null;
        try
        {
            // A second App in this process has no window: it works as if there were no graphics.
            surface = SdlWindow.Open(app);
            if (surface is null) return new NullDevice();
            app.Window.Surface = surface;
            return new GlDevice(surface, Globals, keywords, app.Resources, app.Log);
        }
        catch (Exception error) when (!app.Batch)
        {
            surface?.Dispose();
            app.Window.Surface = null;
            app.Log.Error($"{error.Message}. The game needs a display with OpenGL 3.3; servers and agents run without one by --no-graphics.");
            app.Quit(1);
            return new NullDevice();
        }
    }
}
