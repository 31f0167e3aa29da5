/*
 * Turns the state of the calibration into short words for the player: a lasting hint, and toasts
 * with sounds for what happens meanwhile. ShowStatus asks NextStep for the hint and calls Announce
 * when the task's status changes. Hear gets the owner's permitted events from Build until
 * OnDisable; it also fills secrets, from which ReceivedCode later takes the technician's code.
 */
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Rules.Station;

namespace Pelmora.Game;

// What goes on, and what this player can do next, for people who see it for the first time.
partial class CooperativeClientUI
{
    const string TakesTwo = "It takes two. Somebody can join with the room's code.";

    bool Alone => owner.Peers.Peers.Count < 2;
    string Again => Alone ? " " + TakesTwo : " Anybody can start the next one at the Diagnostic Terminal.";

    /// <summary>
    /// A running task comes first, so the later cases speak only of one that has ended or not
    /// begun. An ended task is named even to a player who is alone; Again then adds that it takes
    /// two.
    /// </summary>
    string NextStep() => owner.Progress.Status switch
    {
        _ when Running =>
            IsCoordinator ? CoordinatorsStep(owner.DisplayName(owner.TaskState.TechnicianHobrinId))
            : IsTechnician ? TechniciansStep(owner.DisplayName(owner.TaskState.CoordinatorHobrinId))
            : "Two of the crew are at it.",
        CalibrationStatus.Completed => "Done!" + Again,
        CalibrationStatus.Failed => "Failed: three codes were wrong." + Again,
        CalibrationStatus.Expired => "Too late: the code is worth nothing any more." + Again,
        CalibrationStatus.Cancelled => (owner.Progress.ReasonCode == "participant_cancelled" ? "Given up." : "It is over: one of the two has left.") + Again,
        _ when Alone => TakesTwo,
        _ => "A task for two: start it with somebody at the Diagnostic Terminal.",
    };

    /// <summary>
    /// Secret turns null once the code expires, so this can fall back from the later steps to the
    /// first.
    /// </summary>
    string CoordinatorsStep(string technician) =>
        Secret is null ? "Inspect the diagnostic where you started."
        : Sent ? $"{technician} has your code, and enters it in engineering."
        : $"{technician} needs your code in a private message, and enters it in engineering.";

    string TechniciansStep(string coordinator) =>
        ReceivedCode().Length > 0 ? $"Enter {coordinator}'s code at the Calibration Console in engineering."
        : $"Go to the Calibration Console in engineering, to the south. {coordinator} will send you a code.";

    /// Whoever looks elsewhere hears and reads that somebody wants something, and why a wish came to nothing.
    void Hear(IMessage message)
    {
        switch (message)
        {
            case MessageReceivedEvent received when received.SenderHobrinId != Self:
                // The key is sender and task, so a newer code replaces the older one.
                if (received is { Sensitive: true, ChannelId: "direct" } && Ids.In(received.Text).Length > 0) secrets[(received.SenderHobrinId, received.TaskId)] = received;
                PelmoraAudio.PlayUI(PelmoraAudio.Cue.Message);
                if (!chatOpen) PelmoraUI.Toast(owner.LastAction);
                break;
            case CalibrationResultEvent { Accepted: false } result: Explain(result.ReasonCode); break;
            case MessageDeliveryResultEvent { Stage: MessageDeliveryStage.Rejected } result: Explain(result.ReasonCode); break;
        }
    }

    void Explain(string reason)
    {
        // A reason without words of its own stays silent.
        if (owner.Human && SandboxReasons.Feedback(reason) is { Length: > 0 } words) PelmoraUI.Toast(words);
    }

    /// The beginning of a task comes as a surprise to the technician, its end to both.
    void Announce(CalibrationStatus before, CalibrationStatus now)
    {
        // The order matters: the technician is called even though no task ran before. For the
        // coordinator the same change gives no words, and neither does a step within a running
        // task.
        var words = now switch
        {
            CalibrationStatus.AwaitingDiagnostic when IsTechnician => owner.DisplayName(owner.TaskState.CoordinatorHobrinId) + " needs you!",
            _ when !CooperativeAuthority.Runs(before) || owner.TaskActive => "",
            CalibrationStatus.Completed => "Well done!",
            _ => "The calibration has ended.",
        };
        if (words.Length == 0) return;
        PelmoraAudio.PlayUI(now == CalibrationStatus.Completed ? PelmoraAudio.Cue.TaskCompleted : PelmoraAudio.Cue.Message);
        PelmoraUI.Toast(words);
    }
}
