/*
 * Carries the match server's calls to the platform and applies what comes back. Callback posts the
 * operations ready, heartbeat and finished. SendHeartbeats sends the result of BuildHeartbeat and
 * gives the reply to ApplyObserverRevocations, whose answer decides whether that heartbeat counts
 * as a success.
 */
using System.Text;
using Pelmora.Engine;
using Pelmora.Rules.Social;

namespace Pelmora.Match;

/// What the match server tells the platform, and what it is told in return.
partial class MatchSession
{
    const int LongestReply = 16_384;
    const int MostRevocations = 128;
    const double CallSeconds = 5;

    /// <summary>
    /// PrepareResume reads an empty object into it when nothing is configured, and the grace is
    /// then the rules' own default.
    /// </summary>
    sealed class ResumeConfiguration { public long ReconnectGraceMs = new SocialMatchAuthority.Configuration().ReconnectGraceMs; }

    internal sealed class Heartbeat
    {
        public int currentPlayers;
        public string serverState = "";
        public string[] connectedNonces = [];
        public string[] connectedHobrinIds = [];
        public HeartbeatObserver[] connectedObserverSessions = [];
    }

    internal sealed class HeartbeatObserver
    {
        public string broadcastSessionId = "", observerId = "";
        public ulong connectionGeneration;
    }

    /// <summary>
    /// Null when the reply names no list, which is told apart from an empty one: `{}` fails the
    /// heartbeat, an empty list passes.
    /// </summary>
    sealed class HeartbeatReply { public string[]? revokedObserverSessions = null; }

    /// One call of the platform's own interface. Only a final success hands the reply on.
    IEnumerator<IWait> Callback(string operation, string body, Action<bool> completed, Action<string>? replied = null)
    {
        using var call = App.Http.Send(new("POST", $"{internalApi}/internal/game-servers/{MatchId}/{operation}")
        {
            Body = Encoding.UTF8.GetBytes(body),
            Headers = { ["Content-Type"] = "application/json", ["X-Hobrin-Match-Secret"] = Convert.ToBase64String(secret) },
            TimeOut = TimeSpan.FromSeconds(CallSeconds),
        });
        yield return call;
        // A redirect such as 302 counts as a failure too. `completed` hears of either outcome,
        // after `replied`.
        var succeeded = call.Status is >= 200 and < 300;
        if (succeeded) replied?.Invoke(call.Body);
        completed(succeeded);
    }

    internal Heartbeat BuildHeartbeat()
    {
        var now = App.MatchTime;
        // currentPlayers counts held places, the lists only connections. With two players
        // connected and one place still held for a third, it says 3 beside two nonces. serverState
        // goes by approvals, so observers alone leave it at "Ready".
        return new()
        {
            currentPlayers = resumeRegistry?.Bindings.Count(binding => binding.ActiveAt(now)) ?? approvals.Count,
            serverState = approvals.Count > 0 ? "Running" : "Ready",
            connectedNonces = [.. network.ConnectedClientIds.Where(approvals.ContainsKey).Select(client => approvals[client].nonce)],
            connectedHobrinIds = [.. approvals.Values.Select(claims => claims.hobrinId).Where(Ids.Valid)],
            connectedObserverSessions = [.. broadcastObservers.Active.Select(binding => new HeartbeatObserver
            {
                broadcastSessionId = binding.Scope.BroadcastSessionId,
                observerId = binding.Scope.ObserverId,
                connectionGeneration = binding.Scope.ConnectionGeneration,
            })],
        };
    }

    /// A reply that is wrong in one place revokes nothing and counts as a failed heartbeat.
    internal bool ApplyObserverRevocations(string? body)
    {
        if (string.IsNullOrEmpty(body)) return true;
        // The whole reply is checked before the first revocation, so a bad entry at the end can't
        // leave it half applied.
        if (body.Length > LongestReply || !Json.TryRead<HeartbeatReply>(body, out var reply)
            || reply.revokedObserverSessions is not { Length: <= MostRevocations } sessions || !Array.TrueForAll(sessions, Ids.Valid)) return false;
        foreach (var session in sessions)
            foreach (var client in broadcastObservers.Revoke(session))
                if (network.ConnectedClientIds.Contains(client)) network.Disconnect(client, "Observer session ended.");
        return true;
    }
}
