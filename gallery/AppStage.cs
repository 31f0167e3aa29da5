using Pelmora.Engine;

namespace Pelmora;

/// One program that needs no other.
class AppStage : IStage
{
    readonly MovedTime time = new();

    public AppStage(Look look, Action<App> register, string scene)
    {
        App = new(new()
        {
            Arguments = look.Arguments, Environment = new Dictionary<string, string>(), Time = time, Output = TextWriter.Null, Offscreen = !look.InWindow, LeavesWindow = look.InWindow,
        });
        App.Graphics.Paused = true;
        register(App);
        App.Start(scene);
    }

    public App App { get; }

    public virtual void Tick(double seconds)
    {
        time.Move(seconds);
        App.Tick();
    }

    public void Dispose() => App.Dispose();
}
