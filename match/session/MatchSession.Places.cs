using System.Numerics;
using Hobrin;
using Pelmora.Net;

namespace Pelmora.Match;

/// A social player's place on the server: the character stays when the connection drops, and waits for its owner.
partial class MatchSession
{
    const double CredentialRenewalSeconds = 20;

    /// Characters of social players, by participant: they outlive a dropped connection.
    readonly Dictionary<string, NetObject> retainedHobrins = new(StringComparer.Ordinal);
    readonly Dictionary<string, Vector3> lastRoots = new(StringComparer.Ordinal);
    double nextCredentialRenewal;

    /// Characters that stand halted until their owners come back.
    public IEnumerable<NetworkCharacter> RetainedSocialPlayers
    {
        get
        {
            var now = App.MatchTime;
            foreach (var (hobrin, player) in retainedHobrins)
                if (player is { Exists: true, IsSpawned: true } && resumeRegistry?.Find(hobrin) is { Connected: false } binding && now < binding.GraceUntil
                    && player.SceneObject.Get<NetworkCharacter>() is { } character) yield return character;
        }
    }

    public void AcknowledgeResume(string hobrin, ulong generation, ulong client) => resumeRegistry?.Acknowledge(hobrin, generation, client);
    public void RevokeResume(string hobrin) => resumeRegistry?.Revoke(hobrin);

    /// A social player's character has spawned: from now on it stays when its owner's connection drops.
    public void BindSocialPlayer(ulong client, NetObject player)
    {
        if (!network.IsServer || !IsSocial || !approvals.TryGetValue(client, out var claims)) return;
        player.StaysWithoutOwner = true;
        retainedHobrins[claims.hobrinId] = player;
        lastRoots[claims.hobrinId] = player.SceneObject.Position;
        nextCredentialRenewal = 0;
    }

    /// Where the character stood; the one that was kept makes room for the new one.
    Vector3 ResumePosition(string hobrin, int slot)
    {
        if (retainedHobrins.Remove(hobrin, out var kept) && kept is { Exists: true, IsSpawned: true })
        {
            lastRoots[hobrin] = RootOf(kept);
            kept.Despawn();
        }
        return lastRoots.TryGetValue(hobrin, out var last) ? last : SpawnPosition(slot);
    }

    /// Every frame: characters whose owners did not come back in time go, connected owners get fresh credentials.
    void KeepSocialPlayers(ResumeAdmissionRegistry admitted)
    {
        var now = App.MatchTime;
        foreach (var (hobrin, player) in retainedHobrins)
        {
            if (player is { Exists: true, IsSpawned: true })
            {
                lastRoots[hobrin] = RootOf(player);
                if (admitted.Find(hobrin) is not { } binding || binding.ActiveAt(now)) continue;
                player.Despawn();
            }
            retainedHobrins.Remove(hobrin);
        }
        if (App.Clock.RealTime < nextCredentialRenewal) return;
        nextCredentialRenewal = App.Clock.RealTime + CredentialRenewalSeconds;
        foreach (var binding in admitted.Bindings)
        {
            if (!binding.Connected || !retainedHobrins.TryGetValue(binding.Hobrin, out var player)
                || player.SceneObject.Get<ISocialChannel>() is not { } channel
                || admitted.Credential(binding.Hobrin, MatchId, gameVersion, protocolVersion, now) is not { } claims) continue;
            // The player reads it in the match's time, the lobby service by this machine's clock.
            claims.expiresAt += (App.Clock.UtcMs - now) / 1000;
            channel.SendResumeCredential(ResumeCredentialCodec.Sign(TicketClaims.Write(claims), secret), binding.CredentialExpiresAt, binding.Generation, graceMs);
        }
    }

    static Vector3 RootOf(NetObject player) =>
        player.SceneObject.Get<NetworkCharacter>() is { } character ? new(character.AuthoritativePosition, 0) : player.SceneObject.Position;
}
