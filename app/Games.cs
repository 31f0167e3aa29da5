using Pelmora.Engine;

namespace Pelmora;

/// What this program holds, and which scene it begins with.
static class Games
{
    const string Village = "QuarnFlatVillage";

    public static void Register(App app)
    {
        // Nothing at all: what the engine costs by itself.
        app.Scenes.Register("Empty", static _ => { });
        Game.StartScenes.Register(app);
        Pelmora.Village.StartScenes.Register(app);
        Pelmora.Hamlet.StartScenes.Register(app);
    }

    public static string StartScene(App app) =>
        app.Arguments.Value("--scene") ?? (app.Arguments.Words.Any(IsOfVillage) ? Village : Game.StartScenes.For(app));

    static bool IsOfVillage(string word) =>
        word.StartsWith("--quarn-", StringComparison.Ordinal) || word.StartsWith("-quarn-", StringComparison.Ordinal);
}
