/*
 * Carries one snapshot from MakeReport in HobrinControlController, which fills a new instance for
 * each save, to the JSON writer. Strings and arrays start empty and numbers at zero, so a part
 * whose source is absent, such as the character or the bridge, is written with those defaults and
 * not as null.
 */
namespace Pelmora.Game;

/// The status of an agent-controlled client for the tools that watch it. The fields are the keys, in this order.
sealed class ControlReport
{
    public string mode = "", state = "", hobrinId = "", roomId = "", sessionId = "", lastAcceptedSessionId = "", errorCode = "", error = "", lobbyStatus = "";
    public string[] errors = [], warnings = [];
    public bool keyboardEnabled;
    public PlanePoint position = new(default), velocity = new(default);
    public long observations, messagesSent, messagesReceived, commands, bytesSent, bytesReceived;
    public double meanFps, maxPumpMs, elapsedSeconds;
    /// <summary>
    /// The first is measured once when reporting starts, the second anew for each report, so their
    /// difference is the growth since then.
    /// </summary>
    public long managedHeapStart, managedHeapCurrent;
    public ulong stationSignals, lastSignalRevision;
    public string lastSignalId = "", lastSignalKind = "", lastSignalSourceHobrinId = "";
    public long commReceivedCount, receiptsServerAcceptedCount, receiptsClientReceivedCount, receiptsRejectedCount, diagnosticResultsCount;
    public string lastMessageId = "", lastMessageSenderHobrinId = "", lastMessageTaskId = "";
    public string calibrationTaskId = "", calibrationStatus = "", publicCalibrationStatus = "";
    public ulong calibrationRevision;
    /// <summary>
    /// Derived, not received: true when the calibration task has an id that is not empty.
    /// </summary>
    public bool ownCalibrationAssignment;
    public double meanMessageLatencyMs;
    public string crewRole = "", incidentId = "", incidentStatus = "", coolingStatus = "";
    public bool investigationReportValidated, ownDiagnosticPresent, ownSecurityPresent;
    public string gameMode = "", socialMatchId = "", socialPhase = "", socialLife = "", socialWinningSide = "", socialWinReason = "", ownLastSocialAction = "";
    /// <summary>
    /// socialOwnRevision stays 0 until the match has reached GameOver.
    /// </summary>
    public ulong socialPhaseRevision, socialPublicRevision, socialOwnRevision;
    public bool socialAssigned, socialSummaryPresent;
    public int visibleHobrinCount, visibleBodyCount;
    public ulong visibilityGrants, visibilityRevocations, visibilityPolicyFailures;
    public long diagnosticEvidenceCount, securityEvidenceCount, repairCompletedCount, reportsValidatedCount, reportsRejectedCount, incidentsStartedCount;
}
