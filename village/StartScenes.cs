using Hobrin.Presentation;

namespace Pelmora.Village;

/// The scenes of the village game.
public static class StartScenes
{
    public const string Flat = "QuarnFlatVillage";

    public static void Register(App app) => app.Scenes.Register(Flat, scene =>
    {
        var camera = scene.Create("Village camera").Add<Camera>(camera =>
        {
            camera.IsMain = true;
            camera.Orthographic = true;
            camera.Size = StartSize(app);
            camera.Background = new Color32(47, 61, 60);
        });
        var village = scene.Create("Village");
        village.Add<QuarnFlatVillage>();
        village.Add<QuarnVillage>(it => it.villageCamera = camera);
    });

    /// Near 4, and so that every pixel of a drawing is equally large on the screen. Servers count with 4.
    static float StartSize(App app)
    {
        const float usual = 4, pixelsPerSize = 64;
        if (!app.HasGraphics) return usual;
        var scale = MathF.Round(app.Window.Height / (pixelsPerSize * usual));
        return scale < 1 ? usual : Math.Clamp(app.Window.Height / (pixelsPerSize * scale), QuarnFlatVillage.NearestZoom, QuarnFlatVillage.FarthestZoom);
    }
}
