using Pelmora.Engine;
using Pelmora.Match;
using Pelmora.Modes.Social;

namespace Pelmora.Presentation;

/// What a social match looks and sounds like to a person: it comes with the scene, wherever somebody looks at it, and dresses
/// whoever appears there.
public sealed class AtmosphericPresentationHost : Component
{
    const double ScanSeconds = 0.1;

    readonly List<NetworkCharacter> characters = [];
    readonly List<SocialBody> bodies = [];
    double nextScan;

    public static void Register(App app) => app.AfterFirstScene += () =>
    {
        app.Scenes.Loaded += (scene, _) => Loaded(scene);
        if (app.Scenes.Active is { } first) Loaded(first);
    };

    static void Loaded(Scene scene)
    {
        if (scene.Name != MatchSession.Social || scene.App.Batch || !scene.App.HasGraphics) return;
        foreach (var root in scene.Roots)
            if (root.Get<AtmosphericPresentationHost>() is not null) return;
        SocialAvatarArt.ClearCosmetics();
        var made = scene.Create("Atmospheric Client Presentation");
        made.Add<AtmosphericPresentationHost>();
        made.Add<SocialKillPresentation>();
        made.Add<StationAtmosphere2D>();
    }

    protected override void OnUpdate()
    {
        if (App.Clock.RealTime < nextScan) return;
        nextScan = App.Clock.RealTime + ScanSeconds;
        characters.Clear();
        App.Scenes.All(characters);
        foreach (var character in characters)
            if (character.IsSpawned && SocialVisibilitySystem.IsSocial(character.Object.Network) && character.SceneObject.Get<SocialAvatarArt>() is null)
                character.SceneObject.Add<SocialAvatarArt>();
        bodies.Clear();
        App.Scenes.All(bodies);
        foreach (var body in bodies)
            if (body.IsSpawned && body.SceneObject.Get<SocialBodyArt>() is null) body.SceneObject.Add<SocialBodyArt>();
    }
}
