using Pelmora.Engine.Ui;

namespace Pelmora;

/// One picture of the gallery: its name, and how what it shows comes about. Its stage is built when somebody turns to it.
sealed record Page(string Name, Func<Look, IStage> Open)
{
    /// Every screen of the games.
    public static readonly Page[] Screens = [.. LobbyPages.All, .. SocialPages.All, .. SandboxPages.All, .. VillagePages.All, .. HamletPages.All, new("controls", look => new PanelStage(look, Controls.Build))];

    /// Then all drawings.
    public static List<Page> All => field ??= [.. Screens, .. DrawingPages.All()];
}
