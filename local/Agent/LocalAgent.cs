namespace Pelmora.Local;

/// The agent runtime as a part of this program. It serves games that know the bridge token of its environment.
public static class LocalAgent
{
    /// "--agent-port" says where it listens; "--agent" what it does: it strolls, or plays a piece of mischief by its name.
    public static async Task<WebApplication?> Start(IConfiguration settings)
    {
        if (settings["HOBRIN_BRIDGE_TOKEN"] is not { Length: > 0 } token) return null;
        var name = settings["agent"] ?? "stroll";
        if (name != "stroll" && !Mischief.Scripts.ContainsKey(name))
        {
            Console.Error.WriteLine($"No agent is called \"{name}\". There are: stroll, {string.Join(", ", Mischief.Scripts.Keys)}.");
            return null;
        }
        var runtime = new AgentRuntime(token, session => name == "stroll" ? Stroller.Play(session) : Mischief.Play(name, session));
        try
        {
            var (host, address) = await AgentRuntime.Start(runtime, settings.GetValue("agent-port", AgentRuntime.DefaultPort));
            Console.WriteLine($"Agent runtime ({name}) at {address}");
            return host;
        }
        catch (IOException taken)
        {
            Console.Error.WriteLine($"No agent runtime here: {taken.Message}");
            return null;
        }
    }
}
