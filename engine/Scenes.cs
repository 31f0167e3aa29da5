using Pelmora.Engine.Drawing;

namespace Pelmora.Engine;

/// The scenes of an App. A scene is a method that builds it, known by its name.
/// A load on top happens at once; whatever takes a scene away waits for the end of the frame.
public sealed class Scenes
{
    readonly App app;
    readonly Dictionary<string, Action<Scene>> builders = new(StringComparer.Ordinal);
    readonly List<Scene> open = [];
    readonly List<Action> atFrameEnd = [];
    readonly List<Component> built = [];
    readonly List<SceneObject> activated = [];
    readonly List<Component> starting = [];
    readonly Schedule[] schedules;
    readonly Schedule fixedSteps, updates, lateUpdates, gui, focus, quit;
    int building;
    long created;
    bool hasFocus = true;
    GuiPainter? painter;

    internal Scenes(App app)
    {
        this.app = app;
        Lasting = new Scene(app, "");
        schedules =
        [
            fixedSteps = new(Callbacks.FixedStep, static component => component.OnFixedStep(), app.Log),
            updates = new(Callbacks.Update, static component => component.OnUpdate(), app.Log),
            lateUpdates = new(Callbacks.LateUpdate, static component => component.OnLateUpdate(), app.Log),
            gui = new(Callbacks.Gui, component => { painter!.Reset(); component.OnGui(painter); }, app.Log),
            focus = new(Callbacks.Focus, component => component.OnFocus(hasFocus), app.Log),
            quit = new(Callbacks.Quit, static component => component.OnQuit(), app.Log),
        ];
    }

    /// The scene loaded last on its own; new objects of scene-less code go there.
    public Scene? Active { get; private set; }

    /// In the order of their loading.
    public IReadOnlyList<Scene> Open => open;

    /// Holds what survives loads.
    public Scene Lasting { get; }

    /// Each loaded scene, and whether it came on top of others.
    public event Action<Scene, bool>? Loaded;

    internal bool Building => building > 0;

    public void Register(string name, Action<Scene> build) => builders[name] = build;
    public bool Knows(string name) => builders.ContainsKey(name);

    /// All that can be loaded, in the order of their registration.
    public IEnumerable<string> Names => builders.Keys;

    /// Says whether there is such a scene; without it nothing changes.
    public bool Load(string name, bool onTop = false)
    {
        if (!builders.ContainsKey(name)) return false;
        if (onTop || open.Count == 0) Make(name, onTop);
        else atFrameEnd.Add(() => { while (open.Count > 0) TakeAway(open[^1]); Make(name, false); });
        return true;
    }

    public void Unload(Scene scene) => atFrameEnd.Add(() => TakeAway(scene));

    /// Takes the scene away and builds it again by its name.
    public void Reload(Scene scene) => atFrameEnd.Add(() =>
    {
        if (!scene.Loaded) return;
        var onTop = Active != scene;
        TakeAway(scene);
        Make(scene.Name, onTop);
    });

    /// The first component of this type on an active object, in order of scene load, then depth first.
    public T? First<T>() where T : class
    {
        if (FirstIn<T>(Lasting.Roots) is { } lasting) return lasting;
        foreach (var scene in open)
            if (FirstIn<T>(scene.Roots) is { } found) return found;
        return null;
    }

    /// All components of this type on active objects, in the same order.
    public List<T> All<T>() where T : class
    {
        var found = new List<T>();
        All(found);
        return found;
    }

    public void All<T>(List<T> into) where T : class
    {
        AllIn(Lasting.Roots, into);
        foreach (var scene in open) AllIn(scene.Roots, into);
    }

    /// Gives the place of the first component that this builder makes; builders may call each other.
    internal int BeginBuilding()
    {
        building++;
        return built.Count;
    }

    internal void EndBuilding(int first, bool complete)
    {
        if (!complete)
        {
            foreach (var component in built[first..]) component.Remove();
            built.RemoveRange(first, built.Count - first);
        }
        if (--building > 0) return;
        var (made, changed) = (built.ToArray(), activated.ToArray());
        built.Clear();
        activated.Clear();
        foreach (var component in made) component.Wake();
        foreach (var component in made) component.Settle();
        foreach (var thing in changed) thing.SettleTree();
    }

    /// What sleeps below this object wakes after all that is being built.
    internal void WakeLater(SceneObject thing) => activated.Add(thing);

    internal void Added(Component component)
    {
        component.Number = ++created;
        if (Building) { built.Add(component); return; }
        component.Wake();
        component.Settle();
    }

    internal void Enlist(Component component)
    {
        foreach (var schedule in schedules) schedule.Join(component);
        if (!component.Started) starting.Add(component);
    }

    internal void Dismiss(Component component)
    {
        foreach (var schedule in schedules) schedule.Leave(component);
    }

    internal void Doom(SceneObject doomed) => atFrameEnd.Add(doomed.End);
    internal void Doom(Component doomed) => atFrameEnd.Add(doomed.Remove);

    internal void FixedStep() => fixedSteps.Run();

    internal void Update()
    {
        for (var i = 0; i < starting.Count; i++) starting[i].Start();
        starting.Clear();
        updates.Run();
    }

    internal void LateUpdate() => lateUpdates.Run();

    internal void PaintGui(GuiPainter with)
    {
        painter = with;
        gui.Run();
    }

    internal void TellFocus(bool has)
    {
        hasFocus = has;
        focus.Run();
    }

    internal void TellQuit() => quit.Run();

    /// What is destroyed or loaded while this runs has its turn, too, in the same frame.
    internal void EndFrame()
    {
        for (var i = 0; i < atFrameEnd.Count; i++)
        {
            try { atFrameEnd[i](); }
            catch (Exception error) { app.Log.Exception(error); }
        }
        atFrameEnd.Clear();
        foreach (var schedule in schedules) schedule.Settle();
    }

    internal void TakeAllAway()
    {
        EndFrame();
        while (open.Count > 0) TakeAway(open[^1]);
        TakeAway(Lasting);
    }

    void Make(string name, bool onTop)
    {
        var scene = new Scene(app, name);
        open.Add(scene);
        if (!onTop || Active is null) Active = scene;
        try { scene.Build(made => { builders[name](made); return made; }); }
        catch
        {
            TakeAway(scene);
            throw;
        }
        app.Log.Tell(Loaded, listener => listener(scene, onTop));
    }

    void TakeAway(Scene scene)
    {
        if (!scene.Loaded) return;
        while (scene.Roots.Count > 0) scene.Roots[^1].End();
        scene.Loaded = false;
        open.Remove(scene);
        if (Active == scene) Active = open.Count > 0 ? open[0] : null;
    }

    static T? FirstIn<T>(IReadOnlyList<SceneObject> objects) where T : class
    {
        for (var i = 0; i < objects.Count; i++)
        {
            if (!objects[i].ActiveInTree) continue;
            if ((objects[i].Get<T>() ?? FirstIn<T>(objects[i].Children)) is { } found) return found;
        }
        return null;
    }

    static void AllIn<T>(IReadOnlyList<SceneObject> objects, List<T> into) where T : class
    {
        for (var i = 0; i < objects.Count; i++)
        {
            if (!objects[i].ActiveInTree) continue;
            var components = objects[i].Components;
            for (var c = 0; c < components.Count; c++)
                if (components[c] is T found && components[c].Exists) into.Add(found);
            AllIn(objects[i].Children, into);
        }
    }
}
