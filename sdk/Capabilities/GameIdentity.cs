/*
 * Names the game and its version for the manifest, refusing blank text.
 */
namespace Hobrin;

public sealed class GameIdentity(string gameId, string gameVersion)
{
    public string GameId { get; } = Require.Text(gameId, nameof(gameId));
    public string GameVersion { get; } = Require.Text(gameVersion, nameof(gameVersion));
}
