using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// A body in a spectator's view. Who saw the attack also sees the fall.
sealed class BroadcastFallen
{
    readonly SceneObject root;
    readonly SpriteRenderer sprite;
    readonly CrewFigure figure;

    public BroadcastFallen(SceneObject above, AtmosphericArtCatalog art)
    {
        root = above.Scene.Create("Permitted broadcast body", above);
        sprite = root.Add<SpriteRenderer>(drawn => drawn.Order = -1);
        figure = new(art, sprite, CrewFigure.Fallen);
    }

    /// Since when it falls, in real time.
    public double FoldAt { get; set; } = -100;

    public void Show(BroadcastBody now)
    {
        root.Position = new(now.X, now.Y, 0);
        figure.Wear((int)now.CosmeticIndex);
    }

    public void Animate(double now, BroadcastCamera camera)
    {
        var (eye, at) = (new Vector2(camera.X, camera.Y), new Vector2(root.Position.X, root.Position.Y));
        sprite.Enabled = SocialVisibilitySystem.Sees(eye, camera.VisibilityRadius, at);
        figure.Fall(now - FoldAt);
    }

    /// At once: destroying alone would leave it in the picture of this frame.
    public void Remove()
    {
        root.Active = false;
        root.Destroy();
    }
}
