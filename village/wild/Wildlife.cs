/*
 * Keeps the village's wild animals from their appearance to their removal. Settle fills the map
 * once, and UpdateWildlife then does the work of each step: it may spawn, turns frightened or
 * departing animals to flight, moves each by its species, and either removes it or draws it.
 * Fleeing is one-way, for an animal that has begun leaves by fading or by getting out of sight.
 * `fauna` holds the living animals, and one that leaves it must have its scene object destroyed as
 * well. Randomness comes from the village's `weather` dice.
 */
namespace Pelmora.Village;

/// Hares, birds and fireflies: they appear where nobody looks, keep to the outskirts and flee from people.
public sealed partial class Wildlife(QuarnVillage village)
{
    /// <summary>
    /// The animal limit is asked before a spawn, so a group of five fireflies added to 53 animals
    /// makes 58.
    /// </summary>
    const int MostAnimals = 54, SpawnAttempts = 36, MostNeighbours = 7;

    /// <summary>
    /// One search serves the hares in turn.
    /// </summary>
    readonly TrailSearch search = new(village.Ground);
    int nextAnimalIdentity;
    double nextWildSpawn;

    public readonly List<Animal> fauna = [];

    Random Random => village.Dice.weather;
    float Roll => village.Dice.weather.NextSingle();

    /// Fills the outskirts before anybody has looked.
    public void Settle(double time)
    {
        // At most 9 hares and 17 birds, as a try that finds no place is not repeated. The centre
        // goes unused because `nearby` is false.
        for (var i = 0; i < 26; i++) TryWildSpawn(village.Cast.Acting.feet, false, i % 3 == 0 ? Species.Hare : Species.Bird, time);
    }

    /// `centre` is the player round whom animals appear.
    public void UpdateWildlife(Vector2 centre, double time, double dt)
    {
        if (time >= nextWildSpawn)
        {
            // The next try comes after 1.1 to 2.7 seconds, whether or not this one finds a place.
            nextWildSpawn = time + 1.1 + 1.6 * Random.NextDouble();
            if (fauna.Count < MostAnimals)
            {
                var roll = Random.NextDouble();
                // Under the moon a roll gives 43% fireflies, 30% birds and 27% hares. Without it
                // the fireflies' share falls to the birds.
                TryWildSpawn(centre, true, roll < 0.43 && village.Clock.MoonIsUp ? Species.Firefly : roll > 0.73 ? Species.Hare : Species.Bird, time);
            }
        }
        // Backwards, because removing an animal shifts those behind it, which have already had
        // their step.
        for (var i = fauna.Count - 1; i >= 0; i--)
        {
            var animal = fauna[i];
            // Draw tells from this how far the animal moved, so it must be read before the step.
            var before = animal.at;
            // Three causes lead to flight: the time to depart, the moon gone for a firefly, and a
            // person too near. The first test keeps Flee from starting again and resetting
            // `fright`.
            if (!animal.fleeing && (time >= animal.depart || animal.species == Species.Firefly && !village.Clock.MoonIsUp || Frightened(animal))) Flee(animal, time);
            switch (animal.species)
            {
                case Species.Hare: StepHare(animal, time, dt); break;
                case Species.Bird: StepBird(animal, time, (float)dt); break;
                default: StepFirefly(animal, time, (float)dt); break;
            }
            if (IsGone(animal, time))
            {
                animal.ink.SceneObject.Destroy();
                fauna.RemoveAt(i);
            }
            else Draw(animal, before, dt);
        }
    }

    /// During a council nothing moves, but the view can turn.
    public void PoseSuspended()
    {
        foreach (var animal in fauna) Pose(animal);
    }

    /// The bell drives animals away.
    public void Scare(Vector2 from, float reach, double time)
    {
        foreach (var animal in fauna)
            if (Vector2.DistanceSquared(animal.at, from) <= reach * reach) animal.depart = time;
    }

    public void ShowFireflies(VillageSky sky, double time)
    {
        foreach (var animal in fauna)
            if (animal.species == Species.Firefly && !village.View.OutsideView(animal.at, 15))
                sky.AddWildLight(animal.at, 14, -animal.fade * (0.56f + 0.34f * (float)Math.Sin(4 * time + animal.phase)));
    }

    bool TryWildSpawn(Vector2 centre, bool nearby, Species species, double time)
    {
        var (ground, view) = (village.Ground, village.View);
        for (var attempt = 0; attempt < SpawnAttempts; attempt++)
        {
            // The box reaches past what can be seen, since points in view are turned down below.
            // Only its rim is left for animals to appear in.
            var half = village.Online.NetAuthority ? new Vector2(FarthestView + 90) : view.ViewHalf + new Vector2(95, 85);
            var (u, v) = (Roll, Roll);
            // The rolls run from 0 to 1 and are spread to both sides of the centre: 0.75 lies
            // halfway to the positive edge. Otherwise the whole map serves, except a border of 38.
            var point = nearby
                ? centre + view.FromScreen(new((2 * u - 1) * half.X, (2 * v - 1) * half.Y))
                : new(38 + (ground.map.width - 76) * u, 38 + (ground.map.height - 76) * v);
            var node = ground.Node(point);
            point = ground.TrailPoint(node);
            // Asked after the snap to the trail, which can move the point into view or next to
            // others. The outskirts begin outside an ellipse round (980, 750) with half axes 318
            // and 235.
            if (ground.trail[node] == 0 || !Outskirts(point) || !Outside(point, 18) || village.Altars.AltarBlocks(point) || Crowded(point)) continue;
            // The upper bound is exclusive, so fireflies come in groups of 3 to 5.
            var count = species == Species.Firefly ? Random.Next(3, 6) : 1;
            for (var i = 0; i < count; i++) Spawn(species, point, time);
            return true;
        }
        return false;
    }

    void Spawn(Species species, Vector2 at, double time)
    {
        // Scatters a group by up to 9 and 6 to each side. It comes before the animal is made, so
        // that `home` takes the scattered place too.
        if (species == Species.Firefly) at += new Vector2(18 * Roll - 9, 12 * Roll - 6);
        var name = species switch { Species.Hare => "Hare", Species.Bird => BirdNames[Random.Next(BirdNames.Length)], _ => "Glowworm" };
        var drawing = village.Library[name];
        var (idle, travel) = ClipsOf(species, drawing);
        // The name must stand in `NetSpecies`: IndexOf gives -1 otherwise, and a guest reads this
        // number as a place in that table.
        var animal = new Animal(species, ++nextAnimalIdentity, Array.IndexOf(NetSpecies, name), idle, travel, village.Figures.Place(name, idle.frames[0], at, 0), at)
        {
            hop = drawing.Find("Hop"), gather = drawing.Find("Gather"),
            decide = time + 0.5 + 2.5 * Roll, depart = time + 21 + 31 * Roll, phase = 6 * Roll,
            lift = species == Species.Firefly ? 6 + 7 * Roll : 0,
        };
        fauna.Add(animal);
        Pose(animal);
    }

    /// <summary>
    /// Fireflies use one clip both for rest and for travel.
    /// </summary>
    static (Motion Idle, Motion Travel) ClipsOf(Species species, Drawing drawing) => species switch
    {
        Species.Hare => (drawing.Clip("Listen"), drawing.Clip("Bound")),
        Species.Bird => (drawing.Clip("Perch"), drawing.Clip("Flight")),
        _ => (drawing.Clip("Drift"), drawing.Clip("Drift")),
    };

    /// Outside the ellipse of houses.
    static bool Outskirts(Vector2 p) => (p.X - 980) * (p.X - 980) / 101124 + (p.Y - 750) * (p.Y - 750) / 55225 > 1;

    bool Crowded(Vector2 point)
    {
        var neighbours = 0;
        foreach (var animal in fauna)
        {
            var distance = Vector2.DistanceSquared(animal.at, point);
            // One animal within 25 is enough. Within 145, seven are allowed and the eighth makes
            // the place crowded.
            if (distance < 625 || distance < 21025 && ++neighbours > MostNeighbours) return true;
        }
        return false;
    }

    /// Online everybody who plays can frighten an animal.
    bool Frightened(Animal animal)
    {
        var reach = animal.species switch { Species.Hare => 54, Species.Bird => 44, _ => 22 };
        // Alone, the acting traveller's feet count. On the server it is each player's resident,
        // except the fallen.
        if (!village.Online.NetAuthority) return Vector2.DistanceSquared(village.Cast.Acting.feet, animal.at) < reach * reach;
        foreach (var peer in village.Online.Peers)
            if (village.Online.ResidentOf(peer) is { } person && !village.Conditions.ResidentFallen(person) && Vector2.DistanceSquared(person.at, animal.at) < reach * reach) return true;
        return false;
    }

    void Flee(Animal animal, double time)
    {
        animal.fleeing = true;
        animal.fright = time;
        animal.destination = Escape(0, animal.at);
        if (animal.species == Species.Firefly)
        {
            // The random part spreads a group apart. For fireflies `drift` is a velocity of 18 to
            // 36 a second, whereas Draw keeps it as a plain direction for the others.
            var way = animal.at - village.Cast.Acting.feet + new Vector2(36 * Roll - 18, 36 * Roll - 18);
            animal.drift = (way == Vector2.Zero ? Vector2.UnitX : Vector2.Normalize(way)) * (18 + 18 * Roll);
        }
        else if (animal.species == Species.Hare)
        {
            // Lets the hare choose its escape as soon as its present way ends. During a bound the
            // route stays untouched, because the bound still runs along it.
            animal.decide = time;
            if (animal.boundDistance == 0) HareRoute(animal, animal.destination);
        }
    }

    static void StepFirefly(Animal animal, double time, float dt)
    {
        // At rest it circles within 6 and 4 of home, and `phase` sets each firefly apart from its
        // neighbours. In flight its fade reaches 0 after 1.05 seconds, which is what removes it.
        if (!animal.fleeing)
        {
            animal.at = animal.home + new Vector2(6 * (float)Math.Sin(0.74 * time + animal.phase), 4 * (float)Math.Cos(0.91 * time + 2 * animal.phase));
            return;
        }
        animal.at += animal.drift * dt;
        animal.lift += 6 * dt;
        animal.fade = Math.Clamp(1 - (float)((time - animal.fright) / 1.05), 0, 1);
    }

    void StepBird(Animal animal, double time, float dt)
    {
        if (animal.fleeing)
        {
            // Within 12 of its goal and still here, the bird takes a new one, since the view or
            // the player may have moved meanwhile.
            if (Vector2.DistanceSquared(animal.at, animal.destination) < 144) animal.destination = Escape(0, animal.at);
            animal.at = Towards(animal.at, animal.destination, 112 * dt);
            // Climbs to 23 in just under a second. IsGone takes this height into account.
            animal.lift = VillageView.Towards(animal.lift, 23, 24 * dt);
            return;
        }
        if (time >= animal.decide)
        {
            // Measured from home and not from the present place, so small hops cannot add up to
            // wandering off.
            animal.destination = animal.home + new Vector2(28 * Roll - 14, 16 * Roll - 8);
            animal.decide = time + 1.6 + 2.4 * Roll;
        }
        animal.at = Towards(animal.at, animal.destination, 12 * dt);
    }

    /// <summary>
    /// Fireflies leave by fading alone. Hares and birds also go once they have fled for 0.16
    /// seconds and are out of sight, judged where the figure is drawn, lift included.
    /// </summary>
    bool IsGone(Animal animal, double time) =>
        animal.fade <= 0
        || animal.fleeing && animal.species != Species.Firefly && time - animal.fright > 0.16
            && Outside(animal.at + village.View.FromScreen(new(0, -animal.lift)), 17);

    void Draw(Animal animal, Vector2 before, double dt)
    {
        var moved = animal.at - before;
        if (animal.species != Species.Firefly)
        {
            // Steps shorter than 0.01 keep the old direction, so an animal that stops goes on
            // facing the way it went.
            if (moved.LengthSquared() > 0.0001f) animal.drift = Vector2.Normalize(moved);
            animal.ink.FlipX = village.View.ToScreen(animal.drift).X < 0;
        }
        // A hare's pose and clip time are set in StepHare; advancing them here would run its clip
        // twice.
        if (animal.species != Species.Hare)
        {
            // A bird on the ground hops while it moves, or uses its travel clip when its drawing
            // has no hop.
            var pose = animal.species == Species.Firefly ? animal.idle
                : animal.fleeing ? animal.travel
                : moved.LengthSquared() > 0.003f * 0.003f ? animal.hop ?? animal.travel : animal.idle;
            if (pose != animal.currentPose)
            {
                animal.currentPose = pose;
                // A new clip begins at 0, but the resting one begins at `phase`, so birds at rest
                // do not move in step.
                animal.poseTime = pose == animal.idle ? animal.phase : 0;
            }
            animal.poseTime += dt;
        }
        village.Figures.SetDrawing(animal.ink, animal.currentPose.At(animal.poseTime));
        animal.ink.Color = Color.White.WithAlpha(animal.fade);
        Pose(animal);
    }

    /// A bird in the air covers the village.
    void Pose(Animal animal) =>
        village.Figures.PoseFigure(animal.ink, animal.at, animal.lift, animal.species == Species.Bird && animal.lift > 10 ? 160 : 0);

    static Vector2 Towards(Vector2 at, Vector2 target, float most)
    {
        var way = target - at;
        // Stops on the target instead of passing it. The same test catches a zero way, which could
        // not be normalized.
        return way.LengthSquared() <= most * most ? target : at + Vector2.Normalize(way) * most;
    }
}
