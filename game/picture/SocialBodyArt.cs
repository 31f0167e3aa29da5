using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Draws somebody who was killed: lying, in the own cloth, with the own sign. While the fall is shown, the fall stands for it.
public sealed class SocialBodyArt : Component
{
    internal const float MarkSize = 0.28f;
    internal static readonly Vector3 Chest = new(0.13f, -0.1f, -0.001f);

    SocialBody? body;
    SpriteRenderer? view, mark;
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
            (view.Sprite, view.Material, view.Color, view.Order) = (art.folds[^1], art.paletteMaterial, Color.White, -1);
            var figure = view.SceneObject;
            (figure.LocalRotation, figure.LocalScale, figure.LocalPosition) = (Quaternion.Identity, Vector3.One, default);
            mark ??= SocialAvatarArt.Stitch(figure, Chest, MarkSize, 0);
            mark.Sprite = art.identityMarks[Math.Clamp(appliedIndex, 0, art.identityMarks.Length - 1)];
            var dye = new ShaderValues();
            dye.Set("_SkinColor", SocialAvatarArt.Fabric(appliedIndex));
            view.SetValues(dye);
        }
        view.Enabled = mark!.Enabled = !SocialKillPresentation.IsAnimating(body.BodyId);
    }
}
