using Pelmora.Engine;

namespace Pelmora;

/// What this program holds, and which scene a role begins with.
static class Games
{
    public static void Register(App app)
    {
        // Nothing at all: what the engine costs by itself.
        app.Scenes.Register("Empty", static _ => { });
    }

    public static string StartScene(Arguments arguments) =>
        arguments.Value("--scene")
        ?? (arguments.Words.Any(IsOfVillage) ? "QuarnFlatVillage"
            : arguments.Has("--dedicated-server") ? "MatchServer"
            : "Lobby");

    static bool IsOfVillage(string word) =>
        word.StartsWith("--quarn-", StringComparison.Ordinal) || word.StartsWith("-quarn-", StringComparison.Ordinal);
}
