/*
 * Measures how a guest's movement works over the network by steering it and sampling until the
 * time is up. StepMotionProof is called each frame: it waits for enough players and a running
 * watch, takes baselines in TryBegin, and then changes direction leg by leg through Turn.
 * Meanwhile ObserveMotionAcknowledgement and TraceRemoteMotion collect samples, which they ignore
 * before the start and after the end. FinishMotionProof sorts them, fills the receipt with
 * percentiles and writes it out.
 */
using System.Globalization;

namespace Pelmora.Village;

/// Walks a guest in a fixed pattern through the real movement channel, and writes down how it went.
public sealed class MotionProbe
{
    const string Passed = "Two networked players moved and observed each other";
    const double LegSeconds = 0.65, WaitLimit = 100;

    readonly QuarnVillage village;
    readonly VillageOnline online;
    readonly string path;
    readonly int quorum;
    readonly double target;
    readonly MotionProof receipt = new();
    readonly List<float> frames = [], acks = [], errors = [], deliveries = [], rtts = [], residence = [], queues = [], inflight = [], playout = [];
    readonly Dictionary<int, Vector2> remoteOrigins = [];
    readonly HashSet<int> remoteMoved = [];
    bool done, askedStart;
    /// <summary>
    /// Below 0 means not yet; began also decides whether samples are taken.
    /// </summary>
    double waitAt = -1, began = -1, firstInput = -1;
    Vector2 last, axis;
    /// <summary>
    /// Counters as they stood at the start, to be subtracted at the end so that the waiting time is
    /// left out.
    /// </summary>
    int inputsAt, bytesIn, bytesOut, lastAck, leg = -1;

    MotionProbe(QuarnVillage village, VillageOnline online, string path)
    {
        (this.village, this.online, this.path) = (village, online, path);
        // Counts this guest as well: a quorum of 2 asks for one other player who has moved.
        quorum = Option("--quarn-motion-quorum", 2, 2, 8);
        target = Option("--quarn-motion-seconds", 14, 4, 240);
    }

    double Now => village.App.Clock.RealTime;
    NetMovement Movement => online.Movement;

    /// None unless the command line asks for it.
    public static MotionProbe? For(QuarnVillage village, VillageOnline online) =>
        village.App.Arguments.Value("--quarn-motion-proof") is { Length: > 0 } path ? new(village, online, path) : null;

    /// <summary>
    /// A missing or unreadable value gives the usual one, and the result is kept within bounds: a
    /// quorum of 1 becomes 2, and 12 becomes 8.
    /// </summary>
    int Option(string name, int usual, int least, int most) =>
        Math.Clamp(int.TryParse(village.App.Arguments.Value(name), NumberStyles.Integer, CultureInfo.InvariantCulture, out var number) ? number : usual, least, most);

    /// One frame of the guest, before it walks.
    public void StepMotionProof(QuarnNetSession session, bool spawned)
    {
        if (done) return;
        var (now, feet) = (Now, village.Cast.Acting.feet);
        if (waitAt < 0) waitAt = now;
        if (began < 0)
        {
            // Tested before the start conditions, so the wait ends even if the players never come.
            if (now - waitAt > WaitLimit) FinishMotionProof("Timed out waiting for two players and a running watch", now);
            else if (spawned && session.Peers.Count >= quorum) TryBegin(session, now, feet);
            return;
        }
        receipt.frames++;
        frames.Add((float)(village.App.Clock.Delta * 1000));
        // The straight way between two frames, added up over the run.
        var moved = Vector2.Distance(last, feet);
        receipt.travelledPixels += moved;
        last = feet;
        // 0 stands for not measured yet, so only the first real movement after the first input is
        // taken.
        if (receipt.inputToFirstMotionMs == 0 && firstInput >= 0 && moved > 0.01f) receipt.inputToFirstMotionMs = (float)((now - firstInput) * 1000);
        // The leg follows from the time and not from a count of frames: 1.4 seconds divided by
        // 0.65 is 2.15, hence leg 2.
        if ((int)((now - began) / LegSeconds) is var next && next != leg) Turn(next, feet, now);
        if (now - began < target) return;
        // Time alone does not pass the proof: it takes own travel, more than 30 fresh
        // acknowledgements and enough other players seen moving.
        var whole = receipt.travelledPixels > 20 && acks.Count > 30 && remoteMoved.Count >= quorum - 1;
        FinishMotionProof(whole ? Passed : "Movement or peer observation was incomplete", now);
    }

    void TryBegin(QuarnNetSession session, double now, Vector2 feet)
    {
        if (!village.Watch.WatchRunning)
        {
            // Only the owner asks for the watch, and only once; the others set the flag without
            // sending.
            if (!askedStart && session.LocalPeer == session.OwnerPeer) online.NetSendCommand(NetStart, []);
            askedStart = true;
            return;
        }
        var stats = Movement.OnlineMotionStats;
        // The baselines wait until three inputs are acknowledged, so that the channel is known to
        // work in both directions.
        if (stats.acknowledged < 3) return;
        (began, last, inputsAt, bytesIn, bytesOut, lastAck) = (now, feet, Movement.Inputs, stats.receivedBytes, stats.sentBytes, stats.acknowledged);
        receipt.peer = session.LocalPeer;
    }

    void Turn(int next, Vector2 feet, double now)
    {
        leg = next;
        // Four legs make a round: walk out, stand, walk back, stand. The axis is chosen anew at
        // the start of a round and reversed on its third leg, so leg 6 walks back along the way of
        // leg 4.
        axis = (leg % 4) switch { 0 => FreeWay(feet), 2 => -axis, _ => axis };
        Movement.NetTestDirection = leg % 2 == 0 ? axis : Vector2.Zero;
        if (firstInput < 0) firstInput = now;
    }

    /// The side to which one gets farthest.
    Vector2 FreeWay(Vector2 feet)
    {
        // Even and odd peer numbers try different axes first.
        var way = receipt.peer % 2 == 0 ? Vector2.UnitY : Vector2.UnitX;
        // Called on legs 0, 4, 8 and so on; the bit is set on 4 and 12, so every second round
        // begins with a quarter turn.
        if ((leg & 4) != 0) way = new(-way.Y, way.X);
        // Starting at -1 lets the first way win even when it is blocked at once, and the small
        // margin keeps the earlier way when two are equally long.
        var (best, farthest) = (way, -1f);
        for (var turn = 0; turn < 4; turn++, way = new(-way.Y, way.X))
            if (Vector2.Distance(feet, village.Ground.WalkOnPaths(feet, way * 42)) is var distance && distance > farthest + 0.001f) (best, farthest) = (way, distance);
        return best;
    }

    /// After each state packet.
    public void ObserveMotionAcknowledgement(in QuarnMotionStats stats, ulong roundTrip)
    {
        if (began < 0 || done) return;
        // The gap between arrivals counts for each packet, while the samples below need an
        // acknowledgement that is new.
        if (stats.lastArrivalMilliseconds > 0) deliveries.Add(stats.lastArrivalMilliseconds);
        if (stats.acknowledged <= lastAck) return;
        lastAck = stats.acknowledged;
        acks.Add(stats.ackMilliseconds);
        errors.Add(stats.lastErrorPixels);
        if (roundTrip > 0) rtts.Add(roundTrip);
        // A residence of 0 is a real sample and only a negative one is left out, unlike the round
        // trip, where 0 is skipped.
        if (stats.serverInputResidenceMs >= 0) residence.Add(stats.serverInputResidenceMs);
        queues.Add(stats.queuedInputs);
        inflight.Add(stats.unacknowledged);
        playout.Add(stats.remotePlayoutDelayMs);
    }

    public void TraceRemoteMotion(in QuarnMotion.Pose pose)
    {
        if (began < 0 || done || !online.Seats.NetIsHuman(online.Seats.NetResident(pose.id))) return;
        // The first place seen is kept for good. Moved means more than 3 away from it, as 9 is the
        // square, so trembling on the spot does not count.
        if (!remoteOrigins.TryGetValue(pose.id, out var origin)) remoteOrigins[pose.id] = pose.at;
        else if (Vector2.DistanceSquared(origin, pose.at) > 9) remoteMoved.Add(pose.id);
    }

    void FinishMotionProof(string status, double now)
    {
        done = true;
        // Null takes the test direction away, whereas Zero is used on the standing legs.
        Movement.NetTestDirection = null;
        var (stats, r) = (Movement.OnlineMotionStats, receipt);
        (r.status, r.passed, r.seconds) = (status, status == Passed, began < 0 ? 0 : now - began);
        (r.localResident, r.roomPeers, r.inputAcks, r.snapshots, r.otherMovingPlayers) = (stats.localResidentId, online.Peers.Count, acks.Count, deliveries.Count, remoteMoved.Count);
        // A run that timed out while waiting has no baseline, so its steps are given as 0.
        r.steps = began < 0 ? 0 : Movement.Inputs - inputsAt;
        // Percentiles pick by position, so every list must be sorted first; their order in time is
        // lost here, when no more samples are taken.
        foreach (var list in (List<float>[])[frames, acks, errors, deliveries, rtts, residence, queues, inflight, playout]) list.Sort();
        (r.displayFrameP50Ms, r.displayFrameP95Ms, r.displayFrameP99Ms) = Three(frames);
        (r.inputAckP50Ms, r.inputAckP95Ms, r.inputAckP99Ms) = Three(acks);
        (r.snapshotGapP50Ms, r.snapshotGapP95Ms, r.snapshotGapP99Ms) = Three(deliveries);
        (r.correctionP50Px, r.correctionP95Px, r.correctionP99Px) = Three(errors);
        r.correctionMaxPx = MotionPercentile(errors, 1);
        (r.transportRttP50Ms, r.transportRttP95Ms, _) = Three(rtts);
        (r.serverInputResidenceP50Ms, r.serverInputResidenceP95Ms, _) = Three(residence);
        (r.serverQueueP50Ticks, r.serverQueueP95Ticks, _) = Three(queues);
        r.clientUnacknowledgedP50Ticks = MotionPercentile(inflight, 0.5);
        (r.remotePlayoutP50Ms, r.remotePlayoutP95Ms, _) = Three(playout);
        // Keeps the rates from dividing by zero when the run never began.
        var seconds = (float)Math.Max(0.01, r.seconds);
        (r.inputBytesPerSec, r.snapshotBytesPerSec) = ((stats.sentBytes - bytesOut) / seconds, (stats.receivedBytes - bytesIn) / seconds);
        var file = Path.GetFullPath(path);
        Files.Replace(file, Json.Write(r, indented: true));
        village.App.Log.Message($"[Quarn motion] {status}; receipt {file}");
        if (village.App.Arguments.Has("--quarn-proof-quit")) village.App.Quit(r.passed ? 0 : 1);
    }

    static (float, float, float) Three(List<float> sorted) => (MotionPercentile(sorted, 0.5), MotionPercentile(sorted, 0.95), MotionPercentile(sorted, 0.99));

    /// Nearest rank.
    public static float MotionPercentile(List<float> sorted, double share) =>
        sorted.Count == 0 ? 0 : sorted[Math.Clamp((int)Math.Ceiling(sorted.Count * share) - 1, 0, sorted.Count - 1)];
}
