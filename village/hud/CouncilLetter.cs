namespace Pelmora.Village;

/// A spoken line as it was last broken to a width.
public sealed class CouncilLetter
{
    public readonly List<string> lines = [];
    public string words = "";
    public float limit, widest;

    /// Where it lies while it is said, and where its speaker's head is.
    public Rect bubble;
    public Vector2 head;
}
