using Pelmora.Engine.Drawing;

namespace Pelmora.Engine;

/// A piece of behaviour on a scene object. The engine calls only the callbacks that a type overrides;
/// one that fails is logged and ends only that call.
public abstract class Component
{
    bool enabled = true;
    bool woken, ending;

    protected Component() => ComponentKind = ComponentKind.Of(GetType());

    public SceneObject SceneObject { get; internal set; } = null!;
    public Scene Scene => SceneObject.Scene;
    public App App => SceneObject.Scene.App;

    /// False as soon as the component or its object has been destroyed, through every reference.
    public bool Exists { get; private set; } = true;

    /// While off there is no fixed step, update or late update; methods, events and network calls go on working.
    public bool Enabled
    {
        get => enabled;
        set
        {
            enabled = value;
            if (woken) Settle();
        }
    }

    public bool ActiveAndEnabled => !ending && enabled && SceneObject.ActiveInTree;

    internal ComponentKind ComponentKind { get; }
    internal Callbacks Listed { get; set; }
    internal long Number { get; set; }
    internal bool Running { get; private set; }
    internal bool Started { get; private set; }

    /// Runs at once up to the first wait. It ends with this component, or when the object is deactivated.
    public Routine StartRoutine(IEnumerator<IWait> steps)
    {
        if (ending || !SceneObject.ActiveInTree) throw new InvalidOperationException($"{SceneObject.Name} is not active: it runs no routine.");
        return App.Routines.Start(this, steps);
    }

    /// Takes effect at the end of the frame; until then the component exists and is found.
    public void Destroy() => App.Scenes.Doom(this);

    protected internal virtual void OnWake() { }
    protected internal virtual void OnEnable() { }
    protected internal virtual void OnStart() { }
    protected internal virtual void OnFixedStep() { }
    protected internal virtual void OnUpdate() { }
    protected internal virtual void OnLateUpdate() { }
    protected internal virtual void OnGui(GuiPainter painter) { }
    protected internal virtual void OnDisable() { }
    protected internal virtual void OnDestroy() { }
    protected internal virtual void OnFocus(bool has) { }
    protected internal virtual void OnQuit() { }

    internal void Wake()
    {
        if (woken || ending || !SceneObject.ActiveInTree) return;
        woken = true;
        Try(static component => component.OnWake());
    }

    /// Brings the callbacks in line with what the component and its object now are.
    internal void Settle()
    {
        var should = woken && ActiveAndEnabled;
        if (should == Running) return;
        Running = should;
        if (should)
        {
            App.Scenes.Enlist(this);
            Try(static component => component.OnEnable());
        }
        else
        {
            App.Scenes.Dismiss(this);
            Try(static component => component.OnDisable());
        }
    }

    internal void Start()
    {
        if (Started || !Running) return;
        Started = true;
        Try(static component => component.OnStart());
    }

    internal void Remove()
    {
        End();
        SceneObject.Forget(this);
    }

    internal void End()
    {
        if (ending) return;
        ending = true;
        Settle();
        App.Routines.StopOf(this);
        if (woken) Try(static component => component.OnDestroy());
        Exists = false;
    }

    void Try(Action<Component> call)
    {
        try { call(this); }
        catch (Exception error) { App.Log.Exception(error); }
    }
}
