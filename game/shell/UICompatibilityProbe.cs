using Pelmora.Engine;

namespace Pelmora.Shell;

/// The check whether a device draws the interface. A process that runs it has no other interface.
public static class UICompatibilityProbe
{
    /// Where the check puts its report; none when it was not asked for.
    public static string? Argument() => App.Current.Arguments.Value("--ui-compat-probe");
}
