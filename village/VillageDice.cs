namespace Pelmora.Village;

/// One generator for each purpose, so that an extra draw for the weather never changes a council.
public sealed class VillageDice
{
    public Random weather = new();
    public Random councilRandom = new();
    public Random workRandom = new();
    public Random marketRandom = new();

    public float Between(float low, float high) => low + (high - low) * weather.NextSingle();
}
