/*
 * Checks by collision queries, without any players, that a person fits through the stations. Each
 * test starts a scene in an App without graphics through Empty, then reads the scene's own
 * definitions and colliders and probes between them. The walking test relies on the social
 * station's graph of nodes and edges, while the gap test takes colliders from both stations. The
 * last test only calls the sight calculation.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Match;

namespace Pelmora.Game;

public class SocialStationTests
{
    /// Whoever walks by the scene's own graph gets everywhere: along each way, and from a room's point to all terminals in it.
    [Fact]
    public void WaysLeadToEveryTerminal()
    {
        using var app = Empty(SocialStation.Name);
        var world = Assert.Single(app.Scenes.All<SocialWorldDefinition>());
        var person = app.Scenes.Active!.Create("Person").Add<CapsuleCollider>(capsule => (capsule.Size, capsule.Offset) = (HobrinCharacter.CapsuleSize, world.CapsuleOffset));

        foreach (var way in world.Edges) Free(Node(way.From), Node(way.To));
        // The sweep starts at the room's node whose id has no hyphen, so a room without such a
        // node fails here.
        foreach (var terminal in app.Scenes.All<SocialTerminal2D>())
            Free(world.Nodes.First(node => node.RoomId == terminal.RoomId && !node.Id.Contains('-')).RootPosition, terminal.ApproachPoint);

        // Grows from the first node: an edge with exactly one end in the set adds its other end.
        // When no such edge is left, the pattern fails on the missing From and the loop ends, so
        // an unconnected node makes the counts differ.
        HashSet<string> reached = [world.Nodes[0].Id];
        while (world.Edges.FirstOrDefault(way => reached.Contains(way.From) != reached.Contains(way.To)) is { From: not null } way) reached.UnionWith([way.From, way.To]);
        Assert.Equal(world.Nodes.Count, reached.Count);

        Vector2 Node(string id) => world.Nodes.Single(node => node.Id == id).RootPosition;
        void Free(Vector2 from, Vector2 to)
        {
            var hits = new Hit[4];
            var met = app.Collision.Sweep(person, from, Vector2.Normalize(to - from), Vector2.Distance(from, to), hits);
            Assert.True(met == 0, $"{hits[0].Collider?.SceneObject.Name} stands between {from} and {to}.");
        }
    }

    /// Beside a thing and before it there is room for a person, or none that anybody would try.
    [Fact]
    public void NobodyIsHeldByAGapThatLooksLikeAWay()
    {
        foreach (var station in (string[])[SocialStation.Name, MainHall.Name])
        {
            using var app = Empty(station);
            foreach (var thing in app.Scenes.All<Collider>().Where(each => each.World == app.Collision && !each.IsTrigger && each.SceneObject.Name != "Walls"))
                foreach (var (side, person) in ((Vector2, float)[])[(Vector2.UnitX, HobrinCharacter.CapsuleSize.X), (-Vector2.UnitX, HobrinCharacter.CapsuleSize.X), (-Vector2.UnitY, HobrinCharacter.CapsuleSize.Y)])
                {
                    var edge = thing.Bounds.Center + side * thing.Bounds.Size / 2;
                    var hits = new Hit[4];
                    // Only the first entries of the buffer are filled, as many as LineCast
                    // returns, and the thing itself is skipped because the line starts on its
                    // edge.
                    var met = hits.Take(app.Collision.LineCast(edge, edge + side * person * 1.1f, hits)).FirstOrDefault(hit => hit.Collider != thing);
                    // A gap passes when nothing stands within 1.1 of a person's size, or when it
                    // is under 0.6 of it. Anything between looks passable but is too tight.
                    Assert.True(met.Collider is null || met.Distance < person * 0.6f, $"{thing.SceneObject.Name} at {thing.Bounds.Center} leaves {met.Distance} before {met.Collider?.SceneObject.Name}.");
                }
        }
    }

    [Fact]
    public void SightNeverEndsBehindTheEye()
    {
        using var app = Empty(SocialStation.Name);
        Assert.Equal(new(1, 0), app.Do(() => SocialVisibilitySystem.SightEndpoint(new(1, 0), new(1.01f, 0))));
    }

    static App Empty(string scene)
    {
        var app = new App(new() { Arguments = ["--batch", "--no-graphics"], Environment = new Dictionary<string, string>(), Output = new StringWriter() });
        StartScenes.Register(app);
        app.Start(scene);
        return app;
    }
}
