using System.Globalization;
using System.Text.Json;

namespace Pelmora.Local;

/// The lobby service that runs on this machine, for whoever starts games in a room of its.
sealed class RunningService(int port)
{
    static readonly JsonSerializerOptions whole = new(JsonSerializerDefaults.Web) { RespectNullableAnnotations = true, RespectRequiredConstructorParameters = true };

    public string Address { get; } = $"http://{Lobby.Host}:{port.ToString(CultureInfo.InvariantCulture)}";

    /// An operation error tells a person why there is no answer.
    public async Task<T> Ask<T>(HttpMethod method, string path, string room)
    {
        using var web = new HttpClient(new SocketsHttpHandler { UseProxy = false, AllowAutoRedirect = false }) { Timeout = TimeSpan.FromSeconds(10) };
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
