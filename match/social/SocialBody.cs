using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;
using Pelmora.Rules;

namespace Pelmora.Match;

/// Somebody who was killed and not yet found. It lies where it fell, for those who can see it.
public sealed class SocialBody : NetComponent
{
    /// Under which the network knows how to make one.
    public const string Template = "social-body";
    const int IdSize = 64, NameSize = 128;

    Replicated<string> bodyId = null!, victimId = null!, victimName = null!;
    Replicated<byte> cosmeticIndex = null!;
    SocialVisibleBody? pending;
    int pendingCosmetic;

    public string BodyId => pending is { BodyId.Length: > 0 } ? pending.BodyId : bodyId.Value;
    public string VictimId => victimId.Value;
    public string VictimName => victimName.Value;
    public int CosmeticIndex => IsServer && pending is not null ? pendingCosmetic : cosmeticIndex.Value;

    /// On the server, before it spawns.
    public void Configure(SocialVisibleBody state, int approvedCosmeticIndex)
    {
        pending = state.Clone();
        pendingCosmetic = Math.Clamp(approvedCosmeticIndex, 0, GameMode.Social.MostPlayers - 1);
    }

    protected override void OnWake()
    {
        bodyId = Value("bodyId", Formats.Text(IdSize));
        victimId = Value("victimId", Formats.Text(IdSize));
        victimName = Value("victimName", Formats.Text(NameSize));
        cosmeticIndex = Value("cosmeticIndex", Formats.Byte);
    }

    protected override void OnSpawned()
    {
        if (!IsServer || pending is null) return;
        (bodyId.Value, victimId.Value, victimName.Value) = (pending.BodyId, pending.VictimHobrinId, pending.VictimDisplayName);
        cosmeticIndex.Value = (byte)pendingCosmetic;
    }
}
