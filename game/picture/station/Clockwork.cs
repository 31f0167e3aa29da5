using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Game;

/// Wheels that mesh: they follow the clock of the station, and stand still as long as an emergency lasts.
public sealed class Clockwork : Component
{
    /// Teeth in a second.
    const float Pace = 0.25f;

    double clock;
    float teeth;

    /// Each with its angle at the start and the one between two teeth.
    public List<(SceneObject Wheel, float Turn, float Step)> Wheels { get; } = [];

    protected override void OnUpdate()
    {
        var (now, emergency) = (App.Graphics.Globals.Get(StationAtmosphere2D.Clock).X, App.Graphics.Globals.Get(StationAtmosphere2D.Emergency).X);
        teeth += (float)Math.Clamp(now - clock, 0, 0.1) * Pace * (1 - emergency);
        clock = now;
        foreach (var (wheel, turn, step) in Wheels) wheel.LocalRotation = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, turn + teeth * step);
    }
}
