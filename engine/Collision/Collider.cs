using System.Numerics;

namespace Pelmora.Engine.Collision;

/// A shape at the place of its object. It can be asked about itself also while it is off and no query meets it.
public abstract class Collider : Component
{
    readonly Outline outline = new();
    int seenMoves = -1;

    /// Blocks nothing and is met by no query.
    public bool IsTrigger { get; set; }

    /// The App's own unless another is given before the component wakes.
    public CollisionWorld World { get => field ??= App.Collision; set; }

    /// In the world, right after every move of the object.
    public Area Bounds => Outline.Bounds;

    /// The body that moves this collider: on its object or the nearest parent that has one.
    public Body? Body => SceneObject.GetAbove<Body>();

    public bool Contains(Vector2 point) => Outline.Contains(point);

    /// The point itself when it lies inside.
    public Vector2 ClosestPoint(Vector2 point) => Outline.ClosestPoint(point);

    internal Outline Outline
    {
        get
        {
            if (seenMoves == SceneObject.Moves) return outline;
            seenMoves = SceneObject.Moves;
            Shape(outline);
            return outline;
        }
    }

    internal bool Joined { get; private set; }

    /// The world knows that it must look at this collider again.
    internal bool Awaited { get; set; }

    /// The bounds under which the world holds this collider.
    internal Area Placed { get; set; }

    /// The last search that came by.
    internal int Query { get; set; }

    protected internal override void OnEnable()
    {
        Joined = true;
        World.Join(this);
        SceneObject.Moved += Await;
    }

    protected internal override void OnDisable()
    {
        SceneObject.Moved -= Await;
        World.Leave(this);
        Joined = false;
    }

    /// Writes the shape in world coordinates.
    private protected abstract void Shape(Outline outline);

    /// To be called when a value that makes the shape has changed.
    private protected void Change()
    {
        seenMoves = -1;
        if (Joined) Await();
    }

    private protected Vector2 ToWorld(Vector2 local) => World.Flat(Vector3.Transform(World.Deep(local), SceneObject.World));

    /// How much larger the object stands in the world than its own units, along each axis.
    private protected Vector2 Scale
    {
        get
        {
            var world = SceneObject.World;
            return new(Vector3.TransformNormal(World.Deep(Vector2.UnitX), world).Length(), Vector3.TransformNormal(World.Deep(Vector2.UnitY), world).Length());
        }
    }

    void Await()
    {
        if (Awaited) return;
        Awaited = true;
        World.HasMoved(this);
    }
}
