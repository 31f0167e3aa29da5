namespace Pelmora.Engine;

/// What an App is given from outside. Tests give several Apps in one process clocks, variables and logs of their own.
public sealed class AppSetup
{
    public IReadOnlyList<string> Arguments { get; init; } = [];
    public IDictionary<string, string>? Environment { get; init; }
    public TimeSource Time { get; init; } = new MachineTime();
    public TextWriter Output { get; init; } = Console.Out;

    /// A phone or tablet: fingers on the screen instead of keys.
    public bool Handheld { get; init; }

    /// Draws without a display, and no window opens.
    public bool Offscreen { get; init; }

    /// Its window stays open for the next App of this process, which takes it over.
    public bool LeavesWindow { get; init; }
}
