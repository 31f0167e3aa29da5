namespace Pelmora.Village;

public enum StonePhase { Dormant, Charged, Spent, Falling }

/// A rune altar on its clearing.
public sealed class Stone(Vector2 at, string zone)
{
    public readonly Vector2 at = at;
    public readonly string zone = zone;
    public StonePhase phase;

    /// What is left of an earlier altar lies beside it.
    public bool debris;
    public double since = -20;
    public SpriteRenderer? figure, remains;
}

/// The altars that rise at dawn, up to five in different districts, and fall at the next one.
public sealed class RuneAltars
{
    const int MostCharged = 5;
    const float Reach = 30, ClearOfPeople = 20;

    readonly QuarnVillage village;
    readonly Motion lit, taken, empty, fall, broken;
    readonly List<string> districts = [];
    readonly List<Stone> solidAltars = new(MostCharged);

    public RuneAltars(QuarnVillage village)
    {
        this.village = village;
        var cairn = village.Library["RuneCairn"];
        (lit, taken, empty, fall, broken) = (cairn.Clip("Lit"), cairn.Clip("Taken"), cairn.Clip("Empty"), cairn.Clip("Fall"), cairn.Clip("Remains"));
        foreach (var site in village.Ground.wildMap.sites)
        {
            stones.Add(new(site.Point, site.zone));
            if (!districts.Contains(site.zone)) districts.Add(site.zone);
        }
        village.Ground.Block(AltarBlocks);
    }

    /// One for each clearing of the map, in its order.
    public readonly List<Stone> stones = [];

    /// The charged altar nearest to the acting traveller, and whether it is within reach; -1 for none.
    public int closestCharged = -1, nearbyStone = -1;

    public bool AltarBlocks(Vector2 p)
    {
        foreach (var stone in solidAltars)
        {
            var apart = p - stone.at;
            if (Math.Abs(apart.X) < 13 && apart.Y is > -8 and < 3) return true;
        }
        return false;
    }

    /// Charges one sleeping altar in each of up to five districts, never where somebody stands: he would be walled in.
    public void RaiseStones()
    {
        var random = village.Dice.weather;
        for (var i = 0; i < districts.Count; i++)
        {
            var other = random.Next(i, districts.Count);
            (districts[i], districts[other]) = (districts[other], districts[i]);
        }
        for (var i = 0; i < Math.Min(districts.Count, MostCharged); i++)
        {
            Stone? chosen = null;
            var found = 0;
            foreach (var stone in stones)
                if (stone.zone == districts[i] && stone.phase == StonePhase.Dormant && IsFree(stone.at) && random.Next(++found) == 0) chosen = stone;
            if (chosen is null) continue;
            chosen.phase = StonePhase.Charged;
            chosen.since = -20;
        }
        IndexSolidAltars();
        village.Satchels.LayAside();
    }

    /// A watch begins with fresh altars and nothing left of the old ones.
    public void Reset()
    {
        foreach (var stone in stones)
        {
            (stone.phase, stone.debris) = (StonePhase.Dormant, false);
            if (stone.figure is not null) stone.figure.Enabled = false;
            if (stone.remains is not null) stone.remains.Enabled = false;
        }
        RaiseStones();
    }

    /// At dawn yesterday's altars fall and others rise.
    public void NewRuneDay(double time)
    {
        foreach (var stone in stones)
        {
            if (stone.phase is not (StonePhase.Charged or StonePhase.Spent)) continue;
            stone.phase = StonePhase.Falling;
            stone.since = time;
        }
        RaiseStones();
    }

    public void FindStones(Vector2 feet)
    {
        closestCharged = NearestCharged(feet);
        nearbyStone = closestCharged >= 0 && Vector2.DistanceSquared(stones[closestCharged].at, feet) <= Reach * Reach ? closestCharged : -1;
    }

    /// The number of the charged altar nearest to a point, -1 for none.
    public int NearestCharged(Vector2 at)
    {
        var (nearest, closest) = (-1, float.PositiveInfinity);
        for (var i = 0; i < stones.Count; i++)
        {
            var distance = Vector2.DistanceSquared(stones[i].at, at);
            if (stones[i].phase == StonePhase.Charged && distance < closest) (nearest, closest) = (i, distance);
        }
        return nearest;
    }

    public void TakeRune(int stone, double time)
    {
        stones[stone].phase = StonePhase.Spent;
        stones[stone].since = time;
    }

    /// While a council sits no altar falls any further.
    public void Hold(double dt)
    {
        foreach (var stone in stones) stone.since += dt;
    }

    public void UpdateAltars(double time)
    {
        // While it falls an altar slides to where its remains will lie.
        var aside = new Vector2(23, 0) - village.View.FromScreen(new(17, 0));
        for (var i = 0; i < stones.Count; i++)
        {
            var stone = stones[i];
            var age = time - stone.since;
            if (stone.phase == StonePhase.Falling && age >= fall.length)
            {
                stone.phase = StonePhase.Dormant;
                stone.debris = true;
                if (stone.figure is not null) stone.figure.Enabled = false;
            }
            if (stone.debris)
            {
                stone.remains ??= village.Figures.Place("Осколки алтаря", broken.frames[0], stone.at, 0);
                village.Figures.PoseFigure(stone.remains, stone.at + aside, bias: -3);
            }
            if (stone.phase == StonePhase.Dormant) continue;
            var sprite = stone.phase switch
            {
                StonePhase.Charged => lit.At(i * 0.73 + time),
                StonePhase.Falling => fall.At(age),
                _ => age < taken.length ? taken.At(age) : empty.At(age),
            };
            stone.figure ??= village.Figures.Place("Рунный алтарь", sprite, stone.at, 0);
            stone.figure.Enabled = true;
            village.Figures.SetDrawing(stone.figure, sprite);
            var slide = stone.phase == StonePhase.Falling ? VillageView.Ramp(0, 1, (float)(age / fall.length)) : 0;
            village.Figures.PoseFigure(stone.figure, stone.at + aside * slide);
        }
    }

    /// Charged altars glow in the dark.
    public void ShowCharged(VillageSky sky, double time)
    {
        for (var i = 0; i < stones.Count; i++)
            if (stones[i].phase == StonePhase.Charged && !village.View.OutsideView(stones[i].at, 42))
                sky.AddWildLight(stones[i].at - new Vector2(0, 2), 30, 0.72f + 0.12f * (float)Math.Sin(3 * time + i));
    }

    public void IndexSolidAltars()
    {
        solidAltars.Clear();
        foreach (var stone in stones)
            if (stone.phase is StonePhase.Charged or StonePhase.Spent) solidAltars.Add(stone);
    }

    bool IsFree(Vector2 at)
    {
        if (CouncilClearing.CouncilReservedForGathering(at)) return false;
        foreach (var person in village.Cast.residents)
            if (!village.Conditions.ResidentFallen(person) && Vector2.DistanceSquared(person.at, at) < ClearOfPeople * ClearOfPeople) return false;
        return true;
    }
}
