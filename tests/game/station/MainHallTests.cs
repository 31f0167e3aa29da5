/*
 * Checks the main hall: free places to stand, the rooms that a point belongs to, labels that keep
 * still, and the limits of the camera. Hall starts the scene without graphics for the tests that
 * need only geometry, while the label test joins a client to a Station because it needs a moving
 * camera. The camera limits are plain arithmetic and need no scene.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Ui;
using Pelmora.Match;

namespace Pelmora.Game;

public class MainHallTests
{
    static App Hall()
    {
        var app = new App(new() { Arguments = ["--batch", "--no-graphics"], Environment = new Dictionary<string, string>(), Output = new StringWriter() });
        StartScenes.Register(app);
        app.Start(MainHall.Name);
        return app;
    }

    /// Where people appear, and where they stand before each console.
    [Fact]
    public void EverybodyFindsAPlace()
    {
        using var app = Hall();
        // The sweep below moves this capsule by its root, so the places before the consoles, which
        // are middles, are first shifted back by the offset.
        var person = app.Scenes.Active!.Create("Person").Add<CapsuleCollider>(capsule => (capsule.Size, capsule.Offset) = (HobrinCharacter.CapsuleSize, HobrinCharacter.CapsuleOffset));
        Vector2[] before = [new(-1, -0.65f), new(1, -0.65f), new(-0.25f, -6.54f), new(0.25f, -6.54f), new(0.3f, 2.05f)];
        var hits = new Hit[4];
        // A sweep of length zero only asks what the capsule touches where it stands. It covers the
        // first sixteen spawn positions and the five consoles.
        foreach (var root in Enumerable.Range(0, 16).Select(MatchSession.SpawnPosition).Select(place => new Vector2(place.X, place.Y))
            .Concat(before.Select(center => center - HobrinCharacter.CapsuleOffset)))
            Assert.True(app.Collision.Sweep(person, root, Vector2.UnitX, 0, hits) == 0, $"{root} is taken by {hits[0].Collider?.SceneObject.Name}.");
    }

    /// <summary>
    /// The third value is the room somebody was in before. At y -4.2 two rooms overlap and it
    /// decides; at (5, -7) it does not help, because that point is in no room.
    /// </summary>
    [Theory]
    [InlineData(0, 0, null, RoomId.MainHall)]
    [InlineData(0, -7, null, RoomId.Engineering)]
    [InlineData(0, -4.2f, null, RoomId.Engineering)]          // both are here: the ordinally smaller one
    [InlineData(0, -4.2f, RoomId.MainHall, RoomId.MainHall)]  // but nobody leaves without need
    [InlineData(5, -7, RoomId.MainHall, null)]
    public void KnowsItsRooms(float x, float y, string? from, string? room)
    {
        using var app = Hall();
        app.Do(() =>
        {
            Assert.Equal(room is not null, RoomVolume2D.TryResolve(new(x, y), from, out var found));
            Assert.Equal(room, found);
        });
        // With all volumes off nothing is found, even for somebody who was in a room before.
        foreach (var volume in app.Scenes.All<RoomVolume2D>()) volume.Enabled = false;
        Assert.False(app.Do(() => RoomVolume2D.TryResolve(new(x, y), from, out _)));
    }

    [Fact]
    public void NamesOfRoomsStayInTheirPlacesWhileTheCameraMoves()
    {
        using var station = new Station();
        var client = station.Join(station.Unseen(), "Ada");
        // Walking south for 1.2 seconds makes the camera follow, which is when a label could lag
        // behind.
        client.Own!.SetLocalInputSource(new Steering { Value = new(0, -1) });
        station.Seconds(1.2);
        client.App.Do(() =>
        {
            var name = (Label)PelmoraUI.WorldLayer!.Children.Single(label => label is Label { Text: "Engineering" });
            Assert.True(name.Displayed);
            var shown = name.Style.Top;
            // Placing the label again for the same point must not move it: what was shown already
            // fitted the camera's present position.
            PelmoraUI.WorldLabel(name, new(-3, -5.4f, 0), 156);
            Assert.Equal(name.Style.Top, shown);
        });
    }

    /// <summary>
    /// The camera sees 4 to each side, so in a world from -6.27 to 6.27 its middle stays within
    /// 2.27 of the centre: 6 becomes 2.27, and 0.45 stays. In the last check a room from 0 to 2
    /// with a reach of 1 leaves only the middle, 1.
    /// </summary>
    [Theory]
    [InlineData(6, 0, 2.27f, 0.45f)]
    [InlineData(0, 0, 0, 0.45f)]
    [InlineData(-50, 50, -2.27f, 2.27f)]
    public void CameraStaysInItsWorld(float x, float y, float atX, float atY)
    {
        Assert.Equal(atX, CameraFollow2D.ClampToRoom(x, -6.27f, 6.27f, 4), 4);
        Assert.Equal(atY, CameraFollow2D.ClampToRoom(y + 0.45f, -6.27f, 6.27f, 4), 4);
        Assert.Equal(1, CameraFollow2D.ClampToRoom(x, 0, 2, 1));
    }
}
