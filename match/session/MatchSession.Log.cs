using System.Globalization;
using Pelmora.Net;

namespace Pelmora.Match;

/// The connection log: lines that tools read, so few that a bad network cannot fill a disk.
partial class MatchSession
{
    const int MaxDiagnosticMessages = 128;

    /// Counts for the whole program, whatever session writes.
    sealed class LogBudget { public int Messages, Visits; }

    /// Who comes and goes, for whoever supervises the server. They end, too: somebody may come and go all day.
    const int MostVisits = 2000;

    void Visit(string line)
    {
        var budget = App.State<LogBudget>();
        if (budget.Visits > MostVisits) return;
        App.Log.Message(budget.Visits++ < MostVisits ? line : $"HOBRIN_VISITS limit={MostVisits}");
    }

    void Diagnostic(string phase, string metadata)
    {
        var budget = App.State<LogBudget>();
        if (budget.Messages > MaxDiagnosticMessages) return;
        App.Log.Message(budget.Messages++ < MaxDiagnosticMessages
            ? string.Create(CultureInfo.InvariantCulture, $"HOBRIN_NETWORK utc_ms={App.Clock.UtcMs} phase={phase} {metadata}")
            : $"HOBRIN_NETWORK phase=log-limit limit={MaxDiagnosticMessages}");
    }

    void LogLink(LinkEvent link, ulong client) =>
        Diagnostic("transport-event", $"event={link} client={client} disconnect={network.LastDisconnect}");

    void LogLinkFailure() => Diagnostic("transport-failure", "");

    void LogScene(SceneEvent change, ulong client, string scene) =>
        Diagnostic("scene-event", $"event={change} client={client} scene={DiagnosticLabel(scene)} players={network.ConnectedClientIds.Count}");

    internal static string DiagnosticHost(string? value) =>
        value is { Length: >= 1 and <= 253 } && value.All(letter => char.IsAsciiLetterOrDigit(letter) || letter is '-' or '.' or ':' or '[' or ']')
            ? value : "invalid";

    internal static string DiagnosticLabel(string? value) =>
        string.IsNullOrEmpty(value) ? "none"
            : string.Concat(value.Take(128).Select(letter => char.IsLetterOrDigit(letter) || letter is '-' or '.' ? letter : '_'));
}
