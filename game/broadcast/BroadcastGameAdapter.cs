using Hobrin;
using Hobrin.Protocol.Core.V1;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// The game as a spectator's agent meets it: it sees what was really on the screen, and may ask for another view.
public sealed class BroadcastGameAdapter : IHobrinGameAdapter, IHobrinExtension, IDisposable
{
    readonly BroadcastSession session;
    HobrinEventPublisher<BroadcastPresentedViewObservation>? presented;
    HobrinEventPublisher<BroadcastViewSelectionResultEvent>? selection;

    /// The session must expect its views already: who the spectator is stands there.
    public BroadcastGameAdapter(BroadcastSession source, string version)
    {
        session = source;
        Identity = new("pelmora", version);
        SelfHobrinId = source.ExpectedScope?.ObserverId ?? throw new ArgumentException("This session expects no views.", nameof(source));
    }

    public GameIdentity Identity { get; }
    public string SelfHobrinId { get; }
    public ExtensionPackage Package { get; } = PelmoraExtensionPackage.Create(required: true);

    public void Register(HobrinCapabilityRegistry registry) => registry.RegisterExtension(this);

    public void Register(IHobrinExtensionRegistrar registry)
    {
        registry.RegisterObservation("pelmora.broadcast-presented-view", "Only the native observer's actually presented coherent permitted view.", _ => Capture());
        presented = registry.RegisterEvent<BroadcastPresentedViewObservation>("pelmora.broadcast-presented", "Native presentation confirmation; not OBS/audio acknowledgement.");
        selection = registry.RegisterEvent<BroadcastViewSelectionResultEvent>("pelmora.broadcast-view-selection-result", "Server-authorized camera result; never hidden target data.");
        registry.RegisterCommand<BroadcastSelectViewCommand>("pelmora.broadcast-select-view", "Request public anchor/currently presented focus subject; server dwell/scope/LOS policy.",
            (_, command) => Select(command), CommandDelivery.Ordered);
        session.FramePresented += OnFrame;
        session.SelectionResult += OnSelection;
    }

    public void OnDisconnected() { }

    public void Dispose()
    {
        session.FramePresented -= OnFrame;
        session.SelectionResult -= OnSelection;
    }

    BroadcastPresentedViewObservation? Capture() =>
        session is { PresentedFresh: true, Presented: { } frame } && IsOurs(frame.View.Scope) ? frame.Clone() : null;

    void OnFrame(BroadcastPresentedViewObservation frame)
    {
        if (session.PresentedFresh && IsOurs(frame.View.Scope) && BroadcastPresentationRules.CanAcknowledge(frame.View, frame.Presentation, headless: false))
            presented!.Publish(frame, SelfHobrinId, frame.View.SemanticRevision);
    }

    void OnSelection(BroadcastViewSelectionResultEvent result)
    {
        if (IsOurs(result.Scope)) selection!.Publish(result, SelfHobrinId, result.Scope.ViewEpoch);
    }

    /// Accepted means: on its way to the server. What the server makes of it comes back as an event.
    CommandOutcome Select(BroadcastSelectViewCommand command) =>
        session.Select(command) ? CommandOutcome.Accepted() : CommandOutcome.Rejected("ObserverViewUnavailable", "A fresh permitted observer view is required.");

    bool IsOurs(BroadcastScope scope) => BroadcastPresentationRules.SameIdentity(scope, session.ExpectedScope);
}
