using System.Numerics;

namespace Pelmora.Match;

public enum CharacterRole { Unassigned }

public enum InteractionState { None }

/// What a character was at one moment.
public readonly record struct CharacterState(string HobrinId, Vector2 Position, Vector2 Velocity, string RoomId,
    FacingDirection Facing, bool IsMoving, CharacterRole Role, InteractionState Interaction);
