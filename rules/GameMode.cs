namespace Pelmora.Rules;

/// A way to play on the station, as the lobby, the match server and the lobby service know it. `Wanted` is how many places a room gets
/// when nobody asks for another number; who `Returns` keeps place and character after a drop.
public sealed record GameMode(string Name, string Kind, string Title, string Scene, int LeastPlayers, int MostPlayers, int Wanted, bool Returns)
{
    public const string SocialDeduction = "SocialDeduction", SandboxName = "Sandbox";

    /// Everybody in it wears a dress of his own: whoever changes the most adds one to `CrewDress`.
    public static readonly GameMode Social = Deduction(least: 4, most: 6);
    public static readonly GameMode Sandbox = new(SandboxName, "Sandbox", "Sandbox / Investigation", "MainHallMultiplayer", 2, 16, 8, Returns: false);

    public static IReadOnlyList<GameMode> All { get; } = [Social, Sandbox];

    /// How many can play, as people read it.
    public string Places => $"{LeastPlayers}–{MostPlayers}";

    public static GameMode? Find(string? name) => All.FirstOrDefault(mode => mode.Name == name);

    static GameMode Deduction(int least, int most) =>
        new(SocialDeduction, "Social", $"Social Deduction · {least}–{most}", "SocialDeduction", least, most, most, Returns: true);
}
