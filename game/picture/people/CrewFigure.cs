using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// The drawing of somebody in a social match, in the dress that the others know: whoever shows one of the crew, upright or fallen, dresses it here.
sealed class CrewFigure
{
    /// Where the mark is worn, from the pivot of the drawing, and how large.
    public static readonly (Vector2 At, float Size) Upright = (new(0, 0.39f), 0.45f), Fallen = (new(0.13f, -0.1f), 0.28f);

    /// A fall: so long it takes, and from here on its second drawing and the lying one are shown.
    public const double FallSeconds = 0.64;
    const double Sinks = 0.16, Lies = 0.36;

    readonly AtmosphericArtCatalog art;
    readonly SpriteRenderer drawing;
    readonly ShaderValues values = new();

    /// The mark is a part of the figure that wears it: so nobody's mark shows through somebody in front.
    public CrewFigure(AtmosphericArtCatalog art, SpriteRenderer drawing, (Vector2 At, float Size) chest)
    {
        (this.art, this.drawing) = (art, drawing);
        drawing.Material = art.paletteMaterial;
        var mark = drawing.SceneObject.Scene.Create("Cosmetic Stitch", drawing.SceneObject);
        (mark.LocalPosition, mark.LocalScale) = (new(chest.At, -0.001f), new(chest.Size, chest.Size, 1));
        Mark = mark.Add<SpriteRenderer>(drawn => drawn.Order = drawing.Order + 1);
    }

    public SpriteRenderer Mark { get; }

    /// Who turns his back shows no mark.
    public static bool ShowsChest(FacingDirection facing) => facing is not (FacingDirection.UpRight or FacingDirection.Up or FacingDirection.UpLeft);

    public void Wear(int cosmeticIndex)
    {
        Mark.Sprite = art.identityMarks[Math.Clamp(cosmeticIndex, 0, art.identityMarks.Length - 1)];
        drawing.ReadValues(values);
        values.Set("_SkinColor", SocialAvatarArt.Fabric(cosmeticIndex));
        values.Set("_HatColor", SocialAvatarArt.Hat(cosmeticIndex));
        drawing.SetValues(values);
    }

    /// Shows the fall so many seconds after its beginning. Before that, after it and without motion he lies there.
    public void Fall(double age)
    {
        var falls = age is >= 0 and < FallSeconds && !PelmoraUI.ReducedMotion;
        var lies = !falls || age >= Lies;
        drawing.Sprite = art.folds[lies ? 2 : age >= Sinks ? 1 : 0];
        Mark.Enabled = drawing.Enabled && lies;
        drawing.SceneObject.LocalScale = new(falls ? 1 + 0.025f * MathF.Sin(MathF.PI * (float)(age / FallSeconds)) : 1);
    }
}
