namespace Pelmora.Village;

/// The village's one line of news. A new message replaces the old one.
public sealed class MessageLine(QuarnVillage village)
{
    const double Seconds = 2.6;

    public string runeMessage = "";
    public double messageUntil;

    public void TellRunes(string text) => TellRunes(text, village.Clock.Now);

    public void TellRunes(string text, double time)
    {
        runeMessage = text;
        messageUntil = time + Seconds;
    }

    public void Clear() => messageUntil = 0;
}
