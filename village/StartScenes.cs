/*
 * Registers the two scenes under their names; both go through Build, which makes the camera first
 * because the village component is handed it.
 */
using Hobrin.Presentation;

namespace Pelmora.Village;

/// The scenes of the village game.
public static class StartScenes
{
    public const string Flat = "QuarnFlatVillage";

    /// The plain view, for machines that cannot draw the other.
    public const string Plain = "QuarnJourney";

    public static void Register(App app)
    {
        app.Scenes.Register(Flat, scene => Build(scene, flat: true));
        app.Scenes.Register(Plain, scene => Build(scene, flat: false));
    }

    static void Build(Scene scene, bool flat)
    {
        var camera = scene.Create("Village camera").Add<Camera>(camera =>
        {
            camera.IsMain = true;
            camera.Orthographic = true;
            camera.Size = QuarnFlatVillage.UsualZoom;
            camera.Background = new Color32(47, 61, 60);
        });
        // Only the flat scene gets the flat view and the networked Online; the plain one keeps the
        // Offline that QuarnVillage starts with.
        var village = scene.Create("Village");
        if (flat) village.Add<QuarnFlatVillage>();
        village.Add<QuarnVillage>(it =>
        {
            // Set while the component is being added, because QuarnVillage.OnStart already calls
            // Online.EnsureFor.
            it.villageCamera = camera;
            if (flat) it.Online = new VillageOnline(it);
        });
    }
}
