/*
 * Runs snares, flour and bolts from the moment they are placed until they vanish. Placing one adds
 * an entry with its picture and start time to one of three lists; `UpdateItemEffects` then steps
 * each entry, and a step that returns false has already destroyed its picture, so the entry is
 * dropped. Contact leads to `Conditions.Restrain` or, for flour, to `PlaceMark`, which hands
 * prints to `Tracks`. During a council `PoseSuspended` only redraws, and `MoveDeadlines` shifts
 * the start times by the pause.
 */
namespace Pelmora.Village;

/// What lies in wait on the ground and what flies over it: snares, flour, bolts. `Tracks` are written by whoever is marked.
public sealed class GroundEffects(QuarnVillage village)
{
    /// <summary>
    /// `SprungLife` and `FlourLife` are tied to literals in `ShowSnare` and `ShowFlour`, where the
    /// fades end at 3 and 28 seconds. Change them together.
    /// </summary>
    const double SnareLife = 85, SnareArms = 0.8, SnareSeconds = 7, SprungLife = 3, FlourLife = 28, FlourMark = 10, BoltSeconds = 4;
    const float SnareReach = 10, SetterAway = 17, SnareApart = 14, FlourReach = 16, BoltReach = 13, BoltSpeed = 300;

    public readonly List<WatchSnare> watchSnares = [];
    public readonly List<DustCircle> dustCircles = [];
    public readonly List<WatchBolt> watchBolts = [];
    public readonly Tracks Tracks = new(village);

    VillageFigures Figures => village.Figures;

    /// A new watch begins on clean ground.
    public void ClearHearthEffects()
    {
        // Pictures go first: once the lists are cleared, the entries that lead to them are gone.
        foreach (var snare in watchSnares) snare.ink.SceneObject.Destroy();
        foreach (var circle in dustCircles) circle.ink.SceneObject.Destroy();
        foreach (var bolt in watchBolts) bolt.ink.SceneObject.Destroy();
        watchSnares.Clear();
        dustCircles.Clear();
        watchBolts.Clear();
        Tracks.Clear();
    }

    /// <summary>
    /// Does not check the spacing itself; `SnareNear` answers that question beforehand.
    /// </summary>
    public void LayWatchSnare(Vector2 at, Resident owner, double now) =>
        watchSnares.Add(new(owner, at, Figures.Place("Верёвочная петля", village.ItemInks.trapSet, at, 0), now));

    /// Two snares never lie on each other.
    public bool SnareNear(Vector2 at)
    {
        // Squares are compared to spare a root. Exactly 14 apart is not near.
        foreach (var snare in watchSnares)
            if (Vector2.DistanceSquared(snare.at, at) < SnareApart * SnareApart) return true;
        return false;
    }

    public void SprinkleFlour(Vector2 at, Resident owner, double now)
    {
        var ink = Figures.Place("Мука на дороге", village.ItemInks.chalkDust, at, 0);
        ink.SceneObject.LocalScale = new(1.5f, 1.5f, 1);
        dustCircles.Add(new(owner, at, ink, now));
    }

    public void ShootBolt(Resident shooter, Resident victim, double now)
    {
        var way = victim.at - shooter.at;
        // The bolt starts 7 units ahead of the shooter. When both stand on one spot the zero
        // vector is kept, because normalising it would give NaN.
        var start = shooter.at + (way == Vector2.Zero ? way : 7 * Vector2.Normalize(way));
        var ink = Figures.Place("Тупой болт", village.ItemInks.flightBolt, shooter.at, 0);
        // The target point is fixed now and does not follow the victim. A flight of 150 units
        // takes 150 / 300 = 0.5 seconds; the floor of 0.06 keeps later divisions by the duration
        // away from zero.
        watchBolts.Add(new(shooter, victim, start, victim.at, ink, now, Math.Max(0.06, Vector2.Distance(start, victim.at) / BoltSpeed)));
    }

    /// From now on the walker leaves prints that everybody can follow. Flour never covers salt.
    public void PlaceMark(Resident walker, Resident observer, QuarnItem kind, double now, double duration)
    {
        var owner = village.Satchels.Owner(walker);
        // Leaves before anything is changed, so running salt keeps its observer and its end. Salt
        // itself, or flour once the salt has expired, replaces the old mark.
        if (kind == QuarnItem.Flour && owner.markKind == QuarnItem.WispSalt && now < owner.markEnd) return;
        owner.markedBy = observer;
        owner.markKind = kind;
        owner.markEnd = now + duration;
        owner.markLength = duration;
        owner.leftFoot = false;
        owner.lastStep = walker.at;
        // The first print is written at once, before any step gives a direction, so it gets the
        // fixed one (0, -1).
        Tracks.WritePrint(walker, walker.at, -Vector2.UnitY, kind, now);
    }

    public void UpdateItemEffects(double now)
    {
        // Counts down because `RemoveAt` moves later entries forward; counting up would skip the
        // one after each removal.
        for (var i = watchSnares.Count - 1; i >= 0; i--)
            if (!StepSnare(watchSnares[i], now)) watchSnares.RemoveAt(i);
        for (var i = dustCircles.Count - 1; i >= 0; i--)
            if (!StepFlour(dustCircles[i], now)) dustCircles.RemoveAt(i);
        for (var i = watchBolts.Count - 1; i >= 0; i--)
            if (!StepBolt(watchBolts[i], now)) watchBolts.RemoveAt(i);
        // Comes after the flour, so prints made by fresh marks in this pass are already included.
        Tracks.AdvancePrints(now);
    }

    /// A council has stopped everything where it lies; the view may turn all the same.
    public void PoseSuspended(double now)
    {
        foreach (var snare in watchSnares) Figures.PoseFigure(snare.ink, snare.at, bias: -2);
        foreach (var circle in dustCircles) Figures.PoseFigure(circle.ink, circle.at, bias: -3);
        // The place in flight is worked out from `now`, so the bolt hangs still only while the
        // caller passes the same time.
        foreach (var bolt in watchBolts) PoseFlyingBolt(bolt, (float)((now - bolt.fired) / bolt.duration));
        Tracks.PoseSuspended();
    }

    /// Deadlines do not wait for a council: ages move on by its length.
    public void MoveDeadlines(double began, double held)
    {
        foreach (var snare in watchSnares)
        {
            snare.laid += held;
            // A negative value means not sprung. Shifting it would spring the snare: -1 plus a
            // pause of 20 would read as 19.
            if (snare.sprung >= 0) snare.sprung += held;
        }
        foreach (var circle in dustCircles) circle.sown += held;
        foreach (var bolt in watchBolts) bolt.fired += held;
        Tracks.MoveDeadlines(held);
    }

    /// A bolt on its way, `share` of it behind it; it points where it flies.
    public void PoseFlyingBolt(WatchBolt bolt, float share)
    {
        share = Math.Clamp(share, 0, 1);
        // The sine adds 0 at both ends and 2 halfway, so the value goes 12, 14, 12.
        Figures.PoseFigure(bolt.ink, Vector2.Lerp(bolt.start, bolt.end, share), 12 + 2 * MathF.Sin(MathF.PI * share), 1);
        var way = village.View.ToScreen(bolt.end - bolt.start);
        bolt.ink.SceneObject.LocalRotation = village.View.upright * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, MathF.Atan2(-way.Y, way.X));
    }

    bool StepSnare(WatchSnare snare, double now)
    {
        var caught = snare.sprung >= 0;
        // Two clocks: a sprung snare lasts 3 seconds from closing, an untouched one 85 from
        // laying. Only the untouched one comes back as an item.
        if (caught ? now - snare.sprung > SprungLife : now - snare.laid > SnareLife)
        {
            snare.ink.SceneObject.Destroy();
            if (!caught) village.Satchels.SpawnItem(QuarnItem.Snare, 1, snare.at);
            return false;
        }
        // Once set, this stays set. The setter is spared until he has been more than 17 units
        // away; after that his own snare can catch him.
        snare.setterLeft |= Vector2.DistanceSquared(snare.setter.at, snare.at) > SetterAway * SetterAway;
        if (!caught && now - snare.laid > SnareArms && Caught(snare) is { } victim)
        {
            village.Conditions.Restrain(victim, snare.setter, QuarnItem.Snare, now, SnareSeconds);
            snare.sprung = now;
        }
        if (!village.netHeadlessWorld) ShowSnare(snare, now);
        return true;
    }

    /// Set, closing, shut, and then it fades.
    public void ShowSnare(WatchSnare snare, double now)
    {
        var (inks, closed) = (village.ItemInks, snare.sprung < 0 ? -1 : now - snare.sprung);
        Figures.SetDrawing(snare.ink, closed < 0 ? inks.trapSet : closed > 0.12 ? inks.trapShut : inks.trapClosing);
        Figures.PoseFigure(snare.ink, snare.at, bias: -2);
        // The ramp's input is 0 at 1.5 seconds after closing and 1 at 3, just as `StepSnare`
        // removes it.
        snare.ink.Color = Color.White.WithAlpha(1 - VillageView.Ramp(0, 1, (float)((closed - 1.5) / 1.5)));
    }

    Resident? Caught(WatchSnare snare)
    {
        // The first match in the order of `residents` is taken, not the nearest. A person must be
        // able to act, with open ground between him and the snare.
        foreach (var person in village.Cast.residents)
            if (Vector2.DistanceSquared(person.at, snare.at) <= SnareReach * SnareReach && (person != snare.setter || snare.setterLeft)
                && village.Conditions.ResidentCanAct(person) && village.Ground.OpenSegment(snare.at, person.at)) return person;
        return null;
    }

    bool StepFlour(DustCircle circle, double now)
    {
        if (now - circle.sown > FlourLife)
        {
            circle.ink.SceneObject.Destroy();
            return false;
        }
        foreach (var person in village.Cast.residents)
        {
            if (Vector2.DistanceSquared(person.at, circle.at) >= FlourReach * FlourReach || person == circle.sower || circle.touched.Contains(person)) continue;
            if (!village.Conditions.ResidentCanAct(person) || !village.Ground.OpenSegment(circle.at, person.at)) continue;
            // Noted once per circle, or standing in flour would renew the mark at every update.
            // Someone who could not act or was screened off is not noted and may still be marked
            // later.
            circle.touched.Add(person);
            PlaceMark(person, circle.sower, QuarnItem.Flour, now, FlourMark);
        }
        if (!village.netHeadlessWorld) ShowFlour(circle, now);
        return true;
    }

    /// It lies there for a while before the wind takes it.
    public void ShowFlour(DustCircle circle, double now)
    {
        Figures.PoseFigure(circle.ink, circle.at, bias: -3);
        // Strength holds at 0.78 until 18 seconds, then falls for 10, reaching nothing at 28,
        // which is `FlourLife`.
        circle.ink.Color = Color.White.WithAlpha(0.78f * (1 - VillageView.Ramp(0, 1, (float)((now - circle.sown - 18) / 10))));
    }

    /// It hits whoever it was meant for, if he has not moved far and nothing came between.
    bool StepBolt(WatchBolt bolt, double now)
    {
        var share = (now - bolt.fired) / bolt.duration;
        PoseFlyingBolt(bolt, (float)share);
        if (share < 1) return true;
        // Judged only on arrival: the victim must be within 13 units of where he stood at the
        // shot, with open ground from the bolt's start to where he is now. Hit or miss, the bolt
        // is then removed.
        if (Vector2.DistanceSquared(bolt.victim.at, bolt.end) <= BoltReach * BoltReach && village.Ground.OpenSegment(bolt.start, bolt.victim.at))
            village.Conditions.Restrain(bolt.victim, bolt.shooter, QuarnItem.Crossbow, now, BoltSeconds);
        bolt.ink.SceneObject.Destroy();
        return false;
    }
}
