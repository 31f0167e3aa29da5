using System.Numerics;
using Pelmora.Engine;
using Pelmora.Net;

namespace Pelmora.Match;

/// The server's side: takes the owner's input in, moves the character by it, and tells what came of it.
partial class NetworkCharacter
{
    const double StaleInputTimeout = 0.25;
    const double LeastInputGap = 1 / 120.0;
    const double SnapshotRate = 30;

    Call reconcileOwner = null!;
    RemoteCommands? remoteCommands;
    uint lastSequence, appliedSequence, snapshotSequence;
    bool hasSequence;
    double lastAcceptedAt = LongAgo, appliedSeconds, nextSnapshot;

    /// The owner's last input, for as long as it is fresh and he may move.
    sealed class RemoteCommands(NetworkCharacter character) : IMovementInputSource
    {
        public Vector2 Value { get; set; }
        public double ReceivedAt { get; set; } = LongAgo;

        public Vector2 ReadMovement() =>
            character.CanMove && character.App.Clock.FrameTime - ReceivedAt <= StaleInputTimeout ? Value : default;
    }

    /// The connection is gone: don't run on until the input gets stale.
    public void HaltForTransportLoss()
    {
        if (!IsServer || remoteCommands is null) return;
        remoteCommands.Value = default;
        remoteCommands.ReceivedAt = LongAgo;
        motor.Halt();
    }

    void SpawnOnServer()
    {
        remoteCommands = new(this);
        hobrin.SetInputSource(remoteCommands);
        if (session is not null && session.TryGetApprovedPlayer(OwnerClientId, out var claims))
        {
            if (!string.IsNullOrEmpty(claims.hobrinId)) hobrin.SetIdentity(claims.hobrinId);
            playerName.Value = claims.playerName;
        }
        hobrinId.Value = hobrin.HobrinId;
        cosmeticIndex.Value = (byte)(session?.CosmeticIndexOf(OwnerClientId) ?? 0);
        session?.BindSocialPlayer(OwnerClientId, Object);
    }

    /// What comes late, twice, too fast or damaged is dropped; its sequence is not noted, so the next one repairs it.
    void SubmitMovementRpc(ulong sender, ref NetReader arguments)
    {
        if (!arguments.Vector2(out var input) || !arguments.Packed32(out var inputSequence) || remoteCommands is null) return;
        var now = App.Clock.FrameTime;
        if (!float.IsFinite(input.X) || !float.IsFinite(input.Y)) return;
        if (hasSequence && (int)(inputSequence - lastSequence) <= 0) return;
        if (now - lastAcceptedAt < LeastInputGap) return;
        (lastSequence, hasSequence, lastAcceptedAt) = (inputSequence, true, now);
        remoteCommands.Value = CanMove ? CharacterMotor2D.Bounded(input) : default;
        remoteCommands.ReceivedAt = now;
    }

    /// Before the motor's own step, so that the replay knows of every step an input was applied for.
    void ApplyInput()
    {
        if (appliedSequence != lastSequence) (appliedSequence, appliedSeconds) = (lastSequence, 0);
        appliedSeconds += Clock.FixedStep;
        if (CanMove) motor.SetDesiredMovement(remoteCommands!.ReadMovement());
        else motor.Halt();
    }

    /// After all updates: position, velocity and applied time belong together.
    void Publish()
    {
        velocity.Value = motor.Velocity;
        facing.Value = (byte)motor.Facing;
        var now = App.Clock.FrameTime;
        if (now < nextSnapshot) return;
        nextSnapshot = now + 1 / SnapshotRate;
        reconcileOwner.Send(reconcileOwner.Begin().Packed(++snapshotSequence).Packed(appliedSequence).Float((float)appliedSeconds)
            .Vector2(motor.Position).Vector2(motor.Velocity).Byte((byte)motor.Facing));
    }
}
