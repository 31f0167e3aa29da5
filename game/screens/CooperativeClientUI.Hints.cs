using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

partial class CooperativeClientUI
{
    /// What this player can do next for the calibration, for people who see it for the first time.
    string NextStep()
    {
        var task = owner.TaskState;
        return owner.Progress.Status switch
        {
            _ when owner.Peers.Peers.Count < 2 => "It takes two. Somebody can join with the room's code.",
            CalibrationStatus.AwaitingDiagnostic when IsCoordinator => "Inspect the diagnostic where you started.",
            CalibrationStatus.AwaitingDiagnostic when IsTechnician => $"Go south to the Calibration Console. {owner.DisplayName(task.CoordinatorHobrinId)} will send you a code.",
            CalibrationStatus.AwaitingAuthorization when IsCoordinator => $"{owner.DisplayName(task.TechnicianHobrinId)} needs your code in a private message, and enters it in engineering.",
            CalibrationStatus.AwaitingAuthorization when IsTechnician => $"Enter {owner.DisplayName(task.CoordinatorHobrinId)}'s code at the Calibration Console in engineering.",
            CalibrationStatus.AwaitingDiagnostic or CalibrationStatus.AwaitingAuthorization => "Two of the crew are at it.",
            CalibrationStatus.Completed => "Done! Anybody can start the next one at the Diagnostic Terminal.",
            _ => "Start it with somebody at the Diagnostic Terminal.",
        };
    }
}
