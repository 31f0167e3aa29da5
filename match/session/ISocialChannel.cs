namespace Pelmora.Match;

/// What joining, leaving and coming back need of a social player's own channel. It sits on the player object.
public interface ISocialChannel
{
    /// The participant that this player object belongs to.
    string Self { get; }
    bool CanMove { get; }

    /// Dead, ejected, gone or a spectator, as far as the own player may know.
    bool Eliminated { get; }
    ulong ConnectionGeneration { get; }

    void RequestExplicitLeave();
    bool ExplicitLeaveAcknowledged { get; }

    void SendResumeCredential(string credential, long expiresAtUnixMs, ulong generation, long graceMs);
    void AcknowledgeResumeCredential(ulong generation);
}
