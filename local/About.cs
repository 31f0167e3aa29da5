using System.Globalization;
using System.Net.NetworkInformation;
using System.Text.Json;

namespace Pelmora.Local;

/// Which local service it is, and from which build. Two builds live side by side: whoever came with one uses no other.
public sealed record About(string Program, string Build)
{
    /// Other builds may serve at the first of these; ours then takes the next.
    public const int UsualPort = 5080;
    const int Ports = 10;

    /// What belongs to the one who has set it, and to nobody whom his program starts.
    public static readonly string[] PrivateVariables = ["HOBRIN_BRIDGE_TOKEN", "HOBRIN_OBSERVER_TICKET", "HOBRIN_OBSERVER_ADMISSION"];

    /// The one in this folder.
    public static About In(string folder)
    {
        var file = Path.Combine(folder, "pelmora-local.dll");
        return new(file, File.GetLastWriteTimeUtc(file).Ticks.ToString(CultureInfo.InvariantCulture));
    }

    /// Answers of the service are short. What others serve at its ports may have no end.
    public static HttpClient Web(TimeSpan limit) =>
        new(new SocketsHttpHandler { UseProxy = false, AllowAutoRedirect = false }) { Timeout = limit, MaxResponseContentBufferSize = 1 << 16 };

    /// The port at which it answers, or 0, and the first one that nobody has taken. Where it was `known` to serve it may take its
    /// time: a second one beside it would have rooms of its own.
    public async Task<(int Port, int Free)> Find(HttpClient web, int first, int known = 0)
    {
        var taken = IPGlobalProperties.GetIPGlobalProperties().GetActiveTcpListeners().Select(each => each.Port).ToHashSet();
        var free = 0;
        for (var port = first; port < first + Ports; port++)
            if (!taken.Contains(port)) free = free == 0 ? port : free;
            else if (await Answers(web, port) ?? port == known) return (port, free);
        return (0, free == 0 ? first : free);
    }

    /// Null when somebody there is too busy to say so.
    async Task<bool?> Answers(HttpClient web, int port)
    {
        try
        {
            using var told = JsonDocument.Parse(await web.GetStringAsync(string.Create(CultureInfo.InvariantCulture, $"http://127.0.0.1:{port}/about?build={Build}&user={Environment.ProcessId}")));
            return told.RootElement.GetProperty("program").GetString() == Program && told.RootElement.GetProperty("build").GetString() == Build;
        }
        catch (OperationCanceledException) { return null; }
        catch (Exception error) when (error is HttpRequestException or JsonException or InvalidOperationException or KeyNotFoundException) { return false; }
    }
}
