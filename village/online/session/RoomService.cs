using System.Security.Cryptography;
using System.Text;
using Pelmora.Net;

namespace Pelmora.Village;

/// Where players find rooms. Who starts a service of its own for this game says so here.
public sealed class RoomService
{
    /// Instead of the official address.
    public volatile string? BaseUrl;

    /// A service that was only just started doesn't answer yet: requests wait for it.
    public volatile bool Starting;

    /// Instead of UDP, for villages that share a process.
    public ITransport? Transport;
}

/// A request to the room service. A routine can wait for it.
sealed class RoomCall : IWait
{
    const string NoAnswer = "Нет связи с деревней";
    static readonly TimeSpan Patience = TimeSpan.FromSeconds(5);

    readonly HttpCall? call;

    /// With a body it posts; `key` is a room server's own.
    public RoomCall(App app, string url, object? body = null, string? key = null)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out var address) || address.Scheme != Uri.UriSchemeHttps && !(address.Scheme == Uri.UriSchemeHttp && address.IsLoopback)) return;
        var request = new HttpRequest(body is null ? "GET" : "POST", url) { TimeOut = Patience };
        if (body is not null)
        {
            request.Body = Encoding.UTF8.GetBytes(Json.Write(body));
            request.Headers["Content-Type"] = "application/json";
        }
        if (key is not null) request.Headers["Authorization"] = "Bearer " + key;
        if (IsProduction(url)) request.AcceptsCertificate = static certificate => Convert.ToHexString(SHA256.HashData(certificate)) == QuarnProductionCertificate.Sha256;
        call = app.Http.Send(request);
    }

    public bool Done => call?.Done ?? true;

    /// The status of the service's answer; 0 when none has come.
    public int Status => call?.Status ?? 0;

    /// Why there is no record, in words for the player; none when all is well.
    public string? Read<T>(out T record) where T : class, new()
    {
        record = new();
        if (call is null) return "Для адреса сервера требуется HTTPS";
        if (call.Status is < 200 or > 299) return Json.TryRead<Problem>(call.Body, out var problem) && problem.error.Length > 0 ? problem.error : NoAnswer;
        if (!Json.TryRead<T>(call.Body, out var read)) return NoAnswer;
        record = read;
        return null;
    }

    public static bool IsProduction(string url) =>
        Uri.TryCreate(url, UriKind.Absolute, out var address) && address.Scheme == Uri.UriSchemeHttps && address.IsDefaultPort && address.Host == new Uri(QuarnOperator.ProductionUrl).Host;
}
