using System.Globalization;
using Hobrin;
using Pelmora.Engine;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Game;

/// Decides whether the keyboard or an agent runtime on this machine drives the own character, and keeps the runtime's bridge.
/// It runs before the characters, so that they act on an agent's command in the frame in which it arrives.
[Priority(-80)]
public sealed partial class HobrinControlController : Component
{
    const string NoRuntime = "Start the local Runtime launcher to configure a loopback endpoint and session token.";
    const double LongestRetryWait = 5;

    NetworkCharacter? owner;
    PlayerInputSource? keyboard;
    AgentInputSource? agent;
    Network? network;
    PelmoraGameAdapter? adapter;
    HobrinBridgeClient? bridge;
    HobrinBridgeDiagnostics? lastAcceptedDiagnostics;
    string lastAcceptedSessionId = "", toldError = "";
    BridgeEndpoint? endpoint;
    string? configurationError;
    float commandTimeout = 0.25f;
    double observationRate = 15;
    double reconnectAt;
    int reconnectAttempt;
    bool retryScheduled, shuttingDown;

    /// Makes the one controller of every client that plays: servers have nobody to control, and spectators bridge for themselves.
    public static void Bootstrap(App app) => app.AfterFirstScene += () =>
    {
        if (app.Scenes.First<LobbyMenuView>() is null || app.Arguments.Has("--broadcast-observer") || UICompatibilityProbe.Argument() is not null) return;
        app.Scenes.Lasting.Create("HOBRIN Client Control").Add<HobrinControlController>();
    };

    public HobrinControlMode Mode { get; private set; }

    /// Makes the way to the runtime, anew for each session.
    public Func<IHobrinTransport> Transport { get; set; } = static () => new GrpcHobrinTransport();

    public bool HasControlledCharacter => owner is { Exists: true, IsSpawned: true, IsOwner: true };

    /// What covers the whole screen has room for the switch there.
    internal Element? SwitchPlace => owner?.SceneObject.Get<SocialClientUI>()?.MeetingHead ?? PelmoraUI.HudLayer;

    /// The own social match is over: nothing is left to control.
    public bool SocialEnded => IsSocial && Social?.State.Phase == SocialPhase.GameOver;

    /// In a word or two, for the switch.
    public string DisplayState =>
        Mode == HobrinControlMode.Human ? "Keyboard"
        : SocialEnded ? "Match ended"
        : configurationError is not null ? "Connection unavailable"
        : bridge?.State.ToString() ?? "Connecting";

    public string DisplayDetail =>
        SocialEnded ? "Authoritative result received."
        : Mode == HobrinControlMode.Human ? "WASD / arrow keys"
        : configurationError ?? bridge?.LastErrorMessage ?? "";

    bool IsSocial => owner is not null && SocialVisibilitySystem.IsSocial(owner.Object.Network);
    NetworkSocialMatch? Social => owner?.SceneObject.Get<NetworkSocialMatch>();
    NetworkInvestigation? Investigation => owner?.SceneObject.Get<NetworkInvestigation>();

    public void SetMode(HobrinControlMode next)
    {
        if (next == Mode) return;
        // Whoever takes the character back loses nothing, so the match hears nothing of it.
        if (adapter is not null) adapter.LossCounts = false;
        CloseBridge();
        Mode = next;
        (reconnectAttempt, retryScheduled) = (0, false);
        ApplyInputMode(force: true);
    }

    protected override void OnWake()
    {
        Mode = string.Equals(App.Arguments.Value("--control-mode"), "hobrin", StringComparison.OrdinalIgnoreCase) ? HobrinControlMode.Runtime : HobrinControlMode.Human;
        StartReport();
        ReadSettings();
        NetworkCharacter.LocalOwnerSpawned += Attach;
        StartRoutine(JoinByItself());
    }

    protected override void OnUpdate()
    {
        if (shuttingDown) return;
        frames++;
        if (owner is not { Exists: true, IsSpawned: true })
        {
            if (owner is not null) Detach();
            if (network is not { Exists: true }) network = App.Scenes.First<Network>();
            if (network is { IsConnectedClient: true, LocalPlayerObject: { } player } && player.SceneObject.Get<NetworkCharacter>() is { IsOwner: true } character) Attach(character);
        }
        if (Mode == HobrinControlMode.Runtime && owner is { IsSpawned: true }) KeepBridge();
        ReportInTime();
    }

    protected override void OnDisable() => ShutDown();
    protected override void OnQuit() => ShutDown();

    /// Where the agent runtime of this machine listens. Options that name no such place raise an argument or a format error.
    internal static BridgeEndpoint RuntimeOf(App app) =>
        new(app.Arguments.Value("--hobrin-endpoint") ?? "http://127.0.0.1:50051", app.Environment.Read("HOBRIN_BRIDGE_TOKEN") ?? "");

    void ReadSettings()
    {
        var (arguments, reason) = (App.Arguments, "");
        if (float.TryParse(arguments.Value("--hobrin-command-timeout"), NumberStyles.Float, CultureInfo.InvariantCulture, out var timeout))
        {
            if (float.IsFinite(timeout)) commandTimeout = Math.Clamp(timeout, AgentInputSource.ShortestTimeout, AgentInputSource.LongestTimeout);
            else configurationError = "Movement timeout must be finite.";
        }
        if (double.TryParse(arguments.Value("--hobrin-observation-rate"), NumberStyles.Float, CultureInfo.InvariantCulture, out var rate))
        {
            if (double.IsFinite(rate)) observationRate = Math.Clamp(rate, 1, 60);
            else configurationError = "Observation rate must be finite.";
        }
        try { endpoint = RuntimeOf(App); }
        catch (UriFormatException)
        {
            configurationError = "The HOBRIN Runtime endpoint is not a valid loopback HTTP address.";
        }
        catch (ArgumentException error)
        {
            (configurationError, reason) = (NoRuntime, " " + error.Message);
        }
        // Without a window nobody sees the switch.
        if (Mode == HobrinControlMode.Runtime && configurationError is not null) App.Log.Warning(configurationError + reason);
    }

    void Attach(NetworkCharacter character)
    {
        if (shuttingDown || character == owner) return;
        if (owner is not null) Detach();
        (lastAcceptedSessionId, lastAcceptedDiagnostics) = ("", null);
        owner = character;
        keyboard = character.SceneObject.Get<PlayerInputSource>();
        agent = character.SceneObject.Get<AgentInputSource>() ?? character.SceneObject.Add<AgentInputSource>();
        agent.ConfigureTimeout(commandTimeout);
        ApplyInputMode(force: false);
    }

    void Detach()
    {
        CloseBridge();
        (owner, keyboard, agent) = (null, null, null);
        retryScheduled = false;
    }

    /// A fresh character listens to its keyboard already, or to whom else it was told: only `force` gives it back.
    void ApplyInputMode(bool force)
    {
        if (owner is null) return;
        agent?.Clear();
        var byAgent = Mode == HobrinControlMode.Runtime;
        if (keyboard is not null) keyboard.Enabled = !byAgent;
        if (agent is not null) agent.Enabled = byAgent;
        if (byAgent) owner.SetLocalInputSource(agent);
        else if (force) owner.SetLocalInputSource(keyboard);
    }

    void ShutDown()
    {
        if (shuttingDown) return;
        shuttingDown = true;
        NetworkCharacter.LocalOwnerSpawned -= Attach;
        try { EndReport(); }
        finally
        {
            if (adapter is not null && Mode == HobrinControlMode.Runtime) adapter.LossCounts = true;
            Detach();
        }
    }
}
