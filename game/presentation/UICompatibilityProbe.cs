using Pelmora.Engine;

namespace Pelmora.Presentation;

/// Checks whether this device draws the interface as it should.
public static class UICompatibilityProbe
{
    /// The folder for its report; while one is named, nothing else of the game shows itself.
    public static string? Argument() => App.Current.Arguments.Value("--ui-compat-probe");
}
