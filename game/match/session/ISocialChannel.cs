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

    void SendResumeCredential(string credential, long expiresAtUnixMs, ulong generation);
    void AcknowledgeResumeCredential(ulong generation);
}

/// What the server's social rules say about a participant, for whoever moves its character.
public interface ISocialRules
{
    /// The match has been decided; nobody who comes now can do anything.
    bool GameOver { get; }
    bool CanMove(string hobrin);
    bool Eliminated(string hobrin);
}
