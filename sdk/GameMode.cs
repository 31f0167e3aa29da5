namespace Hobrin;

/// A way to play on the station, as the lobby, the match server and the lobby service know it. `Wanted` is how many places a room gets
/// when nobody asks for another number; who `Returns` keeps place and character after a drop.
public sealed record GameMode(string Name, string Kind, string Title, string Scene, int LeastPlayers, int MostPlayers, int Wanted, bool Returns)
{
    public const string SocialDeduction = "SocialDeduction", Investigation = "Sandbox";

    public static readonly GameMode Social = new(SocialDeduction, "Social", "Social Deduction · 4–6", "SocialDeduction", 4, 6, 6, Returns: true);
    public static readonly GameMode Sandbox = new(Investigation, "Sandbox", "Sandbox / Investigation", "MainHallMultiplayer", 2, 16, 8, Returns: false);

    public static IReadOnlyList<GameMode> All { get; } = [Social, Sandbox];

    public static GameMode? Find(string? name) => All.FirstOrDefault(mode => mode.Name == name);
}
