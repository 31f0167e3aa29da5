/*
 * Writes the state of the client as JSON to the path given by --hobrin-report, and does no
 * reporting without one. StartReport runs on waking, ReportInTime on each update and EndReport at
 * shutdown, all leading to SaveReport, which serialises what MakeReport gathers. Between saves,
 * Note collects warnings and errors from the log and NoteCounters remembers the last accepted
 * session. The Tell methods each copy one part of the match into the report, and run only when the
 * character has that part.
 */
using Hobrin;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Game;

// What supervising tools read about a client that an agent plays.
partial class HobrinControlController
{
    const double ReportSeconds = 0.5;
    const int MostNotes = 32, LongestStatus = 512;

    readonly List<string> errors = [], warnings = [];
    string? reportPath;
    double startedAt, nextReport;
    long frames, heapStart;
    bool reportFailed;

    /// <summary>
    /// Does nothing without a path. A failure to write is logged and not thrown, so a bad path or a
    /// full disk does not stop the game; other kinds of exception still pass through.
    /// </summary>
    public void SaveReport()
    {
        if (reportPath is null) return;
        try
        {
            var path = Path.GetFullPath(reportPath);
            if (Path.GetDirectoryName(path) is { } folder) Directory.CreateDirectory(folder);
            File.WriteAllText(path, Json.Write(MakeReport(), indented: true));
            // After a save that worked, a later failure is worth a warning again.
            reportFailed = false;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or ArgumentException or NotSupportedException)
        {
            // Once, not twice a second: a full disk must not fill the log as well.
            if (!reportFailed) App.Log.Warning("The agent-control report could not be written: " + error.Message);
            reportFailed = true;
        }
    }

    void StartReport()
    {
        (startedAt, heapStart) = (App.Clock.RealTime, App.Facts.HeapBytes);
        reportPath = App.Arguments.Value("--hobrin-report");
        // Without a path nobody reads the notes, so the log is not listened to.
        if (reportPath is not null) App.Log.Written += Note;
    }

    /// <summary>
    /// nextReport starts at 0, so the first update already writes a report and the next follows
    /// half a second later at the earliest.
    /// </summary>
    void ReportInTime()
    {
        if (reportPath is null || App.Clock.RealTime < nextReport) return;
        nextReport = App.Clock.RealTime + ReportSeconds;
        SaveReport();
    }

    /// <summary>
    /// ShutDown calls this before it detaches the character, so the last report still holds the
    /// character's data. Removing Note is harmless when it was never added.
    /// </summary>
    void EndReport()
    {
        SaveReport();
        App.Log.Written -= Note;
    }

    void Note(LogEntry entry)
    {
        if (entry.Kind == LogKind.Message) return;
        // Whatever is neither a message nor a warning counts as an error. Each list keeps its
        // first 32 entries and drops later ones, so the earliest causes survive a flood.
        var notes = entry.Kind == LogKind.Warning ? warnings : errors;
        // Where in the code it happened stands in the log only.
        if (notes.Count < MostNotes) notes.Add(entry.Text.Split("\n   at ")[0].TrimEnd());
    }

    /// <summary>
    /// Called on each pump that finds the bridge connected. The session id is kept in any case, the
    /// counters only when a report will show them.
    /// </summary>
    void NoteCounters(HobrinBridgeClient connected)
    {
        lastAcceptedSessionId = connected.SessionId;
        if (reportPath is not null) lastAcceptedDiagnostics = connected.Diagnostics;
    }

    ControlReport MakeReport()
    {
        // Time since StartReport, by which the frames are divided: 600 frames in 10 seconds give a
        // meanFps of 60. At zero elapsed time the mean is 0, not a division by zero.
        var elapsed = App.Clock.RealTime - startedAt;
        var report = new ControlReport
        {
            mode = Mode.ToString(),
            state = (bridge?.State ?? HobrinConnectionState.Disconnected).ToString(),
            sessionId = bridge?.SessionId ?? "",
            lastAcceptedSessionId = lastAcceptedSessionId,
            errorCode = bridge?.LastErrorCode ?? "",
            error = bridge?.LastErrorMessage ?? "",
            lobbyStatus = OnOneLine(App.Scenes.First<LobbyMenuView>()?.Status ?? ""),
            errors = [.. errors],
            warnings = [.. warnings],
            meanFps = elapsed > 0 ? frames / elapsed : 0,
            elapsedSeconds = elapsed,
            managedHeapStart = heapStart,
            managedHeapCurrent = App.Facts.HeapBytes,
        };
        // The live counters are used while the bridge is still in the session last accepted. If a
        // retry has moved it to another session id that is not yet connected, the remembered
        // counters stay in the report, so the figures do not drop to those of a failed attempt.
        if ((bridge is not null && bridge.SessionId == lastAcceptedSessionId ? bridge.Diagnostics : lastAcceptedDiagnostics) is { } counted)
        {
            (report.observations, report.commands, report.maxPumpMs) = (counted.ObservationsSent, counted.CommandsDispatched, counted.MaxPumpMilliseconds);
            (report.messagesSent, report.messagesReceived) = (counted.MessagesSent, counted.MessagesReceived);
            (report.bytesSent, report.bytesReceived) = (counted.BytesSent, counted.BytesReceived);
        }
        if (SignalConsole.Current is { } console)
        {
            report.stationSignals = console.ReceivedSignalCount;
            if (console.LastReceivedSignal is { } signal)
                (report.lastSignalRevision, report.lastSignalId, report.lastSignalKind, report.lastSignalSourceHobrinId) =
                    (signal.ServerRevision, signal.SignalId, signal.SignalKind.ToString(), signal.SourceHobrinId);
        }

        // Before a character is attached the network is looked up in the scenes, so the game mode
        // can be told that early.
        var manager = owner?.Object.Network ?? App.Scenes.First<Network>();
        report.gameMode = SocialVisibilitySystem.IsSocial(manager) ? MatchSession.Social : MatchSession.Sandbox;
        if (manager?.SceneObject.Get<SocialVisibilitySystem>() is { } sight)
            (report.visibilityGrants, report.visibilityRevocations, report.visibilityPolicyFailures) = (sight.ObserverGrants, sight.ObserverRevocations, sight.PolicyFailures);
        // All that follows is read from the character, and stays at its defaults without one.
        if (owner is null) return report;

        report.hobrinId = owner.AuthoritativeHobrinId;
        report.roomId = owner.SceneObject.Get<NetworkRoomMembership>()?.CurrentRoomId ?? "";
        report.keyboardEnabled = keyboard is { Enabled: true };
        (report.position, report.velocity) = (new(owner.AuthoritativePosition), new(owner.AuthoritativeVelocity));
        if (owner.SceneObject.Get<NetworkCooperation>() is { } cooperation) Tell(report, cooperation);
        if (Investigation is { } investigation) Tell(report, investigation);
        if (IsSocial && Social is { } social) Tell(report, social);
        return report;
    }

    static void Tell(ControlReport report, NetworkCooperation talk)
    {
        report.commReceivedCount = talk.MessageCount;
        report.receiptsServerAcceptedCount = talk.ServerAcceptedCount;
        report.receiptsClientReceivedCount = talk.ClientReceivedCount;
        report.receiptsRejectedCount = talk.RejectedCount;
        report.diagnosticResultsCount = talk.DiagnosticCount;
        (report.lastMessageId, report.lastMessageSenderHobrinId, report.lastMessageTaskId) = (talk.LastMessageId, talk.LastMessageSender, talk.LastMessageTask);
        (report.calibrationTaskId, report.calibrationStatus) = (talk.TaskState.TaskId, talk.TaskState.Status.ToString());
        report.publicCalibrationStatus = talk.Progress.Status.ToString();
        report.calibrationRevision = talk.TaskState.ServerRevision;
        report.ownCalibrationAssignment = talk.TaskState.TaskId.Length > 0;
        report.meanMessageLatencyMs = talk.MeanMessageLatencyMs;
    }

    static void Tell(ControlReport report, NetworkInvestigation duty)
    {
        // Taken once, so that both presence flags below come from the same view.
        var view = duty.CaptureOwnView();
        report.crewRole = duty.Role.Role.ToString();
        (report.incidentId, report.incidentStatus) = (duty.Cooling.IncidentId, duty.Cooling.IncidentStatus.ToString());
        (report.coolingStatus, report.investigationReportValidated) = (duty.Cooling.CoolingStatus.ToString(), duty.Cooling.ReportValidated);
        (report.ownDiagnosticPresent, report.ownSecurityPresent) = (view.Diagnostic is not null, view.Security is not null);
        (report.diagnosticEvidenceCount, report.securityEvidenceCount) = (duty.DiagnosticEvidenceCount, duty.SecurityEvidenceCount);
        report.repairCompletedCount = duty.RepairCompletedCount;
        (report.reportsValidatedCount, report.reportsRejectedCount) = (duty.ReportsValidatedCount, duty.ReportsRejectedCount);
        report.incidentsStartedCount = duty.IncidentsStartedCount;
    }

    /// Until the match is over, the report keeps the secrets that its player keeps.
    static void Tell(ControlReport report, NetworkSocialMatch match)
    {
        var (state, own, world) = (match.State, match.Own, match.CaptureWorld());
        // Decides what may be told: until GameOver the winning side stays empty, the own revision
        // 0 and the last action veiled.
        var over = state.Phase == SocialPhase.GameOver;
        (report.socialMatchId, report.socialPhase, report.socialLife) = (state.MatchId, state.Phase.ToString(), own.Life.ToString());
        report.socialWinningSide = over ? state.WinningSide.ToString() : "";
        report.socialWinReason = state.WinReason;
        // An empty action stays empty and any other becomes "private_action" during the match, so
        // a tool sees that the player acted but not how. After GameOver the action itself is
        // given.
        report.ownLastSocialAction = over || match.LastAction.Length == 0 ? match.LastAction : "private_action";
        (report.socialPhaseRevision, report.socialPublicRevision) = (state.PhaseRevision, state.ServerRevision);
        report.socialOwnRevision = over ? own.ServerRevision : 0;
        report.socialAssigned = own.Assigned;
        report.socialSummaryPresent = match.Postgame.Summary is not null;
        (report.visibleHobrinCount, report.visibleBodyCount) = (world.Hobrins.Count, world.Bodies.Count);
    }

    /// <summary>
    /// Cuts the status to 512 characters and turns each control character into one space, so
    /// "a\r\nb" becomes "a", two spaces and "b". Trimming comes last and also removes spaces made
    /// from line breaks at the ends.
    /// </summary>
    static string OnOneLine(string status)
    {
        var text = status.AsSpan(0, Math.Min(status.Length, LongestStatus)).ToArray();
        for (var i = 0; i < text.Length; i++) if (char.IsControl(text[i])) text[i] = ' ';
        return new string(text).Trim();
    }
}
