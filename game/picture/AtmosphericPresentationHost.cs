using Pelmora.Engine;
using Pelmora.Net;

namespace Pelmora.Game;

/// What a social match looks and sounds like to a person: it comes with the scene, wherever somebody looks at it, and dresses
/// whoever appears there.
public sealed class AtmosphericPresentationHost : Component
{
    Network? network;

    public static void Bootstrap(App app) => app.AfterFirstScene += () =>
    {
        app.Scenes.Loaded += (scene, _) => Loaded(scene);
        if (app.Scenes.Active is { } first) Loaded(first);
    };

    static void Loaded(Scene scene)
    {
        if (scene.Name != MatchSession.Social || !scene.App.HasWindow) return;
        foreach (var root in scene.Roots)
            if (root.Get<AtmosphericPresentationHost>() is not null) return;
        SocialAvatarArt.ClearCosmetics(scene.App.Scenes.First<MatchSession>()?.MatchId ?? "");
        var made = scene.Create("Atmospheric Client Presentation");
        made.Add<AtmosphericPresentationHost>();
        made.Add<SocialKillPresentation>();
        made.Add<StationAtmosphere2D>();
        scene.Create("Eyepiece").Add<Eyepiece>();
    }

    /// Whoever comes into sight is made anew each time, and has to be dressed before the first picture.
    protected override void OnUpdate()
    {
        if (network is not { Exists: true }) network = App.Scenes.First<Network>();
        if (network is null || !SocialVisibilitySystem.IsSocial(network)) return;
        var there = network.Spawned;
        for (var i = 0; i < there.Count; i++)
        {
            var thing = there[i].SceneObject;
            if (thing.Get<NetworkCharacter>() is not null) Dress<SocialAvatarArt>(thing);
            else if (thing.Get<SocialBody>() is not null) Dress<SocialBodyArt>(thing);
        }
    }

    static void Dress<T>(SceneObject thing) where T : Component, new()
    {
        if (thing.Get<T>() is null) thing.Add<T>();
    }
}
