using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// A body in a spectator's view. Who saw the attack also sees the fall.
sealed class BroadcastFallen
{
    const double FallSeconds = 0.64, SecondStage = 0.16, Lying = 0.36;

    readonly SceneObject root;
    readonly SpriteRenderer sprite, mark;
    readonly AtmosphericArtCatalog art;
    readonly ShaderValues dye = new();

    public BroadcastFallen(SceneObject above, AtmosphericArtCatalog art)
    {
        this.art = art;
        root = above.Scene.Create("Permitted broadcast body", above);
        sprite = root.Add<SpriteRenderer>(drawn => (drawn.Sprite, drawn.Material, drawn.Order) = (art.folds[^1], art.paletteMaterial, -1));
        mark = SocialAvatarArt.Stitch(root, SocialBodyArt.Chest, SocialBodyArt.MarkSize, 0);
    }

    /// Since when it falls, in real time.
    public double FoldAt { get; set; } = -100;

    public void Show(BroadcastBody now)
    {
        root.Position = new(now.X, now.Y, 0);
        mark.Sprite = art.identityMarks[now.CosmeticIndex];
        dye.Set("_SkinColor", SocialAvatarArt.Fabric((int)now.CosmeticIndex));
        sprite.SetValues(dye);
    }

    public void Animate(double now, BroadcastCamera camera)
    {
        var (eye, at) = (new Vector2(camera.X, camera.Y), new Vector2(root.Position.X, root.Position.Y));
        var seen = Vector2.Distance(eye, at) <= camera.VisibilityRadius && Sight.LineOfSight(eye, at);
        var age = now - FoldAt;
        var falls = age is >= 0 and < FallSeconds && !PelmoraUI.ReducedMotion;
        sprite.Enabled = seen;
        sprite.Sprite = art.folds[!falls || age >= Lying ? 2 : age >= SecondStage ? 1 : 0];
        mark.Enabled = seen && (!falls || age >= Lying);
        root.LocalScale = new(falls ? 1 + 0.025f * MathF.Sin(MathF.PI * (float)(age / FallSeconds)) : 1);
    }

    /// At once: destroying alone would leave it in the picture of this frame.
    public void Remove()
    {
        root.Active = false;
        root.Destroy();
    }
}
