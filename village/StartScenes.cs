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
            camera.Size = app.HasGraphics ? QuarnFlatVillage.SharpSize(app.Window.Height) : QuarnFlatVillage.UsualZoom;
            camera.Background = new Color32(47, 61, 60);
        });
        var village = scene.Create("Village");
        village.Add<QuarnFlatVillage>();
        village.Add<QuarnVillage>(it =>
        {
            it.villageCamera = camera;
            it.Online = new VillageOnline(it);
        });
    });
}
