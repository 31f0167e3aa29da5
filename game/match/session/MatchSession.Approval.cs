/*
 * Decides who may connect to the match, and keeps the characters of social players through a
 * dropped connection. `Approve` checks a ticket and fills the response; `Arrived` and `Left` then
 * follow the connection, while `approvals` and `spawnSlots` hold the admitted player until `Left`
 * removes both entries. `BindSocialPlayer` puts a spawned social character into `retainedHobrins`,
 * where it outlasts `Left` until `ResumePosition` replaces it or `KeepSocialPlayers` finds its
 * binding no longer active. Ticket times are in Unix seconds, those given to the registry in
 * milliseconds.
 */
using System.Numerics;
using System.Text;
using Hobrin;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// The match server's door: who comes in, where they stand, and what stays of them when their connection drops.
partial class MatchSession
{
    const double CredentialRenewalSeconds = 20;
    const int Cosmetics = 6;
    const string InvalidTicket = "Invalid or expired join ticket.";

    /// <summary>
    /// Malformed bytes become replacement characters instead of an exception, so a garbled payload
    /// ends in an ordinary refusal.
    /// </summary>
    static readonly UTF8Encoding lenientUtf8 = new(false, false);
    static readonly float[] rows = [-1.4f, -2.5f, -0.3f, 0.8f];
    static readonly float[] columns = [-1.8f, -0.85f, 0.85f, 1.8f];
    static readonly float[] narrowColumns = [-0.75f, -0.25f, 0.25f, 0.75f];

    readonly Dictionary<ulong, JoinTicketClaims> approvals = [];
    readonly Dictionary<ulong, int> spawnSlots = [];
    /// <summary>
    /// Nonce of each admitted ticket with its expiry in Unix seconds; `ApprovePlayer` drops entries
    /// once that second is reached.
    /// </summary>
    readonly Dictionary<string, long> consumedTickets = new(StringComparer.Ordinal);
    readonly BroadcastObserverRules broadcastObservers = new();

    /// Characters of social players, by participant: they outlive a dropped connection.
    readonly Dictionary<string, NetObject> retainedHobrins = new(StringComparer.Ordinal);
    /// <summary>
    /// Last known place by participant. Entries stay after a despawn, so that a later resume can
    /// still use them.
    /// </summary>
    readonly Dictionary<string, Vector3> lastRoots = new(StringComparer.Ordinal);
    /// <summary>
    /// Null means that no resume is possible: slots then come from `spawnSlots` alone, and the
    /// calls made through `?.` do nothing.
    /// </summary>
    ResumeAdmissionRegistry? registry;
    double nextCredentialRenewal;

    public IReadOnlyCollection<BroadcastObserverRules.Binding> ObserverBindings => broadcastObservers.Active;
    public bool IsObserver(ulong client) => broadcastObservers.Contains(client);

    public bool TryGetApprovedPlayer(ulong client, out JoinTicketClaims claims) => approvals.TryGetValue(client, out claims!);
    /// <summary>
    /// A client without a slot sorts last. The number is the slot, and without a registry a freed
    /// slot goes to the next arrival.
    /// </summary>
    public int ApprovedJoinOrder(ulong client) => spawnSlots.GetValueOrDefault(client, int.MaxValue);
    public int CosmeticIndexOf(ulong client) => spawnSlots.GetValueOrDefault(client) % Cosmetics;
    /// <summary>
    /// Goes by the registry's slot, not by the connection, so the look holds while the owner is
    /// away. Slots 1 and 7 both give 1; an unknown participant gives 0.
    /// </summary>
    public int CosmeticIndexForHobrin(string hobrin) => (registry?.Find(hobrin)?.Slot ?? 0) % Cosmetics;

    /// Characters that stand halted until their owners come back.
    public IEnumerable<NetworkCharacter> RetainedSocialPlayers
    {
        get
        {
            // Runs when the caller starts to enumerate, not when it reads the property; one time
            // then serves the whole pass.
            var now = App.Clock.UtcMs;
            foreach (var (hobrin, player) in retainedHobrins)
                if (player is { Exists: true, IsSpawned: true } && registry?.Find(hobrin) is { Connected: false } binding && now < binding.GraceUntil
                    && player.SceneObject.Get<NetworkCharacter>() is { } character) yield return character;
        }
    }

    /// <summary>
    /// Four slots to a row, four rows, then over again. Slot 5 is row 1, column 1, thus (-0.25,
    /// -2.5); slot 16 lands on the place of slot 0.
    /// </summary>
    public static Vector3 SpawnPosition(int slot)
    {
        var row = slot / 4 % 4;
        return new((row == 1 ? narrowColumns : columns)[slot % 4], rows[row], 0);
    }

    public void AcknowledgeResume(string hobrin, ulong generation, ulong client) => registry?.Acknowledge(hobrin, generation, client);
    public void RevokeResume(string hobrin) => registry?.Revoke(hobrin);

    /// A social player's character has spawned: from now on it stays when its owner's connection drops.
    public void BindSocialPlayer(ulong client, NetObject player)
    {
        // Needs the claims from `ApprovePlayer`, because the character is kept by participant
        // while the caller knows only the connection.
        if (!network.IsServer || !IsSocial || !approvals.TryGetValue(client, out var claims)) return;
        player.StaysWithoutOwner = true;
        retainedHobrins[claims.hobrinId] = player;
        lastRoots[claims.hobrinId] = player.SceneObject.Position;
        // Makes the next `KeepSocialPlayers` send credentials at once, instead of leaving the new
        // character without one for up to 20 seconds.
        nextCredentialRenewal = 0;
    }

    public void Approve(byte[] payload, ulong client, ApprovalResponse response)
    {
        // The response starts as a refusal, so a path that returns early admits nobody. `Refuse`
        // only writes a diagnostic and leaves the response as it is.
        response.Approved = response.CreatePlayerObject = response.Pending = false;
        response.Reason = InvalidTicket;
        var ticket = lenientUtf8.GetString(payload);
        if (!gameplayLoaded) Refuse(client, "gameplay-not-ready");
        else if (ticket.StartsWith(ObserverTicketCodec.WirePrefix, StringComparison.Ordinal))
        {
            if (!AdmitsObserver(ticket, client)) return;
            // `CreatePlayerObject` stays false: an observer gets no character, and no entry in
            // `approvals` or `spawnSlots`.
            response.Approved = true;
            response.Reason = "";
        }
        else ApprovePlayer(ticket, client, response);
    }

    /// <summary>
    /// Signature, payload, claims, reuse and room are tested in this order, and state is written
    /// only after the last test. The client reads a general reason, the diagnostic the exact one.
    /// </summary>
    void ApprovePlayer(string ticket, ulong client, ApprovalResponse response)
    {
        var utcMs = App.Clock.UtcMs;
        var now = utcMs / 1000;
        if (!JoinTicketCodec.TryVerify(ticket, secret, out var payload)) { Refuse(client, "ticket-invalid"); return; }
        if (TicketClaims.Read<JoinTicketClaims>(payload) is not { } claims) { Refuse(client, "ticket-payload-invalid"); return; }
        if (!JoinTicketCodec.ClaimsMatch(claims, MatchId, gameVersion, protocolVersion, now)) { Refuse(client, "ticket-claims-invalid"); return; }

        // Removing the current entry does not disturb a `foreach` over a .NET dictionary; adding
        // one would.
        foreach (var (nonce, expiry) in consumedTickets)
            if (expiry <= now) consumedTickets.Remove(nonce);
        if (consumedTickets.ContainsKey(claims.nonce))
        {
            response.Reason = "Join ticket has already been used.";
            Refuse(client, "ticket-replayed");
            return;
        }

        int slot;
        if (registry is not null)
        {
            // Comes after the ticket tests because it changes the registry: a refusal further down
            // would leave a participant admitted who never gets in.
            if (!registry.TryAdmit(claims, client, utcMs, out var binding, out var reason))
            {
                response.Reason = "This connection cannot be admitted. Retry resume or return to the lobby.";
                Refuse(client, reason);
                return;
            }
            slot = binding!.Slot;
        }
        else
        {
            if (network.ConnectedClientIds.Count >= maxPlayers || spawnSlots.Count >= maxPlayers)
            {
                response.Reason = "The room is full.";
                Refuse(client, "room-full");
                return;
            }
            // The lowest free slot. It ends below `maxPlayers`, since fewer slots than that are
            // taken: with 0 and 2 in use it gives 1.
            slot = 0;
            while (spawnSlots.ContainsValue(slot)) slot++;
        }

        response.Position = claims.resume ? ResumePosition(claims.hobrinId, slot) : SpawnPosition(slot);
        response.Rotation = Quaternion.Identity;
        approvals[client] = claims;
        spawnSlots[client] = slot;
        // The ticket is used up only here, so one that was turned away from a full room can be
        // shown again while it is valid.
        consumedTickets[claims.nonce] = claims.expiresAt;
        response.Approved = response.CreatePlayerObject = true;
        response.Reason = "";
        Diagnostic("approval-accepted", $"client={client} approved={approvals.Count} players={network.ConnectedClientIds.Count}");
    }

    /// Where the character stood; the one that was kept makes room for the new one.
    Vector3 ResumePosition(string hobrin, int slot)
    {
        if (retainedHobrins.Remove(hobrin, out var kept) && kept is { Exists: true, IsSpawned: true })
        {
            // The place must be read before the despawn. The new character enters
            // `retainedHobrins` later, through `BindSocialPlayer`.
            lastRoots[hobrin] = RootOf(kept);
            kept.Despawn();
        }
        return lastRoots.TryGetValue(hobrin, out var last) ? last : SpawnPosition(slot);
    }

    /// <summary>
    /// `Admit` stands last in the chain, so the observer is registered only after signature,
    /// payload and claims have passed. Outside a social match the ticket is not even verified.
    /// </summary>
    bool AdmitsObserver(string ticket, ulong client)
    {
        var now = App.Clock.UtcMs / 1000;
        return IsSocial && ObserverTicketCodec.TryVerify(ticket, secret, out var payload)
            && TicketClaims.Read<ObserverTicketClaims>(payload) is { } claims
            && ObserverTicketCodec.ClaimsMatch(claims, MatchId, gameVersion, protocolVersion, now)
            && broadcastObservers.Admit(client, ScopeOf(claims), claims.nonce, claims.expiresAt, now);
    }

    void Refuse(ulong client, string reason) =>
        Diagnostic("approval-rejected", $"client={client} reason={reason} approved={approvals.Count} players={network.ConnectedClientIds.Count}");

    void Arrived(ulong client)
    {
        if (IsObserver(client)) { App.Log.Message("HOBRIN_OBSERVER_CONNECTED"); return; }
        // Observers returned above, so a match that only they have joined does not count as having
        // had players.
        hadPlayers = true;
        Diagnostic("layer-connected", $"client={client} players={approvals.Count}");
        App.Log.Message($"HOBRIN_PLAYER_CONNECTED client={client} players={approvals.Count}");
    }

    void Left(ulong client)
    {
        // Asked before `Remove`, since `IsObserver` goes by the same registration.
        if (IsObserver(client))
        {
            broadcastObservers.Remove(client);
            App.Log.Message("HOBRIN_OBSERVER_DISCONNECTED");
            return;
        }
        // Must come before `approvals.Remove`, which takes away the only link from connection to
        // participant. The character halts but stays in `retainedHobrins` for the grace period.
        if (approvals.TryGetValue(client, out var claims) && retainedHobrins.TryGetValue(claims.hobrinId, out var player)
            && player is { Exists: true, IsSpawned: true }) player.SceneObject.Get<NetworkCharacter>()?.HaltForTransportLoss();
        registry?.Disconnected(client, App.Clock.UtcMs, forfeited: false);
        approvals.Remove(client);
        spawnSlots.Remove(client);
        Diagnostic("layer-disconnected", $"client={client} event={network.LastDisconnect} players={approvals.Count}");
        App.Log.Message($"HOBRIN_PLAYER_DISCONNECTED client={client} players={approvals.Count}");
    }

    /// Every frame: characters whose owners did not come back in time go, connected owners get fresh credentials.
    void KeepSocialPlayers(ResumeAdmissionRegistry admitted)
    {
        var now = App.Clock.UtcMs;
        if (retainedHobrins.Count > 0)
        {
            foreach (var (hobrin, player) in retainedHobrins)
            {
                if (player is not { Exists: true, IsSpawned: true }) { retainedHobrins.Remove(hobrin); continue; }
                // Noted every frame, so that a participant who resumes after the despawn still
                // returns to where the character stood.
                lastRoots[hobrin] = RootOf(player);
                // A character without a binding is left standing; only a binding that is no longer
                // active ends it.
                if (admitted.Find(hobrin) is not { } binding || binding.ActiveAt(now)) continue;
                retainedHobrins.Remove(hobrin);
                player.Despawn();
            }
        }
        // The cleanup above runs every frame, the credentials below only every 20 seconds or after
        // a new character was bound.
        if (App.Clock.RealTime < nextCredentialRenewal) return;
        nextCredentialRenewal = App.Clock.RealTime + CredentialRenewalSeconds;
        foreach (var binding in admitted.Bindings)
        {
            if (!binding.Connected || !retainedHobrins.TryGetValue(binding.Hobrin, out var player)
                || player.SceneObject.Get<ISocialChannel>() is not { } channel
                || admitted.Credential(binding.Hobrin, MatchId, gameVersion, protocolVersion, now) is not { } claims) continue;
            // The claims carry seconds, the channel takes milliseconds. The generation goes along
            // so that the owner's acknowledgement can name the credential it received.
            channel.SendResumeCredential(ResumeCredentialCodec.Sign(TicketClaims.Write(claims), secret), claims.expiresAt * 1000, binding.Generation);
        }
    }

    /// <summary>
    /// The character's authoritative position comes first; the scene object's own serves only when
    /// there is no `NetworkCharacter`.
    /// </summary>
    static Vector3 RootOf(NetObject player) =>
        player.SceneObject.Get<NetworkCharacter>() is { } character ? new(character.AuthoritativePosition, 0) : player.SceneObject.Position;
}
