using Google.Protobuf;
using Hobrin.Protocol.Core.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Local;

// What it sees, what it asks of the match, and what it hears of that.
partial class SocialPlayer
{
    const long Pause = 1000, Patience = 2000;
    const uint Valid = 5000;

    /// These answers only say that the match has gone on.
    static readonly string[] passing = ["phase_changed", "action_expired", "connection_changed", "task_step_not_ready"];

    /// What is of no use before the next phase.
    readonly HashSet<string> refused = [];
    string asked = "", about = "";
    long mayAsk, repairedAt;

    T? See<T>(string capability) where T : class, IMessage, new() =>
        frame.Observations.FirstOrDefault(seen => seen.CapabilityId == capability)?.Payload.Unpack<T>();

    /// One wish at a time, and one a second: everybody has the same small allowance. What stays without an answer is decided anew.
    async Task Ask(string name, string thing, Func<SocialActionContext, IMessage> command)
    {
        if (Now < mayAsk) return;
        (asked, about, mayAsk) = (Guid.NewGuid().ToString("N"), thing, Now + Patience);
        await session.Command("pelmora.social-" + name, command(new()
        {
            MatchId = match.MatchId, PhaseRevision = match.PhaseRevision, ConnectionGeneration = own.ConnectionGeneration,
            CorrelationId = asked, ExpiresAtUnixMs = Now + Valid,
        }), Valid);
    }

    void Note(GameEventEnvelope happened)
    {
        if (happened.Payload.TryUnpack<SocialVisibleAttackEvent>(out var attack)) suspect = attack.AttackerHobrinId;
        if (!happened.Payload.TryUnpack<SocialActionResultEvent>(out var answer)) return;
        if (answer.Action == SocialAction.RepairEmergency) repairedAt = answer is { Accepted: true, Completed: false } ? answer.WorkEndsAtUnixMs : 0;
        if (answer.CorrelationId != asked) return;
        (asked, mayAsk) = ("", mayAsk - Patience + Pause);
        if (!answer.Accepted && !passing.Contains(answer.ReasonCode)) refused.Add(about);
    }
}
