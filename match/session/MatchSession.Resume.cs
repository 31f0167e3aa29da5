using Pelmora.Engine;

namespace Pelmora.Match;

/// The way back into a social match: the server renews a credential, and after a drop the lobby exchanges it for a ticket.
partial class MatchSession
{
    const int LongestCredential = 2048;
    const long LongestCredentialLife = 180_000;

    string resumeCredential = "", resumeRoom = "", resumeMatch = "";
    ulong resumeGeneration;

    /// So long the server keeps the place of somebody who was cut off.
    long resumeGraceMs;

    /// Grows when the credential is forgotten: a resume that was under way then ends without a word.
    int resumeAttemptEpoch;

    public bool IsResuming { get; set; }
    public long ResumeExpiresAtUnixMs { get; private set; }
    public bool HasPrivateResumeCredential => resumeCredential.Length > 0 && App.MatchTime < ResumeExpiresAtUnixMs;

    public bool CanResume =>
        !IsConnected && !IsResuming && !IsReturningToLobby && IsSocial && HasPrivateResumeCredential
        && resumeRoom == RoomCode && resumeMatch == MatchId;

    ISocialChannel? LocalChannel => network.LocalPlayerObject?.SceneObject.Get<ISocialChannel>();

    public void ResumeConnection()
    {
        if (CanResume) StartRoutine(Resume());
    }

    /// From the server, through the own channel. What doesn't fit is ignored.
    public void AcceptResumeCredential(string hobrin, ulong generation, string? credential, long expiresAtUnixMs, long graceMs)
    {
        if (!IsConnected || LocalChannel is not { } channel || channel.Self != hobrin) return;
        if (credential is not { Length: <= LongestCredential } || !credential.StartsWith("ar1.", StringComparison.Ordinal)) return;
        if (generation == 0 || generation < resumeGeneration || generation < channel.ConnectionGeneration) return;
        var now = App.MatchTime;
        if (expiresAtUnixMs <= now || expiresAtUnixMs > now + LongestCredentialLife) return;

        resumeCredential = credential;
        ResumeExpiresAtUnixMs = expiresAtUnixMs;
        (resumeGeneration, resumeGraceMs) = (generation, graceMs);
        resumeRoom = RoomCode;
        resumeMatch = MatchId;
        channel.AcknowledgeResumeCredential(generation);
    }

    /// The credential lives longer than the place that it leads to. A program that was asleep notices later than the server that the line is cut.
    void CountDownResume()
    {
        var lost = Math.Min(App.MatchTime, heardAtUnixMs + (long)network.Settings.SilenceLimit.TotalMilliseconds);
        ResumeExpiresAtUnixMs = Math.Min(ResumeExpiresAtUnixMs, lost + resumeGraceMs);
    }

    /// For the resume audit: whether the lobby refuses a resume while this player is still connected.
    public IEnumerator<IWait> ProbeConnectedResumeRejected(Action<bool> completed)
    {
        var refused = false;
        if (ResumeAudit && IsConnected && HasPrivateResumeCredential)
        {
            var code = "";
            var admitted = false;
            yield return StartRoutine(new LobbyApiClient(ClientSettings).Resume(resumeRoom, resumeCredential, _ => admitted = true, _ => { }, failed => code = failed));
            refused = !admitted && code == "resume_busy";
        }
        completed(refused);
    }

    IEnumerator<IWait> Resume()
    {
        var epoch = resumeAttemptEpoch;
        IsResuming = true;
        JoinInfo? admission = null;
        var failure = "";
        yield return StartRoutine(new LobbyApiClient(ClientSettings).Resume(resumeRoom, resumeCredential, info => admission = info, text => failure = text));
        if (epoch != resumeAttemptEpoch || IsReturningToLobby) yield break;

        if (admission is null)
        {
            StayInLobby(failure.Length > 0 ? failure : "Could not resume this match.");
            yield break;
        }
        admission.resume = true;
        try { Connect(admission); }
        catch (InvalidOperationException) { StayInLobby("The previous connection is still closing. Please retry shortly."); }
        catch (Exception error)
        {
            App.Log.Exception(error);
            StayInLobby("Could not resume this match.");
        }
    }

    void ForgetResume()
    {
        IsResuming = false;
        resumeAttemptEpoch++;
        resumeCredential = resumeRoom = resumeMatch = "";
        ResumeExpiresAtUnixMs = 0;
        resumeGeneration = 0;
    }
}
