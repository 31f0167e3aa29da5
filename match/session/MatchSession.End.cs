using Pelmora.Engine;

namespace Pelmora.Match;

/// How a match server ends by itself: when its players have gone for good, or nobody ever came.
partial class MatchSession
{
    const double NobodyCameSeconds = 600;
    const double EverybodyLeftSeconds = 60;
    const double AfterGraceSeconds = 30;

    Routine? heartbeats;
    double readyAt;
    double? emptySince;
    bool hadPlayers, finishing;

    /// Tells the platform, then ends the process with code 0.
    public IEnumerator<IWait> FinishMatch()
    {
        if (!network.IsServer || finishing) yield break;
        finishing = true;
        if (heartbeats is not null) yield return heartbeats;
        yield return StartRoutine(Callback("finished", "{}", _ => { }));
        SendEverybodyHome("The expedition has ended.");
        App.Quit((int)Exit.Finished);
    }

    void SendEverybodyHome(string reason)
    {
        foreach (var client in network.ConnectedClientIds.ToArray()) network.Disconnect(client, reason);
        network.Shutdown();
    }

    /// Asked between two heartbeats. Spectators don't keep a match alive, except to see the end of a decided one.
    bool Deserted()
    {
        var now = App.Clock.RealTime;
        if (approvals.Count > 0)
        {
            emptySince = null;
            return false;
        }
        if (SocialRules is { GameOver: true } && broadcastObservers.Active.Count == 0 && !HoldsPlaces()) return true;
        if (!hadPlayers) return now - readyAt >= NobodyCameSeconds;
        emptySince ??= now;
        return now - emptySince >= Math.Max(EverybodyLeftSeconds, graceMs / 1000.0 + AfterGraceSeconds);
    }

    bool HoldsPlaces() => resumeRegistry?.Bindings.Any(binding => binding.ActiveAt(App.MatchTime)) ?? false;
}
