using System.Security.Cryptography;

namespace Pelmora.Local;

/// Three agents for the social match of somebody who has no three friends at hand. Each plays in a game of its own, without a window,
/// and goes when the match is over.
static class Crew
{
    public const string Path = "/internal/crews/";
    public const int Size = 3;

    /// A game tries for 90 seconds to get into its room.
    static readonly TimeSpan Boarding = TimeSpan.FromSeconds(100);
    public static readonly IReadOnlyList<string> Names = ["Vera", "Olaf", "Mina", "Tomas", "Irma", "Juri", "Hanna", "Pavel", "Lotte"];

    /// Gives an exit code: 0 when all of them have played.
    public static async Task<int> Join(Settings settings, string room)
    {
        var service = await RunningService.Find(settings.Port);
        try
        {
            var crew = await service.Ask<CrewInfo>(HttpMethod.Post, Path, room);
            Console.WriteLine($"{string.Join(", ", crew.Names)} are coming to room {crew.RoomCode}. They go when the match is over, or with Ctrl+C.");
            var played = await Task.WhenAll(crew.Names.Select(name => Play(settings, service.Address, crew.RoomCode, name)));
            return Array.TrueForAll(played, each => each) ? 0 : 1;
        }
        catch (InvalidOperationException refusal)
        {
            Console.Error.WriteLine(refusal.Message);
            return 1;
        }
    }

    static async Task<bool> Play(Settings settings, string service, string room, string name)
    {
        var token = RandomNumberGenerator.GetHexString(64, lowercase: true);
        var folder = Directory.CreateTempSubdirectory("pelmora-agent-");
        var (boarded, said) = (false, "");
        bool? played = null;
        using var leave = new CancellationTokenSource(Boarding);
        var (host, address) = await AgentRuntime.Start(new(token, async session =>
        {
            boarded = true;
            leave.CancelAfter(Timeout.Infinite);
            // Whoever plays for the first time still has to find the rooms.
            var player = new SocialPlayer(session) { Leisure = 6 };
            try
            {
                var toTheEnd = await player.Play();
                if (player.Now > 0) played ??= toTheEnd;
            }
            finally
            {
                // A game that loses the line comes again, but its place in the match is gone. Only on a busy machine it may have given up before they met.
                boarded = player.Now > 0;
                if (boarded) leave.Cancel();
                else leave.CancelAfter(Boarding);
            }
        }));
        await using var runtime = host;
        using var ending = host.Lifetime.ApplicationStopping.Register(leave.Cancel);
        try
        {
            await GameProgram.At(settings.Game)(
                [
                    "--batch", "--no-graphics", "--control-mode", "hobrin", "--hobrin-endpoint", address, "--api-url", service,
                    "--auto-room", room, "--player-name", name, "--data", folder.FullName, .. settings.GameOptions,
                ],
                // For one match it does not pay to compile everything twice.
                new Dictionary<string, string> { ["HOBRIN_BRIDGE_TOKEN"] = token, ["DOTNET_TieredPGO"] = "0" }, line => said = line, leave.Token);
        }
        finally
        {
            // Somebody may have tidied up before; what is left costs nobody the match.
            try { folder.Delete(recursive: true); }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException) { }
        }
        if (played == true || boarded && host.Lifetime.ApplicationStopping.IsCancellationRequested) return true;
        Console.Error.WriteLine($"{name} {(boarded ? "was lost before the match was over" : "has not got into the match")}. The last word was: {said}");
        return false;
    }
}
