using System.Numerics;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// The console in the main hall that sends notices to everybody aboard. The server counts and times them;
/// every client keeps the last one for a while and tells agents of it.
public sealed class SignalConsole : Component
{
    const double NoticeSeconds = 8;
    static readonly Vector2 before = new(0.3f, -0.25f);

    sealed class Shared { public SignalConsole? Current; }

    ulong serverRevision, receivedRevision;
    StationSignalEvent? lastSignal;
    double noticeUntil;

    /// The first one that was switched on.
    public static SignalConsole? Current => App.Current.State<Shared>().Current;

    public event Action<StationSignalEvent>? SignalReceived;

    public StationSignalEvent? LastReceivedSignal => lastSignal?.Clone();

    /// The last one, for as long as it is news.
    public StationSignalEvent? Notice => App.Clock.RealTime < noticeUntil ? lastSignal : null;
    public ulong ReceivedSignalCount { get; private set; }

    /// In the server's seconds: until then nobody can send.
    public double ReadyAt { get; private set; }

    public Vector2 InteractionPosition => new Vector2(SceneObject.Position.X, SceneObject.Position.Y) + before;
    public bool Reaches(Vector2 person) => Vector2.DistanceSquared(person, InteractionPosition) <= StationSignalRules.InteractionRadius * StationSignalRules.InteractionRadius;

    public StationSignalEvent CreateAuthoritativeSignal(StationSignalKind kind, string sourceHobrin, double now)
    {
        if (App.Scenes.First<Network>() is not { IsServer: true }) throw new InvalidOperationException("Only the game server can create station signals.");
        ReadyAt = now + StationSignalRules.StationCooldownSeconds;
        return StationSignalRules.Create(kind, sourceHobrin, App.MatchTime, ++serverRevision);
    }

    /// What comes twice or late counts once.
    public void ReceiveAuthoritativeSignal(StationSignalEvent signal)
    {
        if (signal.ServerRevision <= receivedRevision || signal.Audience != StationSignalAudience.StationWide) return;
        receivedRevision = signal.ServerRevision;
        ReceivedSignalCount++;
        lastSignal = signal.Clone();
        noticeUntil = App.Clock.RealTime + NoticeSeconds;
        SignalReceived?.Invoke(signal);
    }

    protected override void OnEnable() => App.State<Shared>().Current ??= this;

    protected override void OnDisable()
    {
        if (Current == this) App.State<Shared>().Current = null;
    }
}
