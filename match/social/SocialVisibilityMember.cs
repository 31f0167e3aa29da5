using Pelmora.Net;

namespace Pelmora.Match;

/// Makes a networked object one that a social match shows only to those who may see it. In other modes it does nothing.
public sealed class SocialVisibilityMember : NetComponent
{
    SocialVisibilitySystem? system;

    public SocialVisibilityKind Kind { get; private set; }

    public void Configure(SocialVisibilityKind kind) => Kind = kind;

    protected override void OnBeforeSpawn()
    {
        if (!SocialVisibilitySystem.IsSocial(Object.Network)) return;
        system = SocialVisibilitySystem.Ensure(Object.Network);
        Object.SpawnsHidden = true;
        Object.MaySee = client => system.CanObserve(client, Object);
    }

    protected override void OnSpawned()
    {
        if (IsServer) system?.Register(this);
    }

    protected override void OnDespawned() => system?.Unregister(this);
}
