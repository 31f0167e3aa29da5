using System.Globalization;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Pelmora.Local;

/// Opens villages: a room, and the program that serves it for as long as somebody plays there.
sealed class VillageServers(Settings settings, Log log, RunGame run)
{
    static readonly TimeSpan Look = TimeSpan.FromSeconds(1);

    /// What the room servers' certificate calls them; none without one, and then they talk in the open.
    readonly string? doorName = ReadDoorName();

    public VillageRooms Rooms { get; } = new(settings.Servers);

    /// Seconds since any moment.
    public double Now => (double)settings.Time.GetTimestamp() / settings.Time.TimestampFrequency;

    /// Answers at once, while the room server is being started. It will report to `service`.
    public VillageGrant Create(VillageRequest wish, string service)
    {
        var (room, grant) = Rooms.Create(wish, GameProgram.FreeUdpPort(), Now);
        _ = Task.Run(() => Serve(room, wish.Capacity, service));
        return Secured(grant);
    }

    public VillageGrant Secured(VillageGrant grant) => doorName is null ? grant : grant with { Secure = true, ServerName = doorName };

    /// With a certificate that can't be read the room servers say so and end; everything else is served all the same.
    static string? ReadDoorName()
    {
        try
        {
            return Environment.GetEnvironmentVariable("QUARN_DTLS_CERT") is { Length: > 0 } file
                ? X509CertificateLoader.LoadCertificateFromFile(file).GetNameInfo(X509NameType.DnsName, forIssuer: false) : null;
        }
        catch (CryptographicException) { return null; }
    }

    async Task Serve(VillageRoom room, int capacity, string service)
    {
        using var end = new CancellationTokenSource();
        try
        {
            var ended = run(
                [
                    "--batch", "--no-graphics", "--quarn-server", "--quarn-code", room.Code,
                    "--quarn-capacity", capacity.ToString(CultureInfo.InvariantCulture), "--quarn-port", room.Port.ToString(CultureInfo.InvariantCulture),
                    .. settings.GameOptions,
                ],
                new Dictionary<string, string> { ["QUARN_WORKER_KEY"] = room.Key, ["QUARN_CALLBACK"] = $"{service}/quarn-worker/{room.Code}" },
                line => log.Write($"{room}: {line}"), end.Token);
            while (!Rooms.IsLeft(room, Now))
                if (await Task.WhenAny(ended, Task.Delay(Look, settings.Time)) == ended) break;
            end.Cancel();
            log.Write($"{room}: its server has ended with code {await ended}.");
        }
        catch (Exception error) { log.Write($"{room}: {error.Message}"); }
        finally { Rooms.Forget(room); }
    }
}
