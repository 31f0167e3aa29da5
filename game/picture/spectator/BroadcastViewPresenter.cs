/*
 * Turns the latest view of the BroadcastSession into camera, figures, bodies, names and HUD.
 * OnUpdate applies a view once, when its sequence or epoch is new, and animates and labels in
 * between; OnLateUpdate then asks for its confirmation at the end of the frame. `Applied` is the
 * state all of this shares: null means that nothing is shown, so Sight fails and nothing is
 * vouched for. A session that is no longer fresh or a new epoch clears the picture first.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// Shows a spectator the latest view, and vouches for it once all of it was drawn. It runs before whatever follows the view:
/// fog, wall fronts and lamps ask for its sight in the same frame.
[Priority(-20)]
public sealed partial class BroadcastViewPresenter : Component
{
    const int MostAttacks = 256;
    /// <summary>
    /// In milliseconds, like the age it limits.
    /// </summary>
    const long LongestFall = 640;
    const float Depth = -10, LabelRise = 12;

    sealed class Shown { public BroadcastViewPresenter? Presenter; }

    readonly Dictionary<string, BroadcastFigure> hobrins = new(StringComparer.Ordinal);
    readonly Dictionary<string, BroadcastFallen> bodies = new(StringComparer.Ordinal);
    readonly HashSet<string> seenAttacks = new(StringComparer.Ordinal);
    /// <summary>
    /// Holds the same ids as `seenAttacks`, oldest first, so the two must change together.
    /// </summary>
    readonly Queue<string> attackOrder = [];
    readonly Nameplate.Layout names = new();
    BroadcastSession? session;
    AtmosphericArtCatalog? art;
    Camera? camera;
    BroadcastHud? hud;
    ulong epoch;

    /// The one that shows views now.
    public static BroadcastViewPresenter? Current => App.Current.State<Shown>().Presenter;

    /// The view on the screen.
    public BroadcastView? Applied { get; private set; }

    /// Where the spectator's eye is. Without a fresh view it sees nothing.
    public bool Sight(out Vector2 eye, out float radius, out ulong viewEpoch)
    {
        (eye, radius, viewEpoch) = (default, 0, 0);
        if (session is not { Fresh: true } || Applied is not { Camera: { } at } view) return false;
        (eye, radius, viewEpoch) = (new(at.X, at.Y), at.VisibilityRadius, view.Scope.ViewEpoch);
        return true;
    }

    protected override void OnEnable() => App.State<Shown>().Presenter = this;

    protected override void OnStart()
    {
        session = SceneObject.Get<BroadcastSession>();
        art = AtmosphericArtCatalog.Load();
        motion = new(App);
        ReadProbe();
    }

    protected override void OnUpdate()
    {
        if (!App.HasWindow) return;
        if (session is not { Fresh: true } || art is null)
        {
            Clear();
            hud?.Lose();
            return;
        }
        // Without a main camera the last view stays as it is, neither cleared nor animated.
        if (Camera.Main is not { ActiveAndEnabled: true } main) return;
        Look(main);
        var frame = session.Received!;
        // The epoch counts too: sequence 7 of a new epoch is another view than sequence 7 of the
        // old one, and no figure may be carried over by its id.
        if (Applied is null || frame.Sequence != Applied.Sequence || frame.Scope.ViewEpoch != epoch)
        {
            if (frame.Scope.ViewEpoch != epoch) Clear();
            Apply(frame, art, main);
            (Applied, epoch) = (frame, frame.Scope.ViewEpoch);
            motion.Applied();
        }
        AnimatePermitted(Applied.Camera);
        ArrangeLabels(main);
        motion.SaveInTime(session);
    }

    protected override void OnLateUpdate() => VouchSoon();

    protected override void OnDisable()
    {
        // OnStart may not have run yet, and then there is no report.
        motion?.End(session);
        Look(null);
        Clear();
        hud?.Remove();
        hud = null;
        confirmed.Clear();
        var shown = App.State<Shown>();
        // Another presenter may have been enabled since; its entry must stay.
        if (shown.Presenter == this) shown.Presenter = null;
    }

    protected override void OnQuit() => motion?.End(session);

    /// <summary>
    /// `seenAttacks` stays filled, so an attack already shown does not start again when the view
    /// returns.
    /// </summary>
    void Clear()
    {
        if (Applied is null) return;
        foreach (var figure in hobrins.Values) figure.Remove();
        foreach (var body in bodies.Values) body.Remove();
        hobrins.Clear();
        bodies.Clear();
        Applied = null;
        canonicalProjection = null;
        hud?.HideRoster();
    }

    void Apply(BroadcastView frame, AtmosphericArtCatalog pictures, Camera eye)
    {
        Aim(eye, frame.Camera);
        // Modern .NET allows Remove while a dictionary is enumerated, but not adding; new figures
        // therefore come in a loop of their own.
        foreach (var (id, figure) in hobrins)
        {
            if (frame.Hobrins.Any(each => each.HobrinId == id)) continue;
            figure.Remove();
            hobrins.Remove(id);
        }
        foreach (var each in frame.Hobrins)
        {
            if (!hobrins.TryGetValue(each.HobrinId, out var figure)) hobrins[each.HobrinId] = figure = new(SceneObject, pictures, each);
            figure.Show(each);
        }
        foreach (var (id, body) in bodies)
        {
            if (frame.Bodies.Any(each => each.BodyId == id)) continue;
            body.Remove();
            bodies.Remove(id);
        }
        foreach (var each in frame.Bodies)
        {
            if (!bodies.TryGetValue(each.BodyId, out var body)) bodies[each.BodyId] = body = new(SceneObject, pictures);
            body.Show(each);
        }
        // Only after the bodies and figures are up to date, because ShowAttack looks both up by
        // id.
        foreach (var fact in frame.Facts)
            if (fact.Predicate == "attack-witnessed") ShowAttack(fact, frame.ObservedAtUnixMs - fact.ObservedAtUnixMs);
        if (PelmoraUI.HudLayer is not { } layer) return;
        // Before the drawing, because FactsToShow chooses with what is left in `confirmed`.
        ForgetConfirmed(frame);
        (hud ??= new(layer)).DrawPublicView(frame, BroadcastPresentationRules.FactsToShow(frame, confirmed));
    }

    /// The picture keeps the view's own shape; the rest of the screen stays black.
    void Aim(Camera eye, BroadcastCamera wanted)
    {
        if (eye.SceneObject.Get<CameraFollow2D>() is { } follow) follow.Enabled = false;
        (eye.Orthographic, eye.Size, eye.Aspect) = (true, wanted.OrthographicSize, wanted.Aspect);
        (eye.SceneObject.Position, eye.SceneObject.Rotation) = (new(wanted.X, wanted.Y, Depth), Quaternion.Identity);
        var (share, screen) = (wanted.Aspect, (float)App.Window.Width / Math.Max(1, App.Window.Height));
        // A 16:9 view on a 4:3 screen gets the full width and 1.333 / 1.778 = 0.75 of the height,
        // starting at 0.125. The other way round, the bars are at the sides.
        eye.Viewport = share >= screen ? new(0, (1 - screen / share) / 2, 1, screen / share) : new((1 - share / screen) / 2, 0, share / screen, 1);
        eye.ResetProjection();
        // Taken after size and aspect are set; PictureIsOf compares the camera with it at the end
        // of the frame.
        canonicalProjection = eye.Projection;
    }

    /// The fall begins as long ago as the attack was seen.
    void ShowAttack(BroadcastEditorialFact fact, long age)
    {
        // The label of such a fact is the id of the body. Marking the attack as seen comes last:
        // if its body is still missing, a later view can show it, as long as it is no older than
        // 640 ms.
        if (age is < 0 or > LongestFall || !bodies.TryGetValue(fact.Label, out var body) || !seenAttacks.Add(fact.EvidenceId)) return;
        attackOrder.Enqueue(fact.EvidenceId);
        if (attackOrder.Count > MostAttacks) seenAttacks.Remove(attackOrder.Dequeue());
        // From milliseconds to seconds: seen 250 ms ago at clock 100, the fall began at 99.75 and
        // is already under way.
        body.FoldAt = App.Clock.RealTime - age / 1000.0;
        if (hobrins.TryGetValue(fact.HobrinId, out var attacker)) attacker.ImpulseAt = body.FoldAt;
    }

    void AnimatePermitted(BroadcastCamera eye)
    {
        var now = App.Clock.RealTime;
        foreach (var figure in hobrins.Values) figure.Animate(now);
        foreach (var body in bodies.Values) body.Animate(now, eye);
    }

    /// Everybody in the view has his name, if need be at the edge of the screen.
    void ArrangeLabels(Camera eye)
    {
        if (PelmoraUI.WorldLayer is not { Tree: { } tree } layer) return;
        foreach (var figure in hobrins.Values)
        {
            if (figure.Name is null) continue;
            var seen = eye.ToScreen(figure.Feet + Nameplate.AboveHead);
            // Screen heights count from below, those of the layer from above, and the scale turns
            // pixels into its units: at 800 of 1080 with scale 2, the label is at 140 - 12 = 128.
            names.Add(figure.Name, figure.Order, seen.X / tree.Scale - NameplateLayoutRules.Width / 2, (App.Window.Height - seen.Y) / tree.Scale - LabelRise);
        }
        names.Arrange(layer);
    }
}
