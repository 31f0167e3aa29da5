using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Net;

namespace Pelmora.Game;

/// The scenes in which a station program starts: the lobby for people and agents, and the match server's own.
public static class StartScenes
{
    public const string Lobby = "Lobby";
    public const string MatchServer = "MatchServer";

    public static void Register(App app)
    {
        app.Scenes.Register(Lobby, BuildLobby);
        app.Scenes.Register(MatchServer, BuildMatchServer);
        app.Scenes.Register(MainHall.Name, MainHall.Build);
        app.Scenes.Register(SocialStation.Name, SocialStation.Build);
        AtmosphericArtCatalog.Register(app);
        AtmosphericPresentationHost.Bootstrap(app);
        PelmoraUI.Bootstrap(app);
        HobrinControlController.Bootstrap(app);
        BroadcastClientController.Bootstrap(app);
        SocialAudit.Bootstrap(app);
        UICompatibilityProbe.Bootstrap(app);
        RenderedUIEvidence.Bootstrap(app);
    }

    /// Which of them this program starts with when nobody names one.
    public static string For(App app) => app.Arguments.Has("--dedicated-server") ? MatchServer : Lobby;

    static void BuildLobby(Scene scene)
    {
        // Never the main camera: a match brings that one.
        var eye = scene.Create("Lobby camera");
        eye.Add<Camera>(camera => (camera.Orthographic, camera.Background) = (true, new(0.024f, 0.165f, 0.141f)));

        var manager = Manager(scene, session => session.LobbyCamera = eye);
        manager.Add<LobbyMenuView>();
        manager.Add<LobbyMenuController>();
        manager.Add<MultiplayerProbe>();

        if (UICompatibilityProbe.Argument() is null) scene.Create("Control mode view").Add<ControlModeView>();
    }

    static void BuildMatchServer(Scene scene) => Manager(scene).Add<MatchServer>();

    internal static SceneObject Manager(Scene scene, Action<MatchSession>? prepare = null)
    {
        var manager = scene.Create("Network");
        manager.Add<Network>(network =>
        {
            network.Templates.Add(NetTemplates.Player, PlayerTemplate.Make);
            network.Templates.Add(SocialBody.Template, BodyTemplate.Make);
            network.Settings.Scenes.UnionWith(Rules.GameMode.All.Select(mode => mode.Scene));
        });
        manager.Add(prepare);
        manager.Add<SocialVisibilitySystem>();
        manager.Add<BroadcastSession>();
        return manager;
    }
}
