using System.Numerics;

namespace Pelmora.Engine.Drawing;

/// Something that cameras draw where its object stands: by order, then by creation.
public abstract class Renderer : Component
{
    ShaderValues? own;
    int placedAt = -1, placedForm;
    Box bounds;

    /// Shared with others; without one the plain sprite material is used.
    public Material? Material { get; set; }

    /// Higher orders cover lower ones.
    public int Order { get; set; }

    /// The space it takes up in the world.
    public Box Bounds
    {
        get
        {
            if (placedAt == SceneObject.Moves && placedForm == Form) return bounds;
            (placedAt, placedForm) = (SceneObject.Moves, Form);
            return bounds = Place(SceneObject.World);
        }
    }

    internal ShaderValues? Own => own is { Empty: false } ? own : null;
    internal int ListedAt { get; set; } = -1;

    /// Replaces all own values; nothing takes them away.
    public void SetValues(ShaderValues? from)
    {
        if (from is null or { Empty: true }) own?.Clear();
        else (own ??= new()).CopyFrom(from);
    }

    /// Copies the own values, so that some can be changed and the others kept.
    public void ReadValues(ShaderValues into)
    {
        if (own is null) into.Clear();
        else into.CopyFrom(own);
    }

    protected internal override void OnEnable() => App.Graphics.Show(this);
    protected internal override void OnDisable() => App.Graphics.Hide(this);

    /// Another number whenever what is drawn has another shape.
    private protected abstract int Form { get; }

    /// Computes what depends on the place; the result is kept until the object moves or its form changes.
    private protected abstract Box Place(in Matrix4x4 world);
}
