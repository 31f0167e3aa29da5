using System.Net.Sockets;
using Hobrin;

namespace Pelmora.Local;

/// The agent runtime as a part of this program. It serves games that know the bridge token of its environment.
public static class LocalAgent
{
    public const string Strolls = "stroll", Plays = "play";

    /// It strolls, plays a social match, or does a piece of mischief by its name.
    public static IEnumerable<string> Names => [Strolls, Plays, .. Mischief.Scripts.Keys];

    public static async Task<WebApplication?> Start(Settings settings)
    {
        if (Environment.GetEnvironmentVariable("HOBRIN_BRIDGE_TOKEN") is not { Length: > 0 } token) return null;
        var name = settings.Agent;
        var runtime = new AgentRuntime(token, session => name switch
        {
            Strolls => Stroller.Play(session),
            Plays => new SocialPlayer(session).Play(),
            _ => Mischief.Play(name, session),
        });
        try
        {
            _ = new BridgeEndpoint("http://localhost", token);      // every game asks the same of its token
            var (host, address) = await AgentRuntime.Start(runtime, settings.AgentPort);
            Console.WriteLine($"Agent runtime ({name}) at {address}");
            return host;
        }
        catch (ArgumentException)
        {
            Console.Error.WriteLine("No agent runtime here: HOBRIN_BRIDGE_TOKEN must be 32 to 1024 ASCII characters without spaces.");
            return null;
        }
        catch (Exception closed) when (closed is IOException or SocketException)     // the port is taken, or reserved by the system
        {
            Console.Error.WriteLine($"No agent runtime here: {closed.Message}");
            return null;
        }
    }
}
