using Pelmora.Engine;
using Pelmora.Hamlet;

namespace Pelmora;

/// The hamlet from its sides.
static class HamletPages
{
    public static readonly Page[] All = [.. Enumerable.Range(0, 4).Select(side => new Page($"hamlet-{side + 1}", look => new HamletStage(look, side)))];

    sealed class HamletStage : IStage
    {
        readonly MovedTime time = new();

        public HamletStage(Look look, int side)
        {
            App = new(new()
            {
                Arguments = look.Arguments, Environment = new Dictionary<string, string>(), Time = time, Output = TextWriter.Null, Offscreen = !look.InWindow, LeavesWindow = look.InWindow,
            });
            App.Graphics.Paused = true;
            StartScenes.Register(App);
            App.Start("QuarnOrbit");
            Tick(0);
            for (var turn = 0; turn < side; turn++)
            {
                App.Do(() => App.Scenes.First<QuarnOrbitWorld>()!.Turn(2));
                for (var i = 0; i < 100; i++) Tick(0.02);
            }
        }

        public App App { get; }

        public void Tick(double seconds)
        {
            time.Move(seconds);
            App.Tick();
        }

        public void Dispose() => App.Dispose();
    }
}
