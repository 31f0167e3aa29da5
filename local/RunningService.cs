using System.Globalization;
using System.Text.Json;

namespace Pelmora.Local;

/// The lobby service that runs on this machine, for whoever starts games in a room of its.
sealed class RunningService(int port)
{
    static readonly JsonSerializerOptions whole = new(JsonSerializerDefaults.Web) { RespectNullableAnnotations = true, RespectRequiredConstructorParameters = true };

    /// The service at the port that somebody has named, or else the one that came with this program.
    public static async Task<RunningService> Find(int? named, int first = About.UsualPort)
    {
        if (named is { } port) return new(port);
        using var web = About.Web(TimeSpan.FromSeconds(2));
        (port, _) = await LocalService.Us.Find(web, first);
        return new(port == 0 ? first : port);
    }

    public string Address { get; } = $"http://{Lobby.Host}:{port.ToString(CultureInfo.InvariantCulture)}";

    /// An operation error tells a person why there is no answer.
    public async Task<T> Ask<T>(HttpMethod method, string path, string room)
    {
        using var web = About.Web(TimeSpan.FromSeconds(10));
        try
        {
            using var answer = await web.SendAsync(new(method, Address + path + Uri.EscapeDataString(room)));
            if (answer.IsSuccessStatusCode) return (await answer.Content.ReadFromJsonAsync<T>(whole))!;
            throw new InvalidOperationException((await answer.Content.ReadFromJsonAsync<ErrorEnvelope>(whole))!.Error.Message);
        }
        catch (Exception error) when (error is HttpRequestException or OperationCanceledException or JsonException)
        {
            throw new InvalidOperationException($"No lobby service answers at {Address}.", error);
        }
    }
}
