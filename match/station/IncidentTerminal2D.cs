using Pelmora.Rules.Station;

namespace Pelmora.Match;

public enum IncidentTerminalKind { Cooling, Security }

/// One of the two terminals of the investigation: the cooling's control, or the records of who was there.
public sealed class IncidentTerminal2D : SandboxTerminal
{
    static readonly Facts cooling = new(IncidentAuthority.CoolingEntity, "Cooling Control / Maintenance", Match.RoomId.Engineering, 1.25f, new(0.55f, -0.54f));
    static readonly Facts security = new(IncidentAuthority.SecurityEntity, "Security Records", Match.RoomId.MainHall, 1.6f, new(0.3f, -0.25f));

    public IncidentTerminalKind Kind { get; private set; }

    protected override Facts Own => Kind == IncidentTerminalKind.Cooling ? cooling : security;
    protected override bool Names(WorldEntity entity) => base.Names(entity) && entity.RoomId == RoomId;

    public void Configure(IncidentTerminalKind kind) => Kind = kind;
}
