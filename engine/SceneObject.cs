using System.Numerics;

namespace Pelmora.Engine;

/// A named thing with a place in a scene, which its components bring to life.
public sealed class SceneObject
{
    readonly List<Component> components = [];
    readonly List<SceneObject> children = [];
    bool active = true;
    Vector3 localPosition;
    Quaternion localRotation = Quaternion.Identity;
    Vector3 localScale = Vector3.One;
    Matrix4x4 world = Matrix4x4.Identity;
    bool worldIsOld;

    internal SceneObject(Scene scene, string name, SceneObject? parent)
    {
        Scene = parent?.Scene ?? scene;
        if (!Scene.Loaded || parent is { Exists: false }) throw new InvalidOperationException($"{name} has no place: {(parent is null ? "its scene" : parent.Name)} is gone.");
        Name = name;
        Parent = parent;
        ActiveInTree = parent?.ActiveInTree ?? true;
        worldIsOld = parent is not null;
        if (parent is null) scene.Take(this);
        else parent.children.Add(this);
    }

    public string Name { get; set; }
    public Scene Scene { get; }
    public IReadOnlyList<SceneObject> Children => children;
    public IReadOnlyList<Component> Components => components;

    /// False as soon as the object has been destroyed, through every reference.
    public bool Exists { get; private set; } = true;

    /// The object itself; `ActiveInTree` asks its parents, too.
    public bool Active
    {
        get => active;
        set
        {
            if (active == value) return;
            active = value;
            SettleTree();
        }
    }

    public bool ActiveInTree { get; private set; }

    public SceneObject? Parent { get; }

    public Vector3 LocalPosition { get => localPosition; set { localPosition = value; WorldMoved(); } }
    public Quaternion LocalRotation { get => localRotation; set { localRotation = value; WorldMoved(); } }
    public Vector3 LocalScale { get => localScale; set { localScale = value; WorldMoved(); } }

    public Vector3 Position
    {
        get => Parent is null ? localPosition : World.Translation;
        set
        {
            if (Parent is null) LocalPosition = value;
            else if (Matrix4x4.Invert(Parent.World, out var inverse)) LocalPosition = Vector3.Transform(value, inverse);
        }
    }

    public Quaternion Rotation
    {
        get => Parent is null ? localRotation : Parent.Rotation * localRotation;
        set => LocalRotation = Parent is null ? value : Quaternion.Inverse(Parent.Rotation) * value;
    }

    /// From local to world coordinates.
    public Matrix4x4 World
    {
        get
        {
            if (!worldIsOld) return world;
            world = Matrix4x4.CreateScale(localScale) * Matrix4x4.CreateFromQuaternion(localRotation) * Matrix4x4.CreateTranslation(localPosition);
            if (Parent is not null) world *= Parent.World;
            worldIsOld = false;
            return world;
        }
    }

    /// Grows whenever the object moves in the world: what is computed from its place can be kept until then.
    public int Moves { get; private set; }

    internal event Action? Moved;

    /// `prepare` gives the component its values before it wakes.
    public T Add<T>(Action<T>? prepare = null) where T : Component, new()
    {
        if (!Exists) throw new InvalidOperationException($"{Name} has been destroyed.");
        var component = new T { SceneObject = this };
        prepare?.Invoke(component);
        components.Add(component);
        Scene.App.Scenes.Added(component);
        return component;
    }

    /// The first component of this type on the object itself.
    public T? Get<T>() where T : class
    {
        foreach (var component in components)
            if (component is T found && component.Exists) return found;
        return null;
    }

    /// On the object itself or the nearest parent that has one.
    public T? GetAbove<T>() where T : class
    {
        for (var at = this; at is not null; at = at.Parent)
            if (at.Get<T>() is { } found) return found;
        return null;
    }

    /// On the object itself or below it, depth first, inactive ones too.
    public T? GetBelow<T>() where T : class
    {
        if (Get<T>() is { } here) return here;
        foreach (var child in children)
            if (child.GetBelow<T>() is { } found) return found;
        return null;
    }

    public void GetAllBelow<T>(List<T> into) where T : class
    {
        foreach (var component in components)
            if (component is T found && component.Exists) into.Add(found);
        foreach (var child in children) child.GetAllBelow(into);
    }

    /// A child by name or by path ("Water meadow/Reeve's bridge"), an inactive one too.
    public SceneObject? Child(string path)
    {
        foreach (var child in children)
        {
            if (child.Name == path) return child;
            if (path.Length > child.Name.Length && path[child.Name.Length] == '/' && path.StartsWith(child.Name, StringComparison.Ordinal)
                && child.Child(path[(child.Name.Length + 1)..]) is { } found) return found;
        }
        return null;
    }

    /// Takes effect at the end of the frame; until then the object exists and is found.
    public void Destroy() => Scene.App.Scenes.Doom(this);

    internal void Forget(Component component) => components.Remove(component);

    internal void End()
    {
        if (!Exists) return;
        Active = false;
        EndTree();
        Parent?.children.Remove(this);
    }

    void EndTree()
    {
        EndChildren();
        for (var i = components.Count - 1; i >= 0; i--) components[i].End();
        // Who was made below it meanwhile goes with it.
        EndChildren();
        Exists = false;
        if (Parent is null) Scene.Drop(this);
    }

    void EndChildren()
    {
        for (var i = children.Count - 1; i >= 0; i--) children[i].EndTree();
    }

    void WorldMoved()
    {
        worldIsOld = true;
        Moves++;
        Moved?.Invoke();
        foreach (var child in children) child.WorldMoved();
    }

    /// All components wake before the first is enabled, so that neighbours find each other awake.
    internal void SettleTree()
    {
        if (!Exists) return;
        MarkActive(Parent is null || Parent.ActiveInTree);
        if (!Scene.App.Scenes.Building) WakeTree();
        else if (ActiveInTree) Scene.App.Scenes.WakeLater(this);
        EnableTree();
    }

    void MarkActive(bool above)
    {
        var now = above && active;
        if (now == ActiveInTree) return;
        ActiveInTree = now;
        foreach (var child in children) child.MarkActive(now);
    }

    void WakeTree()
    {
        for (var i = 0; i < components.Count; i++) components[i].Wake();
        for (var i = 0; i < children.Count; i++) children[i].WakeTree();
    }

    void EnableTree()
    {
        for (var i = 0; i < components.Count; i++)
        {
            if (!ActiveInTree) Scene.App.Routines.StopOf(components[i]);
            components[i].Settle();
        }
        for (var i = 0; i < children.Count; i++) children[i].EnableTree();
    }
}
