using System.Numerics;
using Hobrin;
using Hobrin.Protocol.Standard.V1;
using Pelmora.Engine;

namespace Pelmora.Game;

/// The movement that an agent wants. It is soon forgotten, so an agent that says nothing more leaves its character standing.
public sealed class AgentInputSource : Component, IMovementInputSource
{
    public const float ShortestTimeout = 0.05f, LongestTimeout = 2;
    const double LongAgo = -100;

    Vector2 movement;
    double expiresAt = LongAgo;
    double commandTimeout = 0.25;

    public Vector2 ReadMovement() => ActiveAndEnabled && App.Clock.FrameTime < expiresAt ? movement : default;

    /// How long one command moves the character at most, in seconds.
    public void ConfigureTimeout(float seconds) => commandTimeout = Math.Clamp(seconds, ShortestTimeout, LongestTimeout);

    public CommandOutcome Apply(CommandContext context, Locomotion2DCommand command)
    {
        var wanted = new Vector2(command.DesiredMoveX, command.DesiredMoveY);
        if (!float.IsFinite(wanted.X) || !float.IsFinite(wanted.Y))
        {
            Clear();
            return CommandOutcome.Rejected("InvalidMovement", "Movement intent must be finite.");
        }
        // The machine's clock, not the App's: the bridge has judged the same command by it.
        var remaining = (context.ExpiresAtUnixMs - DateTimeOffset.UtcNow.ToUnixTimeMilliseconds()) / 1000.0;
        if (remaining <= 0)
        {
            Clear();
            return CommandOutcome.Rejected("CommandTimedOut", "Movement intent expired.");
        }
        movement = Shortened(wanted);
        expiresAt = App.Clock.FrameTime + Math.Min(commandTimeout, remaining);
        return CommandOutcome.Accepted();
    }

    public void Clear() => (movement, expiresAt) = (default, LongAgo);

    protected override void OnDisable() => Clear();

    /// By way of doubles: the square of a huge but finite number is no float.
    static Vector2 Shortened(Vector2 wanted)
    {
        var length = Math.Sqrt((double)wanted.X * wanted.X + (double)wanted.Y * wanted.Y);
        return length > 1 ? new((float)(wanted.X / length), (float)(wanted.Y / length)) : wanted;
    }
}
