namespace Pelmora.Match;

/// Where the lobby service is and which versions this program speaks. There is one for each App: `App.State<LobbyClientSettings>()`.
public sealed class LobbyClientSettings
{
    public string apiBaseUrl = "http://127.0.0.1:5080";
    public string gameVersion = typeof(LobbyClientSettings).Assembly.GetName().Version!.ToString(3);
    public string protocolVersion = "4";

    /// For sandbox matches; every other mode has its own.
    public string gameplayScene = Rules.GameMode.Sandbox.Scene;

    /// Seconds between two looks at the room list.
    public double refreshInterval = 4;
}
