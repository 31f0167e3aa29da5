namespace Pelmora.Engine;

/// One step of a frame. The marker is a type, so that other layers can find the step and put theirs before it.
public sealed record FrameStep(Type Marker, Action Run);

/// The steps of a frame in their order, as a list that can be read and changed. A change counts from the next frame on.
public sealed class FrameLoop
{
    FrameStep[] steps = [];

    public IReadOnlyList<FrameStep> Steps
    {
        get => steps;
        set => steps = [.. value];
    }

    /// Frames a second at most; 0 means without a limit. With vertical sync the slower of the two holds.
    public int TargetRate { get; set; }
    public bool VerticalSync { get; set; }

    /// Says whether there was such a step; without it nothing is inserted.
    public bool InsertBefore(Type marker, FrameStep step)
    {
        var at = Array.FindIndex(steps, each => each.Marker == marker);
        if (at < 0) return false;
        steps = [.. steps[..at], step, .. steps[at..]];
        return true;
    }

    /// Gives an existing step its work.
    public void Fill(Type marker, Action run)
    {
        var at = Array.FindIndex(steps, each => each.Marker == marker);
        if (at < 0) throw new ArgumentException($"The frame has no step {marker.Name}.");
        steps = [.. steps[..at], new(marker, run), .. steps[(at + 1)..]];
    }

    public bool Remove(Type marker)
    {
        var kept = Array.FindAll(steps, each => each.Marker != marker);
        var found = kept.Length < steps.Length;
        steps = kept;
        return found;
    }
}
