namespace Pelmora.Village;

/// What a shader computes for the whole view just before the village is drawn, in pixels of `dot` map pixels. Other shaders then read it
/// instead of computing the same for every point of everything that lies over each other. Its pixels lie still on the map.
public sealed class ViewPicture
{
    /// Pixels: while the player zooms, the picture need not be made anew in every frame.
    const int Step = 32;

    readonly VillageView view;
    readonly string name, placeName;
    readonly int dot, below;
    readonly Graphics graphics;
    RenderTexture? picture;

    /// Shaders find it as `name`. `below` is how far it goes on under the lower edge of the screen.
    public ViewPicture(VillageView view, Shader shader, string name, int dot = 1, int below = 0)
    {
        (this.view, this.name, this.dot, this.below, Material, placeName) = (view, name, dot, below, new(shader), name + "Place");
        var camera = view.villageCamera;
        graphics = camera.App.Graphics;
        camera.Rendering += _ => Fill();
    }

    public Material Material { get; }

    /// Nothing is computed while nobody reads it.
    public bool Wanted { get; set; }

    void Fill()
    {
        if (!Wanted) return;
        var (middle, half) = (view.ToScreen(view.cameraFocus), view.ViewHalf);
        var corner = new Vector2(MathF.Floor((middle.X - half.X) / dot) - 1, MathF.Floor((middle.Y - half.Y) / dot) - 1) * dot;
        var (width, height) = (Fitting(2 * half.X), Fitting(2 * half.Y + below));
        if (picture is null || picture.Width != width || picture.Height != height)
        {
            picture?.Dispose();
            graphics.Globals.Set(name, picture = new(width, height) { Name = name });
        }
        graphics.Globals.Set(placeName, new Vector4(corner, 1f / (width * dot), 1f / (height * dot)));
        graphics.FullScreenPass(Material, picture);
    }

    int Fitting(float size) => (int)MathF.Ceiling((size / dot + 3) / Step) * Step;
}
