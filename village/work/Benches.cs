using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The workshops: who can work where, the open bench, and the bridge that the first carpenter mends.
public sealed partial class Benches
{
    const int DoorReach = 52;
    const float BenchReach = 26, LeavingReach = 32;

    readonly QuarnVillage village;
    readonly VillageGround ground;
    readonly List<(int Cell, byte Open)> bridgeTrail = [];
    readonly SpriteRenderer? bridgeArt;
    Vector2? bridgePivot;

    /// Finds the doors; a workshop that nobody can enter stops the building. The trails avoid the bridge as long as it is broken.
    public Benches(QuarnVillage village)
    {
        this.village = village;
        ground = village.Ground;
        ground.Block(CraftBridgeGap);
        foreach (var placement in ground.map.objects)
        {
            if (placement.asset == "RepairBridge") bridgePivot = new(placement.x, placement.y + 1);
            if (Array.IndexOf(Workshops, placement.asset) is >= 0 and var trade) worksites.Add(new(trade, DoorOf(placement)));
        }
        for (var cell = 0; cell < ground.trail.Length; cell++)
        {
            if (ground.trail[cell] == 0 || !CraftBridgeGap(ground.TrailPoint(cell))) continue;
            bridgeTrail.Add((cell, ground.trail[cell]));
            ground.trail[cell] = 0;
        }
        if (bridgePivot is not null) bridgeArt = village.Figures.renderedVillage.Child("RepairBridge")?.Get<SpriteRenderer>();
        // The rules pose it, not the wind.
        village.Scenery.moving.RemoveAll(piece => piece.renderer == bridgeArt);
        ShowBridge("Broken");
        FindWorksite(0);
    }

    /// In the order of the layout, which is their number on the wire.
    public readonly List<Worksite> worksites = [];
    public bool bridgeMended;

    /// The acting traveller's bench, and the workshop that it is heading for.
    public WorkProgress work = new();
    public Worksite? workTarget;

    /// The time of all benches.
    public double craftTime;

    public bool CraftOpen => work.bench is not null;

    /// A bench is open, or was when this frame began: the keys are its own.
    public bool CraftConsumesInput { get; private set; }

    /// At the door of its own trade, whose bench is ready; and whether that bench still rests.
    public bool CraftNear => workTarget is { } site && Human && site.ready <= craftTime && AtDoor(site, BenchReach);
    public bool CraftOnCooldown => workTarget is { } site && site.ready > craftTime;
    public Vector2 CraftWaypoint => workTarget?.door ?? village.Cast.Acting.feet;

    /// What the last work has brought, or none.
    public string? CraftNotice => craftTime < work.noticeUntil ? work.workNotice : null;

    /// Where the bell is rung.
    public Vector2 CouncilBellDoor => worksites.Find(site => site.trade == Trade.BellKeeper)?.door ?? new(float.NegativeInfinity);

    public bool CraftBridgeGap(Vector2 at) =>
        !bridgeMended && bridgePivot is { } pivot && Math.Abs(at.X - pivot.X) < 21 && at.Y >= pivot.Y - 47 && at.Y <= pivot.Y - 6;

    bool Human => Who is { wolfForm: false, morph: <= 0 };
    Traveller Who => village.Cast.Acting;
    bool AtDoor(Worksite site, float reach) => Vector2.DistanceSquared(Who.feet, site.door) <= reach * reach;

    /// The nearest workshop of the acting traveller's trade; one that rests only when all do.
    public void FindWorksite(double time)
    {
        workTarget = null;
        var (nearest, resting) = (float.PositiveInfinity, true);
        foreach (var site in worksites)
        {
            if (site.trade != Who.profession) continue;
            var (distance, rests) = (Vector2.DistanceSquared(Who.feet, site.door), time < site.ready);
            if (workTarget is not null && (rests == resting ? distance >= nearest : rests)) continue;
            (workTarget, nearest, resting) = (site, distance, rests);
        }
    }

    /// One frame of the traveller's own bench. Without keys nobody works: the bench closes.
    public void UpdateCrafts(double time, double dt, Keyboard? keys)
    {
        craftTime = time;
        village.Belfry.DrawBelfry(time);
        CraftConsumesInput = CraftOpen;
        if (work.bench is not { } bench)
        {
            FindWorksite(time);
            if (keys is null || !AsksForBench(keys)) return;
            BenchPuzzles.BeginWork(work, workTarget!, village.Dice.workRandom);
            CraftConsumesInput = true;
            return;
        }
        var clicked = ClickedButton();
        if (keys is null || !Human || bench.trade != Who.profession || !AtDoor(bench, LeavingReach) || keys.Pressed(Key.Escape) || clicked == BenchButton.Close)
        {
            LeaveBench();
            return;
        }
        if (keys.Pressed(Key.H) || clicked == BenchButton.Help) work.workHelp = !work.workHelp;
        StepWork(dt, ReadCraftButtons(keys), ReadCraftHeld(keys));
    }

    /// The key opens the bench at its door; elsewhere it says where that is.
    bool AsksForBench(Keyboard keys)
    {
        if (!keys.Pressed(Keys.Work)) return false;
        if (!CraftNear && Human) village.Messages.TellRunes(CraftOnCooldown ? "Верстак ещё отдыхает" : "Верстак ждёт у золотой метки на компасе");
        return CraftNear;
    }

    /// What was done there is lost.
    public void LeaveBench() => work.bench = null;

    public void MoveDeadlines(double began, double held)
    {
        foreach (var site in worksites)
            if (site.ready > began) site.ready += held;
    }

    /// Works on at the open bench of whoever acts.
    void StepWork(double dt, CraftButtons buttons, CraftHeld held)
    {
        if (work.workHelp) return;
        if (Who.action is null) village.Steps.Begin("Work", craftTime);
        var step = BenchPuzzles.StepWork(work, dt, buttons, held, village.Dice.workRandom);
        if (step.rope >= 0 && !village.netHeadlessWorld) village.Belfry.PlayChime(step.rope);
        if (step.finished) FinishWork(work.bench!);
    }

    BenchButton ClickedButton() => village.App.Input.Mouse is { Pressed: true } ? village.Hud.Bench.WorkPanelButton(village.Hud) : BenchButton.None;

    static CraftButtons ReadCraftButtons(Keyboard keys)
    {
        return On(CraftButtons.Left, Key.A, Key.Left) | On(CraftButtons.Right, Key.D, Key.Right) | On(CraftButtons.Up, Key.W, Key.Up) | On(CraftButtons.Down, Key.S, Key.Down)
            | On(CraftButtons.Press, Key.Space, Key.Space) | On(CraftButtons.Undo, Key.Backspace, Key.Backspace) | On(CraftButtons.Turn, Key.Q, Key.E);

        CraftButtons On(CraftButtons button, Key key, Key other) => keys.Pressed(key) || keys.Pressed(other) ? button : 0;
    }

    static CraftHeld ReadCraftHeld(Keyboard keys) =>
        (keys.Held(Key.A) || keys.Held(Key.Left) ? CraftHeld.Left : 0) | (keys.Held(Key.D) || keys.Held(Key.Right) ? CraftHeld.Right : 0)
        | (keys.Held(Key.Space) ? CraftHeld.Pour : 0);

    /// A new watch breaks the bridge, and a guest is told how it is.
    public void SetBridge(bool mended)
    {
        if (bridgeMended == mended) return;
        bridgeMended = mended;
        foreach (var (cell, open) in bridgeTrail) ground.trail[cell] = mended ? open : (byte)0;
        ShowBridge(mended ? "Repaired" : "Broken");
    }

    void ShowBridge(string frame)
    {
        if (bridgeArt is not null) village.Figures.SetDrawing(bridgeArt, village.Library["RepairBridge"].Clip(frame).frames[0]);
    }

    /// The nearest free cell of the trails before the house.
    Vector2 DoorOf(Placement placement)
    {
        var front = new Vector2(placement.x, placement.y + 8);
        var (cell, reach) = (ground.Node(front), (DoorReach + ground.wildMap.step - 1) / ground.wildMap.step);
        Vector2? door = null;
        var nearest = float.PositiveInfinity;
        for (var row = -reach; row <= reach; row++)
            for (var column = -reach; column <= reach; column++)
            {
                var (x, y) = (cell % ground.trailWidth + column, cell / ground.trailWidth + row);
                if (!ground.OpenNode(x, y)) continue;
                var point = ground.TrailPoint(x + y * ground.trailWidth);
                var distance = Vector2.DistanceSquared(point, front);
                if (distance >= nearest || !ground.CanStand(point)) continue;
                (nearest, door) = (distance, point);
            }
        return door ?? throw new InvalidOperationException($"Cannot approach {placement.asset} at {front}");
    }
}
