using System.Security.Cryptography;
using System.Text;
using Pelmora.Engine;
using Pelmora.Rules.Station;

namespace Pelmora.Match;

/// The scenario that somebody has laid down for one match, as a small JSON file named after it.
static class IncidentScenario
{
    const string Folder = "HOBRIN_INCIDENT_CONFIG_DIRECTORY", UsualFolder = "/etc/hobrin/incident-scenarios";
    const int LargestFile = 4096;

    /// The keys of the file.
    sealed class ConfigurationFile
    {
        public int seed = 1;
        public bool naturalEnabled = true;
        public long naturalDelayMs = 15_000, incidentTtlMs = 300_000, repairDurationMs = 2_000;
        public string activeCircuit = "";
    }

    /// Without a file everything is as usual, and the seed is drawn. `FormatException` names what is wrong with one.
    public static IncidentAuthority.ScenarioConfiguration Read(App app, string matchId)
    {
        if (!Ids.Valid(matchId)) throw new ArgumentException("Expected match GUID.");
        var folder = app.Environment.Read(Folder) is { Length: > 0 } named ? named : UsualFolder;
        var path = Path.Combine(folder, matchId + ".json");
        byte[]? bytes;
        try { bytes = Files.ReadAtMost(path, LargestFile); }
        catch (Exception error) when (error is FileNotFoundException or DirectoryNotFoundException)
        {
            return new() { Seed = BitConverter.ToInt32(RandomNumberGenerator.GetBytes(sizeof(int))) };
        }
        if (bytes is null) throw new FormatException($"The file is larger than {LargestFile} bytes.");
        var file = Json.Read<ConfigurationFile>(new StreamReader(new MemoryStream(bytes), Encoding.UTF8).ReadToEnd());
        var scenario = new IncidentAuthority.ScenarioConfiguration
        {
            Seed = file.seed, NaturalEnabled = file.naturalEnabled, NaturalDelayMs = file.naturalDelayMs, IncidentTtlMs = file.incidentTtlMs,
            RepairDurationMs = file.repairDurationMs, ActiveCircuit = file.activeCircuit,
        };
        return scenario.Fault is { } fault ? throw new FormatException(fault) : scenario;
    }
}
