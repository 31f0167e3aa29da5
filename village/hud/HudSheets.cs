namespace Pelmora.Village;

/// The letters of the HUD: glyph i is the i-th character, `widths[i]` how far the pen goes on.
public sealed class HearthAlphabet
{
    public string alphabet = "";
    public int[] widths = [];
}

public sealed class FittingSheet
{
    public Fitting[] cuts = [];
}

/// A named part of the fittings sheet, in pixels from its top left corner.
public sealed class Fitting
{
    public string name = "";
    public int x, y, w, h;
}
