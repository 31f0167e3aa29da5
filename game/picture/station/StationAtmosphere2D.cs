using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// The sky below the station, the ten lamps in its floors, and the one value that turns all of it from calm to emergency.
[Priority(40)]
public sealed class StationAtmosphere2D : Component
{
    public const string Active = "_HobrinStationActive", Emergency = "_HobrinStationEmergency", Clock = "_HobrinStationTime";

    static readonly Vector2[] lights =
        [new(-2.35f, -0.45f), new(2.22f, 0.25f), new(-1.2f, -6.9f), new(0.9f, -8.75f), new(5.65f, 4.25f), new(7.3f, 3), new(4.5f, -6.6f), new(6.15f, -7.65f), new(6.44f, 0.8f), new(3.8f, -4.33f)];

    readonly MeshRenderer[] lamps = new MeshRenderer[lights.Length];
    readonly Mesh quad = new()
    {
        Name = "Static Station Atmosphere Quad",
        Positions = [new(-0.5f, -0.5f, 0), new(0.5f, -0.5f, 0), new(0.5f, 0.5f, 0), new(-0.5f, 0.5f, 0)],
        Texture0 = [default, new(1, 0, 0, 0), new(1, 1, 0, 0), new(0, 1, 0, 0)],
        Indices = [0, 1, 2, 0, 2, 3],
    };
    double animationTime;
    float emergency;
    bool available, shownLamps;
    StationAtmosphereScope lastScope;

    protected override void OnWake()
    {
        var (sky, glow) = (App.Resources.Load<Material>("Art/StationBackdrop"), App.Resources.Load<Material>("Art/StationGlow"));
        if (!App.HasWindow || sky is not { Supported: true } || glow is not { Supported: true })
        {
            Enabled = false;
            return;
        }
        quad.Upload();
        Spread("Quiet Orbital Backdrop", new(2.55f, -2.925f), new(128), sky, -200);
        for (var i = 0; i < lights.Length; i++)
        {
            lamps[i] = Spread($"Static Service Lamp {i + 1}", lights[i], new(1.5f, 1.25f), glow, -60);
            lamps[i].Enabled = false;
        }
        available = true;
    }

    protected override void OnEnable()
    {
        if (available) App.Graphics.Globals.Set(Active, 1);
    }

    protected override void OnUpdate()
    {
        var (scope, alarm) = PresentationSight.TryGet(out _, out _, out var epoch, strict: true) ? Seen(epoch) : default;
        var permitted = scope.Valid;
        emergency = StationAtmosphereRules.EmergencyEnvelope(emergency, permitted, alarm, App.Clock.Delta, reset: !scope.Matches(lastScope));
        lastScope = permitted ? scope : default;
        App.Graphics.Globals.Set(Emergency, emergency);
        if (!PelmoraUI.ReducedMotion) animationTime += Math.Clamp(App.Clock.Delta, 0, 0.1);
        App.Graphics.Globals.Set(Clock, (float)animationTime);
        Light(permitted);
    }

    protected override void OnDisable()
    {
        if (!available) return;
        foreach (var name in (ReadOnlySpan<string>)[Active, Emergency, Clock]) App.Graphics.Globals.Set(name, 0);
        (emergency, lastScope) = (0, default);
        Light(false);
    }

    protected override void OnDestroy() => quad.Dispose();

    /// Which view the viewer has, and whether life support has failed in it.
    static (StationAtmosphereScope Scope, bool Alarm) Seen(ulong epoch) =>
        PresentationSight.Observer ? SeenBySpectator(epoch) : SeenByPlayer(epoch);

    static (StationAtmosphereScope Scope, bool Alarm) SeenBySpectator(ulong epoch)
    {
        if (BroadcastViewPresenter.Current?.Applied is not { } view) return default;
        var watched = view.Scope;
        var scope = new StationAtmosphereScope(watched.MatchId, watched.ConnectionGeneration, epoch, true, watched.BroadcastSessionId, watched.ObserverId);
        return (scope, view.EmergencyActive && !view.Terminal);
    }

    static (StationAtmosphereScope Scope, bool Alarm) SeenByPlayer(ulong epoch)
    {
        if (NetworkSocialMatch.LocalOwner is not { HasOwnState: true } own || !StationAtmosphereRules.SamePublicMatch(own.State.MatchId, own.Emergency.MatchId)) return default;
        var scope = new StationAtmosphereScope(own.State.MatchId, own.Own.ConnectionGeneration, epoch, false, "", "");
        return (scope, own.Emergency.Active && own.State.Phase != SocialPhase.GameOver);
    }

    void Light(bool on)
    {
        if (shownLamps == on) return;
        shownLamps = on;
        foreach (var lamp in lamps) lamp.Enabled = on;
    }

    MeshRenderer Spread(string name, Vector2 at, Vector2 size, Material material, int order)
    {
        var thing = Scene.Create(name, SceneObject);
        (thing.Position, thing.LocalScale) = (new(at, 0), new(size, 1));
        return thing.Add<MeshRenderer>(drawn => (drawn.Mesh, drawn.Material, drawn.Order, drawn.CastsShadow, drawn.ReceivesShadow) = (quad, material, order, false, false));
    }
}
