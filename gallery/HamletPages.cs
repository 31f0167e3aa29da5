/*
 * Builds four pages of one scene, turned by 0, 2, 4 and 6, each run for 150 frames of 0.02
 * seconds, three seconds in all, before it is handed out.
 */
using Pelmora.Hamlet;

namespace Pelmora;

/// The hamlet from its sides.
static class HamletPages
{
    public static readonly Page[] All = [.. Enumerable.Range(0, 4).Select(side => new Page($"hamlet-{side + 1}", look =>
    {
        var stage = new AppStage(look, StartScenes.Register, "QuarnOrbit");
        stage.Tick(0);
        stage.App.Do(() => stage.App.Scenes.First<QuarnOrbitWorld>()!.Turn(side * 2));
        for (var i = 0; i < 150; i++) stage.Tick(0.02);
        return stage;
    }))];
}
