namespace Pelmora.Village;

/// Shows the village from eight sides: turns the view in steps, zooms, and gives every building the cel and the depth
/// that belong to the bearing. It stands beside `QuarnVillage` on the same object.
public sealed class QuarnFlatVillage : Component
{
    const int EdgeOrder = 8000, DeckOrder = -2100, NeutralDepth = 3200;
    const double FirstRepeat = 0.43, NextRepeat = 0.34;
    const float TurnSteps = 128;

    /// Limits of the camera's size.
    public const float NearestZoom = 2.15f, FarthestZoom = 5.8f;

    /// Servers always count with this one.
    public const float UsualZoom = 4;

    readonly Dictionary<SpriteRenderer, Placed> byRenderer = [];
    readonly List<Placed> placements = [];
    readonly Dictionary<SpriteRenderer, SpriteRenderer> paintEdges = [];
    readonly Dictionary<Material, Material> edgeMaterials = [];
    readonly List<SpriteRenderer> softBillboards = [];
    readonly ShaderValues edgeProperties = new();
    Layout map = new();
    int requestedStep, heldDirection, previousFrameRate;
    double nextHeldTurn;
    float zoomTarget;
    int sharpHeight;
    bool zoomed;

    /// Where the traveller begins.
    public Vector2 startAt = new(894, 714);

    /// Without albums, as on a room server, every drawing is a flat figure that faces the viewer.
    public FlatAlbums? Albums { get; private set; }

    /// The bearing that the view turns to, and the one nearest to the camera's angle: 0 to 7.
    public int TargetBearing { get; private set; }
    public int CurrentBearing { get; private set; }
    public float CameraAngle { get; private set; }

    /// The view is on its way from one bearing to another.
    public bool BetweenBearings { get; private set; }

    public void Prepare(IEnumerable<Drawing> drawings, Layout layout)
    {
        map = layout;
        Albums = new(App.Resources, drawings, layout.pixelsPerUnit);
    }

    public void RequestTurn(int step) => requestedStep += step;

    /// One step when a key goes down, more while it is held; returns the steps taken.
    public int TakeTurn(int keyStep, int held)
    {
        var now = App.Clock.FrameTime;
        var step = 0;
        if (keyStep != 0 || held != heldDirection)
        {
            heldDirection = held;
            nextHeldTurn = now + FirstRepeat;
            step = keyStep;
        }
        else if (held != 0 && now >= nextHeldTurn)
        {
            nextHeldTurn = now + NextRepeat;
            step = held;
        }
        step += requestedStep;
        requestedStep = 0;
        TargetBearing = TargetBearing + step & 7;
        return step;
    }

    /// Tells the shaders how far the view is between two bearings.
    public void SetAngle(float angle)
    {
        CameraAngle = Math.Clamp(angle - MathF.Floor(angle / 360) * 360, 0, 360);
        CurrentBearing = (int)MathF.Floor(CameraAngle / 45 + 0.5f) & 7;
        var offset = 45 * CurrentBearing - CameraAngle;
        if (offset <= -180) offset += 360;
        else if (offset > 180) offset -= 360;
        var apart = Math.Abs(offset) * TurnSteps / 360;
        BetweenBearings = apart > 0.00001f;
        var step = CameraAngle * TurnSteps / 360;
        var whole = MathF.Floor(step);
        var globals = App.Graphics.Globals;
        globals.Set("_QuarnTurnPose", new Vector4(whole, step - whole, BetweenBearings ? 1 : 0, VillageView.Ramp(0, 1, apart)));
        var (sine, cosine) = MathF.SinCos(CameraAngle * MathF.PI / 180);
        var (sine0, cosine0) = MathF.SinCos(MathF.Tau * whole / TurnSteps);
        var (sine1, cosine1) = MathF.SinCos(MathF.Tau * (whole + 1) / TurnSteps);
        globals.Set("_QuarnTurnDelta", new Vector4(cosine - cosine0, sine - sine0, cosine - cosine1, sine - sine1));
    }

    /// The size near the usual one at which every pixel of a drawing is equally large on the screen. On an upright screen,
    /// which has room for little beside the traveller, the farthest such size.
    public static float SharpSize(int screenHeight, bool upright = false)
    {
        const float pixelsPerSize = 64;
        var scale = upright ? MathF.Ceiling(screenHeight / (pixelsPerSize * FarthestZoom)) : MathF.Round(screenHeight / (pixelsPerSize * UsualZoom));
        return scale < 1 ? UsualZoom : Math.Clamp(screenHeight / (pixelsPerSize * scale), NearestZoom, FarthestZoom);
    }

    /// `scroll` is the wheel's raw value; up comes nearer. Until the player zooms the view follows the window's height.
    public void Zoom(Camera camera, float scroll, double dt)
    {
        if (App.HasGraphics && !zoomed && (int)camera.PixelHeight != sharpHeight)
        {
            sharpHeight = (int)camera.PixelHeight;
            camera.Size = zoomTarget = SharpSize(sharpHeight, upright: camera.Aspect < 1);
        }
        if (zoomTarget == 0) zoomTarget = camera.Size;
        zoomed |= scroll != 0;
        if (scroll != 0) zoomTarget = Math.Clamp(zoomTarget * MathF.Exp(-0.15f * Math.Clamp(0.1f * scroll, -1, 1)), NearestZoom, FarthestZoom);
        camera.Size += (zoomTarget - camera.Size) * Math.Clamp(1 - (float)Math.Exp(-12 * dt), 0, 1);
    }

    /// Exchanges a drawing of the village for the cel of the present bearing, if it has any.
    public Sprite Resolve(SpriteRenderer renderer, Sprite source)
    {
        if (Albums is null || !Albums.sourceFrames.TryGetValue(source, out var cel)) return source;
        if (!byRenderer.TryGetValue(renderer, out var placed)) byRenderer[renderer] = placed = new(cel.Plate, renderer);
        placed.phase = cel.Phase;
        return Choose(placed);
    }

    /// Takes over a piece of scenery that shows a cel; others stay with the village.
    public bool Attach(SpriteRenderer renderer, Vector2 position, VillageFigures figures)
    {
        if (!byRenderer.TryGetValue(renderer, out var placed)) return false;
        placed.origin = position;
        placements.Add(placed);
        var plate = placed.plate;
        var windows = FlatWindowSources(position, plate.footprint!);
        var properties = new ShaderValues();
        properties.Set("_QuarnPaintOrigin", new Vector4(position.X / map.pixelsPerUnit, -position.Y / map.pixelsPerUnit, 1, windows.X));
        properties.Set("_QuarnCelSources", new Vector4(windows, 0, 0));
        renderer.SetValues(properties);
        if (plate.IsBridge)
        {
            placed.northRail = Rail(" north rail", plate.northRail);
            placed.southRail = Rail(" south rail", plate.southRail);
        }
        else AddPaintEdge(renderer, properties);
        return true;

        SpriteRenderer Rail(string title, Sprite[] cels)
        {
            var rail = Scene.Create(renderer.SceneObject.Name + title, renderer.SceneObject.Parent).Add<SpriteRenderer>();
            figures.SetDrawing(rail, cels[placed.shown]);
            rail.SetValues(properties);
            AddPaintEdge(rail, properties);
            return rail;
        }
    }

    /// A drawing that is painted soft gets a second renderer for its edge.
    public void BindBillboard(SpriteRenderer renderer)
    {
        if (Albums is null || renderer.Sprite is not { } sprite || !Albums.softBillboardSheets.Contains(sprite.Texture)) return;
        if (paintEdges.TryGetValue(renderer, out var edge))
        {
            edge.Material = EdgeMaterial(renderer.Material!);
            edge.Sprite = sprite;
            return;
        }
        renderer.ReadValues(edgeProperties);
        AddPaintEdge(renderer, edgeProperties);
        softBillboards.Add(renderer);
    }

    public void UseMobileBackupForEdges(Shader shader)
    {
        foreach (var edge in edgeMaterials.Values) edge.Shader = shader;
    }

    /// Gives every placed item the cel and depth of the present view. One that has not changed costs a comparison.
    public void Pose(float cosine, float sine, Quaternion upright)
    {
        foreach (var placed in placements)
        {
            var (body, plate) = (placed.body, placed.plate);
            if (placed.posedAngle == CameraAngle && placed.mirror == body.FlipX && placed.wasEnabled == body.Enabled) continue;
            placed.posedAngle = CameraAngle;
            placed.wasEnabled = body.Enabled;
            if (placed.mirror != body.FlipX) Mirror(placed);
            body.Sprite = Choose(placed);
            var origin = new Vector3(placed.origin.X, -placed.origin.Y, 0) / map.pixelsPerUnit;
            if (!plate.IsBridge)
            {
                Sort(body, origin, upright, CentreDepth(placed, cosine, sine, plate.footprint!), plate.nativeSoft);
                continue;
            }
            body.Order = DeckOrder;
            body.SceneObject.LocalPosition = origin + new Vector3(0, 0, 5);
            body.SceneObject.LocalRotation = upright;
            placed.northRail!.FlipX = placed.southRail!.FlipX = body.FlipX;
            Sort(placed.northRail, origin, upright, CentreDepth(placed, cosine, sine, plate.northRailBounds!), plate.nativeSoft);
            Sort(placed.southRail, origin, upright, CentreDepth(placed, cosine, sine, plate.southRailBounds!), plate.nativeSoft);
        }
    }

    /// The first and last light source of a house front, counted from 1; 0 for none.
    public Vector2 FlatWindowSources(Vector2 position, float[] footprint)
    {
        var (first, last) = (0, 0);
        var sources = map.lightSources ?? [];
        for (var i = 0; i < sources.Length; i++)
        {
            var apart = new Vector2(sources[i].x, sources[i].y) - position;
            if (apart.X < footprint[0] - 4 || apart.X > footprint[2] + 4 || Math.Abs(apart.Y - footprint[3]) > 9) continue;
            if (first == 0 || sources[i].x < sources[first - 1].x) first = i + 1;
            if (last == 0 || sources[i].x > sources[last - 1].x) last = i + 1;
        }
        return new(first, last);
    }

    protected override void OnEnable()
    {
        previousFrameRate = App.Frame.TargetRate;
        App.Frame.TargetRate = 60;
    }

    protected override void OnLateUpdate()
    {
        for (var i = softBillboards.Count - 1; i >= 0; i--)
        {
            var renderer = softBillboards[i];
            if (!renderer.Exists)
            {
                paintEdges.Remove(renderer);
                softBillboards.RemoveAt(i);
                continue;
            }
            var edge = paintEdges[renderer];
            edge.Enabled = renderer.Enabled && renderer.Sprite is { } sprite && Albums!.softBillboardSheets.Contains(sprite.Texture);
            if (!edge.Enabled) continue;
            SyncPaintEdge(renderer, edge);
            renderer.ReadValues(edgeProperties);
            edge.SetValues(edgeProperties);
        }
    }

    protected override void OnDisable() => App.Frame.TargetRate = previousFrameRate;

    protected override void OnDestroy() => App.Graphics.SetKeyword("QUARN_CAMERA_TURN", false);

    /// A mirrored drawing looks from one side as the plain one does from the other.
    Sprite Choose(Placed placed)
    {
        var (plate, body) = (placed.plate, placed.body);
        var shown = (body.FlipX ? -CurrentBearing & 7 : CurrentBearing) + 8 * placed.phase;
        if (shown == placed.shown) return plate.frames[shown];
        placed.shown = shown;
        if (paintEdges.TryGetValue(body, out var edge)) edge.Sprite = plate.frames[shown];
        if (placed.northRail is not null) paintEdges[placed.northRail].Sprite = placed.northRail.Sprite = plate.northRail[shown];
        if (placed.southRail is not null) paintEdges[placed.southRail].Sprite = placed.southRail.Sprite = plate.southRail[shown];
        return plate.frames[shown];
    }

    void Mirror(Placed placed)
    {
        placed.mirror = placed.body.FlipX;
        placed.body.ReadValues(edgeProperties);
        edgeProperties.Set("_QuarnFootSign", placed.mirror ? -1 : 1);
        Give(placed.body);
        Give(placed.northRail);
        Give(placed.southRail);

        void Give(SpriteRenderer? renderer)
        {
            if (renderer is null) return;
            renderer.SetValues(edgeProperties);
            if (paintEdges.TryGetValue(renderer, out var edge)) edge.SetValues(edgeProperties);
        }
    }

    /// The depth of the middle of the covered ground.
    static float CentreDepth(Placed placed, float cosine, float sine, float[] bounds) =>
        (placed.origin.X + (placed.body.FlipX ? -1 : 1) * (bounds[0] + bounds[2]) / 2) * sine + (placed.origin.Y + (bounds[1] + bounds[3]) / 2) * cosine;

    void Sort(SpriteRenderer renderer, Vector3 origin, Quaternion upright, float depth, bool nativeSoft)
    {
        var centre = (int)MathF.Round(depth);
        renderer.SceneObject.LocalPosition = origin with { Z = -0.001f * centre };
        renderer.SceneObject.LocalRotation = upright;
        renderer.Order = centre + NeutralDepth;
        var edge = paintEdges[renderer];
        edge.Enabled = (nativeSoft || BetweenBearings) && renderer.Enabled;
        if (edge.Enabled) SyncPaintEdge(renderer, edge);
    }

    void AddPaintEdge(SpriteRenderer surface, ShaderValues properties)
    {
        var edge = Scene.Create("Paint edge", surface.SceneObject).Add<SpriteRenderer>(renderer =>
        {
            renderer.Enabled = false;
            renderer.Sprite = surface.Sprite;
            renderer.Material = EdgeMaterial(surface.Material!);
            renderer.SetValues(properties);
        });
        paintEdges[surface] = edge;
    }

    Material EdgeMaterial(Material material)
    {
        if (edgeMaterials.TryGetValue(material, out var known)) return known;
        var copy = material.Copy();
        copy.Values.Set("_QuarnInkPass", 2);
        copy.Values.Set("_QuarnDepthWrite", 0);
        return edgeMaterials[material] = copy;
    }

    static void SyncPaintEdge(SpriteRenderer renderer, SpriteRenderer edge)
    {
        edge.Order = renderer.Order + EdgeOrder;
        edge.FlipX = renderer.FlipX;
        edge.FlipY = renderer.FlipY;
        edge.Color = renderer.Color;
    }

    /// What is seen of one building: its cel, its two rails if it is a bridge, and how it was last posed.
    sealed class Placed(Plate plate, SpriteRenderer body)
    {
        public readonly Plate plate = plate;
        public readonly SpriteRenderer body = body;
        public Vector2 origin;
        public SpriteRenderer? northRail, southRail;
        public int phase, shown = -1;
        public bool mirror, wasEnabled;
        public float posedAngle = float.NaN;
    }
}
