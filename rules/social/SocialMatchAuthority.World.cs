using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// The authored station: its terminals and the tasks that are worked there.
public sealed partial class SocialMatchAuthority
{
    const int MaxTerminals = 16, MinTasks = 3, MaxTasks = 5;
    const double WidestTerminal = 5;
    const string TaskKind = "task", MeetingKind = "meeting", LifeSupportKind = "life-support";

    // Both in the order of their ids.
    Terminal[] terminals = [];
    TaskDefinition[] tasks = [];

    public sealed record Terminal
    {
        public string Id { get; init; } = "";
        public string Room { get; init; } = "";
        public string Kind { get; init; } = "";
        public double X { get; init; }
        public double Y { get; init; }
        public double ApproachX { get; init; }
        public double ApproachY { get; init; }
        public double Radius { get; init; }
        public bool Available { get; init; } = true;
    }

    public sealed record TaskDefinition
    {
        public string Id { get; init; } = "";
        public string TerminalId { get; init; } = "";
        public SocialTaskMechanic Mechanic { get; init; } = SocialTaskMechanic.MaintenanceHold;
    }

    /// Once roles are dealt, terminals may still move or fail, but what there is to do stays.
    public void SetWorld(IEnumerable<Terminal> worldTerminals, IEnumerable<TaskDefinition> tasks)
    {
        ArgumentNullException.ThrowIfNull(worldTerminals);
        ArgumentNullException.ThrowIfNull(tasks);
        var newTerminals = worldTerminals.Take(MaxTerminals + 1).ToArray();
        var newTasks = tasks.Take(MaxTasks + 1).ToArray();
        if (!IsWorld(newTerminals, newTasks)) throw new ArgumentException("Expected bounded authored social terminals and tasks.");
        if (newTasks.Length * (config.MinPlayers - config.ImpostorCount) < config.TaskThreshold)
            throw new ArgumentException("Task threshold exceeds the minimum admitted Crew assignment capacity.");
        Array.Sort(newTerminals, static (a, b) => string.CompareOrdinal(a.Id, b.Id));
        Array.Sort(newTasks, static (a, b) => string.CompareOrdinal(a.Id, b.Id));
        if (Started && !(newTerminals.Select(each => each.Id).SequenceEqual(terminals.Select(each => each.Id)) && newTasks.SequenceEqual(this.tasks)))
            throw new InvalidOperationException("Social world identities are immutable after assignment.");
        (terminals, this.tasks) = (newTerminals, newTasks);
    }

    static bool IsWorld(Terminal[] terminals, TaskDefinition[] tasks) =>
        terminals.Length <= MaxTerminals && Array.TrueForAll(terminals, IsTerminalSound)
        && terminals.DistinctBy(each => each.Id).Count() == terminals.Length
        && terminals.Count(each => each.Kind == MeetingKind) == 1 && terminals.Count(each => each.Kind == LifeSupportKind) == 1
        && tasks.Length is >= MinTasks and <= MaxTasks
        && Array.TrueForAll(tasks, task => task is not null && IsIdentifier(task.Id)
            && task.Mechanic is SocialTaskMechanic.MaintenanceHold or SocialTaskMechanic.CircuitCalibration or SocialTaskMechanic.SensorObservation
            && Array.Exists(terminals, each => each.Id == task.TerminalId && each.Kind == TaskKind))
        && tasks.DistinctBy(each => each.Id).Count() == tasks.Length;

    static bool IsTerminalSound(Terminal terminal) =>
        terminal is not null && IsIdentifier(terminal.Id) && IsIdentifier(terminal.Room)
        && terminal.Kind is TaskKind or MeetingKind or LifeSupportKind
        && IsCoordinate(terminal.X) && IsCoordinate(terminal.Y) && IsCoordinate(terminal.ApproachX) && IsCoordinate(terminal.ApproachY)
        && terminal.Radius is >= 0 and <= WidestTerminal;
}
