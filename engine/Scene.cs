namespace Pelmora.Engine;

/// Objects that are loaded and taken away together.
public sealed class Scene
{
    readonly List<SceneObject> roots = [];
    readonly double loadedAt;

    internal Scene(App app, string name)
    {
        App = app;
        Name = name;
        loadedAt = app.Clock.FrameTime;
    }

    public App App { get; }
    public string Name { get; }
    public IReadOnlyList<SceneObject> Roots => roots;

    /// False as soon as the scene has been taken away.
    public bool Loaded { get; internal set; } = true;

    /// Seconds since this scene was loaded; stays the same within a frame.
    public double Time => App.Clock.FrameTime - loadedAt;

    public SceneObject Create(string name, SceneObject? parent = null) => new(this, name, parent);

    /// While `make` runs nothing wakes: authored values and neighbours are complete when the first component does.
    /// When it fails, none of the components that it made exist.
    public T Build<T>(Func<Scene, T> make)
    {
        var first = App.Scenes.BeginBuilding();
        var complete = false;
        try
        {
            var made = make(this);
            complete = true;
            return made;
        }
        finally { App.Scenes.EndBuilding(first, complete); }
    }

    internal void Take(SceneObject root) => roots.Add(root);
    internal void Drop(SceneObject root) => roots.Remove(root);
}
