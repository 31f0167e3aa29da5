namespace Pelmora.Village;

/// In which order the village is drawn: higher numbers cover lower ones.
public static class Layers
{
    public const int Ground = -5000, Soil = -3450;

    /// What lies on water, on a bridge's place or stands is sorted by its line; these put each kind below the next.
    public const int OnWater = -3000, Bridge = -2200;

    public const int Landing = -2150, Deck = -2100, PatrolSight = -2080;

    /// Whatever is below lies on the ground and turns with it.
    public const int Standing = -500;

    /// Added to the line on which something stands, so that the view can turn.
    public const int Neutral = 3200;

    /// Added to the drawing that the edge belongs to.
    public const int PaintEdge = 8000;
    public const int Air = 16000;
}
