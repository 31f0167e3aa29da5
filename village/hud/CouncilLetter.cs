namespace Pelmora.Village;

/// A spoken line as it was last broken to a width.
public sealed class CouncilLetter
{
    public readonly List<string> lines = [];
    public string words = "";
    public float limit, widest;
}
