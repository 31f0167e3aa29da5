/*
 * Runs the same animals from two sides of the network. On the server, NetUpdateAnimals feeds
 * UpdateWildlife with one player as the centre, while Outside and Escape measure from the nearest
 * player instead of the local view. On a guest, BeginState clears the local animals, Receive
 * stores each one listed, EndState drops those left out, and NetDrawAnimals glides the rest
 * between received places. A guest's animal stands both in `netAnimals` and in `fauna`, and has to
 * leave both together.
 */
namespace Pelmora.Village;

/// The room server keeps the animals for everybody who plays; a guest draws those it is told of.
public sealed partial class Wildlife
{
    const double GlideSeconds = 0.125;

    readonly Dictionary<int, NetAnimal> netAnimals = [];
    readonly List<int> netExpiredAnimals = [];
    bool netFaunaInitialized;
    int netAnimalOrigin;

    /// Half the diagonal of the farthest view: a guest may have turned it to any side.
    float FarthestView => new Vector2(16 / 9f, 1).Length() * QuarnFlatVillage.FarthestZoom * village.Ground.map.pixelsPerUnit;

    /// Animals appear round one player after another.
    public void NetUpdateAnimals(double time, double dt)
    {
        var peers = village.Online.Peers;
        // Without players nothing moves, and the remainder below would divide by zero.
        if (peers.Count == 0) return;
        // Each due spawn passes the turn on: with three players, a count of 4 picks index 1. A
        // player without a resident ends the call before the spawn time is renewed, so the next
        // call tries the following one.
        if (time >= nextWildSpawn) netAnimalOrigin++;
        if (village.Online.ResidentOf(peers[netAnimalOrigin % peers.Count]) is not { } centre) return;
        village.View.cameraFocus = centre.at;
        UpdateWildlife(centre.at, time, dt);
    }

    /// Nobody could see a figure there.
    bool Outside(Vector2 point, float margin)
    {
        // The server has no single view to ask, so it takes a circle that holds whatever a player
        // can see. With no player about, all places count as outside.
        if (!village.Online.NetAuthority) return village.View.OutsideView(point, margin);
        return NearestPlayer(point) is not { } near || Vector2.Distance(near.at, point) > FarthestView + margin;
    }

    /// Where an animal gets out of sight.
    Vector2 Escape(int choice, Vector2 point)
    {
        if (!village.Online.NetAuthority || NearestPlayer(point) is not { } near) return village.View.EscapeCorner(choice, point);
        // Normalizing a zero vector gives no direction, so an animal exactly on the player goes
        // along X.
        var way = point == near.at ? Vector2.UnitX : Vector2.Normalize(point - near.at);
        // Choice 0 leads straight away from the player, 1 and 2 to the sides, and others back past
        // the player. For a way of (1,0) these are (0,1), (0,-1) and (-1,0).
        if (choice > 0) way = choice switch { 1 => new(-way.Y, way.X), 2 => new(way.Y, -way.X), _ => -way };
        // The 43 exceeds the margins that Outside is asked with, so the goal lies out of that
        // player's sight.
        return near.at + way * (FarthestView + 43);
    }

    Resident? NearestPlayer(Vector2 point)
    {
        Resident? nearest = null;
        var closest = float.PositiveInfinity;
        foreach (var peer in village.Online.Peers)
        {
            // Players without a resident are passed over; a fallen one still counts here, unlike
            // in Frightened.
            if (village.Online.ResidentOf(peer) is not { } person) continue;
            var distance = Vector2.DistanceSquared(person.at, point);
            if (distance < closest) (nearest, closest) = (person, distance);
        }
        return nearest;
    }

    /// The guest's own animals give way to the server's.
    public void BeginState()
    {
        // Runs once; a second pass would destroy the animals received since.
        if (netFaunaInitialized) return;
        netFaunaInitialized = true;
        foreach (var animal in fauna) animal.ink.SceneObject.Destroy();
        fauna.Clear();
    }

    public void Receive(int id, int kind, Vector2 at, float lift, float fade, bool flip, int pose, float poseTime, int seen, double now)
    {
        // A kind beyond the known table is ignored, for Make uses it as an index.
        if (kind >= NetSpecies.Length) return;
        if (!netAnimals.TryGetValue(id, out var known)) netAnimals[id] = known = new(Make(kind, id, at));
        // The glide starts from the place now drawn, not from the last target, so an early update
        // causes no jump. A new animal starts at its target and stands still.
        var animal = known.Animal;
        (known.From, known.To, known.Stamp, known.Seen) = (animal.at, at, now, seen);
        (animal.lift, animal.fade, animal.ink.FlipX, animal.PoseNumber, animal.poseTime) = (lift, fade, flip, pose, poseTime);
    }

    /// What the state doesn't list any more is gone.
    public void EndState(int seen)
    {
        // Needs the same `seen` number as the Receive calls before it, or animals just received
        // are removed. The ids are gathered first so that the dictionary does not change while it
        // is walked.
        netExpiredAnimals.Clear();
        foreach (var (id, known) in netAnimals)
            if (known.Seen != seen) netExpiredAnimals.Add(id);
        foreach (var id in netExpiredAnimals)
        {
            netAnimals.Remove(id, out var gone);
            gone!.Animal.ink.SceneObject.Destroy();
            fauna.Remove(gone.Animal);
        }
    }

    public void NetDrawAnimals(double time, double dt)
    {
        foreach (var known in netAnimals.Values)
        {
            var animal = known.Animal;
            // After 0.05 seconds the animal is 0.4 of the way. When no update follows, it waits at
            // the target and is not carried beyond it.
            animal.at = Vector2.Lerp(known.From, known.To, (float)Math.Clamp((time - known.Stamp) / GlideSeconds, 0, 1));
            // The clip runs on from the received time between updates, but stands still during a
            // council.
            if (!village.Council.CouncilActive) animal.poseTime += dt;
            village.Figures.SetDrawing(animal.ink, animal.currentPose.At(animal.poseTime));
            animal.ink.Color = Color.White.WithAlpha(animal.fade);
            Pose(animal);
        }
    }

    Animal Make(int kind, int id, Vector2 at)
    {
        // Relies on the order of `NetSpecies`: the hare at 0, the firefly at 4 and birds
        // elsewhere.
        var species = kind switch { 0 => Species.Hare, 4 => Species.Firefly, _ => Species.Bird };
        var drawing = village.Library[NetSpecies[kind]];
        var (idle, travel) = ClipsOf(species, drawing);
        var animal = new Animal(species, id, kind, idle, travel, village.Figures.Place(NetSpecies[kind], idle.frames[0], at, 0), at)
        {
            hop = drawing.Find("Hop"), gather = drawing.Find("Gather"),
        };
        fauna.Add(animal);
        return animal;
    }

    /// <summary>
    /// The glide of one received animal: its two ends, the time it began, and the number of the
    /// last state that listed it.
    /// </summary>
    sealed class NetAnimal(Animal animal)
    {
        public Animal Animal => animal;
        public Vector2 From, To;
        public double Stamp;
        public int Seen;
    }
}
