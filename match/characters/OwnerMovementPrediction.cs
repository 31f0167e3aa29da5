using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;

namespace Pelmora.Match;

/// Moves the own character without waiting for the server: the same steps as there, on a private position.
/// Each snapshot restarts it from the server's state and replays the inputs that the server did not know yet;
/// the jump between what was drawn and what is right fades out.
public sealed class OwnerMovementPrediction
{
    const double MaxReplaySeconds = 0.5;
    const double SnapshotTimeout = 0.5;
    const double LongestAdvance = 0.1;
    const double CorrectionRate = 30;
    const float LongestCorrection = 0.75f;
    const int MostSamples = 128;

    /// Snapshots come unevenly, and the server counts time in whole steps. When they find the character ahead or behind on
    /// its way by what it walks in so many seconds, that is no mistake. Following at once would make an even walk tremble,
    /// so only this share of it is taken over.
    const float Unevenness = 0.04f, Trust = 0.1f;

    readonly List<InputSample> history = new(MostSamples + 1);
    readonly CollisionWorld world;
    readonly CharacterMotor2D motor;
    readonly CapsuleCollider capsule;
    Vector2 correction;
    double lastSnapshotAt, lastAdvancedAt;
    uint lastSnapshot;
    bool hasSnapshot;

    readonly record struct InputSample(uint Sequence, double Time, Vector2 Input);

    public OwnerMovementPrediction(CharacterMotor2D motor, CapsuleCollider capsule, Vector2 spawn, double now)
    {
        this.motor = motor;
        this.capsule = capsule;
        world = motor.App.Collision;
        Position = spawn;
        lastSnapshotAt = lastAdvancedAt = now;
    }

    public Vector2 Position { get; private set; }
    public Vector2 Velocity { get; private set; }
    public FacingDirection Facing { get; private set; }

    /// Where the body is drawn: never inside a wall or somebody else, also while a correction fades.
    public Vector2 RenderedPosition => correction == default ? Position : world.Beside(capsule, Slide(Position, correction));

    /// How far the drawn body is from the predicted one.
    public float Correction => correction.Length();

    public void Record(uint sequence, Vector2 input, double now)
    {
        history.Add(new(sequence, now, input));
        if (history.Count > MostSamples) history.RemoveAt(0);
    }

    /// Without a snapshot for too long the character stands still until the next one.
    public void Advance(Vector2 input, double now)
    {
        if (now - lastSnapshotAt > SnapshotTimeout)
        {
            Velocity = correction = default;
            lastAdvancedAt = now;
            return;
        }
        var elapsed = Math.Max(0, now - lastAdvancedAt);
        lastAdvancedAt = now;
        Simulate(input, Math.Min(elapsed, LongestAdvance));
        correction *= (float)Math.Exp(-CorrectionRate * elapsed);
    }

    /// `applied` says for how many seconds the server has run the acknowledged input.
    public void Reconcile(uint snapshot, uint acknowledged, double applied, Vector2 serverPosition, Vector2 serverVelocity, FacingDirection serverFacing, double now)
    {
        if (hasSnapshot && (int)(snapshot - lastSnapshot) <= 0) return;
        var silence = now - lastSnapshotAt;
        hasSnapshot = true;
        lastSnapshot = snapshot;
        lastSnapshotAt = lastAdvancedAt = now;
        var drawn = RenderedPosition;
        var predicted = Position;
        (Position, Velocity, Facing) = (serverPosition, serverVelocity, serverFacing);
        Replay(acknowledged, applied, now);
        if (Velocity.Length() is > 0 and var speed)
        {
            var way = Velocity / speed;
            var ahead = Vector2.Dot(Position - predicted, way);
            var distrusted = ahead * (1 - Trust);
            if (Math.Abs(ahead) < speed * Unevenness) Position = Slide(Position, -distrusted * way);
        }
        correction = drawn - Position;
        if (silence > SnapshotTimeout || correction.LengthSquared() > LongestCorrection * LongestCorrection) correction = default;
    }

    void Replay(uint acknowledged, double applied, double now)
    {
        var index = history.FindIndex(each => each.Sequence == acknowledged);
        if (index > 0) history.RemoveRange(0, index);
        if (history.Count == 0 || index < 0 && acknowledged != 0) return;

        var input = history[0].Input;
        var time = Math.Max(history[0].Time + (index >= 0 ? applied : 0), now - MaxReplaySeconds);
        foreach (var sample in history)
        {
            if (sample.Time > time)
            {
                if (sample.Time >= now) break;
                Simulate(input, sample.Time - time);
                time = sample.Time;
            }
            input = sample.Input;
        }
        if (time < now) Simulate(input, now - time);
    }

    Vector2 Slide(Vector2 from, Vector2 way)
    {
        var unused = Vector2.Zero;
        return world.Slide(capsule, from, way, ref unused);
    }

    void Simulate(Vector2 input, double seconds)
    {
        if (CharacterMotor2D.Turns(input)) Facing = CharacterMotor2D.FacingFor(input);
        while (seconds > 0.00001)
        {
            var step = Math.Min(Clock.FixedStep, seconds);
            var velocity = motor.StepVelocity(Velocity, input, step);
            Position = world.Beside(capsule, world.Slide(capsule, Position, velocity * (float)step, ref velocity));
            Velocity = velocity;
            seconds -= step;
        }
    }
}
