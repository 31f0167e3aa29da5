using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// "MainHallMultiplayer": the main hall, a passage and engineering, where sandbox matches are played.
public static class MainHall
{
    public static string Name => Rules.GameMode.Sandbox.Scene;

    /// What keeps people from walking through a terminal.
    static readonly Vector2 post = new(0.2f, 0.2f), desk = new(0.6f, 0.3f);

    public static void Build(Scene scene)
    {
        StationParts.Enclose(scene.Create("Walls"), new(StationFloors.MainHall));

        // The two rooms overlap in the passage, so that nobody flickers at the door.
        StationParts.Room(scene, RoomId.MainHall, new(-6.27f, 2.6f), new(6.27f, 2.6f), new(6.27f, -3.4f), new(0.9f, -3.4f),
            new(0.9f, -4.5f), new(-0.9f, -4.5f), new(-0.9f, -3.4f), new(-6.27f, -3.4f));
        StationParts.Room(scene, RoomId.Engineering, new(-4.2f, -9), new(4.2f, -9), new(4.2f, -5), new(0.9f, -5),
            new(0.9f, -3.9f), new(-0.9f, -3.9f), new(-0.9f, -5), new(-4.2f, -5));

        scene.Create("Room names").Add<RoomWayfinding2D>().Configure(new(new(-4.5f, 2.2f), "Main Hall"), new(new(-3, -5.4f), "Engineering"));

        var things = new SpriteSheet(scene.App.Resources, "Art/Things");
        new House(scene, House.MainHall, things).Sky(scene);
        Terminal<IncidentTerminal2D>(scene, things["Records"], new(-1.3f, -0.4f), post, static made => made.Configure(IncidentTerminalKind.Security));
        Terminal<CooperativeTerminal2D>(scene, things["Diagnostics"], new(1.3f, -0.4f), post, static made => made.Configure(CooperativeTerminalKind.Diagnostic));
        Terminal<IncidentTerminal2D>(scene, things["Cooling"], new(-0.8f, -6), desk, static made => made.Configure(IncidentTerminalKind.Cooling));
        Terminal<CooperativeTerminal2D>(scene, things["Calibration"], new(0.8f, -6), desk, static made => made.Configure(CooperativeTerminalKind.Calibration));
        var console = House.Stand(scene, "Signal console", things["Telegraph"], new(0, 2.3f)).SceneObject;
        console.Add<SignalConsole>();
        console.Add<SignalConsolePanel>();
        var rules = scene.Create("Rules");
        rules.Add<CooperativeSession>();
        rules.Add<IncidentSession>();

        StationParts.Eye(scene, default, new(-6.7f, -9.4f), new(6.7f, 3.6f));
    }

    /// A post or a desk at which people work: solid, with the id and the room that the rules know.
    static void Terminal<T>(Scene scene, Sprite sprite, Vector2 at, Vector2 solid, Action<T> configure) where T : SandboxTerminal, new()
    {
        var thing = House.Stand(scene, typeof(T).Name, sprite, at).SceneObject;
        var terminal = thing.Add(configure);
        thing.Name = terminal.DisplayName;
        thing.Add<TerminalName>();
        thing.Add<WorldEntity>(entity => (entity.EntityId, entity.RoomId) = (terminal.EntityId, terminal.RoomId));
        // Behind the foot of the drawing: whoever leans on the thing from the north stands behind it in the picture, too.
        thing.Add<BoxCollider>(box => (box.Size, box.Offset) = (solid, new(0, solid.Y / 2)));
    }
}
