using System.Numerics;
using Pelmora.Engine.Platform;
using Silk.NET.OpenGL;
using SkiaSharp;

namespace Pelmora.Engine.Drawing.Gl;

/// Draws with OpenGL 3.3, and lets Skia draw the interface in the same context.
sealed unsafe class GlDevice : Device
{
    struct CameraBlock
    {
        public Matrix4x4 ToClip, View, Projection;
        public Vector4 Place, Screen, Time;
    }

    readonly IWindowSurface surface;
    readonly GlShaders shaders;
    readonly GlQuads quads;
    readonly GlCanvas canvas;
    readonly GlTexture?[] bound = new GlTexture?[16];
    readonly Texture white = Texture.FromPixels(1, 1, [255, 255, 255, 255]), nothing = Texture.FromPixels(1, 1, [0, 0, 0, 0]);
    readonly KeywordSet keywords;
    readonly uint cameraBlock;
    uint program, array;
    int unit = -1;
    Shader? state;
    double time;

    public GlDevice(IWindowSurface surface, ShaderValues globals, KeywordSet keywords, Resources resources, Log log)
    {
        this.surface = surface;
        this.keywords = keywords;
        Globals = globals;
        Gl = GL.GetApi(surface.FindFunction);
        Waste = new(Gl);
        shaders = new(this, resources, log);
        cameraBlock = Gl.GenBuffer();
        Baseline();
        quads = new(this);
        canvas = new(surface);
    }

    public override string Api => "OpenGL " + Gl.GetStringS(StringName.Version);
    public override string Name => Gl.GetStringS(StringName.Renderer);
    public override string Kind => Name.Contains("llvmpipe", StringComparison.OrdinalIgnoreCase) ? "CPU" : "GPU";

    public GL Gl { get; }
    public GlWaste Waste { get; }
    public ShaderValues Globals { get; }

    int Width { get; set; }
    int Height { get; set; }

    public override bool Supports(Shader shader) => shaders.Supports(shader);

    public override bool Take(Texture texture)
    {
        var kept = Kept(texture);
        Gl.ActiveTexture(TextureUnit.Texture0);
        Gl.BindTexture(TextureTarget.Texture2D, kept.Id);
        (unit, bound[0]) = (0, kept);
        return kept.SendPart();
    }

    public override void BeginFrame(int width, int height, double now)
    {
        (Width, Height, time) = (width, height, now);
        Baseline();
        Waste.GiveBack();
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        Gl.Viewport(0, 0, (uint)width, (uint)height);
        Gl.DepthMask(true);
        Gl.ClearColor(0, 0, 0, 1);
        Gl.Clear(ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit | ClearBufferMask.StencilBufferBit);
        state = null;
    }

    public override void Draw(in CameraView view, ReadOnlySpan<DrawItem> items, Material? instead = null)
    {
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, view.Target is null ? 0 : TargetOf(view.Target).Framebuffer);
        Gl.Viewport(view.X, view.Y, (uint)view.Width, (uint)view.Height);
        if (view.Background is { } color)
        {
            Gl.Enable(EnableCap.ScissorTest);
            Gl.Scissor(view.X, view.Y, (uint)view.Width, (uint)view.Height);
            Gl.DepthMask(true);
            state = null;
            Gl.ClearColor(color.Red, color.Green, color.Blue, color.Alpha);
            // The stencil shares its memory with the depth: to leave it alone would take longer.
            Gl.Clear(ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit | ClearBufferMask.StencilBufferBit);
            Gl.Disable(EnableCap.ScissorTest);
        }
        SetCamera(view.View, view.Projection, view.Place, view.Width, view.Height);

        quads.Clear();
        foreach (ref readonly var item in items)
            if (item.Renderer is SpriteRenderer sprite) quads.Add(sprite);
        quads.Send();

        var (first, count) = (0, 0);
        for (var i = 0; i < items.Length; i++)
        {
            var renderer = items[i].Renderer;
            if (renderer is SpriteRenderer sprite)
            {
                count++;
                if (i + 1 < items.Length && items[i + 1].Renderer is SpriteRenderer next && Together(sprite, next)) continue;
                Prepare(sprite.Material ?? shaders.Plain, sprite.Own, sprite.Sprite!.Texture, Matrix4x4.Identity);
                quads.Draw(first, count);
                (first, count) = (first + count, 0);
            }
            else if (renderer is MeshRenderer { Mesh: { } mesh, ReceivesShadow: var receives })
            {
                Prepare(instead ?? renderer.Material ?? shaders.Plain, renderer.Own, null, renderer.SceneObject.World, receives);
                var indices = Kept(mesh).Use(mesh);
                Gl.DrawElements(PrimitiveType.Triangles, (uint)indices, DrawElementsType.UnsignedInt, null);
            }
        }
    }

    public override void Draw(GuiPainter painter)
    {
        if (painter.Count == 0) return;
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        Gl.Viewport(0, 0, (uint)Width, (uint)Height);
        SetCamera(Matrix4x4.Identity, new(2f / Width, 0, 0, 0, 0, -2f / Height, 0, 0, 0, 0, 1, 0, -1, 1, 0, 1), default, Width, Height);
        quads.Send(painter.Corners);
        Gl.Enable(EnableCap.ScissorTest);
        var runs = painter.Runs;
        for (var i = 0; i < runs.Length; i++)
        {
            var run = runs[i];
            var end = i + 1 < runs.Length ? runs[i + 1].First : painter.Count;
            var clip = run.Clip.And(new(0, 0, Width, Height));
            var (left, right, top, bottom) = (MathF.Round(clip.X), MathF.Round(clip.EndX), MathF.Round(clip.Y), MathF.Round(clip.EndY));
            Gl.Scissor((int)left, (int)(Height - bottom), (uint)(right - left), (uint)(bottom - top));
            Prepare(shaders.Plain, null, run.Texture ?? white, Matrix4x4.Identity);
            quads.Draw(run.First, end - run.First);
        }
        Gl.Disable(EnableCap.ScissorTest);
    }

    public override void FullScreenPass(Material material, RenderTexture? target)
    {
        var (width, height) = target is null ? (Width, Height) : (target.Width, target.Height);
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, target is null ? 0 : TargetOf(target).Framebuffer);
        Gl.Viewport(0, 0, (uint)width, (uint)height);
        SetCamera(Matrix4x4.Identity, Matrix4x4.Identity, default, width, height);
        quads.Send([
            new(new(-1, -1, 0), Color.White, new(0, 0)), new(new(1, -1, 0), Color.White, new(1, 0)),
            new(new(1, 1, 0), Color.White, new(1, 1)), new(new(-1, 1, 0), Color.White, new(0, 1))]);
        Prepare(material, null, null, Matrix4x4.Identity);
        quads.Draw(0, 1);
    }

    public override SKCanvas? BeginUi() => canvas.Begin(Width, Height);

    public override void EndUi()
    {
        canvas.End();
        Baseline();
    }

    public override Picture ReadScreen(Rect? part)
    {
        var (x, y, width, height) = part is { } area ? ((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height) : (0, 0, Width, Height);
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        var pixels = Pixels(x, y, width, height);
        for (var i = 3; i < pixels.Length; i += 4) pixels[i] = 255;
        return new(width, height, pixels);
    }

    public override byte[] Read(RenderTexture texture)
    {
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, TargetOf(texture).Framebuffer);
        return Pixels(0, 0, texture.Width, texture.Height);
    }

    public override void Present(bool verticalSync) => surface.Show(verticalSync);

    public override void Dispose()
    {
        canvas.Dispose();
        surface.Dispose();
    }

    public void Use(uint wanted)
    {
        if (program == wanted) return;
        Gl.UseProgram(wanted);
        program = wanted;
    }

    /// Somebody else has told the card to use this program.
    public void Used(uint now) => program = now;

    public void Bind(uint wanted)
    {
        if (array == wanted) return;
        Gl.BindVertexArray(wanted);
        array = wanted;
    }

    /// A missing texture reads as nothing, a missing main texture as white.
    public void Bind(int wantedUnit, Texture? texture, bool main)
    {
        texture ??= main ? white : nothing;
        var kept = texture is RenderTexture target ? TargetOf(target).Color : Kept(texture);
        if (bound[wantedUnit] != kept || kept.Old)
        {
            if (unit != wantedUnit) Gl.ActiveTexture(TextureUnit.Texture0 + wantedUnit);
            unit = wantedUnit;
            Gl.BindTexture(TextureTarget.Texture2D, kept.Id);
            bound[wantedUnit] = kept;
            kept.Refresh();
        }
    }

    static bool Together(SpriteRenderer one, SpriteRenderer other) =>
        one.Material == other.Material && one.Own is null && other.Own is null && one.Sprite!.Texture == other.Sprite!.Texture;

    /// What an earlier device kept is of no use to this one.
    GlTexture Kept(Texture texture)
    {
        if (texture.OnDevice is GlTexture kept && kept.Device == this) return kept;
        texture.OnDevice = kept = new(this, texture);
        return kept;
    }

    GlMesh Kept(Mesh mesh)
    {
        if (mesh.OnDevice is GlMesh kept && kept.Device == this) return kept;
        mesh.OnDevice = kept = new(this);
        return kept;
    }

    GlTarget TargetOf(RenderTexture texture)
    {
        if (texture.OnDevice is not GlTarget target || target.Device != this)
        {
            texture.OnDevice = target = new(this, texture);
            Baseline();
        }
        return target;
    }

    void Prepare(Material material, ShaderValues? own, Texture? main, in Matrix4x4 place, bool receivesShadow = true)
    {
        var shader = material.Shader;
        var ready = shaders.For(shader, shader.Keywords.Length == 0 ? 0 : shader.Switches(keywords, material.Keywords));
        if (state != shader) Obey(shader);
        ready.Use(material, own, main, place, receivesShadow);
    }

    /// How a shader meets what is already on the screen. Flat ones are never cut off by the near or far plane.
    void Obey(Shader shader)
    {
        state = shader;
        Switch(EnableCap.Blend, shader.Blend is not Blend.Off);
        switch (shader.Blend)
        {
            case Blend.Alpha: Gl.BlendFuncSeparate(BlendingFactor.SrcAlpha, BlendingFactor.OneMinusSrcAlpha, BlendingFactor.One, BlendingFactor.OneMinusSrcAlpha); break;
            case Blend.Add: Gl.BlendFuncSeparate(BlendingFactor.SrcAlpha, BlendingFactor.One, BlendingFactor.Zero, BlendingFactor.One); break;
            case Blend.Multiply: Gl.BlendFuncSeparate(BlendingFactor.DstColor, BlendingFactor.Zero, BlendingFactor.Zero, BlendingFactor.One); break;
        }
        var deep = shader.DepthTest is not DepthTest.Off || shader.WritesDepth;
        Switch(EnableCap.DepthTest, deep);
        Switch(EnableCap.DepthClamp, !deep);
        Gl.DepthFunc(shader.DepthTest switch { DepthTest.Nearer => DepthFunction.Lequal, DepthTest.Farther => DepthFunction.Greater, _ => DepthFunction.Always });
        Gl.DepthMask(shader.WritesDepth);
        Switch(EnableCap.CullFace, shader.Cull is not Cull.Off);
        Gl.CullFace(shader.Cull is Cull.Front ? TriangleFace.Front : TriangleFace.Back);
    }

    void Switch(EnableCap what, bool on)
    {
        if (on) Gl.Enable(what);
        else Gl.Disable(what);
    }

    void SetCamera(in Matrix4x4 view, in Matrix4x4 projection, Vector3 place, int width, int height)
    {
        var block = new CameraBlock
        {
            ToClip = view * projection, View = view, Projection = projection, Place = new(place, 1),
            Screen = new(width, height, 1f / width, 1f / height), Time = new((float)time, 0, 0, 0),
        };
        Gl.BindBuffer(BufferTargetARB.UniformBuffer, cameraBlock);
        Gl.BufferData(BufferTargetARB.UniformBuffer, (nuint)sizeof(CameraBlock), &block, BufferUsageARB.StreamDraw);
    }

    /// Skia leaves the context as it likes: everything that we rely on is set anew.
    void Baseline()
    {
        (program, array, unit, state) = (0, 0, -1, null);
        Array.Clear(bound);
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        Gl.UseProgram(0);
        Gl.BindVertexArray(0);
        for (uint i = 0; i < bound.Length; i++) Gl.BindSampler(i, 0);
        Gl.Disable(EnableCap.ScissorTest);
        Gl.Disable(EnableCap.StencilTest);
        Gl.Disable(EnableCap.FramebufferSrgb);
        Gl.ColorMask(true, true, true, true);
        Gl.StencilMask(0xFF);
        Gl.BlendEquation(BlendEquationModeEXT.FuncAdd);
        Gl.FrontFace(FrontFaceDirection.CW);
        Gl.PixelStore(PixelStoreParameter.UnpackAlignment, 4);
        Gl.PixelStore(PixelStoreParameter.UnpackRowLength, 0);
        Gl.PixelStore(PixelStoreParameter.PackAlignment, 4);
        Gl.PixelStore(PixelStoreParameter.PackRowLength, 0);
        Gl.BindBuffer(BufferTargetARB.PixelUnpackBuffer, 0);
        Gl.BindBuffer(BufferTargetARB.PixelPackBuffer, 0);
        Gl.BindBufferBase(BufferTargetARB.UniformBuffer, 0, cameraBlock);
        Gl.VertexAttrib4(1, 0f, 0f, 0f, 0f);
        Gl.VertexAttrib4(2, 1f, 1f, 1f, 1f);
        for (uint i = 3; i < 6; i++) Gl.VertexAttrib4(i, 0f, 0f, 0f, 0f);
    }

    byte[] Pixels(int x, int y, int width, int height)
    {
        var pixels = new byte[width * height * 4];
        fixed (byte* first = pixels) Gl.ReadPixels(x, y, (uint)width, (uint)height, PixelFormat.Rgba, PixelType.UnsignedByte, first);
        return pixels;
    }
}
