namespace Pelmora.Village;

/// What the watch asks for, in words.
public sealed class WatchTexts(QuarnVillage village)
{
    readonly QuarnVillage village = village;
}
