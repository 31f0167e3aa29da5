/*
 * Holds the station's terminals and tasks and decides which worlds are acceptable. SetWorld is the
 * way in: it copies the input, checks it with IsWorld, sorts it and then replaces both arrays
 * together, so a rejected world leaves the former one in place. The other methods are its checks,
 * apart from FindTerminal, which the work and view code also uses to get from a task to its
 * terminal.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Rules.Social;

// The authored station: its terminals and the tasks that are worked there.
public sealed partial class SocialMatchAuthority
{
    /// <summary>
    /// The task bounds also enter the capacity check in SetWorld, where each crew member can do
    /// each task once.
    /// </summary>
    const int MaxTerminals = 16, MinTasks = 3, MaxTasks = 5;
    const double WidestTerminal = 5;

    /// What a terminal can be.
    public const string TaskKind = "task", MeetingKind = "meeting", LifeSupportKind = "life-support";

    // Both in the order of their ids.
    Terminal[] terminals = [];
    /// <summary>
    /// The order lets SetWorld compare an old and a new world position by position.
    /// </summary>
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
        /// <summary>
        /// Zero means no radius of its own; Reach then uses the configured one.
        /// </summary>
        public double Radius { get; init; }
        /// <summary>
        /// A failed terminal is kept with false rather than left out, since its id must remain once
        /// the match has started.
        /// </summary>
        public bool Available { get; init; } = true;
    }

    /// <summary>
    /// Being a record, it compares by value, which the SequenceEqual in SetWorld relies on.
    /// </summary>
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
        // Reading one more than allowed is enough to notice an excess, and bounds the work on an
        // endless sequence: a 17th terminal is read and makes IsWorld fail.
        var newTerminals = worldTerminals.Take(MaxTerminals + 1).ToArray();
        var newTasks = tasks.Take(MaxTasks + 1).ToArray();
        if (!IsWorld(newTerminals, newTasks)) throw new ArgumentException("Expected bounded authored social terminals and tasks.");
        // The smallest crew must be able to reach the threshold: 3 tasks with 5 players and 1
        // impostor give 12 completions, so a threshold of 13 is refused.
        if (newTasks.Length * (config.MinPlayers - config.ImpostorCount) < config.TaskThreshold)
            throw new ArgumentException("Task threshold exceeds the minimum admitted Crew assignment capacity.");
        // Sorting comes after IsWorld, which has ruled out null entries, and before the comparison
        // below, so the order of the input does not matter.
        Array.Sort(newTerminals, static (a, b) => string.CompareOrdinal(a.Id, b.Id));
        Array.Sort(newTasks, static (a, b) => string.CompareOrdinal(a.Id, b.Id));
        // Tasks must match in every field, terminals only in their ids, so position, room, radius
        // and availability may still change.
        if (Started && !(newTasks.AsSpan().SequenceEqual(this.tasks) && HaveSameIds(newTerminals, terminals)))
            throw new InvalidOperationException("Social world identities are immutable after assignment.");
        (terminals, this.tasks) = (newTerminals, newTasks);
    }

    /// <summary>
    /// Tasks may share a terminal, so the smallest world has three: one each for tasks, meeting and
    /// life support.
    /// </summary>
    static bool IsWorld(Terminal[] terminals, TaskDefinition[] tasks)
    {
        if (terminals.Length > MaxTerminals || tasks.Length is < MinTasks or > MaxTasks) return false;
        int meetings = 0, lifeSupports = 0;
        foreach (var terminal in terminals)
        {
            if (!IsSound(terminal)) return false;
            if (terminal.Kind == MeetingKind) meetings++;
            if (terminal.Kind == LifeSupportKind) lifeSupports++;
        }
        // A task must point to a terminal of the task kind; one at the meeting or life support
        // terminal spoils the whole world.
        foreach (var task in tasks)
            if (task is null || !Identifier(task.Id) || !IsMechanic(task.Mechanic)
                || FindTerminal(terminals, task.TerminalId) is not { Kind: TaskKind }) return false;
        return meetings == 1 && lifeSupports == 1 && AreDistinct(terminals, static each => each.Id) && AreDistinct(tasks, static each => each.Id);
    }

    /// <summary>
    /// The null test must come first. A radius that is not a number fails both comparisons and is
    /// refused.
    /// </summary>
    static bool IsSound(Terminal terminal) =>
        terminal is not null && Identifier(terminal.Id) && Identifier(terminal.Room)
        && terminal.Kind is TaskKind or MeetingKind or LifeSupportKind
        && Coordinate(terminal.X) && Coordinate(terminal.Y) && Coordinate(terminal.ApproachX) && Coordinate(terminal.ApproachY)
        && terminal.Radius is >= 0 and <= WidestTerminal;

    /// <summary>
    /// An enum variable can hold numbers that have no name, so the accepted mechanics are listed.
    /// </summary>
    static bool IsMechanic(SocialTaskMechanic mechanic) =>
        mechanic is SocialTaskMechanic.MaintenanceHold or SocialTaskMechanic.CircuitCalibration or SocialTaskMechanic.SensorObservation;

    /// <summary>
    /// Both arrays must already be sorted by id, since only equal positions are compared.
    /// </summary>
    static bool HaveSameIds(Terminal[] some, Terminal[] others)
    {
        if (some.Length != others.Length) return false;
        for (var i = 0; i < some.Length; i++)
            if (some[i].Id != others[i].Id) return false;
        return true;
    }

    /// <summary>
    /// The array is a parameter so that IsWorld can search a world not yet installed. Gives null
    /// for an unknown id.
    /// </summary>
    static Terminal? FindTerminal(Terminal[] terminals, string id)
    {
        foreach (var terminal in terminals)
            if (terminal.Id == id) return terminal;
        return null;
    }
}
