namespace Pelmora.Village;

/// The village's one line of news. A new message replaces the old one.
public sealed class MessageLine(QuarnVillage village)
{
    const double Seconds = 2.6, PerLetter = 0.06;

    /// So many letters are read in that time.
    const int Letters = 26;

    public string runeMessage = "";
    public double messageUntil;

    /// What is to be read now: a long message stays longer.
    public string? Shown => runeMessage.Length > 0 && village.Clock.Now < messageUntil + Math.Max(0, runeMessage.Length - Letters) * PerLetter ? runeMessage : null;

    public void TellRunes(string text) => TellRunes(text, village.Clock.Now);

    public void TellRunes(string text, double time)
    {
        runeMessage = text;
        messageUntil = time + Seconds;
        // A room server has nobody to read it: it goes to whom the rule was for.
        if (village.Online.NetAuthority) village.Online.NetNotice(village.Online.ActingPeer, text, messageUntil);
    }

    /// For one person, whoever is acting now: on a room server it goes to his seat.
    public void TellPerson(Resident person, string text)
    {
        if (village.Online.NetPeerOf(person) is > 0 and var peer) village.Online.NetNotice(peer, text, village.Clock.Now + Seconds);
        else if (person == village.Cast.Acting.localResident) TellRunes(text);
    }

    public void Clear() => (runeMessage, messageUntil) = ("", 0);
}
