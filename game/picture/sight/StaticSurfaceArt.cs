/*
 * Fades in a wall or housing sprite above the fog while the viewer has clear sight of it.
 * Configure or ConfigureHousing chooses the kind. Each late update asks for the strict sight,
 * tests the shape through StaticSurfaceRules with Clear as the probe, and then hands eye, radius
 * and wall ends to the shader.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Drawing;
using Pelmora.Net;

namespace Pelmora.Game;

/// A wall front or a housing once more above the fog, while the viewer looks at it.
public sealed class StaticSurfaceArt : Component
{
    const int Order = 2001;

    readonly ShaderValues values = new();
    Func<float, float, bool> clearQuery = null!;
    SpriteRenderer? view;
    CircleCollider? housing;
    Vector2 start, end, normal, eye;
    bool volume;
    float shown;

    public void Configure(Vector2 frontStart, Vector2 frontEnd, Vector2 frontNormal) => (start, end, normal, volume) = (frontStart, frontEnd, frontNormal, false);
    public void ConfigureHousing(CircleCollider ownHousing) => (housing, volume) = (ownHousing, true);

    public bool Clear(float x, float y) => SocialVisibilitySystem.LineOfSight(eye, new(x, y), volume ? housing : null);

    protected override void OnWake()
    {
        (view, clearQuery) = (SceneObject.Get<SpriteRenderer>(), Clear);
        if (view is not null) (view.Enabled, view.Order) = (false, Order);
        if (!App.HasWindow || SceneObject.GetAbove<NetObject>() is not null) Enabled = false;
    }

    protected override void OnLateUpdate()
    {
        if (view is null) return;
        // TryGet must come first: it writes the eye field, which Clear reads in the tests that
        // follow.
        view.Enabled = PresentationSight.TryGet(out eye, out var radius, out _, strict: true)
            && (volume ? SeesHousing(radius) : StaticSurfaceRules.Segment(eye.X, eye.Y, radius, start.X, start.Y, end.X, end.Y, normal.X, normal.Y, clearQuery));
        if (!view.Enabled)
        {
            // The next sighting fades in from nothing again.
            shown = 0;
            return;
        }
        // It comes as softly as the fog opens around it.
        shown = FogRefreshRules.FinishOpening(1, TemporalFogRules.Step(1, shown, App.Clock.Delta, reset: false));
        view.Color = new(1, 1, 1, shown);
        values.Set("_SurfaceEye", new Vector4(eye, radius, volume ? 0 : 1));
        values.Set("_SurfaceStart", new Vector4(start, 0, 0));
        values.Set("_SurfaceEnd", new Vector4(end, 0, 0));
        view.SetValues(values);
    }

    protected override void OnDisable()
    {
        if (view is not null) view.Enabled = false;
    }

    bool SeesHousing(float radius)
    {
        if (housing is not { ActiveAndEnabled: true } || housing.SceneObject.Get<SocialVisibilityOccluder>() is null) return false;
        var near = housing.ClosestPoint(eye);
        var way = eye - near;
        var length = way.Length();
        // With the eye on the nearest point there is no direction to step in, and the division
        // below would give no finite number.
        if (length < 1e-5f) return false;
        // The nearest point belongs to the housing itself, so the probe steps 0.06 towards the eye
        // to stand just in front of it.
        near += way / length * 0.06f;
        var (low, high) = (view!.Bounds.Min, view.Bounds.Max);
        return Clear(near.X, near.Y) && StaticSurfaceRules.Bounds(eye.X, eye.Y, radius, low.X, low.Y, high.X, high.Y, clearQuery);
    }
}
