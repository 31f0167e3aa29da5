/*
 * Records the result of a finished match once: WriteSummary waits until the rules are terminal and
 * have a summary, stores the files if a directory is set, and logs the winner.
 */
using System.Globalization;
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

// What is left of a match when it is over: a line in the log and, where a folder is given, its files.
partial class SocialMatchSession
{
    bool summaryWritten;

    void WriteSummary()
    {
        if (summaryWritten || authority is not { IsTerminal: true } || authority.Summary() is not { } summary) return;
        // Set before writing, so a failed write isn't tried again by the next Publish or Settle.
        // The log line still follows.
        summaryWritten = true;
        if (App.Environment.Read("HOBRIN_SOCIAL_SUMMARY_DIRECTORY") is { Length: > 0 } directory)
            try { WriteFiles(directory, summary); }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException) { App.Log.Warning("HOBRIN_SOCIAL summary_write_failed"); }
        App.Log.Message(string.Create(CultureInfo.InvariantCulture,
            $"HOBRIN_SOCIAL game_over winner={summary.WinningSide} reason={summary.WinReason} duration_ms={summary.DurationMs}"));
    }

    void WriteFiles(string directory, SocialMatchSummary summary)
    {
        // The summary goes first, so trouble with the performance files can't keep it from being
        // written.
        Files.Replace(Path.Combine(directory, authority!.MatchId + ".json"), JsonFormatter.Default.Format(summary));
        SocialMatchMetrics.SavePostgame(directory, authority.MatchId);
        if (Broadcast is { } broadcast)
            Files.Replace(Path.Combine(directory, authority.MatchId + ".broadcast-performance.json"), Json.Write(broadcast.MotionDiagnostics(), indented: true) + "\n");
    }
}
