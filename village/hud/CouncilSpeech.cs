namespace Pelmora.Village;

/// The speech bubbles over the heads at the fire.
public sealed class CouncilSpeech(QuarnVillage village, HudKit kit)
{
    readonly QuarnVillage village = village;
    readonly HudKit kit = kit;
}
