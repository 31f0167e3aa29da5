/*
 * Draws sprites and a Skia interface straight through SDL, OpenGL and Skia. The constructor makes
 * the window, a GL 3.3 core context and a Skia surface over the window's own framebuffer, so both
 * kinds of drawing land in one picture. Sprites has to run before DrawWorld can show more than its
 * background; a frame is then DrawWorld, DrawInterface and Show. Both drawers change the same GL
 * state, so each sets up anew what it depends on.
 */
using SDL;
using Silk.NET.OpenGL;
using SkiaSharp;
using static SDL.SDL3;

namespace Pelmora.Bench;

/// A picture as one would draw it without an engine: a window, a few calls to GL, a few to Skia.
sealed unsafe class PlainWindow : IDisposable
{
    const string Vertex = """
        #version 330 core
        layout(location = 0) in vec2 place; layout(location = 1) in vec2 share;
        out vec2 at;
        void main() { at = share; gl_Position = vec4(place, 0.0, 1.0); }
        """;
    const string Fragment = """
        #version 330 core
        uniform sampler2D picture; in vec2 at; out vec4 result;
        void main() { result = texture(picture, at); }
        """;

    readonly SDL_Window* window;
    readonly SDL_GLContextState* context;
    readonly GRContext skia;
    readonly GRBackendRenderTarget target;
    readonly SKSurface surface;
    readonly SKPaint paint = new() { IsAntialias = true };
    readonly int width, height;
    uint program, array, vertices, texture;
    /// <summary>
    /// Six vertices of four floats make 24 for each sprite. DrawWorld takes the number of sprites
    /// from this length, so while it is empty only the background is drawn.
    /// </summary>
    float[] corners = [];

    public PlainWindow(int width, int height)
    {
        (this.width, this.height) = (width, height);
        SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO);
        // The attributes shape the window's pixel format and the context, so they are set before
        // either is created.
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, (int)SDL_GLProfile.SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_STENCIL_SIZE, 8);
        window = SDL_CreateWindow("Plain"u8, width, height, SDL_WindowFlags.SDL_WINDOW_OPENGL);
        context = SDL_GL_CreateContext(window);
        if (context is null) throw new InvalidOperationException($"No window: {SDL_GetError()}");
        // With an interval of 0 a swap does not wait for the display's refresh, which would
        // otherwise hide the cost of a frame.
        SDL_GL_SetSwapInterval(0);
        Gl = GL.GetApi(name => SDL_GL_GetProcAddress(name));
        // A 0 tells Skia that a function is absent, and here each name that begins with egl gets
        // one.
        using var functions = GRGlInterface.CreateOpenGl(name => name.StartsWith("egl", StringComparison.Ordinal) ? 0 : SDL_GL_GetProcAddress(name));
        skia = GRContext.CreateGl(functions);
        // Framebuffer 0 is the window itself, and the 8 stencil bits agree with the size asked for
        // above.
        target = new(width, height, 0, 8, new GRGlFramebufferInfo(0, SKColorType.Rgba8888.ToGlSizedFormat()));
        // GL counts rows from the bottom; with another origin the interface would stand on its
        // head.
        surface = SKSurface.Create(skia, target, GRSurfaceOrigin.BottomLeft, SKColorType.Rgba8888);
    }

    public GL Gl { get; }

    public void Use() => SDL_GL_MakeCurrent(window, context);

    public void Sprites(int count, byte[] pixels, int side)
    {
        program = Gl.CreateProgram();
        foreach (var (type, text) in new[] { (ShaderType.VertexShader, Vertex), (ShaderType.FragmentShader, Fragment) })
        {
            var shader = Gl.CreateShader(type);
            Gl.ShaderSource(shader, text);
            Gl.CompileShader(shader);
            Gl.AttachShader(program, shader);
        }
        Gl.LinkProgram(program);
        texture = Gl.GenTexture();
        Gl.BindTexture(TextureTarget.Texture2D, texture);
        // Four bytes a pixel: a side of 16 needs 1024 bytes.
        Gl.TexImage2D<byte>(TextureTarget.Texture2D, 0, InternalFormat.Rgba8, (uint)side, (uint)side, 0, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
        // GL's default filter for shrinking wants mipmaps. Only level 0 is filled, so without this
        // line the texture would be incomplete.
        Gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMinFilter, (int)GLEnum.Nearest);
        Gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMagFilter, (int)GLEnum.Nearest);
        array = Gl.GenVertexArray();
        Gl.BindVertexArray(array);
        vertices = Gl.GenBuffer();
        Gl.BindBuffer(BufferTargetARB.ArrayBuffer, vertices);
        Gl.EnableVertexAttribArray(0);
        // A vertex is 16 bytes, place at 0 and share at 8. The array remembers the buffer bound at
        // this call, so the binding comes first.
        Gl.VertexAttribPointer(0, 2, VertexAttribPointerType.Float, false, 16, (void*)0);
        Gl.EnableVertexAttribArray(1);
        Gl.VertexAttribPointer(1, 2, VertexAttribPointerType.Float, false, 16, (void*)8);
        corners = new float[count * 24];
    }

    /// `place` says where the middle of each sprite lies, in pixels from the middle of the window.
    public void DrawWorld(Func<int, (float X, float Y)> place, float side)
    {
        // Clearing obeys the scissor and the colour mask, so whatever Skia left of them is undone
        // first.
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        Gl.Viewport(0, 0, (uint)width, (uint)height);
        Gl.Disable(EnableCap.ScissorTest);
        Gl.ColorMask(true, true, true, true);
        Gl.ClearColor(0.1f, 0.15f, 0.2f, 1);
        Gl.Clear(ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit | ClearBufferMask.StencilBufferBit);
        if (corners.Length == 0) return;
        // Clip space is 2 wide, so half a sprite is side / width: 64 pixels in 1280 give 0.05 to
        // each side.
        var (across, up) = (side / width, side / height);
        for (var i = 0; i < corners.Length / 24; i++)
        {
            var (x, y) = place(i);
            (x, y) = (x * 2 / width, y * 2 / height);
            ReadOnlySpan<float> six =
            [
                x - across, y - up, 0, 0, x + across, y - up, 1, 0, x + across, y + up, 1, 1,
                x + across, y + up, 1, 1, x - across, y + up, 0, 1, x - across, y - up, 0, 0,
            ];
            six.CopyTo(corners.AsSpan(i * 24));
        }
        Gl.Enable(EnableCap.Blend);
        Gl.BlendFunc(BlendingFactor.SrcAlpha, BlendingFactor.OneMinusSrcAlpha);
        Gl.UseProgram(program);
        Gl.ActiveTexture(TextureUnit.Texture0);
        // A sampler object left on unit 0 would override the texture's own filters.
        Gl.BindSampler(0, 0);
        Gl.BindTexture(TextureTarget.Texture2D, texture);
        Gl.BindVertexArray(array);
        Gl.BindBuffer(BufferTargetARB.ArrayBuffer, vertices);
        Gl.BufferData<float>(BufferTargetARB.ArrayBuffer, corners, BufferUsageARB.StreamDraw);
        // Four floats a vertex: ten sprites are 240 floats and 60 vertices.
        Gl.DrawArrays(PrimitiveType.Triangles, 0, (uint)corners.Length / 4);
    }

    public void DrawInterface(Action<SKCanvas, SKPaint> draw)
    {
        // Skia remembers GL state to save calls. DrawWorld has changed it behind its back, so it
        // has to forget what it knew.
        skia.ResetContext();
        draw(surface.Canvas, paint);
        surface.Canvas.Flush();
        skia.Flush();
    }

    /// Waits for the picture, as the game's own window does without a display.
    public void Show()
    {
        SDL_GL_SwapWindow(window);
        // A swap may return while work is still queued; this holds the caller until GL has done
        // it.
        Gl.Finish();
    }

    /// <summary>
    /// Skia's objects go while their GL context still exists, and the context goes before its
    /// window. What Sprites made in GL goes with the context.
    /// </summary>
    public void Dispose()
    {
        surface.Dispose();
        target.Dispose();
        skia.Dispose();
        paint.Dispose();
        SDL_GL_DestroyContext(context);
        SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO);
    }
}
