/*
 * Plays the workshop puzzles without a person when a command-line argument names a receipt file,
 * and reports whether they could be solved over the network. VerifyCraftFromClient drives it frame
 * by frame: Work gets the trade, opens the bench and sends the same tool keys a player would,
 * until enough orders are counted; FinishCraftProof writes the receipt. On the authority a second
 * argument makes PrepareCraftProofDoors put each resident at his worksite.
 */
using System.Globalization;
using System.Text;

namespace Pelmora.Village;

/// <summary>
/// The result as it is written to the file. solved is indexed by trade and tells of this peer's own
/// work, while orders follows the order of the worksites.
/// </summary>
public sealed class WorkshopReceipt
{
    public bool passed, bridge;
    public string result = "";
    public int peer;
    public bool[] solved = new bool[6];
    public int[] orders = [];
}

/// A guest that works at the benches by itself: the room's owner at all six, the others at the baker's.
public sealed class CraftProof(QuarnVillage village, VillageOnline online)
{
    const double Limit = 180;

    readonly string? craftReceipt = village.App.Arguments.Value("--quarn-craft-proof");
    readonly bool craftFixture = village.App.Arguments.Has("--quarn-craft-fixture");
    readonly bool[] proofJobs = new bool[6];
    bool craftProved, craftEntered, craftSawHelp, craftClosedHelp;
    int craftProvedCount, proofCraftOrder;
    double craftProofStart = -1, craftProofNext, craftProofTrace;
    CraftHeld held;

    /// The player's own keys do nothing at the bench.
    public bool Works => !string.IsNullOrEmpty(craftReceipt);

    /// <summary>
    /// Real time, so the limit and the pauses don't depend on the village's own clock.
    /// </summary>
    double Now => village.App.Clock.RealTime;
    Benches Benches => village.Benches;
    /// <summary>
    /// Waits for at least one round trip and a quarter second, so that the answer is seen before
    /// the next press: at 300 ms a least pause of 0.35 becomes 0.55.
    /// </summary>
    double Pause(double least) => Math.Max(least, (online.net?.RttMs ?? 0) / 1000.0 + 0.25);

    /// On the room server: everybody stands at the door of his trade.
    public void PrepareCraftProofDoors()
    {
        if (!craftFixture || online.Peers.Count < 2) return;
        foreach (var peer in online.Peers)
            online.WithNetPeer(peer, () =>
            {
                Benches.FindWorksite(Benches.craftTime);
                // Runs inside WithNetPeer, so Acting is the resident of that peer. Without a
                // worksite he stays where he is.
                if (Benches.workTarget is { } site) village.Cast.Acting.feet = site.door;
            });
    }

    public void VerifyCraftFromClient()
    {
        if (!Works || craftProved || online.Peers.Count < 2 || !online.NetGuest) return;
        var (now, me, work) = (Now, village.Cast.Acting, Benches.work);
        // The limit counts from the first frame with a second peer and a received state, not from
        // the program's start.
        if (craftProofStart < 0) craftProofStart = now;
        var owner = online.NetLocalPeer == online.OwnerPeer;
        if (now - craftProofStart > Limit) FinishCraftProof(false, string.Create(CultureInfo.InvariantCulture, $"timeout at trade {me.profession} step {work.stage}"));
        else if (craftProvedCount >= (owner ? 6 : 1))
        {
            // This peer's share is done, but the proof passes only when all six trades show an
            // order and the bridge is mended. Until then it waits for the others, still under the
            // limit.
            if (Benches.bridgeMended && Enumerable.Range(0, 6).All(trade => Orders(trade) > 0)) FinishCraftProof(true, "all professions completed and bridge open on both clients");
        }
        else if (now >= craftProofNext)
        {
            // A short default pace; the steps in Work set a longer one where they wait for an
            // answer.
            craftProofNext = now + 0.1;
            // The owner's count of finished trades is also the number of the next one, so he goes
            // from 0 to 5 in order.
            Work(owner ? craftProvedCount : 1, now);
        }
    }

    int Orders(int trade) => Benches.worksites.Where(site => site.trade == trade).Sum(site => site.orders);

    void Work(int trade, double now)
    {
        var work = Benches.work;
        if (village.Cast.Acting.profession != trade)
        {
            // Each command asks for a change of trade, and is repeated after a pause until the
            // wanted one has come.
            online.NetSendCommand(NetTrade, []);
            craftProofNext = now + Pause(0.4);
            return;
        }
        if (!Benches.CraftOpen) Benches.FindWorksite(Benches.craftTime);
        if (!Benches.CraftOpen && Benches.workTarget is null) return;
        var orders = Orders(trade);
        if (now >= craftProofTrace) Trace(work, trade, orders, now);
        if (!Benches.CraftOpen)
        {
            // Done means that the bench was open before, is closed now, and the orders have risen
            // above the number noted when work began. A bench that closed without an order is
            // begun again.
            if (craftEntered && orders > proofCraftOrder)
            {
                proofJobs[trade] = true;
                craftProvedCount++;
                craftEntered = false;
                held = 0;
                village.App.Log.Message($"QUARN_CRAFT_COMPLETED {trade} by {online.NetLocalPeer}");
            }
            else if (Benches.CraftNear)
            {
                proofCraftOrder = orders;
                online.NetSendCommand(CraftCommand, [(byte)WorkMessage.Begin]);
                craftProofNext = now + Pause(0.35);
            }
            return;
        }
        craftEntered = true;
        // Trade 0 tries the help page first, then pours until 0.06 below the mark: with a mark of
        // 0.70 it lets go at 0.64. Trade 3 follows the stream 0.16 ahead and moves only when the
        // gap exceeds 0.042, so it doesn't tremble around the goal.
        if (trade == 0 && !craftClosedHelp) SeeHelp(work, now);
        else if (trade == 0) Hold(work.measure < work.oilMark - 0.06f ? CraftHeld.Pour : 0);
        else if (trade == 3) Hold((BenchPuzzles.MillStreamAt(work, work.workAge + 0.16) - work.millGate) switch { > 0.042f => CraftHeld.Right, < -0.042f => CraftHeld.Left, _ => 0 });
        else if (Press(work, trade) is not 0 and var button)
        {
            Benches.SendToolKeys(button, 0);
            craftProofNext = now + Pause(0.35);
        }
    }

    void SeeHelp(WorkProgress work, double now)
    {
        // Help toggles the page, so it is sent until the page was seen open and then until it is
        // shut. The closing test uses the sighting from earlier calls, and once it holds nothing
        // more is sent.
        craftClosedHelp = craftSawHelp && !work.workHelp;
        craftSawHelp |= work.workHelp;
        if (craftClosedHelp) return;
        online.NetSendCommand(CraftCommand, [(byte)WorkMessage.Help]);
        craftProofNext = now + Pause(0.5);
    }

    void Hold(CraftHeld wanted)
    {
        // Only a change is sent; a held tool stays held without further messages.
        if (held == wanted) return;
        held = wanted;
        Benches.SendToolKeys(0, held);
    }

    static CraftButtons Press(WorkProgress work, int trade)
    {
        switch (trade)
        {
            case 1:
                // The cells are numbered in rows of three, so a difference of 3 is a step up or
                // down: from 1 to 4 goes down, from 4 to 3 goes left. The bounds keep the first
                // and the last cut inside the arrays.
                var (last, target) = (work.cut[Math.Max(0, work.cutCount - 1)], work.pattern[Math.Min(work.cutCount, 5)]);
                return last == target + 3 ? CraftButtons.Up : target == last + 3 ? CraftButtons.Down : last < target ? CraftButtons.Right : CraftButtons.Left;
            case 2:
                var (inside, wanted) = (work.herbIn[work.choice], work.herbWanted[work.choice]);
                // Takes out what is too much, adds what is missing, and moves to the next herb
                // when the amount is right.
                return wanted < inside ? CraftButtons.Undo : inside < wanted ? CraftButtons.Press : CraftButtons.Right;
            case 4:
                // Holds back until the pattern has been played: for a length of 3 that is 3 * 0.58
                // + 0.25 = 1.99 s after the replay began.
                if (work.workAge - work.replayFrom < work.cutLength * 0.58 + 0.25) return 0;
                return work.pattern[work.stage] switch { 0 => CraftButtons.Left, 2 => CraftButtons.Right, _ => CraftButtons.Down };
            case 5: return work.choice == work.pattern[work.stage] ? CraftButtons.Press : CraftButtons.Right;
            default: return 0;
        }
    }

    void Trace(WorkProgress work, int trade, int orders, double now)
    {
        // At most one progress line in four seconds, however often Work runs.
        craftProofTrace = now + 4;
        village.App.Log.Message(string.Create(CultureInfo.InvariantCulture,
            $"QUARN_CRAFT_PROGRESS peer={online.NetLocalPeer} trade={trade} puzzle={Benches.CraftOpen} near={Benches.CraftNear} stage={work.stage} choice={work.choice} herbs={string.Join(',', work.herbIn)}/{string.Join(',', work.herbWanted)} help={work.workHelp} oil={work.measure:F2}/{work.oilMark:F2} water={work.grist:F2} orders={orders}"));
    }

    void FinishCraftProof(bool passed, string text)
    {
        // Stops further runs of VerifyCraftFromClient, so the receipt is written once. The path
        // can't be null here, because Works was checked on the way.
        craftProved = true;
        var receipt = new WorkshopReceipt { passed = passed, bridge = Benches.bridgeMended, result = text, peer = online.NetLocalPeer, solved = proofJobs, orders = [.. Benches.worksites.Select(site => site.orders)] };
        Files.Replace(Path.GetFullPath(craftReceipt!), Encoding.UTF8.GetBytes(Json.Write(receipt, indented: true)));
        village.App.Log.Message($"QUARN_CRAFT_PROOF {passed} {text}");
    }
}
