namespace Pelmora.Village;

/// Places, poses and dresses the figures that the rules move. This one remembers what stands where, which is all that
/// a room server needs; `DrawnFigures` also makes it look right.
public class VillageFigures(VillageView view, SceneObject renderedVillage)
{
    public readonly SceneObject renderedVillage = renderedVillage;

    protected VillageView View => view;

    public SpriteRenderer Place(string title, Sprite sprite, Vector2 pixel, int order)
    {
        var figure = renderedVillage.Scene.Create(title, renderedVillage);
        figure.LocalPosition = view.World(pixel);
        var ink = figure.Add<SpriteRenderer>(renderer => renderer.Order = order);
        SetDrawing(ink, sprite);
        return ink;
    }

    /// Stands a figure on a point of the map, `lift` pixels up on the screen.
    public void PoseFigure(SpriteRenderer ink, Vector2 groundPoint, float lift = 0, int bias = 0)
    {
        var depth = view.ViewDepth(groundPoint, bias);
        ink.SceneObject.LocalPosition = view.World(groundPoint + view.FromScreen(new(0, -lift))) + VillageView.DepthOffset(depth);
        ink.SceneObject.LocalRotation = view.upright;
        ink.Order = depth;
    }

    public virtual void SetDrawing(SpriteRenderer renderer, Sprite sprite) => renderer.Sprite = sprite;

    /// Lets a solid thing stand in place of its drawing, where the view has such.
    public virtual bool AttachGeometry(SpriteRenderer drawing, bool mirror) => false;

    /// The view has turned round what is solid.
    public virtual void TurnGeometry() { }

    /// From now on everything is drawn with this shader.
    public virtual void UseShader(Shader shader) { }

    /// A soft ring of light on a drawing, `above` its foot; nobody needs it where nothing is seen.
    public virtual SpriteRenderer? PlaceGlow(SpriteRenderer on, Vector2 above, int radius) => null;

    /// What shows this picture glows in the dark.
    public virtual void LetShine(Texture sheet) { }

    /// What shows this picture fades without taking on the colour of the air.
    public virtual void KeepColour(Texture sheet) { }

    /// What shows this picture is a flame.
    public virtual void LetBurn(Texture sheet) { }

    /// Chooses what the shaders compute in this picture.
    public virtual void ChooseInk(float darkness) { }

    /// Whether anything that lets people show through stands before a figure.
    public virtual bool Covered(SpriteRenderer figure) => false;

    /// Tells the shaders how the watched figure looks now, and one that lies hurt, so that both show through what covers them.
    public virtual void TrackTravellerInk(SpriteRenderer watched, SpriteRenderer? hurt) { }
}
