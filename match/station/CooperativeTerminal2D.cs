namespace Pelmora.Match;

public enum CooperativeTerminalKind { Diagnostic, Calibration }

/// One of the two terminals of the calibration: the coordinator reads the code here, the technician enters it there.
public sealed class CooperativeTerminal2D : SandboxTerminal
{
    static readonly Facts diagnostic = new("main-hall-diagnostic-01", "Diagnostic Terminal", Match.RoomId.MainHall, 1.6f, new(-0.3f, -0.25f));
    static readonly Facts calibration = new("engineering-calibration-01", "Calibration Console", Match.RoomId.Engineering, 1.25f, new(-0.55f, -0.54f));

    public CooperativeTerminalKind Kind { get; private set; }

    protected override Facts Own => Kind == CooperativeTerminalKind.Diagnostic ? diagnostic : calibration;

    public void Configure(CooperativeTerminalKind kind) => Kind = kind;
}
