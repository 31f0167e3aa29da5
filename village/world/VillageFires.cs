namespace Pelmora.Village;

/// An oil torch, a lamp post or the council's fire.
public sealed class Fixture(Vector2 position)
{
    public readonly Vector2 position = position;
    public SpriteRenderer? renderer;
    public Motion? flame;
    public Sprite? unlit;

    /// The number of its light source; lamps only.
    public int source;
    public bool lit;

    /// So that flames do not flicker in step.
    public float offset;

    /// The soft ring round the flame.
    public SpriteRenderer? glow;
}

/// Everything that burns: what it warms, and the sixteen lights that the shaders know.
public sealed class VillageFires
{
    const int Slots = 16;
    const float Reach = 30, Warmth = 29, TorchRadius = 64, CouncilRadius = 120;

    readonly Vector4[] torchLights = new Vector4[Slots], mobileTorchLights = new Vector4[Slots];
    readonly List<Fixture> burningTorches = [];
    readonly ShaderValues globals;
    readonly Comparison<Fixture> nearestFirst;
    Vector2 cameraFocus;
    int torchCount;
    bool torchLightsDirty = true, councilLightVisible;

    public VillageFires(Layout map, ShaderValues globals)
    {
        this.globals = globals;
        nearestFirst = CompareTorchDistance;
        var sources = map.lightSources;
        if (sources is null || sources.Length >= emitters.Length) throw new InvalidOperationException("Rebuild the Quarn light maps and scene.");
        emitters[0] = new(0, 0, 2, 0);
        for (var i = 0; i < sources.Length; i++)
        {
            var (x, y) = (sources[i].x, sources[i].y);
            emitters[i + 1] = new(x, y, (13 * x + 31 * y) % 97 * 0.55f / 96 + 0.2f, 0);
            if (!sourceIndices.TryAdd((x, y), i + 1)) throw new InvalidOperationException($"Two light sources share the point {x}, {y}.");
        }
        globals.Set("_QuarnMapSize", new Vector4(map.width, map.height, VillageBuilder.Beyond, VillageBuilder.Dimmest));
        globals.Set("_QuarnEmitters", emitters);
    }

    /// Lamps and windows: x, y, the darkness from which one burns. Number 0 never does.
    public readonly Vector4[] emitters = new Vector4[64];
    public readonly Dictionary<(int X, int Y), int> sourceIndices = [];

    /// Torches travel by their place in this list: its order never changes.
    public readonly List<Fixture> torches = [], lamps = [];

    /// Lantern light on the water; it shows as it grows dark.
    public readonly List<SpriteRenderer> riverReflections = [];

    /// The torch within reach of the traveller.
    public Fixture? nearestTorch;

    /// Burns once the council's clearing has been built.
    public Fixture? councilHearth { get; private set; }

    public void LightCouncilHearth()
    {
        councilHearth = new(councilFireAt) { lit = true };
        torchLightsDirty = true;
    }

    public void SetTorchLit(Fixture torch, bool lit)
    {
        if (torch.lit == lit) return;
        torch.lit = lit;
        torchLightsDirty = true;
    }

    /// The fire that warms a point, or none.
    public Fixture? HeatAt(Vector2 p)
    {
        var warmest = Nearest(p, Warmth, lit: true);
        var closest = warmest is null ? Warmth * Warmth : Vector2.DistanceSquared(warmest.position, p);
        return councilHearth is not null && Vector2.DistanceSquared(councilFireAt, p) < closest ? councilHearth : warmest;
    }

    public void FindNearestTorch(Vector2 feet) => nearestTorch = Nearest(feet, Reach);

    /// A torch that waits for oil.
    public Fixture? NearestUnlit(Vector2 p, float reach) => Nearest(p, reach, lit: false);

    /// Shows flames and hands their lights to the shaders: the torches nearest to the middle of the view and the council's fire.
    public void Draw(double time, float darkness, Vector2 focus, bool councilFireInView, VillageFigures figures)
    {
        cameraFocus = focus;
        foreach (var lamp in lamps)
        {
            lamp.lit = darkness > emitters[lamp.source].Z;
            Show(lamp, time, figures);
        }
        foreach (var torch in torches) Show(torch, time, figures);
        foreach (var reflection in riverReflections) reflection.Color = Color.White.WithAlpha(darkness);
        var council = councilHearth is not null && councilFireInView;
        torchLightsDirty |= council != councilLightVisible;
        councilLightVisible = council;
        var rebuilt = torchLightsDirty || burningTorches.Count > Slots;
        if (rebuilt) FillSlots();
        var flickered = rebuilt;
        for (var i = 0; i < torchCount; i++)
        {
            var phase = (torchLights[i].W + time) / 1.2;
            var power = MobileWickPower[Math.Min((int)(12 * (phase - Math.Floor(phase))), 11)];
            flickered |= power != mobileTorchLights[i].W;
            mobileTorchLights[i] = torchLights[i] with { W = power };
        }
        if (flickered) globals.Set("_QuarnTorches", mobileTorchLights);
        if (rebuilt) globals.Set("_QuarnTorchCount", torchCount);
        torchLightsDirty = false;
    }

    void FillSlots()
    {
        burningTorches.Clear();
        foreach (var torch in torches)
            if (torch.lit) burningTorches.Add(torch);
        if (burningTorches.Count > Slots) burningTorches.Sort(nearestFirst);
        torchCount = Math.Min(burningTorches.Count, Slots);
        for (var i = 0; i < torchCount; i++) torchLights[i] = new(burningTorches[i].position.X, burningTorches[i].position.Y - 3, TorchRadius, burningTorches[i].offset);
        if (!councilLightVisible) return;
        var slot = Math.Min(torchCount, Slots - 1);
        torchLights[slot] = new(councilFireAt, CouncilRadius, 0);
        torchCount = slot + 1;
    }

    int CompareTorchDistance(Fixture a, Fixture b) =>
        Vector2.DistanceSquared(a.position, cameraFocus).CompareTo(Vector2.DistanceSquared(b.position, cameraFocus));

    /// Of equally near torches the later one.
    Fixture? Nearest(Vector2 p, float reach, bool? lit = null)
    {
        Fixture? nearest = null;
        var closest = reach * reach;
        foreach (var torch in torches)
        {
            if (lit is { } wanted && torch.lit != wanted) continue;
            var distance = Vector2.DistanceSquared(torch.position, p);
            if (distance > closest) continue;
            closest = distance;
            nearest = torch;
        }
        return nearest;
    }

    static void Show(Fixture fixture, double time, VillageFigures figures)
    {
        figures.SetDrawing(fixture.renderer!, fixture.lit ? fixture.flame!.At(fixture.offset + time) : fixture.unlit!);
        if (fixture.glow is not { } glow) return;
        glow.Enabled = fixture.lit;
        glow.Order = fixture.renderer!.Order - 1;
    }
}
