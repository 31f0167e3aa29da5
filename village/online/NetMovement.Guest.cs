/*
 * Runs the guest's side of shared walking. StepGuest turns the keys or the stick into numbered
 * inputs, walks them at once from predictedGround, keeps them in motionHistory and sends them.
 * ReceiveMotionState takes the server's answer: the guest's own row goes to ReconcileMovement,
 * which replays the unanswered inputs, and the other rows go into tracks that StepGuest samples at
 * the time of motionClock. What a replay changes is put into displayCorrection and fades over the
 * next frames. Nothing is stepped until the first own row has called Spawn.
 */
using Pelmora.Engine.Input;
using static Pelmora.Village.QuarnMotion;

namespace Pelmora.Village;

public sealed partial class NetMovement
{
    /// <summary>
    /// FarOff is the longest correction that is still eased away, Fastest its greatest speed in map
    /// units a second, and Hunger the rate at which it decays.
    /// </summary>
    const float FarOff = 64, Fastest = 150, Hunger = 18;

    /// <summary>
    /// A ring: input seq lies at seq % History until the input History numbers later overwrites it,
    /// so a reader must compare seq or know that the gap is shorter.
    /// </summary>
    readonly Input[] motionHistory = new Input[History];
    readonly byte[] motionCommand = new byte[InputHeader + 2 * RecoveryHistory];
    /// <summary>
    /// For each resident, the tick of the last packet that had a row for it; slot 0 is unused.
    /// </summary>
    readonly int[] lastMotionInterest = new int[MaxHobrins + 1];
    Playout motionClock = new();
    QuarnMotionStats stats;
    int clientMotionSeq, clientMotionAck, ownMotionId = -1;
    double lastMotionPacket, lastMotionAckTime;
    bool motionSpawned;

    /// Where the newest own input leads, and how far the figure still is from there.
    Vector2 predictedGround, displayCorrection;

    /// Walks instead of the player.
    public Vector2? NetTestDirection { get; set; }
    public QuarnMotionStats OnlineMotionStats => stats;

    /// The number of the newest own input.
    public int Inputs => clientMotionSeq;

    /// A rule has put the own traveller somewhere else.
    public void Place(Vector2 at)
    {
        // Previous and present place must change together, or the jump would look like a walk
        // between them.
        var me = Me;
        predictedGround = me.previousFeet = me.feet = village.View.cameraFocus = at;
        displayCorrection = default;
        village.View.StopCamera();
    }

    void ForgetPrediction()
    {
        // The predicted place itself can stay, because Spawn sets it before the next step is
        // walked.
        Array.Clear(motionHistory);
        Array.Clear(lastMotionInterest);
        clientMotionSeq = clientMotionAck = 0;
        ownMotionId = -1;
        lastMotionPacket = lastMotionAckTime = 0;
        motionSpawned = false;
        displayCorrection = default;
        motionClock = new();
        stats = default;
    }

    void StepGuest(QuarnNetSession session, double dt, bool acceptLocalKeys)
    {
        var me = Me;
        me.previousFeet = me.feet;
        // Without keys the axis is none, but the steps are still numbered and sent, so the
        // server's answers go on.
        var axis = acceptLocalKeys ? Axis.Of(NetTestDirection ?? ReadNetworkDirection()) : default;
        var speed = online.Seats.NetHobrinSpeed(me.localResident);
        while (motionAccumulator >= Step)
        {
            motionAccumulator -= Step;
            predictedGround = AdvanceMap(predictedGround, axis, speed);
            var seq = ++clientMotionSeq;
            motionHistory[seq % History] = new(seq, axis, predictedGround, speed, Now);
            // After a gap in the answers each packet brings all that may have got lost.
            var repeat = clientMotionAck > 0 && Now - lastMotionAckTime > 0.1 ? Math.Max(Repeat, seq - clientMotionAck) : Repeat;
            var length = WriteInputs(motionCommand, motionHistory, seq, online.netRound, repeat);
            session.SendMove(motionCommand.AsSpan(0, length));
            stats.sentBytes += length;
        }
        // On the way to where the next step ends: a shorter step could come nearer to a wall, and the figure would tremble there.
        var shown = predictedGround + (AdvanceMap(predictedGround, axis, speed) - predictedGround) * ((float)motionAccumulator / Step);
        EaseCorrection(dt);
        if (displayCorrection != Vector2.Zero) shown = village.Ground.WalkOnPaths(shown, displayCorrection);
        me.feet = shown;
        if (!axis.IsNone) me.worldHeading = axis.Direction;
        // Sets the resident's facing, which the next line copies; the order matters.
        DrawMovingResident(me.localResident, ownMotionId, shown, me.worldHeading, dt);
        me.heading = me.localResident.facing;

        var tick = motionClock.At(Now);
        for (var id = 1; id <= MaxHobrins; id++)
        {
            // A resident without a gait has dropped out of the server's packets and is left where
            // it stands.
            if (id == ownMotionId || networkGaits[id] is not { } gait || !gait.track.Sample(tick, out var sample) || online.Seats.NetResident(id) is not { } person) continue;
            person.at = sample.at;
            DrawMovingResident(person, id, sample.at, sample.face, dt);
        }
        (stats.peers, stats.localGround) = (session.Peers.Count, shown);
    }

    void EaseCorrection(double dt)
    {
        var length = displayCorrection.Length();
        if (length == 0) return;
        // At 60 frames a second the decay takes about 26 % a frame, but no more than 2.5 units: a
        // correction of 10 shrinks to 7.5, one of 4 to about 2.96.
        var step = Math.Min((float)(1 - Math.Exp(-Hunger * dt)) * length, Fastest * (float)dt);
        displayCorrection *= Math.Max(0, length - step) / length;
        if (displayCorrection.LengthSquared() < 0.0001f) displayCorrection = default;
    }

    Vector2 ReadNetworkDirection()
    {
        if (village.Touch?.Input.Stick is { } stick && stick != default) return village.View.FromScreen(stick);
        if (village.App.Input.Keyboard is not { } keys) return default;
        var way = new Vector2(Held(Keys.Right, Key.Right) - Held(Keys.Left, Key.Left), Held(Keys.Down, Key.Down) - Held(Keys.Up, Key.Up));
        // Normalizing keeps diagonals from being longer than straight ways; a zero vector has to
        // be left out, as it would become NaN.
        return way == Vector2.Zero ? way : village.View.FromScreen(Vector2.Normalize(way));

        int Held(Key one, Key other) => keys.Held(one) || keys.Held(other) ? 1 : 0;
    }

    void ReceiveMotionState(ReadOnlySpan<byte> packet)
    {
        if (motionSession is not { IsAuthority: false } session || !ReadHeader(packet, online.netRound, out var tick, out var ack, out var count)) return;
        var (own, now) = (online.Seats.NetPeerResident(session.LocalPeer), Now);
        // Without a resident of its own the guest couldn't tell its row from the others, so the
        // packet is dropped before the clock hears of it.
        if (own <= 0 || own > MaxHobrins || !motionClock.Receive(tick, now)) return;
        village.ReadClock();
        stats.received++;
        stats.receivedBytes += packet.Length;
        stats.serverTick = tick;
        stats.lastArrivalMilliseconds = lastMotionPacket == 0 ? 0 : (float)((now - lastMotionPacket) * 1000);
        lastMotionPacket = now;
        // The newest input that the server has received less the newest it has answered: 40 and 37
        // make 3 waiting there.
        stats.queuedInputs = Math.Max(0, GetInt(packet, 14) - ack);
        stats.unacknowledged = Math.Max(0, clientMotionSeq - ack);
        // Comes in quarters of a millisecond, so 50 means 12.5 ms; the highest value says that
        // there is no measurement.
        var waited = packet[18] | packet[19] << 8;
        stats.serverInputResidenceMs = waited == ushort.MaxValue ? -1 : waited * 0.25f;
        stats.localResidentId = own;
        stats.remotePlayoutDelayMs = (float)(motionClock.DelayTicks * 1000 / Hz);
        stats.remoteHobrins = 0;
        for (var i = 0; i < count; i++)
        {
            if (!ReadRow(packet, i, tick, out var pose)) continue;
            lastMotionInterest[pose.id] = tick;
            if (pose.id != own)
            {
                Gait(pose.id).track.Push(pose);
                stats.remoteHobrins++;
                probe?.TraceRemoteMotion(pose);
                continue;
            }
            if (!motionSpawned || ownMotionId != own) Spawn(own, pose);
            ReconcileMovement(pose.at, ack, now);
        }
        // Whoever has no row in this packet loses gait and track, so a return later starts a fresh
        // track instead of gliding over from the old place. The own gait is spared.
        for (var id = 1; id <= MaxHobrins; id++)
            if (id != own && lastMotionInterest[id] != tick) networkGaits[id] = null;
        probe?.ObserveMotionAcknowledgement(stats, session.RttMs);
    }

    void Spawn(int own, in Pose pose)
    {
        Place(pose.at);
        (ownMotionId, motionSpawned) = (own, true);
        if (pose.face.LengthSquared() > 0.01f) Me.worldHeading = pose.face;
    }

    /// Walks the inputs again that the server hasn't answered yet, from where it says the traveller was.
    void ReconcileMovement(Vector2 at, int ack, double now)
    {
        // An equal ack passes, since the server may have moved the traveller without a new input.
        if (ack < clientMotionAck || ack > clientMotionSeq) return;
        if (ack > clientMotionAck)
        {
            lastMotionAckTime = now;
            // The slot may hold a later input by now; then there is nothing to measure against.
            if (motionHistory[ack % History] is var answered && answered.seq == ack)
            {
                stats.ackMilliseconds = (float)((now - answered.at) * 1000);
                stats.lastErrorPixels = Vector2.Distance(answered.end, at);
                stats.maxErrorPixels = Math.Max(stats.maxErrorPixels, stats.lastErrorPixels);
            }
        }
        clientMotionAck = stats.acknowledged = ack;
        // The replay below needs each unanswered input still in the ring. With too many, the
        // server's place is taken as it is.
        if (clientMotionSeq - ack >= History)
        {
            (predictedGround, displayCorrection) = (at, default);
            return;
        }
        var speed = online.Seats.NetHobrinSpeed(Me.localResident);
        for (var seq = ack + 1; seq <= clientMotionSeq; seq++)
        {
            ref var input = ref motionHistory[seq % History];
            // Walks at the speed that held when the input was made, but not at all if the
            // traveller can't walk now.
            if (speed > 0 && input.speed > 0) at = AdvanceMap(at, input.axis, input.speed);
            // Kept up to date so that the next answer is measured against the corrected path, not
            // the old one.
            input.end = at;
        }
        // Keeps the figure where it is seen. If the prediction was at 100 and the replay ends at
        // 97, the correction grows by 3 and the figure slides back from 100.
        displayCorrection += predictedGround - at;
        var off = displayCorrection.LengthSquared();
        // The figure jumps at once when the gap is too long, when the traveller can't walk, or
        // when the straight line crosses closed ground, where sliding would show it in a wall.
        if (off > FarOff * FarOff || speed <= 0 || off > 0.01f && !village.Ground.OpenSegment(at, at + displayCorrection)) displayCorrection = default;
        predictedGround = at;
    }

    void DrawMovingResident(Resident person, int id, Vector2 at, Vector2 face, double dt)
    {
        var gait = Gait(id);
        // The first drawing has no earlier place, and a distance from the origin would look like a
        // huge step.
        var step = gait.placed ? Vector2.Distance(gait.previous, at) : 0;
        (gait.previous, gait.placed, gait.moving) = (at, true, step > 0.001f);
        if (face.LengthSquared() > 0.001f) gait.face = face;
        person.facing = VillageView.FacingFire(village.View.ToScreen(gait.face));
        // Where several begin at one place everybody sees himself before the others.
        village.Figures.PoseFigure(person.figure, at, bias: person == village.Cast.Acting.localResident ? 4 : 0);
        if (NetMotionSuppressed(person)) return;
        var wolf = village.Conditions.ResidentIsWolf(person);
        village.Life.Dress(person, wolf ? village.Library[person.role.name == "Vampire" ? "Vampire" : "Werewolf"] : village.Library[Professions[online.Seats.NetHobrinTrade(person)]]);
        // Walking time grows with the distance covered, not with the clock, so the legs slow down
        // with the figure and stop at a wall.
        if (gait.moving) (gait.walk, gait.idle) = (gait.walk + step / (wolf ? TravellerSteps.BeastSpeed : TravellerSteps.HumanSpeed), 0);
        else (gait.walk, gait.idle) = (0, gait.idle + dt);
        // Gait alone would mean the method of this class, hence the longer name.
        var clips = !gait.moving ? Village.Gait.Idle : wolf ? Village.Gait.Run : Village.Gait.Walk;
        if (person.role.Find(clips.Of(person.facing)) is { } motion) village.Figures.SetDrawing(person.figure, motion.At(gait.moving ? gait.walk : gait.idle));
    }
}
