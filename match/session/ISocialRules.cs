namespace Pelmora.Match;

/// What the server's social rules say about a participant, for whoever moves its character.
public interface ISocialRules
{
    /// The match has been decided; nobody who comes now can do anything.
    bool GameOver { get; }
    bool CanMove(string hobrin);

    /// He is in others' way: as long as they can see him, and not before.
    bool Solid(string hobrin);
}
