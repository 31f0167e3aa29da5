/*
 * Turns the command line into one immutable record that the services and match servers read. Read
 * starts from the defaults and replaces one property for each option, so a repeated option counts
 * with its last value. Its local functions Value and Number share the loop's index and move it
 * past what they consume. Unknown options and unusable values end in a FormatException whose
 * message is meant for the person at the terminal.
 */
using System.Globalization;

namespace Pelmora.Local;

/// What the command line says.
public sealed record Settings
{
    public const string Usage = """
        pelmora-local [--port N] [--servers N] [--game FILE] [--log FILE] [-- OPTIONS]
            serves lobbies and match servers on this machine: at port N (0: any free one), with at most so many servers at once
        pelmora-local --watch CODE [--port N] [--game FILE] [-- OPTIONS]
            opens the match in room CODE for a spectator
        pelmora-local --crew CODE [--port N] [--game FILE] [-- OPTIONS]
            brings three software agents into the social match in room CODE: with them one person can play
        Without --port these two ask the service that came with this program.
        With --log the service writes to FILE. It doesn't end with its terminal, but with the last game that uses it.
        With HOBRIN_BRIDGE_TOKEN set, software agents are served, too: [--agent NAME] [--agent-port N]
        What follows "--" is handed to every program that is started.
        """;

    /// 0 takes any free port.
    public int? Port { get; init; }

    /// Match servers at once.
    public int Servers { get; init; } = 4;

    /// The program that plays and serves matches. This one lies in a folder beside it.
    public string Game { get; init; } = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "..", OperatingSystem.IsWindows() ? "pelmora.exe" : "pelmora"));

    /// <summary>
    /// Null sends the log to standard output. A path also makes LocalService count itself as
    /// started by a game, so that it may end once its users have gone and nobody plays.
    /// </summary>
    public string? Log { get; init; }

    /// The room that a spectator wants to see.
    public string? Watch { get; init; }

    /// The room that wants agents to play with.
    public string? Crew { get; init; }

    /// What the agent runtime does with the characters it is given.
    public string Agent { get; init; } = LocalAgent.Strolls;
    public int AgentPort { get; init; } = AgentRuntime.DefaultPort;

    /// <summary>
    /// MatchServer puts these after its own arguments, in the order given.
    /// </summary>
    public IReadOnlyList<string> GameOptions { get; init; } = [];

    /// Measures all waiting.
    public TimeProvider Time { get; init; } = TimeProvider.System;

    /// A format error tells a person what is wrong.
    public static Settings Read(IReadOnlyList<string> words)
    {
        var settings = new Settings();
        for (var at = 0; at < words.Count; at++)
        {
            // Whatever follows belongs to the started programs, even words that are options here:
            // "--port 80 -- --port 90" leaves Port at 80 and hands on the other two words.
            if (words[at] == "--") return settings with { GameOptions = [.. words.Skip(at + 1)] };
            settings = words[at] switch
            {
                "--port" => settings with { Port = Number(0, ushort.MaxValue) },
                "--servers" => settings with { Servers = Number(1, 64) },
                "--game" => settings with { Game = ExistingFile(Value()) },
                "--log" => settings with { Log = Path.GetFullPath(Value()) },
                "--watch" => settings with { Watch = Value() },
                "--crew" => settings with { Crew = Value() },
                "--agent" => settings with { Agent = KnownAgent(Value()) },
                "--agent-port" => settings with { AgentPort = Number(0, ushort.MaxValue) },
                _ => throw new FormatException($"There is no option {words[at]}.\n{Usage}"),
            };

            // Moves the index onto the value, and the loop's own step then goes past it: with
            // "--port 80" it goes from 0 to 1, then to 2. A missing or empty value is refused, and
            // the index less one still finds the option's name for the message.
            string Value() => ++at < words.Count && words[at].Length > 0 ? words[at] : throw new FormatException($"{words[at - 1]} needs a value.");

            int Number(int least, int most)
            {
                // The name must be taken before Value moves the index, or the message would show
                // the value instead.
                var name = words[at];
                // Digits alone are accepted: a sign, a space or a number too large for an int
                // fails to parse and gets the same message as one out of range.
                return int.TryParse(Value(), NumberStyles.None, CultureInfo.InvariantCulture, out var number) && number >= least && number <= most
                    ? number : throw new FormatException($"{name} needs a number from {least} to {most}.");
            }
        }
        return settings;
    }

    /// <summary>
    /// A relative path is resolved against the current directory at once, and a missing file is
    /// told here instead of when the first match starts.
    /// </summary>
    static string ExistingFile(string path) => File.Exists(path) ? Path.GetFullPath(path) : throw new FormatException($"--game names no file: {path}");

    static string KnownAgent(string name) =>
        LocalAgent.Names.Contains(name) ? name : throw new FormatException($"There is no agent {name}, but {string.Join(", ", LocalAgent.Names)}.");
}
