/*
 * Builds a separate view for each connected observer of the match and sends it while that
 * observer's delivery window has room. Publish makes a transport and a projector on first need and
 * has the projector build the view; SendView then frames it, records it in the window and hands it
 * to the network. Coming back, receipts retire frames in the window, presentation acks go to the
 * projector, and selection requests ask it for another camera. This state is keyed by client id
 * and is dropped when the client disconnects or the handlers are unregistered.
 */
using System.Buffers.Binary;
using System.Diagnostics;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

// The match server's side: one projector and one window for each spectator.
partial class BroadcastSession
{
    const double SelectionPause = 0.5;

    sealed record Transport
    {
        public BroadcastDeliveryWindow Window { get; } = new();
        /// <summary>
        /// Stays -1 until a first view went out, so that no interval is measured from nothing.
        /// </summary>
        public double LastSentAt { get; set; } = -1;
    }

    readonly Dictionary<ulong, BroadcastViewProjector> projectors = [];
    readonly Dictionary<ulong, Transport> transports = [];
    readonly Dictionary<ulong, double> requestAt = [];

    /// Whether any spectator can take a view now.
    public bool HasDeliveryCapacity => Capacity(counting: false);

    /// The same, for an observer tick that is counted.
    public bool BeginObserverTick() => Capacity(counting: true);

    /// <summary>
    /// Asking through the property leaves the counters alone; only the observer tick counts. Skips
    /// are counted for each observer and not for each tick: two full windows and one open one add
    /// 2, and the answer is still true.
    /// </summary>
    bool Capacity(bool counting)
    {
        if (!manager.IsServer || !registered || Match is null) return false;
        var (present, room) = (0, false);
        foreach (var binding in Match.ObserverBindings)
        {
            if (!IsConnected(binding.Client)) continue;
            present++;
            // An observer without a transport has room, because Publish will give him a fresh
            // window.
            if (!transports.TryGetValue(binding.Client, out var transport) || transport.Window.CanSend) room = true;
            else if (counting) counts.server_window_full_skips++;
        }
        if (!counting) return room;
        counts.server_observer_due_ticks++;
        if (present == 0) counts.server_no_observer_ticks++;
        return room;
    }

    public void Publish(SocialMatchStateObservation state, SocialEmergencyStateObservation emergency, SocialMeetingObservation? meeting,
        IReadOnlyList<BroadcastViewProjector.Hobrin> hobrins, IReadOnlyList<BroadcastViewProjector.Body> bodies, SocialMatchSummary? summary, long now)
    {
        // This also proves that Match is not null for the loop below.
        if (!HasDeliveryCapacity) return;
        foreach (var binding in Match!.ObserverBindings)
        {
            var client = binding.Client;
            if (!IsConnected(client)) continue;
            if (!transports.TryGetValue(client, out var transport)) transports[client] = transport = new();
            // Checked before the projector is touched, so a full window costs no build. Nothing is
            // queued: the observer gets the then current view at a later Publish.
            if (!transport.Window.CanSend) continue;
            // The projector is kept between views, because it holds this spectator's camera, facts
            // and presented state. The scope is taken from the binding only at this point.
            if (!projectors.TryGetValue(client, out var projector))
                projectors[client] = projector = new(binding.Scope, static (ax, ay, bx, by) => SocialVisibilitySystem.LineOfSight(new(ax, ay), new(bx, by)), now, () => RealTime);

            var started = Stopwatch.GetTimestamp();
            var view = projector.Build(state, emergency, meeting, hobrins, bodies, summary, now);
            buildMs.Add(Stopwatch.GetElapsedTime(started).TotalMilliseconds);
            counts.server_views_built++;
            SendView(client, transport, view);
        }
    }

    void SendView(ulong client, Transport transport, BroadcastView view)
    {
        var size = view.CalculateSize();
        // Measured before the window is touched, so an oversized view takes no place in it. It has
        // already been counted as built.
        if (size > MaxBytes)
        {
            counts.server_oversize++;
            return;
        }
        var started = Stopwatch.GetTimestamp();
        var frame = Frame(view, size);
        serializeMs.Add(Stopwatch.GetElapsedTime(started).TotalMilliseconds);

        var at = RealTime;
        // The window must accept the sequence first; if it refuses, nothing is sent. `frame` lies
        // in the shared buffer, so no other message may be framed before the send below.
        if (!transport.Window.RecordSent(view.Sequence, at)) return;
        counts.server_window_peak_per_transport = Math.Max(counts.server_window_peak_per_transport, transport.Window.PeakCount);
        // A failure is counted and passed on to the caller of Publish. The figures below cover
        // only sends that returned.
        try { manager.Messages.Send(ViewMessage, client, frame, Delivery.Reliable); }
        catch (Exception)
        {
            counts.server_send_failures++;
            throw;
        }
        // Seconds become milliseconds: sends at 10.0 and 10.1 give 100.
        if (transport.LastSentAt >= 0) sendIntervalsMs.Add((at - transport.LastSentAt) * 1000);
        transport.LastSentAt = at;
        counts.server_views_sent++;
        counts.server_view_protobuf_bytes += size;
    }

    /// Who has both in his picture right now. Asked before the deed: afterwards the victim is gone from it.
    public ulong[] AttackWitnesses(float ax, float ay, float vx, float vy, string attacker, string victim, long now) =>
        [.. projectors.Where(each => each.Value.Witnesses(attacker, victim, ax, ay, vx, vy, now)).Select(each => each.Key)];

    /// <summary>
    /// Takes the clients that AttackWitnesses returned before the deed; one who has left since is
    /// skipped. The body's id serves as the event id, so Note drops a repeated call while it still
    /// remembers that id.
    /// </summary>
    public void AttackCompleted(ulong[] witnesses, string attacker, string victim, string bodyId, long now)
    {
        foreach (var client in witnesses)
            if (projectors.TryGetValue(client, out var projector)) projector.Note("attack-witnessed", bodyId, attacker, victim, "", "", now, 0, bodyId, 0);
    }

    /// Somebody starts or stops work. The terminal stays untold.
    public void VisibleActivity(float x, float y, string hobrin, string terminal, string activity, long now)
    {
        if (projectors.Count == 0) return;
        // One id for all projectors, so the same event has the same evidence id with every
        // spectator who is told of it.
        var id = Ids.New();
        // Both are needed: the spectator must have seen this participant lately, and the place
        // itself must be permitted.
        foreach (var projector in projectors.Values)
            if (projector.SeenHobrinRecently(hobrin, now) && projector.Permits(x, y)) projector.Note("activity-seen", id, hobrin, "", "", "", now, 2, activity, 0);
    }

    /// <summary>
    /// Speech is public, so no sight is tested here. The speaker's name travels as the label, and
    /// Note leaves out a text beyond its byte limit.
    /// </summary>
    public void PublicDiscussion(string id, string hobrin, string name, string text, long now)
    {
        foreach (var projector in projectors.Values) projector.Note("discussion-claim", id, hobrin, "", text, "", now, 2, name, 0);
    }

    bool IsConnected(ulong client) => manager.ConnectedClientIds.Contains(client);
    bool IsSpectator(ulong sender) => manager.IsServer && Match?.IsObserver(sender) == true;

    /// <summary>
    /// A receipt is the bare sequence, eight bytes in little-endian order, without the length
    /// prefix of the other messages. Senders who are not observers are ignored without being
    /// counted.
    /// </summary>
    void TakeReceipt(ulong sender, ReadOnlySpan<byte> data)
    {
        if (!IsSpectator(sender)) return;
        if (data.Length == sizeof(ulong) && transports.TryGetValue(sender, out var transport)
            && transport.Window.TryAcknowledge(BinaryPrimitives.ReadUInt64LittleEndian(data), RealTime, out var retired, out var roundTrip))
        {
            counts.server_receipts_accepted++;
            counts.server_frames_retired += retired;
            receiptRttMs.Add(roundTrip * 1000);
        }
        else counts.server_receipts_rejected++;
    }

    void TakePresented(ulong sender, ReadOnlySpan<byte> data)
    {
        if (!IsSpectator(sender) || !projectors.TryGetValue(sender, out var projector)) return;
        // Unreadable acks and those the projector refuses are counted alike as rejected.
        if (TryRead(data, MostAckBytes, BroadcastPresentationAck.Parser, out var ack) && projector.ConfirmPresented(ack, App.MatchTime)) counts.server_presented_accepted++;
        else counts.server_presented_rejected++;
    }

    void TakeSelection(ulong sender, ReadOnlySpan<byte> data)
    {
        if (!IsSpectator(sender) || !projectors.TryGetValue(sender, out var projector)) return;
        var at = RealTime;
        // A request that comes too soon gets no answer and does not move the mark. Of requests at
        // 10.0, 10.3 and 10.6 the second is dropped and the third is handled, since 0.6 seconds
        // have passed since the first.
        if (requestAt.TryGetValue(sender, out var before) && at - before < SelectionPause) return;
        // Malformed requests count, too.
        requestAt[sender] = at;
        // A readable request is answered even when the projector refuses it; an unreadable one is
        // not.
        if (TryRead(data, MostCommandBytes, BroadcastSelectViewCommand.Parser, out var command)) Send(ResultMessage, sender, projector.Select(command, App.MatchTime));
    }
}
