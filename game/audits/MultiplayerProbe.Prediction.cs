/*
 * Scripts one client through press, release, reversals, wall, slide and escape, and compares the
 * drawn PresentationPosition with the body position that the server moves. The phases build on
 * each other: the slide needs the wall contact before it, and the escape starts from there.
 * Measured times and errors are kept in the report and judged by Check. The delayed flag adds one
 * check.
 */
using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Game;

/// One client: what the player sees answers at once, and yet ends where the server has it.
partial class MultiplayerProbe
{
    /// <summary>
    /// A shift must exceed this to count as a response, so tiny jitter does not start the
    /// measurement.
    /// </summary>
    const float Noticeable = 0.003f;

    IEnumerator<IWait> CheckPrediction(NetworkCharacter character, bool delayed)
    {
        var clock = App.Clock;
        var body = character.SceneObject;
        Check("Client physics remains non-authoritative", ServerMovesIt(character));
        character.SetLocalInputSource(commands);

        // Taken before the key press, so the first change after it is measured.
        var (drawn, root, began) = (character.PresentationPosition, body.Position, clock.RealTime);
        var (drawnMoved, rootMoved) = (false, false);
        Drive("press", 1, 0);
        // Runs the full 1.2 s because the two positions respond at different times; each flag
        // keeps just the first.
        while (clock.RealTime < began + 1.2)
        {
            yield return Wait.Frame;
            if (!drawnMoved && Vector3.Distance(character.PresentationPosition, drawn) > Noticeable) (drawnMoved, report.visualResponseMs) = (true, Since(began));
            if (!rootMoved && Vector3.Distance(body.Position, root) > Noticeable) (rootMoved, report.authoritativeResponseMs) = (true, Since(began));
        }
        // The flag is tested too, since without movement the time was never written.
        Check("Local presentation responds within two frames", drawnMoved && report.visualResponseMs < 70, Number(report.visualResponseMs, 1) + " ms");
        Check("Authoritative root still receives server movement", rootMoved, Number(report.authoritativeResponseMs, 1) + " ms");
        // With a visual response at 20 ms, the server's must come later than 120 ms.
        if (delayed) Check("Prediction hides the injected network delay", report.authoritativeResponseMs > report.visualResponseMs + 100);

        Drive("release", 0, 0);
        began = clock.RealTime;
        // Waits one frame before the first look at the velocity, so the release can take effect.
        // The 1 s limit ends the loop if the character never stops, and that time then fails the
        // 160 ms check.
        do yield return Wait.Frame;
        while (character.Velocity.Length() > 0.05f && clock.RealTime < began + 1);
        report.releaseResponseMs = Since(began);
        Check("Release decelerates locally without waiting for server", report.releaseResponseMs < 160, Number(report.releaseResponseMs, 1) + " ms");
        yield return Wait.Seconds(0.8);
        report.idleError = Vector3.Distance(character.PresentationPosition, body.Position);
        Check("Idle reconciles to the server", report.idleError < 0.1f, Number(report.idleError, 4));

        // Starts to the left and ends to the right after 8 × 0.18 = 1.44 s; the pause afterwards
        // lets both positions settle.
        for (var i = 0; i < 8; i++)
        {
            Drive($"reversal-{i}", i % 2 == 0 ? -1 : 1, 0);
            yield return Wait.Seconds(0.18);
        }
        commands.Value = default;
        yield return Wait.Seconds(0.8);
        Check("Rapid reversals converge without accumulated drift", Vector3.Distance(character.PresentationPosition, body.Position) < 0.1f);

        Drive("wall", 1, 0);
        yield return Wait.Seconds(5.5);
        // Sampled once the push has settled, so the next second measures drift alone.
        drawn = character.PresentationPosition;
        yield return Wait.Seconds(1);
        Check("Predicted and authoritative wall collision agree",
            character.Velocity.Length() < 0.05f && character.PresentationPosition.X < WallX && body.Position.X < WallX);
        Check("Holding into a wall does not drift or jitter", Vector3.Distance(character.PresentationPosition, drawn) < 0.04f);

        drawn = character.PresentationPosition;
        // Keeps pressing into the wall while moving down, so Y must fall by more than 0.3 as X
        // stays below WallX.
        Drive("slide", 1, -1);
        yield return Wait.Seconds(0.6);
        var end = character.PresentationPosition;
        Check("Diagonal wall contact slides instead of sticking", drawn.Y - end.Y > 0.3f && end.X < WallX, $"start={Text(drawn)} end={Text(end)}");

        Drive("escape", -1, 0);
        yield return Wait.Seconds(0.4);
        Check("Can move away from a wall immediately", character.Velocity.X < -1);

        commands.Value = default;
        yield return Wait.Seconds(0.8);
        Check("Speed remains normalized", report.maxSpeed > 2.4f && report.maxSpeed < character.MaxSpeed + 0.05f, Number(report.maxSpeed, 3));

        // Overwrites the body position alone, but both it and the drawn position must end inside
        // the wall.
        body.Position = new(50, 50, 0);
        yield return Wait.Seconds(1.5);
        Check("Client root manipulation cannot become authoritative", Math.Abs(body.Position.X) < WallX && Math.Abs(character.PresentationPosition.X) < WallX);
        Check("No runtime errors or warnings", errors.Count == 0 && warnings.Count == 0);

        float Since(double time) => (float)((clock.RealTime - time) * 1000);
    }

    /// <summary>
    /// The input holds until the next Drive or a direct reset of commands.Value; the waits after
    /// each call rely on that.
    /// </summary>
    void Drive(string name, float x, float y)
    {
        stage = name;
        commands.Value = new(x, y);
    }
}
