/*
 * Turns each lobby operation into one HTTP exchange with a JSON reply. The public methods only
 * build a path and, for the POSTs, a body; they all hand these to Request, which sends, waits and
 * chooses the callback. Since Request is an iterator, nothing is sent until the returned routine
 * is run, yet path and body are already fixed when the public method is called. No state is kept
 * between calls, apart from the shared settings.
 */
using System.Text;
using Pelmora.Engine;

namespace Pelmora.Match;

/// The only code that talks to the lobby service. Each call is a routine to be started; it ends with exactly one
/// of `success` and `failure`, and just before a failure tells its code to whoever asks for it.
public sealed class LobbyApiClient(LobbyClientSettings settings)
{
    const string Lobbies = "/api/v1/lobbies";
    public const string Unavailable = "Server is unavailable. Check your connection and try again.";
    const string Unreadable = "The server returned an invalid response.";
    const double RequestSeconds = 10;

    public IEnumerator<IWait> List(Action<LobbyList> success, Action<string> failure) => Request("GET", Lobbies, null, success, failure);

    public IEnumerator<IWait> Get(string code, Action<LobbyInfo> success, Action<string> failure) =>
        Request("GET", PathOf(code), null, success, failure);

    /// <summary>
    /// The player count comes from the mode. A name that Find doesn't know takes Sandbox's count,
    /// but is itself sent unchanged.
    /// </summary>
    public IEnumerator<IWait> Create(string displayName, Action<LobbyInfo> success, Action<string> failure,
        string gameMode = Rules.GameMode.SandboxName, Action<string>? failureCode = null) =>
        Request("POST", Lobbies, Json.Write(new CreateLobbyBody
        {
            displayName = displayName,
            gameVersion = settings.gameVersion,
            protocolVersion = settings.protocolVersion,
            gameMode = gameMode,
            maxPlayers = (Rules.GameMode.Find(gameMode) ?? Rules.GameMode.Sandbox).Wanted,
        }), success, failure, failureCode);

    public IEnumerator<IWait> Join(string code, string name, Action<JoinInfo> success, Action<string> failure) =>
        Request("POST", PathOf(code, "/join"), Json.Write(new JoinLobbyBody
        {
            playerName = name.Trim(),
            gameVersion = settings.gameVersion,
            protocolVersion = settings.protocolVersion,
        }), success, failure);

    public IEnumerator<IWait> Resume(string code, string credential, Action<JoinInfo> success, Action<string> failure, Action<string>? failureCode = null) =>
        Request("POST", PathOf(code, "/resume"), Json.Write(new ResumeLobbyBody
        {
            resumeCredential = credential,
            gameVersion = settings.gameVersion,
            protocolVersion = settings.protocolVersion,
        }), success, failure, failureCode);

    IEnumerator<IWait> Request<T>(string method, string? path, string? body, Action<T> success, Action<string> failure, Action<string>? failureCode = null)
        where T : class, new()
    {
        if (path is null)
        {
            failure(Unreadable);
            yield break;
        }
        // Lobbies begins with a slash, so one at the end of the base address is cut off, or the
        // path would get two.
        var request = new HttpRequest(method, settings.apiBaseUrl.TrimEnd('/') + path) { TimeOut = TimeSpan.FromSeconds(RequestSeconds) };
        if (body is not null)
        {
            request.Body = Encoding.UTF8.GetBytes(body);
            request.Headers["Content-Type"] = "application/json";
        }
        // Disposed when the routine ends, so status and body must be read before that.
        using var call = App.Current.Http.Send(request);
        yield return call;

        if (call.Status is >= 200 and < 300)
        {
            // A success status alone isn't enough: the body must also parse as T.
            if (Json.TryRead<T>(call.Body, out var reply)) success(reply);
            else failure(Unreadable);
            yield break;
        }
        // Code and message fall back separately: an envelope with a message but an empty code
        // gives "transport_unavailable" together with the service's own message.
        var error = Json.TryRead<ErrorEnvelope>(call.Body, out var envelope) ? envelope.error : null;
        failureCode?.Invoke(error is { code.Length: > 0 } ? error.code : "transport_unavailable");
        failure(error is { message.Length: > 0 } ? error.message : Unavailable);
    }

    /// None for the codes that would be taken as steps within the path, which no encoding hides.
    static string? PathOf(string code, string operation = "")
    {
        // " ab/1 " with "/join" becomes "/api/v1/lobbies/AB%2F1/join": the slash in the code can't
        // start a new segment, while dots pass the escaping unchanged.
        var name = code.Trim().ToUpperInvariant();
        return name is "." or ".." ? null : $"{Lobbies}/{Uri.EscapeDataString(name)}{operation}";
    }
}
