/*
 * Takes a player's signal request to the server, has it judged there, and brings the outcome back
 * as a status text. Request sends only the kind; RequestSignalRpc gathers position, room and times
 * on the server and lets StationSignalRules.Validate decide. A refusal goes to the owner through
 * RejectSignalRpc, while an accepted signal is created by the SignalConsole and reaches everybody
 * through ReceiveSignalRpc. The cooldown fields are used by the server's handler alone.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// A player's hand on the signal console: the request goes up, a refusal comes back to the owner, a notice goes to everybody.
public sealed class NetworkStationSignals : PlayerChannel<NetworkStationSignals>
{
    const double RejectionSeconds = 0.5;
    const int IdSize = 64, MessageSize = 512;

    CapsuleCollider capsule = null!;
    Call requestSignal = null!, rejectSignal = null!, receiveSignal = null!;
    /// <summary>
    /// Both are in seconds of App.Clock.RealTime, the clock that also sets the console's ReadyAt,
    /// so Validate can compare them directly.
    /// </summary>
    double ownerReadyAt, nextRejectionAt;

    public string InteractionStatus { get; private set; } = "";
    public bool IsHumanOwner => Human;
    public Vector2 InteractionPosition => capsule.Bounds.Center;

    public void Request(StationSignalKind kind)
    {
        if (IsSocial || !IsHumanOwner || !App.Focused) return;
        // Stands until a refusal or a confirmation replaces it, or despawning clears it.
        InteractionStatus = "Waiting for station confirmation…";
        requestSignal.Send(requestSignal.Begin().Byte((byte)kind));
    }

    protected override void OnWake()
    {
        capsule = SceneObject.Get<CapsuleCollider>()!;
        requestSignal = ToServer(Delivery.Reliable, RequestSignalRpc);
        rejectSignal = ToOwner(Delivery.Reliable, RejectSignalRpc);
        receiveSignal = ToAll(Delivery.Reliable, ReceiveSignalRpc);
    }

    protected override void OnSpawned()
    {
        base.OnSpawned();
        // A respawned object starts without the waiting times of its earlier life.
        ownerReadyAt = nextRejectionAt = 0;
    }

    protected override void OnDespawned()
    {
        base.OnDespawned();
        InteractionStatus = "";
    }

    void RequestSignalRpc(ulong sender, ref NetReader arguments)
    {
        if (!IsServer || !IsSpawned || IsSocial || !arguments.Byte(out var kind)) return;
        var approved = Approves(sender) && Self.Length > 0;
        var console = SignalConsole.Current is { ActiveAndEnabled: true } current ? current : null;
        var now = App.Clock.RealTime;
        // Without a console, infinity and 0 only fill the parameters: Validate returns Unavailable
        // before it looks at them.
        var rejection = StationSignalRules.Validate(console is not null, approved,
            SceneObject.Get<NetworkRoomMembership>()?.CurrentRoomId == StationSignalRules.MainHall,
            console is null ? double.PositiveInfinity : Vector2.DistanceSquared(InteractionPosition, console.InteractionPosition),
            now, ownerReadyAt, console?.ReadyAt ?? 0, kind);
        if (rejection != StationSignalRules.Rejection.None)
        {
            // Unapproved senders get no answer, and approved ones at most one refusal per half
            // second: after one at 10.0, the next can go out from 10.5.
            if (!approved || now < nextRejectionAt) return;
            nextRejectionAt = now + RejectionSeconds;
            rejectSignal.Send(rejectSignal.Begin().Byte((byte)rejection));
            return;
        }
        // Only an accepted signal starts the cooldowns. Accepted at 10.0, this player may send
        // again from 12.0, and the console takes anybody else's from 10.75.
        ownerReadyAt = now + StationSignalRules.PlayerCooldownSeconds;
        // The console cannot be null here, since Validate would have returned Unavailable.
        var signal = console!.CreateAuthoritativeSignal((StationSignalKind)kind, Self, now);
        // ReceiveSignalRpc must read these fields in exactly this order. The source is fitted to
        // IdSize because the reader applies the same limit.
        receiveSignal.Send(receiveSignal.Begin().Text(signal.SignalId).Byte(kind).Text(Formats.FitText(signal.SourceHobrinId, IdSize)).Text(signal.TargetRoomId)
            .Text(signal.Message).Int64(signal.ServerUnixMs).UInt64(signal.ServerRevision).Byte((byte)signal.Audience));
    }

    void RejectSignalRpc(ulong sender, ref NetReader arguments)
    {
        if (!Owned || !arguments.Byte(out var rejection)) return;
        InteractionStatus = (StationSignalRules.Rejection)rejection switch
        {
            StationSignalRules.Rejection.TooFar => "Move closer to the Signal Console.",
            StationSignalRules.Rejection.Cooldown => "Please wait two seconds between signals.",
            _ => "The station could not accept this interaction.",
        };
    }

    void ReceiveSignalRpc(ulong sender, ref NetReader arguments)
    {
        if (!arguments.Text(out var id, IdSize) || !arguments.Byte(out var kind) || !arguments.Text(out var source, IdSize) || !arguments.Text(out var room, IdSize)
            || !arguments.Text(out var message, MessageSize) || !arguments.Int64(out var at) || !arguments.UInt64(out var revision) || !arguments.Byte(out var audience)) return;
        // The console itself ignores a revision that it has already passed, so a repeated signal
        // does no harm here.
        SignalConsole.Current?.ReceiveAuthoritativeSignal(new()
        {
            SignalId = id, SignalKind = (StationSignalKind)kind, SourceHobrinId = source, TargetRoomId = room, Message = message,
            ServerUnixMs = at, ServerRevision = revision, Audience = (StationSignalAudience)audience,
        });
        if (Owned) InteractionStatus = "Station confirmed: " + ((StationSignalKind)kind == StationSignalKind.UrgentRecall ? "Urgent Recall" : "Routine Notice");
    }
}
