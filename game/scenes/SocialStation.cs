using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// "SocialDeduction": main hall, engineering, security and storage, with the passages between them.
public static class SocialStation
{
    public static string Name => Rules.GameMode.Social.Scene;

    /// So far beyond the edge of a floor one still sees: the heads of people at a northern wall, the feet of those at a southern one,
    /// the brims of those beside a wall. Two floors lie just 0.1 apart: this must leave a wall between them.
    const float SeenNorth = 0.5f, SeenSouth = 0.35f, SeenBeside = 0.04f;

    /// The housing begins behind the front of the drawing, so that the dark does too.
    const float Behind = 0.12f;

    /// Their places among the floors; the others are the hall and its passages.
    const int Engineering = 2, Security = 5, Storage = 7;

    public static void Build(Scene scene)
    {
        StationParts.Enclose(scene.Create("Walls"), new(StationFloors.Social));
        var dark = scene.Create("Sight");
        dark.Add<SocialVisibilityOccluder>();
        StationParts.Enclose(dark, new([.. StationFloors.Social.Select(floor => (floor.Min - new Vector2(SeenBeside, SeenSouth), floor.Max + new Vector2(SeenBeside, SeenNorth)))]));

        Rooms(scene);
        Terminals(scene);

        var things = new SpriteSheet(scene.App.Resources, "Art/Things");
        var house = new House(scene, House.Social, things);
        foreach (var (sprite, from, to) in house.Fronts())
        {
            var front = House.Stand(scene, "Wall front", sprite, from);
            front.Material = house.Material;
            front.SceneObject.Add<StaticSurfaceArt>().Configure(from + new Vector2(0.02f, 0), to - new Vector2(0.02f, 0), -Vector2.UnitY);
        }

        Console(scene, things["Bell"], new(0, 0.9f), "hall-meeting");
        Console(scene, things["Diagnostics"], new(2.86f, -1.1f), "hall-panel");
        Console(scene, things["Air"], new(1.4f, -5.9f), "life-support");
        Console(scene, things["Cooling"], new(-1.5f, -7.4f), "engine-panel");
        Console(scene, things["Desk"], new(6.44f, 4.8f), "security-panel");
        Console(scene, things["Scales"], new(5.6f, -7.4f), "storage-panel");
        Pillar(scene, things["Jamb"], new(-2.7f, 1.2f));
        foreach (var (name, at) in ((string, Vector2)[])[("Crate", new(6.72f, -5.52f)), ("Barrel", new(6.36f, -5.48f)), ("Crate", new(3.56f, -8.12f)), ("Barrel", new(6.74f, -8.14f))])
            House.Stand(scene, name, things[name], at).SceneObject.Add<CircleCollider>(solid => solid.Radius = 0.16f);

        scene.Create("Fog").Add<SocialFogRenderer>();
        scene.Create("Match").Add<SocialMatchSession>();
        scene.Create("Ways").Add<SocialWorldDefinition>().Configure([.. StationFloors.SocialPoints.Select(point => new SocialWorldDefinition.Node(point.Id, RoomAt(point.At), point.At))],
            [.. StationFloors.SocialWays.Select(way => new SocialWorldDefinition.Edge(way.From, way.To))], HobrinCharacter.CapsuleOffset);

        StationParts.Eye(scene, new(0, -0.9f), new(-12, -13), new(17, 9));
    }

    /// Each room reaches half a unit into the passage before it, so that nobody flickers at a door.
    static void Rooms(Scene scene)
    {
        for (var floor = 0; floor < StationFloors.Social.Length; floor++) Room(scene, RoomOf(floor), StationFloors.Social[floor].Min, StationFloors.Social[floor].Max);
        Room(scene, RoomId.Engineering, new(-0.7f, -5), new(0.7f, -4.5f));
        Room(scene, RoomId.Security, new(5.9f, 1.8f), new(7, 2.3f));
        Room(scene, RoomId.Storage, new(3.3f, -5.3f), new(4.3f, -4.8f));
        scene.Create("Room names").Add<RoomWayfinding2D>().Configure(
            new(new(-2.3f, 1.3f), "Main Hall"), new(new(-1.5f, -5.4f), "Engineering"), new(new(5.4f, 4.9f), "Security"), new(new(6.2f, -5.6f), "Storage"));
    }

    static string RoomOf(int floor) => floor switch { Engineering => RoomId.Engineering, Security => RoomId.Security, Storage => RoomId.Storage, _ => RoomId.MainHall };
    static string RoomAt(Vector2 point) => RoomOf(Array.FindIndex(StationFloors.Social, floor => new FloorPlan(floor).IsFloor(point.X, point.Y)));

    static void Room(Scene scene, string id, Vector2 min, Vector2 max) =>
        StationParts.Room(scene, id, min, new(max.X, min.Y), max, new(min.X, max.Y));

    static void Terminals(Scene scene)
    {
        Terminal("hall-meeting", RoomId.MainHall, SocialTerminal2D.Meeting, new(0, 0.4f), new(0, -0.6f));
        Terminal("life-support", RoomId.Engineering, SocialTerminal2D.LifeSupport, new(1.4f, -6.4f), new(1.4f, -7.4f));
        Terminal("hall-panel", RoomId.MainHall, SocialTerminal2D.Task, new(2.86f, -1.6f), new(2.86f, -2.6f));
        Terminal("engine-panel", RoomId.Engineering, SocialTerminal2D.Task, new(-1.5f, -7.9f), new(-1.5f, -8.9f));
        Terminal("security-panel", RoomId.Security, SocialTerminal2D.Task, new(6.44f, 4.3f), new(6.44f, 3.3f));
        Terminal("storage-panel", RoomId.Storage, SocialTerminal2D.Task, new(5.6f, -7.2f), new(5.6f, -7.12f));

        void Terminal(string id, string room, string kind, Vector2 at, Vector2 approach)
        {
            var terminal = scene.Create("Terminal " + id);
            terminal.Position = new(at, 0);
            terminal.Add<SocialTerminal2D>().Configure(id, room, kind, id, approach);
        }
    }

    /// Solid for people. It reaches to the hip and hides nobody.
    static void Console(Scene scene, Sprite sprite, Vector2 at, string terminal = "")
    {
        var console = House.Stand(scene, sprite.Name, sprite, at).SceneObject;
        console.Add<CircleCollider>(solid => solid.Radius = 0.3f);
        if (terminal.Length > 0) console.Add<ConsoleLight>(light => light.Terminal = terminal);
    }

    /// As high as a person: it also hides who stands behind its housing, which is smaller than the drawing.
    static void Pillar(Scene scene, Sprite sprite, Vector2 at)
    {
        Console(scene, sprite, at);
        var above = House.Stand(scene, sprite.Name + " above the fog", sprite, at);
        above.Material = scene.App.Resources.Load<Material>("Art/StationSurface");
        above.SceneObject.Add<SocialVisibilityOccluder>();
        above.SceneObject.Add<StaticSurfaceArt>().ConfigureHousing(above.SceneObject.Add<CircleCollider>(own => (own.Radius, own.Offset) = (0.09f, new(0, Behind))));
    }
}
