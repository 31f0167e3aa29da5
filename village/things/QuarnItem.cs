namespace Pelmora.Village;

/// The numbers travel on the wire.
public enum QuarnItem
{
    None, Oil, Bread, Bandage, Flour, Crossbow, Bolt, Snare, WispSalt,
    Resin, Cloth, Copper, Glass, SilverDust, SunPowder, AshSeal, MirrorCharm,
}
