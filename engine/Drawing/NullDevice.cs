using SkiaSharp;

namespace Pelmora.Engine.Drawing;

/// Draws nothing. Sprites, cameras and textures are plain data all the same.
sealed class NullDevice : Device
{
    public override string Api => "Null";
    public override string Name => "none";
    public override string Kind => "none";
    public override bool Supports(Shader shader) => true;
    public override bool Take(Texture texture) => true;
    public override void BeginFrame(int width, int height, double time) { }
    public override void Draw(in CameraView view, ReadOnlySpan<DrawItem> items, Material? instead = null) { }
    public override void Draw(GuiPainter painter) { }
    public override void FullScreenPass(Material material, RenderTexture? target) { }
    public override SKCanvas? BeginUi() => null;
    public override void EndUi() { }
    public override Picture ReadScreen(Rect? part) => throw Nothing();
    public override byte[] Read(RenderTexture texture) => throw Nothing();
    public override void Present(bool verticalSync) { }
    public override void Dispose() { }

    static InvalidOperationException Nothing() => new("Without graphics nothing is drawn that could be read.");
}
