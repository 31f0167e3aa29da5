namespace Pelmora.Village;

/// Scenery that moves: a clip in a loop, clips that a gust sets off, or leaves that bend.
public sealed class Moving(SpriteRenderer renderer, Vector2 pixel)
{
    public readonly SpriteRenderer renderer = renderer;
    public readonly Vector2 pixel = pixel;
    public Motion? loop, east, west;
    public Sprite? calm;
    public float phase, lag, brushRadius, height, contactBelow, visibilityRadius;
    public float bend, bendVelocity, contactDirection;
    public bool woody, windOnly;
}

/// Scenery that stands: it keeps facing the viewer when the view turns.
public sealed class ViewPiece(SpriteRenderer ink, Vector2 root, Vector2 attachment, float bias)
{
    public readonly SpriteRenderer ink = ink;

    /// Where it stands, and how far from there it hangs on the screen.
    public readonly Vector2 root = root, attachment = attachment;
    public float bias = bias, visibilityRadius, posedAngle = float.NaN;
}

/// A front of wind that crosses the map, leaning by `slant` with y.
public readonly record struct Gust(double start, float speed, float slant, float pace, double lifetime, bool east);

/// What belongs to the place and not to the rules: it stands, sways and bends. Only what is near the view is touched.
public sealed class VillageScenery(Layout map, VillageView view, VillageFigures figures, QuarnFlatVillage? flatView, VillageDice dice)
{
    const float SceneryCellSize = 16;

    readonly List<Gust> gusts = new(3);
    readonly ShaderValues bendProperties = new();
    readonly List<Moving> visibleMobileScenery = [];
    Vector2 mobileSceneryCentre = new(float.PositiveInfinity), mobileSceneryHalf;
    float mobileSceneryAngle;
    double lastSceneryTime;
    double nextGust = 1 + 2 * dice.weather.NextDouble();

    public readonly List<Moving> moving = [];
    public readonly List<ViewPiece> standingScenery = [];

    /// While the plants of a house front are set, they stand where the house does.
    public Vector2? facadeRoot;

    /// Places something that belongs to the village's scenery. `inkRoot` is where it stands, if not where it hangs.
    public SpriteRenderer Place(string title, Sprite sprite, Vector2 pixel, int order, Vector2? inkRoot = null, bool mirrored = false)
    {
        var ink = figures.Place(title, sprite, pixel, order);
        ink.FlipX = mirrored;
        RegisterScenery(ink, pixel, order, inkRoot);
        return ink;
    }

    /// From now on the rules pose this figure.
    public void Release(SpriteRenderer figure) => standingScenery.RemoveAll(piece => piece.ink == figure);

    /// Gives every piece the radius within which it can be seen, whatever frame it shows.
    public void PrepareMobileScenery(VillageLibrary library)
    {
        var radii = new Dictionary<string, float>(StringComparer.Ordinal);
        foreach (var item in moving) item.visibilityRadius = ArtRadius(item.renderer) + 8;
        foreach (var piece in standingScenery) piece.visibilityRadius = piece.attachment.Length() + ArtRadius(piece.ink) + 8;

        float ArtRadius(SpriteRenderer renderer)
        {
            var name = renderer.SceneObject.Name;
            if (radii.TryGetValue(name, out var known)) return known;
            if (library.Find(name) is not { } drawing) return SpriteRadius(renderer.Sprite);
            return radii[name] = drawing.motions.SelectMany(motion => motion.frames).Append(drawing.still).Max(SpriteRadius);
        }
    }

    /// Poses what stands and has come into view, or all of it.
    public void PoseStanding(bool everything)
    {
        foreach (var piece in standingScenery)
            if (everything || piece.posedAngle != view.viewAngle && NearView(piece.root, piece.visibilityRadius)) PoseScenery(piece);
    }

    public void PoseScenery(ViewPiece piece)
    {
        var depth = view.ViewDepth(piece.root, piece.bias);
        var thing = piece.ink.SceneObject;
        thing.LocalPosition = view.World(piece.root + view.FromScreen(piece.attachment)) + VillageView.DepthOffset(depth);
        thing.LocalRotation = view.upright;
        piece.ink.Order = depth;
        piece.posedAngle = view.viewAngle;
    }

    /// Moves what sways near the view. `wind` is the pressure of tonight's weather; `feet` and `stride` are the traveller's.
    public void AnimateScenery(double time, Vector4 weatherWeights, Vector2 feet, Vector2 stride)
    {
        var dt = (float)Math.Clamp(time - lastSceneryTime, 0, 0.1);
        lastSceneryTime = time;
        AdvanceWeather(time);
        RefreshMobileScenery();
        foreach (var item in visibleMobileScenery)
        {
            if (item.brushRadius > 0) BendLeaves(item, time, dt, weatherWeights, feet, stride);
            else if ((item.loop?.At(item.phase + time) ?? Wind(item, time)) is { } sprite && sprite != item.renderer.Sprite) figures.SetDrawing(item.renderer, sprite);
        }
    }

    void RegisterScenery(SpriteRenderer ink, Vector2 at, int order, Vector2? inkRoot)
    {
        if (flatView is not null && flatView.Attach(ink, at, figures)) return;
        var thing = ink.SceneObject;
        if (order < Layers.Standing)
        {
            thing.LocalPosition += new Vector3(0, 0, 3 + 0.001f * -order);
            return;
        }
        var root = inkRoot ?? at with { Y = facadeRoot?.Y ?? at.Y };
        var piece = new ViewPiece(ink, root, at - root, order - root.Y);
        standingScenery.Add(piece);
        PoseScenery(piece);
    }

    void RefreshMobileScenery()
    {
        var centre = new Vector2(MathF.Round(view.cameraFocus.X / SceneryCellSize), MathF.Round(view.cameraFocus.Y / SceneryCellSize)) * SceneryCellSize;
        var half = view.ViewHalf;
        if (centre == mobileSceneryCentre && half == mobileSceneryHalf && view.viewAngle == mobileSceneryAngle) return;
        (mobileSceneryCentre, mobileSceneryHalf, mobileSceneryAngle) = (centre, half, view.viewAngle);
        visibleMobileScenery.Clear();
        foreach (var item in moving)
            if (NearView(item.pixel, item.visibilityRadius)) visibleMobileScenery.Add(item);
        PoseStanding(everything: false);
    }

    bool NearView(Vector2 point, float radius)
    {
        var seen = Vector2.Abs(view.ToScreen(point - mobileSceneryCentre));
        var reach = mobileSceneryHalf + new Vector2(32 + radius);
        return seen.X <= reach.X && seen.Y <= reach.Y;
    }

    /// Retires gusts that have crossed the map and sets out new ones; those missed in a long pause are skipped.
    void AdvanceWeather(double time)
    {
        for (var i = gusts.Count - 1; i >= 0; i--)
            if (time > gusts[i].start + gusts[i].lifetime) gusts.RemoveAt(i);
        while (time >= nextGust)
        {
            var speed = dice.Between(190, 335);
            var slant = dice.Between(-0.3f, 0.3f);
            var lifetime = (Math.Abs(slant) * map.height + map.width) / speed + 2.5;
            if (time <= nextGust + lifetime) gusts.Add(new(nextGust, speed, slant, dice.Between(0.82f, 1.24f), lifetime, dice.weather.Next(2) == 0));
            nextGust += 8 + 14 * dice.weather.NextDouble();
        }
    }

    /// How long the gust has been at the plant; negative before it arrives.
    float GustAge(Moving plant, in Gust gust, double time)
    {
        var x = gust.east ? plant.pixel.X : map.width - plant.pixel.X;
        var y = gust.slant >= 0 ? plant.pixel.Y : map.height - plant.pixel.Y;
        return gust.pace * (float)(time - gust.start - (x + Math.Abs(gust.slant) * y) / gust.speed - plant.lag);
    }

    Sprite? Wind(Moving plant, double time)
    {
        for (var i = gusts.Count - 1; i >= 0; i--)
        {
            var age = GustAge(plant, gusts[i], time);
            if (age >= 0 && (gusts[i].east ? plant.east : plant.west) is { } clip && age < clip.length) return clip.At(age);
        }
        return plant.calm;
    }

    void BendLeaves(Moving plant, double time, float dt, Vector4 weather, Vector2 feet, Vector2 stride)
    {
        var push = 0f;
        for (var i = gusts.Count - 1; i >= 0; i--)
        {
            var share = GustAge(plant, gusts[i], time) / (plant.woody ? 1.55f : 1.4f);
            if (share is < 0 or >= 1) continue;
            var swing = MathF.Sin(MathF.PI * share);
            push += (gusts[i].east ? 1 : -1) * (plant.woody ? 3.8f : 3.3f) * swing * swing;
        }
        if (!plant.windOnly) push += Contact(plant, feet, stride) * plant.contactDirection * (plant.woody ? 6.5f : 4);
        push += (2.4f * weather.Z + 1.6f * weather.W + 0.45f * weather.X)
            * (0.45f + 0.55f * (float)Math.Sin(0.019 * plant.pixel.X + 0.009 * plant.pixel.Y - 2.1 * time));
        var most = plant.woody ? 7.5f : Math.Min(0.36f * plant.height, 5);
        var target = Math.Clamp(push, -most, most);

        var before = plant.bend;
        plant.bend = Smooth.Damp(plant.bend, target, ref plant.bendVelocity, plant.woody ? 0.15f : 0.11f, dt);
        if (Math.Abs(target) + Math.Abs(plant.bend) < 0.008f) plant.bend = plant.bendVelocity = 0;
        if (plant.bend == before) return;
        plant.renderer.ReadValues(bendProperties);
        bendProperties.Set("_QuarnBend", new Vector4(plant.bend, plant.windOnly ? -plant.height : -2, (plant.windOnly ? -1 : 1) / plant.height, 1f / map.pixelsPerUnit));
        plant.renderer.SetValues(bendProperties);
    }

    /// How much the traveller brushes the plant, 0 to 1; the way it walks decides to which side it bends.
    float Contact(Moving plant, Vector2 feet, Vector2 stride)
    {
        var apart = feet - plant.pixel - new Vector2(0, plant.contactBelow - 4);
        var share = apart / new Vector2(plant.brushRadius + 3, 0.58f * plant.brushRadius + 3);
        var contact = 1 - VillageView.Ramp(0, 1, Math.Min(share.LengthSquared(), 1));
        if (contact <= 0.001f)
        {
            plant.contactDirection = 0;
            return 0;
        }
        var moved = view.ToScreen(stride);
        if (moved.LengthSquared() <= 1e-4f) return contact;
        var seen = view.ToScreen(apart).X;
        plant.contactDirection = Math.Abs(moved.X) > 0.04f ? Side(moved.X) : Math.Abs(seen) > 0.5f ? -Side(seen) : Side(moved.Y);
        return contact;
    }

    static int Side(float value) => value < 0 ? -1 : 1;

    float SpriteRadius(Sprite? sprite)
    {
        if (sprite is null) return 0;
        var (size, pivot) = (new Vector2(sprite.Rect.Width, sprite.Rect.Height), sprite.PivotPixels);
        return Vector2.Max(pivot, size - pivot).Length() * map.pixelsPerUnit / sprite.PixelsPerUnit;
    }
}
