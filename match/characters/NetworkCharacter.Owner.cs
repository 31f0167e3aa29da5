using System.Numerics;
using Pelmora.Net;

namespace Pelmora.Match;

/// The owner's side: reads the input, sends it, and doesn't wait for the answer.
partial class NetworkCharacter
{
    const double InputSendRate = 30;
    const float NoticeableChange = 0.0001f;
    const double LongAgo = -100;

    Call submitMovement = null!;
    OwnerMovementPrediction? prediction;
    IMovementInputSource? localCommands;
    Vector2 lastSentInput;
    double nextSend;
    uint sequence;

    Vector2 authoritativePosition, authoritativeVelocity;
    FacingDirection authoritativeFacing;
    double lastAuthoritativeSnapshotAt = LongAgo;
    uint authoritativeSnapshotSequence, acknowledgedInput;
    float acknowledgedSeconds;
    bool hasAuthoritativeSnapshot, snapshotIsNew;

    /// How far the drawn body still is from where the prediction has it.
    public float VisibleCorrection => prediction?.Correction ?? 0;

    /// An agent or a test takes over from the keyboard, and gives it back.
    public void SetLocalInputSource(IMovementInputSource? source) => localCommands = source;

    void SpawnForOwner()
    {
        if (capsule is not null) prediction = new(motor, capsule, authoritativePosition, App.Clock.FrameTime);
        App.State<Listeners>().Spawned?.Invoke(this);
    }

    /// Sends 30 times a second, a standing character too, and at once when the player changes his mind.
    void SendInput()
    {
        var input = CanMove && localCommands is not null ? CharacterMotor2D.Bounded(localCommands.ReadMovement()) : default;
        var now = App.Clock.FrameTime;
        if (now >= nextSend || Vector2.DistanceSquared(input, lastSentInput) > NoticeableChange)
        {
            lastSentInput = input;
            nextSend = now + 1 / InputSendRate;
            prediction?.Record(++sequence, input, now);
            submitMovement.Send(submitMovement.Begin().Vector2(input).Packed(sequence));
        }
        if (prediction is null) return;
        // The step of this frame first, then the server's news: else the character would stand still in every frame that brings some.
        prediction.Advance(input, now);
        if (!snapshotIsNew) return;
        snapshotIsNew = false;
        prediction.Reconcile(authoritativeSnapshotSequence, acknowledgedInput, acknowledgedSeconds, authoritativePosition, authoritativeVelocity, authoritativeFacing, now);
    }

    void ReconcileOwnerRpc(ulong sender, ref NetReader arguments)
    {
        if (!arguments.Packed32(out var snapshot) || !arguments.Packed32(out var acknowledged) || !arguments.Float(out var applied)
            || !arguments.Vector2(out var position) || !arguments.Vector2(out var motion) || !arguments.Byte(out var direction)) return;
        if (hasAuthoritativeSnapshot && (int)(snapshot - authoritativeSnapshotSequence) <= 0) return;
        hasAuthoritativeSnapshot = snapshotIsNew = true;
        authoritativeSnapshotSequence = snapshot;
        lastAuthoritativeSnapshotAt = App.Clock.FrameTime;
        (acknowledgedInput, acknowledgedSeconds) = (acknowledged, applied);
        (authoritativePosition, authoritativeVelocity, authoritativeFacing) = (position, motion, ReadFacing(direction));
    }
}
