namespace Pelmora.Village;

/// Prints on the ground: those of people who were marked, for everybody; and by night the scent of all, for the werewolf alone.
public sealed class Tracks(QuarnVillage village)
{
    const float MarkStep = 8, ScentStep = 10, Jump = 100;
    public const int PrintCapacity = 144;
    const int PrintsPerResident = 12, SaltPrints = 30;
    const double FreshSeconds = 0.1;

    /// No print fades before this time.
    double nextFaded;

    /// The prints that can be seen, oldest first, and the figures that rest.
    public readonly List<MarkPrint> hearthPrints = new(PrintCapacity);
    public readonly Stack<MarkPrint> restingPrints = new(PrintCapacity);

    /// Where nobody sees them, prints only have to be taken away in time.
    bool Seen => !village.netHeadlessWorld;

    public void Clear()
    {
        for (var i = hearthPrints.Count - 1; i >= 0; i--) RecyclePrint(i);
    }

    public void WritePrint(Resident walker, Vector2 at, Vector2 direction, QuarnItem kind, double now)
    {
        var owner = village.Satchels.Owner(walker);
        MakeRoom(owner, kind);
        var paw = village.Conditions.ResidentIsWolf(walker);
        var ink = paw ? village.ItemInks.pawPad : village.ItemInks.bootHeel;
        if (!restingPrints.TryPop(out var print)) print = new(village.Figures.Place("След на земле", ink, at, 0));
        else if (Seen) village.Figures.SetDrawing(print.ink, ink);
        // Two trails of one walker: each has feet of its own, or all prints of a trail would lie on one side.
        ref var left = ref kind == QuarnItem.None ? ref owner.scentLeftFoot : ref owner.leftFoot;
        var aside = left ? -2 : 2;
        (print.walker, print.kind, print.born, print.paw, print.direction) = (owner, kind, now, paw, direction);
        print.at = at + aside * new Vector2(-direction.Y, direction.X);
        print.rightBoot = left;
        if (Seen) print.ink.Enabled = true;
        left = !left;
        hearthPrints.Add(print);
        CountOf(owner, kind)++;
        nextFaded = Math.Min(nextFaded, now + TrackLife(kind));
    }

    /// The oldest print of a walker gives way to his next, the oldest of all when there are too many.
    void MakeRoom(PocketOwner owner, QuarnItem kind)
    {
        var oldest = 0;
        if (CountOf(owner, kind) >= (kind == QuarnItem.WispSalt ? SaltPrints : PrintsPerResident))
            while (hearthPrints[oldest].walker != owner || hearthPrints[oldest].kind != kind) oldest++;
        else if (hearthPrints.Count < PrintCapacity) return;
        RecyclePrint(oldest);
    }

    /// Counted here, so that no print has to look at all the others.
    static ref int CountOf(PocketOwner owner, QuarnItem kind)
    {
        if (kind == QuarnItem.None) return ref owner.scentPrints;
        if (kind == QuarnItem.WispSalt) return ref owner.saltPrints;
        return ref owner.flourPrints;
    }

    public void RecyclePrint(int index)
    {
        var print = hearthPrints[index];
        if (print.walker is { } owner) CountOf(owner, print.kind)--;
        if (Seen) print.ink.Enabled = false;
        print.walker = null;
        hearthPrints.RemoveAt(index);
        restingPrints.Push(print);
    }

    public void AdvancePrints(double now)
    {
        var scent = village.Clock.MoonIsUp && !village.Watch.vampireNight && MonsterAbout();
        foreach (var person in village.Cast.residents)
        {
            var owner = village.Satchels.Owner(person);
            if (!scent || owner.lost || village.Conditions.IsMarkedMonster(person) || now < owner.flightUntil) owner.trailStarted = false;
            else AdvanceScent(person, owner, now);
            if (now < owner.markEnd && !owner.lost) Follow(person, ref owner.lastStep, MarkStep, owner.markKind, now);
        }
        if (!Seen && now <= nextFaded) return;
        var smells = CanSeeScent(village.Cast.Acting.localResident);
        nextFaded = double.PositiveInfinity;
        for (var i = hearthPrints.Count - 1; i >= 0; i--)
        {
            var print = hearthPrints[i];
            var (age, life) = (now - print.born, TrackLife(print.kind));
            if (age > life)
            {
                RecyclePrint(i);
                continue;
            }
            nextFaded = Math.Min(nextFaded, print.born + life);
            if (Seen) ShowPrint(print, age, print.kind != QuarnItem.None || smells);
        }
    }

    /// Shows a print of this age as it looks now; guests do the same with those they were told of.
    public void ShowPrint(MarkPrint print, double age, bool visible)
    {
        print.ink.Enabled = visible;
        if (!visible) return;
        var inks = village.ItemInks;
        village.Figures.SetDrawing(print.ink, age < FreshSeconds ? print.paw ? inks.pawPad : inks.bootHeel : print.paw ? inks.pawPrint : inks.bootPrint);
        PoseFootprint(print);
        print.ink.FlipX = print.rightBoot;
        print.ink.Color = TrackTint(print.kind, age);
    }

    public static double TrackLife(QuarnItem kind) => kind switch { QuarnItem.WispSalt => 9.5, QuarnItem.None => 4.2, _ => 6.4 };

    /// Only a werewolf by night smells where people went.
    public bool CanSeeScent(Resident? observer)
    {
        if (observer is null || !village.Clock.MoonIsUp || village.Watch.vampireNight) return false;
        return observer == village.Cast.watchHunter ? village.Hunter.hunterIsWolf : village.Cast.TravellerOf(observer) is { wolfForm: true, morph: >= 1 };
    }

    public void PoseSuspended()
    {
        foreach (var print in hearthPrints)
            if (print.ink.Enabled) PoseFootprint(print);
    }

    public void MoveDeadlines(double held)
    {
        foreach (var print in hearthPrints) print.born += held;
    }

    /// A print lies flat on the map: unlike a figure it turns with it.
    void PoseFootprint(MarkPrint print)
    {
        var depth = village.View.ViewDepth(print.at, -2);
        print.ink.SceneObject.LocalPosition = village.View.World(print.at) + VillageView.DepthOffset(depth);
        print.ink.SceneObject.LocalRotation = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, MathF.Atan2(-print.direction.Y, print.direction.X) - MathF.PI / 2);
        print.ink.Order = depth;
    }

    static Color TrackTint(QuarnItem kind, double age)
    {
        var (tint, fade) = kind switch
        {
            QuarnItem.WispSalt => (new Color(0.91f, 1, 0.9f, 0.95f), 8.5),
            QuarnItem.None => (new Color(0.79f, 0.69f, 0.93f, 0.73f), 3.2),
            _ => (new Color(0.96f, 0.83f, 0.63f, 0.73f), 5.4),
        };
        return tint.WithAlpha(tint.Alpha * (1 - VillageView.Ramp(0, 1, (float)((age - 1) / fade))));
    }

    void AdvanceScent(Resident walker, PocketOwner owner, double now)
    {
        if (owner.trailStarted && Follow(walker, ref owner.trailStep, ScentStep, QuarnItem.None, now)) return;
        owner.trailStarted = true;
        owner.trailStep = walker.at;
    }

    /// Lays a print for every step between the last one and the walker. A leap begins anew there, without prints; then the answer is false.
    bool Follow(Resident walker, ref Vector2 last, float step, QuarnItem kind, double now)
    {
        var way = walker.at - last;
        var distance = way.Length();
        if (distance > Jump)
        {
            last = walker.at;
            return false;
        }
        if (distance < step) return true;
        way /= distance;
        for (var left = (int)(distance / step); left > 0; left--)
        {
            last += way * step;
            WritePrint(walker, last, way, kind, now);
        }
        return true;
    }

    bool MonsterAbout()
    {
        var cast = village.Cast;
        return cast.rivalTraveller is not null || cast.watchHunter is not null || cast.Acting.carriesWolfMark || cast.secondTraveller is { carriesWolfMark: true };
    }
}
