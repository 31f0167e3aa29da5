using System.Globalization;

namespace Pelmora.Local;

/// Which program answers, and from which build: a game uses only the services that came with it.
public sealed record About(string Program, string Build)
{
    static readonly string file = Path.Combine(AppContext.BaseDirectory, "pelmora-local.dll");

    public static About Us { get; } = new(file, File.GetLastWriteTimeUtc(file).Ticks.ToString(CultureInfo.InvariantCulture));
}
