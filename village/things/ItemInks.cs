namespace Pelmora.Village;

/// The small pictures of items, prints and marks, each with a texture of its own.
public sealed class ItemInks(QuarnVillage village)
{
    readonly QuarnVillage village = village;
}
