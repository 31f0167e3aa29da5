/*
 * Checks that a client's own character answers steering at once and still ends where the server
 * has it, over a slow line with losses.
 */
using System.Numerics;

namespace Pelmora.Match;

public class WalkTests
{
    static (Side Client, NetworkCharacter Own, Steering Steering) Steered(Station station)
    {
        var client = station.Joined();
        var steering = new Steering();
        client.Own!.SetLocalInputSource(steering);
        // Lets the character settle before a test measures from its position.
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
        // A single frame is too short for the server's answer, so this movement can only be the
        // client's own prediction.
        station.Tick();
        Assert.True(own.PresentationPosition.X > start.X);
        var worst = 0f;
        // Four seconds: right, a turn after 1.5 and a stop after 3.
        for (var frame = 0; frame < 240; frame++)
        {
            station.Tick();
            worst = Math.Max(worst, own.VisibleCorrection);
            if (frame == 90) steering.Value = new(-1, 1);
            if (frame == 180) steering.Value = default;
        }
        // Time for the last inputs and corrections to arrive before both positions are compared.
        station.Seconds(1);
        Assert.InRange(worst, 0, 0.3);
        var truth = station.Server.Character(1)!;
        Assert.True(Vector2.Distance(truth.AuthoritativePosition, new(own.PresentationPosition.X, own.PresentationPosition.Y)) < 0.01f);
        Assert.True(Vector3.Distance(own.SceneObject.Position, own.PresentationPosition) < 0.01f);
    }
}
