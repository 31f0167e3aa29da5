/*
 * Looks at each audit through the objects that the network has spawned here and that belong to
 * others. CheckSpawned counts private state on them, leftovers of other modes, and hobrins or
 * bodies that stay although the player can't see them. IsKeptHidden remembers since when each id
 * has been out of sight, and Prune then forgets the ids that are no longer spawned.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// What the network keeps on this client.
partial class SocialPrivacyProbe
{
    const double KeptSeconds = 0.75;
    const int MostTracked = 16;

    /// Who is here although out of sight, and since when.
    readonly Dictionary<string, double> badHobrinSight = new(StringComparer.Ordinal), badBodySight = new(StringComparer.Ordinal);
    readonly List<string> currentHobrins = [], currentBodies = [];

    /// <summary>
    /// Audit calls this only with a spawned owner, which the first access below relies on.
    /// </summary>
    void CheckSpawned(double now)
    {
        report.spawnAuditSamples++;
        currentHobrins.Clear();
        currentBodies.Clear();
        foreach (var spawned in Owner!.Object.Network.Spawned)
        {
            if (spawned.IsOwner) continue;
            var about = spawned.SceneObject;
            if (about.Get<NetworkSocialMatch>() is { } channel)
            {
                // Counts samples, not objects: one that stays adds one at every audit.
                report.foreignComponentSamples++;
                if (HoldsSecrets(channel)) report.foreignPrivateComponentSamples++;
                CheckSandbox(about);
                // Without an id there is no key to time it by, but its private state has been
                // checked above all the same.
                if (channel.Self.Length > 0)
                {
                    currentHobrins.Add(channel.Self);
                    if (IsKeptHidden(badHobrinSight, channel.Self, about.Get<CapsuleCollider>()!.Bounds.Center, now)) report.persistentOutOfSightHobrins++;
                }
            }
            if (about.Get<SocialBody>() is { BodyId.Length: > 0 } body)
            {
                currentBodies.Add(body.BodyId);
                if (IsKeptHidden(badBodySight, body.BodyId, new(about.Position.X, about.Position.Y), now)) report.persistentOutOfSightBodies++;
            }
        }
        Prune(badHobrinSight, currentHobrins);
        Prune(badBodySight, currentBodies);
    }

    /// <summary>
    /// Tells whether an id has been out of sight for KeptSeconds without a break. First hidden at
    /// 5.0, it gives false at 5.7 and true at 5.8, and again at each audit until it is seen.
    /// </summary>
    bool IsKeptHidden(Dictionary<string, double> hidden, string id, Vector2 at, double now)
    {
        // When the player is dead, the phase is another or the view is stale, the id is forgotten
        // and its time starts anew.
        var counts = Owner is { Own.Life: SocialLife.Alive, State.Phase: SocialPhase.Exploration } && now - lastOwnWorldAt <= FreshWorldSeconds;
        if (!counts || InSight(at)) hidden.Remove(id);
        else if (hidden.TryGetValue(id, out var since)) return now - since >= KeptSeconds;
        else if (hidden.Count < MostTracked) hidden.Add(id, now);
        else report.probeFailures++;
        return false;
    }

    static void Prune(Dictionary<string, double> hidden, List<string> here)
    {
        // Modern .NET allows removal from a dictionary while its keys are walked; adding here
        // would throw.
        foreach (var id in hidden.Keys)
            if (!here.Contains(id)) hidden.Remove(id);
    }

    /// <summary>
    /// Relies on zero and empty meaning unset: a single filled field is enough.
    /// </summary>
    static bool HoldsSecrets(NetworkSocialMatch channel) =>
        channel.Own.Assigned || channel.Own.Alignment != 0 || channel.Own.Duty != 0 || channel.Own.Life != 0 || channel.Own.HobrinId.Length > 0
        || channel.Tasks.RecipientHobrinId.Length > 0 || channel.Tasks.Tasks.Count > 0
        || channel.TaskWork.RecipientHobrinId.Length > 0 || channel.TaskWork.WorkId.Length > 0
        || channel.Waiting.RecipientHobrinId.Length > 0 || channel.Waiting.Players.Count > 0;

    /// The channels of the other modes rest in a social match.
    void CheckSandbox(SceneObject about)
    {
        // However many fields are filled, an object adds at most one sample here for each mode.
        if (about.Get<NetworkInvestigation>() is { } investigation
            && (investigation.Role.HobrinId.Length > 0 || investigation.Role.Role != 0 || investigation.Roster.Entries.Count > 0
                || investigation.CaptureOwnView() is { Diagnostic: not null } or { Security: not null }
                || investigation.DiagnosticEvidenceCount > 0 || investigation.SecurityEvidenceCount > 0)) report.legacyInvestigationSamples++;
        if (about.Get<NetworkCooperation>() is { } cooperation
            && (cooperation.TaskState.TaskId.Length > 0 || cooperation.PrivateDiagnostic is not null || cooperation.DiagnosticCount > 0)) report.legacyCalibrationSamples++;
    }
}
