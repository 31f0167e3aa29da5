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
        using var app = new App(new() { Arguments = ["--batch", "--no-graphics"], Environment = new Dictionary<string, string>(), Output = new StringWriter() });
        StartScenes.Register(app);
        app.Start(SocialStation.Name);
        var world = Assert.Single(app.Scenes.All<SocialWorldDefinition>());
        var person = app.Scenes.Active!.Create("Person").Add<CapsuleCollider>(capsule => (capsule.Size, capsule.Offset) = (HobrinCharacter.CapsuleSize, world.CapsuleOffset));

        foreach (var way in world.Edges) Free(Node(way.From), Node(way.To));
        foreach (var terminal in app.Scenes.All<SocialTerminal2D>())
            Free(world.Nodes.First(node => node.RoomId == terminal.RoomId && !node.Id.Contains('-')).RootPosition, terminal.ApproachPoint);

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
}
