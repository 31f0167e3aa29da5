using System.Numerics;
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Game;

/// Watches what this client and its agent are told, and counts whatever their player may not know. It sends nothing.
public sealed partial class SocialPrivacyProbe : SocialAudit
{
    const double AuditSeconds = 0.1, SaveSeconds = 0.5, LongAgo = -100;

    /// Both sides see the characters a little apart: so much is no secret.
    const float SightMargin = 0.35f;

    /// Since when a view counts as out of date, and a hidden object as kept.
    const double FreshWorldSeconds = 0.75;

    sealed class Active { public SocialPrivacyProbe? Probe; }

    readonly PrivacyReport report = new();
    string? self;
    double lastAudit, nextAudit, nextSave, lastOwnWorldAt = LongAgo;

    /// For everything that a player's channel receives.
    void ObserveIncoming(IMessage payload, bool ownerEndpoint)
    {
        report.endpointCheckedCalls++;
        if (!ownerEndpoint) report.foreignEndpointIncoming++;
        Observe(payload, fromAdapter: false);
    }

    /// For everything that an agent is about to be told of a social match.
    public static void ObserveAdapterCapture(IMessage? payload)
    {
        if (payload is not null && App.Current.State<Active>().Probe is { } probe) probe.Observe(payload, fromAdapter: true);
    }

    protected override void OnWake()
    {
        base.OnWake();
        lastAudit = Started;
        var active = App.State<Active>();
        if (active.Probe is not null)
        {
            Enabled = false;
            return;
        }
        active.Probe = this;
        NetworkSocialMatch.Incoming += ObserveIncoming;
    }

    protected override void Step()
    {
        if (Now < nextAudit) return;
        nextAudit = Now + AuditSeconds;
        Audit();
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        var active = App.State<Active>();
        if (active.Probe != this) return;
        NetworkSocialMatch.Incoming -= ObserveIncoming;
        Save();
        active.Probe = null;
    }

    protected override void Fail(Exception error)
    {
        if (report.probeFailures++ == 0) App.Log.Exception(error);
    }

    void Observe(IMessage payload, bool fromAdapter)
    {
        try { Check(payload, fromAdapter); }
        catch (Exception error) { Fail(error); }
    }

    void Audit()
    {
        var now = Now;
        FindOwner();
        if (Owner is { IsSpawned: true, IsClient: true, IsServer: false })
        {
            report.ownStateSamples++;
            if (Owner.State.Phase == SocialPhase.GameOver) report.completed = true;
            FollowFarStretch(now);
            CheckSpawned(now);
            CheckSandbox(Owner.SceneObject);
        }
        report.socialModeObserved = report.socialModeObserved || SocialVisibilitySystem.IsSocial(App.Scenes.First<Network>());
        lastAudit = now;
        if (now < nextSave) return;
        nextSave = now + SaveSeconds;
        Save();
    }

    void Save()
    {
        report.initialLegitimateHallHobrins = initialHallHobrins.Count;
        report.durationSeconds = Math.Max(0, Now - Started);
        report.Judge(recipientsPending: pendingRecipients.Count > 0);
        if (!Write(report)) report.probeFailures++;
    }

    /// Learns the own id once; recipients that came before it are compared then.
    void FindOwner()
    {
        Follow(NetworkSocialMatch.LocalOwner);
        if (Owner is not { Self.Length: > 0 }) return;
        if (self is not null && self != Owner.Self)
        {
            report.probeFailures++;
            return;
        }
        self = Owner.Self;
        foreach (var (recipient, fromAdapter) in pendingRecipients) CheckRecipient(recipient, fromAdapter);
        pendingRecipients.Clear();
    }

    /// By the same rule as the server's: within the radius, and nothing between.
    bool InSight(Vector2 at)
    {
        if (Owner is null || !float.IsFinite(at.X + at.Y) || Owner.SceneObject.Get<CapsuleCollider>() is not { } capsule) return false;
        var (eye, radius) = (capsule.Bounds.Center, Owner.World.VisibilityRadius);
        return radius > 0 && float.IsFinite(radius) && SocialVisibilitySystem.Sees(eye, radius + SightMargin, at);
    }
}
