using System.Numerics;

namespace Pelmora.Match;

public enum IncidentTerminalKind { Cooling, Security }

/// One of the two terminals of the investigation: the cooling's control, or the records of who was there.
public sealed class IncidentTerminal2D : StationTerminal
{
    public IncidentTerminalKind Kind { get; private set; }

    public override string EntityId => Kind == IncidentTerminalKind.Cooling ? "engineering-cooling-01" : "main-hall-security-01";
    public string RoomId => Kind == IncidentTerminalKind.Cooling ? Match.RoomId.Engineering : Match.RoomId.MainHall;
    public override string DisplayName => Kind == IncidentTerminalKind.Cooling ? "Cooling Control / Maintenance" : "Security Records";
    public override float Radius => Kind == IncidentTerminalKind.Cooling ? 1.25f : 1.6f;
    protected override Vector2 Before => Kind == IncidentTerminalKind.Cooling ? new(0.55f, -0.54f) : new(0.3f, -0.25f);
    protected override bool Names(WorldEntity entity) => base.Names(entity) && entity.RoomId == RoomId;

    public void Configure(IncidentTerminalKind kind) => Kind = kind;
}
