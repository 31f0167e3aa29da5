namespace Pelmora.Village;

/// Whoever cried out was heard, and roughly where. Neither who it is nor who has struck him down can be told from it.
sealed class CallForHelp
{
    /// A guest knows the line by this.
    public const string Beginning = "Раненый ждёт повязки";

    readonly KeptText<(string Way, Vector2 At)> text = new();

    public string Of(Resident listener, Resident victim) => text.Of((VillageView.Bearing(victim.at - listener.at), victim.at),
        static it => $"{Beginning} · {it.Way}, {VillageJobSites.MinBy(site => Vector2.DistanceSquared(site.At, it.At)).Name}");
}
