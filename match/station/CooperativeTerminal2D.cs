using System.Numerics;

namespace Pelmora.Match;

public enum CooperativeTerminalKind { Diagnostic, Calibration }

/// One of the two terminals of the calibration: the coordinator reads the code here, the technician enters it there.
public sealed class CooperativeTerminal2D : StationTerminal
{
    public CooperativeTerminalKind Kind { get; private set; }

    public override string EntityId => Kind == CooperativeTerminalKind.Diagnostic ? "main-hall-diagnostic-01" : "engineering-calibration-01";
    public override string DisplayName => Kind == CooperativeTerminalKind.Diagnostic ? "Diagnostic Terminal" : "Calibration Console";
    public override float Radius => Kind == CooperativeTerminalKind.Diagnostic ? 1.6f : 1.25f;
    protected override Vector2 Before => Kind == CooperativeTerminalKind.Diagnostic ? new(-0.3f, -0.25f) : new(-0.55f, -0.54f);

    public void Configure(CooperativeTerminalKind kind) => Kind = kind;
}
