using Pelmora.Engine;
using Pelmora.Net;

namespace Pelmora.Match;

/// The one network session of a program, beside its `Network`: a player's or a spectator's way into a match,
/// or the match server itself. It knows which match this is and how it is played.
public sealed partial class MatchSession : Component
{
    public const string Sandbox = Rules.GameMode.SandboxName;
    public const string Social = Rules.GameMode.SocialDeduction;

    Network network = null!;

    /// Why this session can't connect to anything.
    string? fault;

    /// On while the player is in the lobby.
    public SceneObject? LobbyCamera { get; set; }

    public LobbyClientSettings ClientSettings => App.State<LobbyClientSettings>();
    public string MatchId { get; private set; } = "";
    public string RoomCode { get; private set; } = "";
    public string GameMode { get; set; } = Sandbox;
    public bool IsSocial => GameMode == Social;
    public string GameplayScene => Rules.GameMode.Find(GameMode) is { Name: not Sandbox } mode ? mode.Scene : ClientSettings.gameplayScene;

    /// This program watches; it does not play.
    public bool IsBroadcastObserver { get; set; }

    /// The rules of the running social match; only a server has them.
    public ISocialRules? SocialRules { get; set; }

    protected override void OnWake()
    {
        network = SceneObject.Get<Network>() ?? throw new InvalidOperationException("A match session needs a network beside it.");
        if (App.Arguments.Value("--api-url") is { Length: > 0 } url)
        {
            if (!PlainHttp(url))
            {
                fault = "A plain absolute HTTP(S) API base URL is required.";
                throw new ArgumentException(fault);
            }
            ClientSettings.apiBaseUrl = url.TrimEnd('/');
        }
        network.ClientConnected += OnClientConnected;
        network.ClientDisconnected += OnClientDisconnected;
        network.SceneChanged += OnSceneChanged;
        network.LinkChanged += LogLink;
        network.LinkFailed += LogLinkFailure;
        network.Messages.Register(TimeMessage, HearTime);
    }

    protected override void OnUpdate()
    {
        if (!network.IsServer) return;
        TellTime();
        if (resumeRegistry is not null) KeepSocialPlayers(resumeRegistry);
    }

    /// A player's way back is forgotten with his program, so nobody need wait for him; and nobody comes back to a server that has gone.
    protected override void OnQuit()
    {
        if (network is { IsServer: true }) SendEverybodyHome("The match has ended: its server was shut down.");
        else if (IsConnected && IsSocial) LocalChannel?.RequestExplicitLeave();
    }

    protected override void OnDestroy()
    {
        if (network is null) return;
        network.ClientConnected -= OnClientConnected;
        network.ClientDisconnected -= OnClientDisconnected;
        network.SceneChanged -= OnSceneChanged;
        network.LinkChanged -= LogLink;
        network.LinkFailed -= LogLinkFailure;
    }

    void OnClientConnected(ulong client)
    {
        if (!network.IsServer) { EnterMatch(client); return; }
        SetPace();
        nextTime = 0;
        Arrived(client);
    }

    void OnClientDisconnected(ulong client)
    {
        if (!network.IsServer) { LoseMatch(client); return; }
        SetPace();
        Left(client);
    }

    void OnSceneChanged(SceneEvent change, ulong client, string scene)
    {
        LogScene(change, client, scene);
        if (network.IsServer && change == SceneEvent.LoadCompleted && scene == GameplayScene) gameplayLoaded = true;
    }

    static bool PlainHttp(string text) =>
        Uri.TryCreate(text, UriKind.Absolute, out var url) && (url.Scheme == Uri.UriSchemeHttp || url.Scheme == Uri.UriSchemeHttps)
        && url.UserInfo.Length == 0 && url.Query.Length == 0 && url.Fragment.Length == 0 && !text.Contains('?') && !text.Contains('#');
}
