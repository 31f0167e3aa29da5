using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Match;

namespace Pelmora.Game;

public class WalkTests
{
    static (Side Client, NetworkCharacter Own, Steering Steering) Steered(Station station)
    {
        var client = station.Joined();
        var steering = new Steering();
        client.Own!.SetLocalInputSource(steering);
        station.Seconds(0.5);
        return (client, client.Own, steering);
    }

    [Fact]
    public void OwnCharacterMovesAtOnceAndAgreesWithTheServer()
    {
        using var station = new Station();
        station.Medium.Delay = 0.15;
        station.Medium.Loss = 0.02;
        var (_, own, steering) = Steered(station);
        var start = own.PresentationPosition;
        steering.Value = new(1, 0);
        station.Tick();
        Assert.True(own.PresentationPosition.X > start.X);
        var worst = 0f;
        for (var frame = 0; frame < 240; frame++)
        {
            station.Tick();
            worst = Math.Max(worst, own.VisibleCorrection);
            if (frame == 90) steering.Value = new(-1, 1);
            if (frame == 180) steering.Value = default;
            if (frame == 181) Assert.InRange(own.Velocity.Length(), 0, 2.2f);
        }
        station.Seconds(1);
        Assert.InRange(worst, 0, 0.3);
        var truth = station.Server.Character(1)!;
        Assert.True(Vector2.Distance(truth.AuthoritativePosition, new(own.PresentationPosition.X, own.PresentationPosition.Y)) < 0.01f);
        Assert.True(Vector3.Distance(own.SceneObject.Position, own.PresentationPosition) < 0.01f);
    }

    [Fact]
    public void RoomsFollowTheFeet()
    {
        using var station = new Station();
        var (client, own, steering) = Steered(station);
        var heard = new List<string>();
        var rooms = new[] { own, station.Server.Character(1)! }.Select(each => each.SceneObject.Get<NetworkRoomMembership>()!).ToArray();
        foreach (var room in rooms) room.RoomChanged += (from, to, revision) => heard.Add($"{from} > {to} {revision}");
        Assert.All(rooms, room => Assert.Equal((RoomId.MainHall, 0u), (room.CurrentRoomId, room.Revision)));

        void WalkTo(float x, float y) => station.Until(() =>
        {
            var way = new Vector2(x, y) - new Vector2(own.PresentationPosition.X, own.PresentationPosition.Y);
            steering.Value = way;
            return way.Length() < 0.1f;
        }, 20);
        WalkTo(0, -2);
        WalkTo(0, -4.7f);   // both rooms are here
        Assert.Empty(heard);
        WalkTo(0, -5.5f);
        WalkTo(0, -4.7f);
        steering.Value = default;
        station.Seconds(0.5);
        Assert.Equal(Enumerable.Repeat("main-hall > engineering 1", 2), heard);
        Assert.Equal(RoomId.Engineering, own.SceneObject.Get<HobrinCharacter>()!.RoomId);
    }

    /// The server's news, early or late, don't make an even walk tremble.
    [Fact]
    public void OwnWalkIsEven()
    {
        using var station = new Station();
        (station.Medium.Delay, station.Medium.Jitter, station.Medium.Loss) = (0.08, 0.03, 0.02);
        var (_, own, steering) = Steered(station);
        steering.Value = new(-1, 0);
        station.Seconds(0.7); // the first step may have been lost
        for (var frame = 0; frame < 60; frame++)
        {
            var before = own.PresentationPosition.X;
            station.Tick();
            Assert.InRange(before - own.PresentationPosition.X, 0.037, 0.052);
        }
    }

    /// Another player sees even steps, and nobody runs through anybody.
    [Fact]
    public void OthersMoveEvenlyAndBlockEachOther()
    {
        using var station = new Station();
        (station.Medium.Delay, station.Medium.Loss, station.Medium.Jitter) = (0.08, 0.02, 0.03);
        var (_, _, steering) = Steered(station);
        var watcher = station.Joined("Ines");
        var seen = watcher.Character(1)!.SceneObject;
        steering.Value = new(-1, 0);
        station.Seconds(0.7);
        var last = seen.Position.X;
        for (var frame = 0; frame < 60; frame++)
        {
            station.Tick();
            Assert.InRange(last - seen.Position.X, 0.037, 0.05);
            last = seen.Position.X;
        }

        steering.Value = new(1, 0);
        station.Seconds(4);
        var blocked = station.Server.Character(1)!.SceneObject.Position;
        var standing = station.Server.Character(2)!.SceneObject.Position;
        Assert.True(Vector3.Distance(blocked, standing) > HobrinCharacter.CapsuleSize.X - 0.01f);
    }

    /// People crowd at consoles: who works there is not shoved along, and who comes stands beside him without trembling.
    [Theory, InlineData(0), InlineData(0.15)]
    public void WhoStandsStays(double delay)
    {
        using var station = new Station();
        station.Medium.Delay = delay;
        var (_, own, steering) = Steered(station);
        station.Joined("Ines");
        station.Seconds(0.5);
        var standing = station.Server.Character(2)!.SceneObject;
        var place = standing.Position;
        // From the side on which the newcomer stands, straight at the other one.
        steering.Value = Vector2.Normalize(new(place.X - own.PresentationPosition.X, place.Y - own.PresentationPosition.Y));
        station.Seconds(1.5);
        var (least, most) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (var frame = 0; frame < 60; frame++)
        {
            station.Tick();
            (least, most) = (Vector3.Min(least, own.PresentationPosition), Vector3.Max(most, own.PresentationPosition));
        }
        Assert.True(Vector3.Distance(place, standing.Position) < 0.001f);
        Assert.InRange(Vector3.Distance(least, most), 0, 0.02);
        Assert.True(Vector3.Distance(own.PresentationPosition, place) > HobrinCharacter.CapsuleSize.X - 0.02f);
    }

    /// Feet walk when the character moves, not when the news of it comes.
    [Fact]
    public void OthersWalkWhileTheyMove()
    {
        using var station = new Station();
        (station.Medium.Delay, station.Medium.Loss) = (0.08, 0.02);
        var (_, _, steering) = Steered(station);
        var seen = station.Joined("Ines").Character(1)!.SceneObject;
        var feet = seen.Child("Visual")!.Get<SpriteAnimator>()!;
        var (walked, slid) = (0, 0);
        for (var frame = 0; frame < 240; frame++)
        {
            steering.Value = new(frame % 80 < 40 ? frame < 120 ? -1 : 1 : 0, 0);
            var before = seen.Position.X;
            station.Tick();
            var moves = Math.Abs(seen.Position.X - before) > 0.002f;
            if (moves != feet.State.Contains("Walk")) slid++;
            else if (moves) walked++;
        }
        Assert.InRange(walked, 100, 140);
        Assert.InRange(slid, 0, 12);
    }

    [Fact]
    public void SilentOwnerStops()
    {
        using var station = new Station();
        var (_, _, steering) = Steered(station);
        steering.Value = new(1, 0);
        station.Seconds(0.5);
        var character = station.Server.Character(1)!;
        Assert.Equal(2.6f, character.Velocity.X, 3);
        station.Medium.Delay = 100;
        station.Seconds(0.5);
        Assert.Equal(default, character.Velocity);
    }
}
