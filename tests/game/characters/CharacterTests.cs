/*
 * Checks the arithmetic of CharacterMotor2D: facing, bounded intents and the change of speed in
 * steps of 0.02 seconds.
 */
using System.Numerics;
using Pelmora.Match;

namespace Pelmora.Game;

public class CharacterTests
{
    /// <summary>
    /// Each direction covers 45 degrees, so (0.3, -1), about 17 degrees off, still faces down.
    /// </summary>
    [Theory]
    [InlineData(0, -1, FacingDirection.Down)]
    [InlineData(1, -1, FacingDirection.DownRight)]
    [InlineData(1, 0, FacingDirection.Right)]
    [InlineData(0, 1, FacingDirection.Up)]
    [InlineData(-1, 1, FacingDirection.UpLeft)]
    [InlineData(-1, 0, FacingDirection.Left)]
    [InlineData(-1, -1, FacingDirection.DownLeft)]
    [InlineData(0.3f, -1, FacingDirection.Down)]
    public void FacesTheNearestEighth(float x, float y, FacingDirection facing) => Assert.Equal(facing, CharacterMotor2D.FacingFor(new(x, y)));

    /// <summary>
    /// Long intents shrink to length one, as (3, 4) does to (0.6, 0.8); short ones stay, and one
    /// bad number clears both.
    /// </summary>
    [Theory]
    [InlineData(3, 4, 0.6f, 0.8f)]
    [InlineData(0.05f, 0.05f, 0.05f, 0.05f)]
    [InlineData(float.NaN, 1, 0, 0)]
    [InlineData(1, float.PositiveInfinity, 0, 0)]
    public void IntentsAreBounded(float x, float y, float boundedX, float boundedY) =>
        Assert.True(Vector2.Distance(new(boundedX, boundedY), CharacterMotor2D.Bounded(new(x, y))) < 1e-6f);

    [Fact]
    public void SpeedsUpAndStopsExactly()
    {
        var motor = new CharacterMotor2D();
        var velocity = Vector2.Zero;
        // Each step adds 0.44, so five make 2.2; a sixth would make 2.64 and is held at 2.6.
        for (var i = 0; i < 5; i++) velocity = motor.StepVelocity(velocity, new(1, 0), 0.02);
        Assert.Equal(2.2f, velocity.X, 4);
        velocity = motor.StepVelocity(velocity, new(1, 0), 0.02);
        Assert.Equal(new(2.6f, 0), velocity);
        // Braking is stronger: steps of 0.44 would leave 0.4 here. It ends at exactly zero and
        // doesn't swing backwards.
        for (var i = 0; i < 5; i++) velocity = motor.StepVelocity(velocity, default, 0.02);
        Assert.Equal(default, velocity);
    }
}
