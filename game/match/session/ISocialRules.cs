namespace Pelmora.Match;

/// What the server's social rules say about a participant, for whoever moves its character.
public interface ISocialRules
{
    /// The match has been decided; nobody who comes now can do anything.
    bool GameOver { get; }
    bool CanMove(string hobrin);
    bool Eliminated(string hobrin);
}
