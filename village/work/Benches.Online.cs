/*
 * Runs the benches online, with NetCraftFrame as the way in for each frame. The server keeps a
 * Worker for each guest and lends its progress to `work` while a rule runs, so the rules for a
 * single traveller serve here too. Key presses arrive through NetCraftCommand and take effect at
 * once, while StepWorkers moves time on with the keys last reported as held. A guest only sends
 * its keys and lets its display run ahead; it finishes nothing itself.
 */
using Pelmora.Engine.Input;

namespace Pelmora.Village;

public sealed partial class Benches
{
    const double LongestStep = 0.1;

    /// <summary>
    /// The held keys as last sent. They also drive RunAhead, so the display follows what the server
    /// was told.
    /// </summary>
    CraftHeld netLastHeld;
    bool netHadBench;
    int netAudibleNote = -1;

    /// On the server: who works, by seat.
    public readonly Dictionary<int, Worker> netWorkers = [];

    /// <summary>
    /// A worker stays listed after its bench closes, so being listed is not enough.
    /// </summary>
    public bool NetCrafting(int peer) => netWorkers.TryGetValue(peer, out var worker) && worker.progress.bench is not null;
    public void NetReleaseBench(int peer) => netWorkers.Remove(peer);

    /// A new watch begins, or a guest has received one.
    public void NetResetCraft()
    {
        netWorkers.Clear();
        // A fresh object, so the old puzzle and its notice go too.
        work = new();
        ForgetKeys();
        CraftConsumesInput = false;
    }

    /// One frame of all benches online.
    public void NetCraftFrame(double time, double dt, bool allowInput)
    {
        // Set first, because readiness, rests and notices are all measured against it.
        craftTime = time;
        if (village.Online.NetAuthority) StepWorkers(dt);
        else FollowBench(time, dt, allowInput);
    }

    /// What a guest asks for at its bench. Whatever does not fit its state there is left out.
    public void NetCraftCommand(int peer, ReadOnlySpan<byte> payload)
    {
        if (payload.IsEmpty) return;
        var message = (WorkMessage)payload[0];
        // Needed for everything but Close: a guest who may not act can still leave its bench.
        var may = !village.Council.CouncilActive && !village.Watch.WatchFinished && village.Online.NetMayAct(peer);
        if (message == WorkMessage.Begin)
        {
            if (may && !NetCrafting(peer)) OpenBench(peer);
            return;
        }
        if (!netWorkers.TryGetValue(peer, out var worker) || worker.progress.bench is null) return;
        if (message == WorkMessage.Close)
        {
            worker.progress.bench = null;
            worker.held = 0;
        }
        else if (message == WorkMessage.Help && may)
        {
            worker.progress.workHelp = !worker.progress.workHelp;
            // Forgets the held keys, so that nothing goes on pouring or turning when the sheet
            // closes.
            worker.held = 0;
        }
        else if (message == WorkMessage.Controls && may && payload.Length >= 3 && payload[1] < 128 && payload[2] <= 7)
        {
            // Seven buttons fit below 128 and three held keys into 0 to 7; a message with more, or
            // a shorter one, is ignored.
            var pressed = (CraftButtons)payload[1];
            worker.held = (CraftHeld)payload[2];
            // No time passes here. Otherwise a guest who sends more messages would also work
            // faster.
            AtNetBench(peer, worker, () => StepWork(0, pressed, worker.held));
        }
    }

    /// Nobody sits down at a bench where somebody works.
    void OpenBench(int peer)
    {
        if (!netWorkers.TryGetValue(peer, out var worker)) netWorkers[peer] = worker = new();
        AtNetBench(peer, worker, () =>
        {
            // Searches as the guest, whose trade and place decide; AtNetBench puts the former
            // target back afterwards.
            FindWorksite(craftTime);
            if (!CraftNear || !village.Conditions.ResidentCanAct(Who.localResident)) return;
            foreach (var other in netWorkers.Values)
                if (other.progress.bench == workTarget)
                {
                    village.Messages.TellRunes("Верстак уже занят");
                    return;
                }
            worker.held = 0;
            // `work` is the guest's own progress here, so the puzzle opens at its bench.
            BenchPuzzles.BeginWork(work, workTarget!, village.Dice.workRandom);
        });
    }

    void StepWorkers(double dt)
    {
        // A closed bench only loses its entry in the progress, so the dictionary does not change
        // while it is walked through.
        foreach (var (peer, worker) in netWorkers)
        {
            if (worker.progress.bench is not { } bench) continue;
            if (village.Council.CouncilActive || village.Watch.WatchFinished || !village.Online.NetMayAct(peer)) worker.progress.bench = null;
            else StepWorker(peer, worker, bench, dt);
        }
    }

    void StepWorker(int peer, Worker worker, Worksite bench, double dt) => AtNetBench(peer, worker, () =>
    {
        // A frame of half a second counts as a tenth. Presses are 0 because they came with their
        // message. A bench opens within 26 of the door but stays open up to 32.
        if (Human && AtDoor(bench, LeavingReach) && village.Conditions.ResidentCanAct(Who.localResident)) StepWork(Math.Min(dt, LongestStep), 0, worker.held);
        else LeaveBench();
    });

    /// Runs a rule as that guest, at its bench.
    void AtNetBench(int peer, Worker worker, Action task) => village.Online.WithNetPeer(peer, () =>
    {
        // Put back in `finally`, so that even a failing rule can't leave the server working at a
        // guest's bench.
        var (own, target) = (work, workTarget);
        work = worker.progress;
        try { task(); }
        finally { (work, workTarget) = (own, target); }
    });

    /// A guest sends its keys and shows its bench a little ahead of the server's word.
    void FollowBench(double time, double dt, bool allowInput)
    {
        FindWorksite(time);
        village.Belfry.DrawBelfry(time);
        // Read before the keys, so a bench that is open now keeps them for the whole frame.
        CraftConsumesInput = CraftOpen;
        RunAhead(dt);
        var keys = village.App.Input.Keyboard;
        var away = keys is null || village.Council.CouncilActive || village.Online.OnlineMenuOpen;
        if (work.bench is not { } bench)
        {
            ForgetKeys();
            // Only asks. Nothing is opened here, as the server may find the bench taken.
            if (allowInput && !away && AsksForBench(keys!)) Send(WorkMessage.Begin);
            return;
        }
        // The server starts a bench with no keys held. Starting from 0 here too makes a key that
        // is already down count as a change, and it is sent.
        if (!netHadBench) (netHadBench, netLastHeld) = (true, 0);
        if (bench.trade == Trade.BellKeeper && !work.workHelp) HearPeal();
        if (village.Online.WorksByItself) return;
        if (away || !village.App.Focused && !village.App.Batch)
        {
            // Lets go of the keys once; without it the server would pour on while the guest is
            // away.
            if (netLastHeld != 0) SendToolKeys(0, 0);
            return;
        }
        var clicked = ClickedButton();
        if (keys!.Pressed(Key.Escape) || clicked == BenchButton.Close) Send(WorkMessage.Close);
        else if (keys.Pressed(Key.H) || clicked == BenchButton.Help) Send(WorkMessage.Help);
        else
        {
            var (pressed, held) = (ReadCraftButtons(keys), ReadCraftHeld(keys));
            // Sent only on a press or a change, so holding Space for two seconds takes two
            // messages, one down and one up.
            if (pressed != 0 || held != netLastHeld) SendToolKeys(pressed, held);
        }
    }

    /// Whoever pours or turns goes on with it until the server says something else.
    public void RunAhead(double seconds) => BenchPuzzles.AdvanceWorkDisplay(work, seconds, netLastHeld);

    void HearPeal()
    {
        var note = BenchPuzzles.ListeningNote(work);
        // Plays on a change only. The silence between notes is remembered as -1, so a repeated
        // peal is heard from its first note.
        if (note == netAudibleNote) return;
        netAudibleNote = note;
        if (note >= 0) village.Belfry.PlayChime(work.pattern[note]);
    }

    public void SendToolKeys(CraftButtons edges, CraftHeld held)
    {
        netLastHeld = held;
        // Kind, presses, held keys: the order in which NetCraftCommand reads them.
        village.Online.NetSendCommand(CraftCommand, [(byte)WorkMessage.Controls, (byte)edges, (byte)held]);
    }

    void Send(WorkMessage message) => village.Online.NetSendCommand(CraftCommand, [(byte)message]);

    void ForgetKeys() => (netLastHeld, netHadBench, netAudibleNote) = (0, false, -1);
}
