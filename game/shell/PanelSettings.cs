namespace Pelmora.Game;

/// How a panel of this game begins.
public sealed record PanelSettings
{
    /// Pixels of the screen for one of the interface.
    public float Scale { get; init; } = 1;
}
