/*
 * Receives views on the spectator's side, keeps the newest and reports back which of them was
 * drawn. Expect must come first, because TakeView ignores views until a scope is expected.
 * TakeView checks a view, stores it in Received and returns a receipt; MarkPresented, called for
 * that same view, sends the presentation ack and raises FramePresented. Select asks for another
 * camera, and TakeResult passes on the answer. Both Received and Presented count as fresh for half
 * a second.
 */
using System.Buffers.Binary;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

// The spectator's side: the newest view, and what of it was really drawn.
partial class BroadcastSession
{
    const double FreshSeconds = 0.5;

    /// <summary>
    /// Evidence id to version for what was drawn in earlier frames. It is the memory against which
    /// ForCognition judges the next frame.
    /// </summary>
    readonly Dictionary<string, ulong> nativeKnown = new(StringComparer.Ordinal);
    /// <summary>
    /// Lies far enough back to be stale even when the clock starts at 0, since 0 - (-100) is well
    /// above 0.5.
    /// </summary>
    double receivedAt = -100, presentedAt = -100;
    string nativeSignature = "";
    ulong nativeSemantic;

    public BroadcastScope? ExpectedScope { get; private set; }
    public BroadcastView? Received { get; private set; }

    /// The last drawn frame as the spectator's agent may know it.
    public BroadcastPresentedViewObservation? Presented { get; private set; }

    public event Action<BroadcastPresentedViewObservation>? FramePresented;
    public event Action<BroadcastViewSelectionResultEvent>? SelectionResult;

    public bool Fresh => Received is not null && manager.IsConnectedClient && RealTime - receivedAt <= FreshSeconds;
    /// <summary>
    /// Needs Fresh as well, so a drawn frame goes stale together with the view behind it.
    /// </summary>
    public bool PresentedFresh => Presented is not null && Fresh && RealTime - presentedAt <= FreshSeconds;

    /// <summary>
    /// Sender 0 is the server, the same id to which receipts and acks are sent.
    /// </summary>
    bool Watches(ulong sender) => manager.IsClient && sender == 0 && Match is { IsBroadcastObserver: true };

    /// Which views this spectator is about to be admitted to.
    public void Expect(BroadcastScope scope)
    {
        // A copy, so later changes to the caller's object do not reach the expected scope.
        ExpectedScope = scope.Clone();
        (Received, Presented, receivedAt) = (null, null, -100);
        // Evidence drawn under an earlier admission must not count as known under this one, and
        // the semantic revision starts again with it.
        nativeKnown.Clear();
        (nativeSignature, nativeSemantic) = ("", 0);
    }

    /// For a frame that was drawn whole. Nothing is ever confirmed where nothing can be seen.
    public bool MarkPresented(BroadcastView frame, IEnumerable<BroadcastEvidenceRef> references, ulong frameCounter, int width, int height, bool cameraTargetsPresented)
    {
        // The frame must still be the one in Received. If a newer view arrived while this one was
        // being drawn, the call is refused.
        if (!Fresh || !BroadcastPresentationRules.SameIdentity(frame.Scope, ExpectedScope) || Received!.Sequence != frame.Sequence
            || !BroadcastObserverRules.SameScope(Received.Scope, frame.Scope) || !App.HasWindow || width < 0 || height < 0) return false;
        var now = RealTime;
        var ack = new BroadcastPresentationAck
        {
            Scope = frame.Scope.Clone(), RenderedSequence = frame.Sequence, FrameCounter = frameCounter, PresentedAtMonotonicMs = now * 1000,
            Width = (uint)width, Height = (uint)height, CameraTargetsPresented = cameraTargetsPresented,
        };
        ack.PresentedEvidence.Add(references.Select(each => each.Clone()));
        // Uses `nativeKnown` as it was before this frame, which is why it is updated only further
        // down. A refusal returns before any state has changed.
        if (BroadcastPresentationRules.ForCognition(frame, ack, nativeKnown) is not { } cognition) return false;
        var signature = BroadcastPresentationRules.SemanticSignature(cognition);
        // The revision rises when the signature differs from the previous one, not for each frame.
        // Signatures A, A, B, A give n, n, n + 1, n + 2.
        if (signature != nativeSignature) (nativeSignature, nativeSemantic) = (signature, nativeSemantic + 1);
        cognition.SemanticRevision = nativeSemantic;

        foreach (var each in ack.PresentedEvidence) nativeKnown[each.EvidenceId] = each.Version;
        // Forgets evidence that the frame neither states nor names as revoked, so the table cannot
        // grow without end. Dictionary permits Remove while its keys are being enumerated.
        foreach (var id in nativeKnown.Keys)
            if (!frame.RevokedEvidenceIds.Contains(id) && !frame.Facts.Any(fact => fact.EvidenceId == id)) nativeKnown.Remove(id);

        presentedAt = now;
        if (lastPresentedAt >= 0) presentedIntervalsMs.Add((now - lastPresentedAt) * 1000);
        if (firstPresentedAt < 0) firstPresentedAt = now;
        lastPresentedAt = now;
        counts.client_presented++;
        receiveToPresentedMs.Add((now - receivedAt) * 1000);

        Presented = new() { View = cognition, Presentation = ack };
        Send(PresentedMessage, 0, ack);
        // Listeners get a copy, so they cannot alter Presented.
        FramePresented?.Invoke(Presented.Clone());
        return true;
    }

    /// Asks for another camera. The answer comes as `SelectionResult`, or never when the last request was just before.
    public bool Select(BroadcastSelectViewCommand? command)
    {
        // True means only that the request was handed over, not that it was granted. The scope
        // must be that of the newest view, so a request made under an old epoch stops here.
        if (!Fresh || command is null || command.CalculateSize() > MostCommandBytes || !BroadcastObserverRules.SameScope(command.Scope, Received!.Scope)) return false;
        Send(SelectMessage, 0, command);
        return true;
    }

    void TakeView(ulong sender, ReadOnlySpan<byte> data)
    {
        if (!Watches(sender) || ExpectedScope is null) return;
        counts.client_view_messages++;
        // A rejected view gets no receipt, and Received stays as it was.
        if (!TryRead(data, MaxBytes, BroadcastView.Parser, out var view) || !BroadcastPresentationRules.ValidView(view, ExpectedScope) || !IsNewer(view))
        {
            counts.client_views_rejected++;
            return;
        }
        var at = RealTime;
        // The intervals must be taken before the old times and the old view are replaced below.
        if (lastReceivedAt >= 0) receiveIntervalsMs.Add((at - lastReceivedAt) * 1000);
        // Measures the distance between the server's observations, not between arrivals: it shows
        // gaps at the source apart from delays on the way.
        if (Received is not null) sourceIntervalsMs.Add(view.ObservedAtUnixMs - Received.ObservedAtUnixMs);
        if (firstReceivedAt < 0) firstReceivedAt = at;
        lastReceivedAt = at;
        counts.client_views_accepted++;

        // A new epoch means a new camera, so the frame drawn under the old one no longer describes
        // what is shown.
        if (Received?.Scope.ViewEpoch != view.Scope.ViewEpoch) Presented = null;
        if (view.Scope.ViewEpoch != ExpectedScope.ViewEpoch) ExpectedScope = view.Scope.Clone();
        (Received, receivedAt) = (view, at);

        // Confirms arrival only; drawing is confirmed separately by MarkPresented. The layout must
        // match what TakeReceipt reads.
        Span<byte> receipt = stackalloc byte[sizeof(ulong)];
        BinaryPrimitives.WriteUInt64LittleEndian(receipt, view.Sequence);
        manager.Messages.Send(ReceiptMessage, 0, receipt, Delivery.Reliable);
    }

    /// <summary>
    /// The epoch goes before the sequence: epoch 3 with sequence 1 is newer than epoch 2 with
    /// sequence 90. An equal sequence in the same epoch is a repeat and is refused.
    /// </summary>
    bool IsNewer(BroadcastView view) =>
        Received is null || view.Scope.ViewEpoch > Received.Scope.ViewEpoch || view.Scope.ViewEpoch == Received.Scope.ViewEpoch && view.Sequence > Received.Sequence;

    /// <summary>
    /// An answer that is unreadable, too long or meant for another identity is dropped without
    /// raising the event.
    /// </summary>
    void TakeResult(ulong sender, ReadOnlySpan<byte> data)
    {
        if (Watches(sender) && TryRead(data, MostCommandBytes, BroadcastViewSelectionResultEvent.Parser, out var result)
            && BroadcastPresentationRules.SameIdentity(result.Scope, ExpectedScope)) SelectionResult?.Invoke(result);
    }
}
