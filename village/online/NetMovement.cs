/*
 * Moves residents in fixed steps, on the server from the guests' inputs and on a guest by
 * prediction. NetStepMovement is called each frame: it attaches to the active session, adds the
 * frame's time to motionAccumulator and spends it in pieces of Step. On the server each piece runs
 * SimulateMotionTick, and the last one of a frame also gathers the poses and publishes them. On a
 * guest StepGuest does the spending. Session events fill the inboxes and the guest's tracks in
 * between, and NetStopMovement takes all of it down again.
 */
using static Pelmora.Village.QuarnMotion;

namespace Pelmora.Village;

/// Walking together: the room server moves everybody from their inputs, thirty times a second; a guest walks ahead of the
/// answer with the very same steps, and shows the others a little late.
public sealed partial class NetMovement(QuarnVillage village, VillageOnline online)
{
    /// <summary>
    /// After a long stall the rest of the time is dropped, so that catching up can't make the next
    /// frame long as well.
    /// </summary>
    const double LongestFrame = 0.2;
    const float Moved = 0.01f;

    /// <summary>
    /// Indexed by peer, while networkGaits goes by resident id. The two numbers may differ;
    /// NetPeerResident leads from one to the other.
    /// </summary>
    readonly Inbox?[] motionInbox = new Inbox?[MaxHobrins + 1];
    readonly NetGait?[] networkGaits = new NetGait?[MaxHobrins + 1];
    readonly Axis[] motionSteps = new Axis[MaxStepsPerTick];
    readonly Pose[] authorityPoses = new Pose[MaxHobrins];
    readonly byte[] motionFrame = new byte[Header + Row * MaxHobrins];
    QuarnNetSession? motionSession;
    double motionAccumulator;
    int serverMotionTick;
    GameProof? proof;
    MotionProbe? probe;

    Traveller Me => village.Cast.Acting;
    double Now => village.App.Clock.RealTime;

    /// How often the room server has moved everybody.
    public int Steps => serverMotionTick;

    /// The way somebody faces who has walked here; none before.
    public Vector2? FaceOf(int id) => Known(id) is { placed: true } gait && gait.face != Vector2.Zero ? gait.face : null;

    public bool Knows(int id) => Known(id) is not null;

    /// A resident that was put somewhere starts its gait anew.
    public void ForgetGait(int id)
    {
        if (id is >= 1 and <= MaxHobrins) networkGaits[id] = null;
    }

    public bool NetResidentMoving(Resident person) => Known(online.Seats.NetResidentId(person)) is { moving: true };

    /// <summary>
    /// A guest leaves everybody's pose to this channel, the server just those of human players; the
    /// others there are moved by their own rules.
    /// </summary>
    public bool NetOwnsResidentPose(Resident person) =>
        motionSession is not null && (online.NetGuest || online.Seats.NetIsHuman(person)) && !NetMotionSuppressed(person);

    /// Other rules show this body; the channel only puts it in its place.
    bool NetMotionSuppressed(Resident person)
    {
        if (!person.figure.Enabled || village.Conditions.ResidentFallen(person) || village.Conditions.IsIncapacitated(person) || village.Conditions.IsBatFlying(person)) return true;
        // An action holds the body until its length has run out: one of 0.6 begun at 10 does so
        // until 10.6.
        return village.Cast.TravellerOf(person) is { } who && (who.ChangingShape || who.action is { } action && village.Clock.Now - who.actionStart < action.length);
    }

    public void NetStepMovement(double dt, bool acceptLocalKeys)
    {
        AttachMovement(QuarnNetSession.Active);
        if (motionSession is not { } session) return;
        proof?.RunGameProof();
        motionAccumulator += Math.Clamp(dt, 0, LongestFrame);
        if (!session.IsAuthority)
        {
            probe?.StepMotionProof(session, motionSpawned);
            // Time that passes before the guest has a place is thrown away, or it would all be
            // walked at once on arrival.
            if (session.IsClientReady && motionSpawned) StepGuest(session, dt, acceptLocalKeys);
            else motionAccumulator = 0;
            return;
        }
        while (motionAccumulator >= Step)
        {
            motionAccumulator -= Step;
            // True for the frame's last step alone. With time for two and a half steps, two are
            // simulated, the second is sent, and half a step is kept for the next frame.
            SimulateMotionTick(session, publish: motionAccumulator < Step);
        }
    }

    public void NetStopMovement()
    {
        if (motionSession is { } session)
        {
            // Must come before motionSession is cleared, as the handlers would otherwise stay on
            // the old session.
            session.MoveInput -= ReceiveMotionInput;
            session.MoveState -= ReceiveMotionState;
            session.PeerLeft -= ForgetMotionPeer;
            proof?.DetachGameProof();
        }
        motionSession = null;
        Array.Clear(motionInbox);
        Array.Clear(networkGaits);
        motionAccumulator = 0;
        serverMotionTick = 0;
        ForgetPrediction();
    }

    public void ForgetMotionPeer(int peer)
    {
        if (peer is >= 1 and <= MaxHobrins) motionInbox[peer] = null;
    }

    void AttachMovement(QuarnNetSession? session)
    {
        if (session == motionSession) return;
        // Also clears ticks, gaits and prediction, whose numbers mean nothing in another session.
        // A null session ends here, with everything stopped.
        NetStopMovement();
        motionSession = session;
        if (session is null) return;
        session.MoveInput += ReceiveMotionInput;
        session.MoveState += ReceiveMotionState;
        session.PeerLeft += ForgetMotionPeer;
        proof ??= GameProof.For(village, online, session);
        proof?.AttachGameProof(session);
        if (!session.IsAuthority) probe ??= MotionProbe.For(village, online);
    }

    void ReceiveMotionInput(int peer, ReadOnlySpan<byte> data)
    {
        if (motionSession is not { IsAuthority: true } || peer is < 1 or > MaxHobrins || online.Seats.NetPeerResident(peer) <= 0) return;
        var inbox = motionInbox[peer] ?? new();
        // A new inbox is kept only once it has accepted a packet, so a peer that sends nothing
        // usable doesn't get one.
        if (inbox.Offer(data, online.netRound, Now)) motionInbox[peer] = inbox;
    }

    void SimulateMotionTick(QuarnNetSession session, bool publish)
    {
        serverMotionTick++;
        var seats = online.Seats;
        for (var i = 0; i < session.Peers.Count; i++)
        {
            var peer = session.Peers[i];
            var id = seats.NetPeerResident(peer);
            if (id is < 1 or > MaxHobrins || seats.NetResident(id) is not { } person) continue;
            var speed = seats.NetHobrinSpeed(person);
            // Fills the shared motionSteps anew for this peer and says how many entries count; the
            // rest may be left from another. Without an inbox the resident stands still.
            var count = motionInbox[peer]?.ReadTick(motionSteps, speed, Now) ?? 0;
            var (gait, before) = (Gait(id), person.at);
            for (var step = 0; step < count; step++)
            {
                person.at = AdvanceMap(person.at, motionSteps[step], speed);
                if (!motionSteps[step].IsNone) gait.face = motionSteps[step].Direction;
            }
            // Judged by the ground covered in the whole tick, so somebody who pushes against a
            // wall doesn't count as moving.
            gait.moving = Vector2.DistanceSquared(before, person.at) > Moved * Moved;
            person.facing = VillageView.FacingFire(village.View.ToScreen(gait.face));
            if (village.Cast.TravellerOf(person) is not { } who) continue;
            who.previousFeet = before;
            (who.worldHeading, who.heading) = (gait.face, person.facing);
        }
        if (publish && session.Peers.Count > 0) Publish(session, GatherPoses());
    }

    /// <summary>
    /// Up on the screen is negative Y. Any other word than the three named gives the way to the
    /// right.
    /// </summary>
    static Vector2 OnScreen(string facing) => facing switch { "North" => -Vector2.UnitY, "South" => Vector2.UnitY, "West" => -Vector2.UnitX, _ => Vector2.UnitX };

    /// <summary>
    /// Brings the gaits up to date and fills authorityPoses from the front, with ids one above the
    /// index in the list of residents. Human players got face and movement from their inputs in the
    /// tick; for the others both are worked out here from the way since the last gathering.
    /// </summary>
    int GatherPoses()
    {
        var (residents, gathered) = (village.Cast.residents, 0);
        for (var id = 1; id <= residents.Count && gathered < MaxHobrins; id++)
        {
            var (person, gait) = (residents[id - 1], Gait(id));
            if (!online.Seats.NetIsHuman(person))
            {
                var way = person.at - gait.previous;
                gait.moving = gait.placed && way.LengthSquared() > Moved * Moved;
                // The hunter looks where it hunts, even while it stands or steps aside.
                if (person == village.Cast.watchHunter && village.Hunter.hunterDirection is var hunts && hunts.LengthSquared() > 0.001f) gait.face = Vector2.Normalize(hunts);
                else if (gait.moving) gait.face = Vector2.Normalize(way);
                else if (!gait.placed) gait.face = village.View.FromScreen(OnScreen(person.facing));
            }
            (gait.placed, gait.previous) = (true, person.at);
            authorityPoses[gathered++] = new(id, 0, person.at, gait.face, gait.moving);
        }
        return gathered;
    }

    /// Each guest learns only of those whom it can see.
    void Publish(QuarnNetSession session, int gathered)
    {
        for (var i = 0; i < session.Peers.Count; i++)
        {
            var peer = session.Peers[i];
            // A peer without a seat has no viewpoint and gets no packet.
            if (!online.Seats.netSeats.TryGetValue(peer, out var observer)) continue;
            var (viewpoint, rows) = (online.Snapshots.NetViewpoint(observer), 0);
            for (var each = 0; each < gathered; each++)
                if (NetSnapshots.NetInRange(viewpoint, authorityPoses[each].at)) WriteRow(motionFrame, rows++, authorityPoses[each]);
            // The one frame buffer serves all peers in turn, so header, rows and the numbers of
            // this peer's inbox are written again for each.
            BeginState(motionFrame, serverMotionTick, rows, online.netRound);
            var inbox = motionInbox[peer];
            PutInt(motionFrame, 5, inbox?.ack ?? 0);
            PutInt(motionFrame, 14, inbox?.latest ?? 0);
            // Sent in quarters of a millisecond: 12.5 becomes 50. The cap of 65534 keeps 65535
            // free for "not measured", which ReceiveMotionState turns into -1.
            var waited = inbox is { residenceMs: >= 0 } ? (ushort)Math.Clamp(MathF.Round(inbox.residenceMs * 4), 0, 65534) : ushort.MaxValue;
            (motionFrame[18], motionFrame[19]) = ((byte)waited, (byte)(waited >> 8));
            session.SendMoveState(peer, motionFrame.AsSpan(0, Header + Row * rows));
        }
    }

    /// One step on the map: server, prediction and its correction walk alike.
    Vector2 AdvanceMap(Vector2 from, Axis axis, float speed) =>
        speed <= 0 || axis.IsNone ? from : village.Ground.WalkOnPaths(from, axis.Direction * (speed * Step));

    /// <summary>
    /// Creates a missing gait and needs an id from 1 to MaxHobrins. Known takes any id and creates
    /// nothing, so asking through it leaves no trace.
    /// </summary>
    NetGait Gait(int id) => networkGaits[id] ??= new();
    NetGait? Known(int id) => id is >= 1 and <= MaxHobrins ? networkGaits[id] : null;
}
