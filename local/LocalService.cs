using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;
using System.Text.Json;
using Microsoft.AspNetCore.Connections;
using Microsoft.Net.Http.Headers;

namespace Pelmora.Local;

/// The services that the game needs from outside, for one machine: they answer on loopback only and end when nobody needs them.
public sealed class LocalService : IAsyncDisposable
{
    static readonly TimeSpan Silence = TimeSpan.FromMinutes(1), Look = TimeSpan.FromSeconds(1);
    const int LargestRequest = 16 * 1024;

    /// Which service this program is.
    internal static readonly About Us = About.In(AppContext.BaseDirectory);

    readonly WebApplication web;
    readonly TimeProvider time;
    readonly Log log;
    readonly Lobbies lobbies;
    readonly VillageServers villages;
    readonly Users users = new();
    readonly bool startedByGame;
    long lastHeard;
    volatile bool ending;

    LocalService(Settings settings, RunGame run)
    {
        time = settings.Time;
        lastHeard = time.GetTimestamp();
        log = new(settings.Log);
        startedByGame = settings.Log is not null;
        var builder = WebApplication.CreateEmptyBuilder(new() { ContentRootPath = AppContext.BaseDirectory });
        builder.WebHost.UseKestrelCore().ConfigureKestrel(kestrel =>
        {
            kestrel.Listen(IPAddress.Loopback, settings.Port ?? About.UsualPort);
            kestrel.Limits.MaxRequestBodySize = LargestRequest;
        });
        builder.Services.AddRoutingCore();
        builder.Services.Configure<HostOptions>(host => host.ShutdownTimeout = TimeSpan.FromSeconds(1));
        builder.Services.Configure<RouteHandlerOptions>(handlers => handlers.ThrowOnBadRequest = true);
        builder.Services.ConfigureHttpJsonOptions(json => json.SerializerOptions.RespectNullableAnnotations = true);
        web = builder.Build();
        web.Use(Answer);
        web.MapGet("/about", (string? build, int? user) =>
        {
            if (build == Us.Build && user is { } program) users.Add(program);
            // Whoever comes too late starts the next one at once.
            return ending ? throw new Refusal(503, "service_ending", "This service is about to end.") : Us;
        });
        web.MapLobbies(lobbies = new(settings, log, run));
        web.MapVillage(villages = new(settings, log, run));
    }

    public string Address => web.Urls.First();

    /// Serves until nobody needs it. Where another copy serves already, this one is not needed.
    public static async Task<int> Run(Settings settings)
    {
        try
        {
            await using var service = await Start(settings, GameProgram.At(settings.Game));
            // The game may have been started from a terminal; it mustn't end with either.
            if (service.startedByGame && !OperatingSystem.IsWindows()) _ = NewSession();
            await service.Quiet();
        }
        catch (IOException taken) when (taken.InnerException is AddressInUseException)
        {
            // A game that starts a second copy has what it wants, and doesn't listen; a person may wonder.
            Console.WriteLine($"Port {settings.Port ?? About.UsualPort} is taken: another copy seems to serve there.");
        }
        catch (SocketException closed)      // the system keeps the port for itself
        {
            Console.Error.WriteLine($"No lobbies here: {closed.Message}");
            return 1;
        }
        return 0;
    }

    public static async Task<LocalService> Start(Settings settings, RunGame run)
    {
        var service = new LocalService(settings, run);
        try { await service.web.StartAsync(); }
        catch
        {
            await service.DisposeAsync();
            throw;
        }
        service.log.Begin($"Serving at {service.Address}");
        return service;
    }

    /// Waits until nobody needs it, or somebody ends the program.
    public async Task Quiet()
    {
        var stopping = web.Lifetime.ApplicationStopping;
        while (!stopping.IsCancellationRequested && !Ends()) await Task.Delay(Look, time, stopping).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
    }

    /// Looks twice: whoever comes during the first look counts in the second one, and later ones are told that it ends.
    bool Ends()
    {
        ending = !IsNeeded;
        return ending && (ending = !IsNeeded);
    }

    /// Somebody has asked within a minute, and what a game has started doesn't outlive the last one: Windows overwrites no program that
    /// still runs, and whoever closes the game may build it anew.
    bool IsNeeded => time.GetElapsedTime(Volatile.Read(ref lastHeard)) < Silence
        && !(startedByGame && users.HaveGone && !lobbies.ArePlayed && !villages.Rooms.ArePlayed(villages.Now));

    public ValueTask DisposeAsync() => web.DisposeAsync();

    [DllImport("libc", EntryPoint = "setsid")]
    static extern int NewSession();

    /// Every failure is answered with a code for programs and a sentence for players.
    async Task Answer(HttpContext call, RequestDelegate next)
    {
        // Games of other builds look, too, who is there: they keep no service awake that they don't use.
        if (call.Request.Path != "/about" || call.Request.Query["build"] == Us.Build) Volatile.Write(ref lastHeard, time.GetTimestamp());
        Refusal refusal;
        try
        {
            // A web page may have led its own name to this machine.
            if (call.Request.Host.Host is not ("127.0.0.1" or "localhost")) throw new Refusal(403, "wrong_host", "This service is for this machine only.");
            // JSON is always UTF-8; the framework would look for others, and stumble over those that the system refuses.
            if (MediaTypeHeaderValue.TryParse(call.Request.ContentType, out var kind) && kind.Charset.HasValue
                && !HeaderUtilities.RemoveQuotes(kind.Charset).Equals("utf-8", StringComparison.OrdinalIgnoreCase)) throw Unreadable(415);
            await next(call);
            if (call.Response.StatusCode < 400 || call.Response.HasStarted) return;
            refusal = call.Response.StatusCode is 404 or 405 ? new(call.Response.StatusCode, "unknown_request", "This service doesn't know such a request.") : Unreadable(call.Response.StatusCode);
        }
        catch (Refusal refused) { refusal = refused; }
        catch (BadHttpRequestException bad) { refusal = Unreadable(bad.StatusCode); }
        catch (Exception error) when (!call.RequestAborted.IsCancellationRequested)
        {
            log.Write($"A request has failed. {error}");
            refusal = new(500, "internal_error", "The service has made a mistake. Please try again.");
        }
        call.Response.StatusCode = refusal.Status;
        object answer = VillageApi.Owns(call.Request.Path)
            ? new VillageProblem(refusal.Code.Length == 0 ? refusal.Message : refusal.Status < 500 ? "Неверные данные комнаты" : "Деревня ошиблась, попробуйте ещё раз")
            : new ErrorEnvelope(new(refusal.Code, refusal.Message));
        await call.Response.WriteAsJsonAsync(answer, answer.GetType(), JsonSerializerOptions.Web);
    }

    static Refusal Unreadable(int status) => new(status, "invalid_request", "The request can't be read.");
}
