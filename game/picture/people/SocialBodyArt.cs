using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Draws somebody who was killed: lying, in the own cloth, with the own mark. While the fall is shown, the fall stands for it.
public sealed class SocialBodyArt : Component
{
    SocialBody? body;
    SpriteRenderer? view;
    CrewFigure? fallen;
    string applied = "";
    int appliedIndex = -1;

    protected override void OnWake()
    {
        (body, view) = (SceneObject.Get<SocialBody>(), SceneObject.GetBelow<SpriteRenderer>());
        OnLateUpdate(); // the first one comes after the first picture
    }

    protected override void OnLateUpdate()
    {
        if (body is not { IsSpawned: true } || view is null || AtmosphericArtCatalog.Load() is not { } art) return;
        if (body.VictimId != applied || body.CosmeticIndex != appliedIndex)
        {
            (applied, appliedIndex) = (body.VictimId, body.CosmeticIndex);
            (view.Sprite, view.Color, view.Order) = (art.folds[^1], Color.White, -1);
            var figure = view.SceneObject;
            (figure.LocalRotation, figure.LocalScale, figure.LocalPosition) = (Quaternion.Identity, Vector3.One, default);
            (fallen ??= new(art, view, CrewFigure.Fallen)).Wear(appliedIndex);
        }
        view.Enabled = fallen!.Mark.Enabled = !SocialKillPresentation.IsAnimating(body.BodyId);
    }
}
