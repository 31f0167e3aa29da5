using System.Numerics;
using Google.Protobuf;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// The sheet of what can be done where the character stands, and above it the work in hand.
public sealed partial class SocialClientUI
{
    Element work = null!;
    ScrollView actionList = null!;
    Label? workTime;
    TaskInstrument? instrument;
    SocialOwnTaskWorkObservation? renderedWork;
    bool renderedSettled;
    int? actionSignature;

    /// So long nothing can be pressed that came where the player was pressing something else.
    const long HandsOffMs = 1000;

    /// Until then nothing stands where "Eliminate" or "Repair" was pressed: a second click must not report the body, nor stop the repair.
    long handsOffUntil;

    void BuildActions(Element screens)
    {
        actionSheet = PelmoraUI.Panel("Tasks & nearby actions", "action-sheet nearby", screens);
        work = PelmoraUI.Element("participant", actionSheet);
        work.Style.FlexShrink = 0;
        actionList = new() { Arrows = false };
        actionSheet.Add(actionList);
        (renderedWork, instrument, workTime) = (null, null, null);
    }

    float Distance(float x, float y) => Vector2.Distance(capsule.Bounds.Center, new(x, y));
    bool Near(SocialVisibleInteractable thing) => Distance(thing.X, thing.Y) <= thing.Radius;
    bool Near(SocialVisibleBody body) => Distance(body.X, body.Y) <= owner.State.BodyReportDistance;
    bool Near(SocialVisibleHobrin other) => Distance(other.X, other.Y) <= owner.State.KillDistance;

    /// Whether the sheet has more to offer than a list of what is to be done elsewhere.
    bool SomethingInReach()
    {
        var (bodies, things) = (owner.World.Bodies, owner.World.Interactables);
        for (var i = 0; i < bodies.Count; i++)
            if (Near(bodies[i])) return true;
        for (var i = 0; i < things.Count; i++)
            if (Offers(things[i])) return true;
        if (owner.Own.Alignment != SocialAlignment.Impostor || owner.Own.KillReadyAtUnixMs > Now) return false;
        var others = owner.World.Hobrins;
        for (var i = 0; i < others.Count; i++)
            if (Near(others[i])) return true;
        return false;
    }

    /// Whether the player himself can do something at that terminal now.
    public bool OffersAt(string terminal)
    {
        if (hud is null || vm is not { Phase: SocialPhase.Exploration, Plays: true }) return false;
        var things = owner.World.Interactables;
        for (var i = 0; i < things.Count; i++)
            if (things[i].EntityId == terminal) return Offers(things[i]);
        return false;
    }

    public bool Works => owner.ActiveWorkId.Length > 0;

    bool Offers(SocialVisibleInteractable thing)
    {
        if (!Near(thing)) return false;
        if (thing.Kind == SocialTerminal2D.Meeting) return owner.Own.RemainingMeetings > 0 && SecondsUntil(thing) == 0;
        if (thing.Kind == SocialTerminal2D.LifeSupport) return owner.Emergency.Active == (owner.Own.Alignment == SocialAlignment.Crew) && SecondsUntil(thing) == 0;
        var tasks = owner.Tasks.Tasks;
        for (var i = 0; i < tasks.Count; i++)
            if (!tasks[i].Completed && tasks[i].TerminalEntityId == thing.EntityId) return true;
        return false;
    }

    /// How long the player still has to wait there.
    long SecondsUntil(SocialVisibleInteractable thing) =>
        thing.Kind == SocialTerminal2D.Meeting ? SocialViewModel.Seconds(owner.Own.EmergencyReadyAtUnixMs, Now)
        : thing.Kind == SocialTerminal2D.LifeSupport && owner.Own.Alignment == SocialAlignment.Impostor ? SocialViewModel.Seconds(owner.Own.SabotageReadyAtUnixMs, Now)
        : 0;

    void RenderActions(long now)
    {
        var (world, canKill, handsOff) = (owner.CaptureWorld(), now >= owner.Own.KillReadyAtUnixMs, now < handsOffUntil);
        var signature = SignatureOf(world, canKill, handsOff);
        if (signature == actionSignature) return;
        actionSignature = signature;
        actionList.Refill(() => ListActions(world, canKill, handsOff));
    }

    /// All that the list depends on: what is there, what of it is within reach, and what the character is doing.
    int SignatureOf(SocialVisibleWorldObservation world, bool canKill, bool handsOff)
    {
        var all = new HashCode();
        all.Add(owner.Tasks.ServerRevision);
        all.Add(owner.Own.ServerRevision);
        all.Add(owner.Emergency.ServerRevision);
        all.Add(owner.ActiveWorkId);
        all.Add(canKill);
        all.Add(handsOff);
        for (var i = 0; i < world.Interactables.Count; i++)
        {
            var thing = world.Interactables[i];
            Add(thing.EntityId, Near(thing));
            if (Near(thing)) all.Add(SecondsUntil(thing));
        }
        for (var i = 0; i < world.Bodies.Count; i++) Add(world.Bodies[i].BodyId, Near(world.Bodies[i]));
        for (var i = 0; i < world.Hobrins.Count; i++) Add(world.Hobrins[i].HobrinId, Near(world.Hobrins[i]));
        return all.ToHashCode();

        void Add(string id, bool near)
        {
            all.Add(id);
            all.Add(near);
        }
    }

    void ListActions(SocialVisibleWorldObservation world, bool canKill, bool handsOff)
    {
        var (impostor, alarm) = (owner.Own.Alignment == SocialAlignment.Impostor, owner.Emergency.Active);

        if (Works) Act("Cancel current work", handsOff ? "quiet held" : "quiet", "", () => new SocialCancelWorkCommand { Context = owner.Context(), WorkId = owner.ActiveWorkId }).Enabled = !handsOff;
        foreach (var thing in world.Interactables.Where(Near))
            if (thing.Kind == SocialTerminal2D.Meeting) ListMeeting(thing);
            else if (thing.Kind == SocialTerminal2D.LifeSupport) ListLifeSupport(thing);
        if (alarm && !impostor && !world.Interactables.Any(thing => thing.Kind == SocialTerminal2D.LifeSupport && Near(thing))) ListEmergency();
        foreach (var body in world.Bodies)
            Act("Report body · " + body.VictimDisplayName, handsOff ? "danger held" : "danger", "report " + body.BodyId,
                () => new SocialReportBodyCommand { Context = owner.Context(), BodyId = body.BodyId }).Enabled = Near(body) && !handsOff;
        if (impostor)
            foreach (var other in world.Hobrins)
                Act("Eliminate nearby · " + other.DisplayName, "danger", "eliminate " + other.HobrinId, () =>
                {
                    handsOffUntil = Now + HandsOffMs;
                    return new SocialKillCommand { Context = owner.Context(), TargetHobrinId = other.HobrinId };
                }).Enabled = Near(other) && canKill && !Works;
        // An alarm stands where the time would be read.
        if (impostor && alarm && !canKill && world.Hobrins.Count > 0) Hint(SocialReasons.Feedback("kill_cooldown"));
        if (world.Bodies.Any(body => !Near(body)) || impostor && canKill && world.Hobrins.Any(other => !Near(other))) Hint(SocialReasons.Feedback("out_of_range"));
        if (!Works) ListTasks(world.Interactables.Where(Near).Select(thing => thing.EntityId).ToHashSet());
    }

    void Hint(string text) => PelmoraUI.Text(text, "muted", actionList);

    string Soon(SocialVisibleInteractable thing) => SecondsUntil(thing) is > 0 and var seconds ? $" · {seconds}s" : "";

    void ListMeeting(SocialVisibleInteractable console)
    {
        var used = owner.Own.RemainingMeetings == 0;
        Act("Call meeting · console" + (used ? "" : Soon(console)), "", console.EntityId, () => new SocialCallMeetingCommand { Context = owner.Context() }).Enabled = Offers(console);
        if (used) Hint("You have called your meeting already.");
    }

    void ListLifeSupport(SocialVisibleInteractable console)
    {
        var (broken, alignment) = (owner.Emergency.Active, owner.Own.Alignment);
        if (broken && alignment == SocialAlignment.Crew)
            Act("Repair life support", "primary", "", () =>
            {
                handsOffUntil = Now + HandsOffMs;
                return new SocialRepairEmergencyCommand { Context = owner.Context(), EmergencyId = owner.Emergency.EmergencyId };
            }).Enabled = !Works;
        else if (!broken && alignment == SocialAlignment.Impostor)
            Act("Sabotage life support" + Soon(console), "danger", console.EntityId, () => new SocialSabotageCommand { Context = owner.Context(), TerminalEntityId = console.EntityId })
                .Enabled = !Works && SecondsUntil(console) == 0;
    }

    /// Whoever reads the alarm learns here where it can be ended.
    void ListEmergency()
    {
        var row = PelmoraUI.Element("participant task-row", actionList);
        PelmoraUI.Text("Repair life support · " + RoomName(owner.Emergency.RoomId), "task-name alarming", row);
        PelmoraUI.Text("Go to its console before the time is up.", "muted", row);
    }

    void ListTasks(HashSet<string> nearby)
    {
        var tasks = owner.Tasks.Tasks;
        if (owner.Own.Alignment == SocialAlignment.Impostor)
            Hint("You win when the crew has no majority any more, or when life support fails. Work only makes you look like crew.");
        foreach (var task in tasks.OrderBy(task => !Ready(task)))
        {
            var row = PelmoraUI.Element("participant task-row", actionList);
            PelmoraUI.Text(TaskTitle(task), "task-name", row);
            PelmoraUI.Text(task.Completed ? "✓ Complete" : TaskInstruction(task), "muted", row);
            row.Classes.Set("done", task.Completed);
            if (!Ready(task)) continue;
            var work = PelmoraUI.Button("Work at terminal", () => owner.Submit(new SocialWorkTaskCommand { Context = owner.Context(), TaskId = task.TaskId }), "primary", row);
            work.Name = "work " + task.TaskId;
        }
        if (!tasks.Any(Ready) && tasks.Any(task => !task.Completed)) Hint("Approach a terminal to begin work.");

        bool Ready(SocialTask task) => !task.Completed && nearby.Contains(task.TerminalEntityId);
    }

    /// `name` tells those apart whose texts can be the same.
    Button Act(string text, string classes, string name, Func<IMessage> command)
    {
        var button = PelmoraUI.Button(text, () => owner.Submit(command()), classes, actionList);
        button.Name = name;
        return button;
    }

    void RenderWork(long now)
    {
        var state = owner.TaskWork;
        PelmoraUI.Show(work, state.WorkId.Length > 0);
        var settled = now >= state.NotBeforeUnixMs;
        if (state != renderedWork || settled != renderedSettled)
        {
            (renderedWork, renderedSettled, workTime, instrument) = (state, settled, null, null);
            work.Refill(() => { if (state.WorkId.Length > 0) BuildWork(state, settled); });
        }
        instrument?.SetClock(now);
        if (workTime is not null) workTime.Text = ClockText(state, now);
    }

    static string ClockText(SocialOwnTaskWorkObservation state, long now) =>
        state.Mechanic == SocialTaskMechanic.MaintenanceHold ? $"Remain nearby · {SocialViewModel.Seconds(state.DeadlineUnixMs, now)}s remaining"
        : now < state.NotBeforeUnixMs ? $"Sampling / settling · ready in {SocialViewModel.Seconds(state.NotBeforeUnixMs, now)}s"
        : $"Choose before the timer expires · {SocialViewModel.Seconds(state.DeadlineUnixMs, now)}s";

    void BuildWork(SocialOwnTaskWorkObservation state, bool settled)
    {
        var task = owner.Tasks.Tasks.FirstOrDefault(task => task.TaskId == state.TaskId);
        PelmoraUI.Text(TaskTitle(task), "heading", work);
        work.Add(instrument = new(state, task?.WorkDurationMs ?? 0));
        workTime = PelmoraUI.Text("", "muted", work);
        if (state.Mechanic == SocialTaskMechanic.MaintenanceHold)
        {
            PelmoraUI.Text("Hold position beside the terminal until the gauge fills.", "body", work);
            return;
        }
        if (state.StepCount > 1) PelmoraUI.Text($"Step {state.StepIndex} / {state.StepCount}", "muted", work);
        var circuits = state.Mechanic == SocialTaskMechanic.CircuitCalibration;
        PelmoraUI.Text(circuits ? $"Select the indicated circuit: {state.RequiredChoice}"
            : $"Sensor sample A: {state.SampleA} · B: {(state.SampleBReady ? state.SampleB : "sampling…")}", "body", work);
        var open = settled && (circuits || state.SampleBReady);
        var choices = PelmoraUI.Element("row wrap", work);
        foreach (var choice in circuits ? (SocialTaskChoice[])[SocialTaskChoice.Alpha, SocialTaskChoice.Beta, SocialTaskChoice.Gamma]
            : [SocialTaskChoice.Rising, SocialTaskChoice.Stable, SocialTaskChoice.Falling])
            PelmoraUI.Button(choice.ToString(), () => owner.Submit(new SocialTaskStepCommand
            {
                Context = owner.Context(), WorkId = owner.TaskWork.WorkId, StepRevision = owner.TaskWork.StepRevision, Choice = choice,
            }), "grow", choices).Enabled = open;
        // Each step brings new buttons; between two of them none can be pressed.
        if (open && work.Tree is { ByKey: true }) entered = choices;
    }

    static string TaskTitle(SocialTask? task) => task is null ? "Current station work" : task.Mechanic switch
    {
        SocialTaskMechanic.CircuitCalibration => "Calibrate circuits",
        SocialTaskMechanic.SensorObservation => "Observe sensors",
        _ => "Maintain station",
    } + " · " + RoomName(task.RoomId);

    static string TaskInstruction(SocialTask task) => task.Mechanic switch
    {
        SocialTaskMechanic.SensorObservation => $"Compare two samples {Brief(task.SampleDelayMs)}s apart",
        SocialTaskMechanic.CircuitCalibration => $"{task.StepCount} interlocked circuit selections",
        _ => $"Remain beside the panel for {Brief(task.WorkDurationMs)}s",
    };

    static string Brief(uint milliseconds) => (milliseconds / 1000m).ToString("0.###", System.Globalization.CultureInfo.InvariantCulture);

    static string RoomName(string id) => id switch
    {
        RoomId.MainHall => "Main Hall",
        RoomId.Engineering => "Engineering",
        RoomId.Security => "Security",
        "reactor" => "Reactor",
        RoomId.Storage => "Storage",
        _ => id.Replace('-', ' '),
    };
}
