/*
 * Decides on the match server who may connect and where a character starts. The network calls
 * Approve with the ticket, whose prefix sends it to ApprovePlayer or AdmitsObserver. An accepted
 * player is entered in approvals and spawnSlots under the client's number, and Left takes both
 * entries out again. Observers are held in broadcastObservers and get no character. Arrived and
 * Left ask IsObserver first, so they rely on what Approve has recorded.
 */
using System.Numerics;
using System.Text;
using Hobrin;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// The match server's door: who comes in, and where they stand.
partial class MatchSession
{
    const string InvalidTicket = "Invalid or expired join ticket.";

    /// <summary>
    /// Replaces malformed bytes instead of throwing, so a garbled payload ends as an ordinary
    /// refusal.
    /// </summary>
    static readonly UTF8Encoding lenientUtf8 = new(false, false);
    static readonly float[] rows = [-1.4f, -2.5f, -0.3f, 0.8f];
    static readonly float[] columns = [-1.8f, -0.85f, 0.85f, 1.8f];
    /// <summary>
    /// Used for the second row, at -2.5, where the four places stand closer together.
    /// </summary>
    static readonly float[] narrowColumns = [-0.75f, -0.25f, 0.25f, 0.75f];

    readonly Dictionary<ulong, JoinTicketClaims> approvals = [];
    /// <summary>
    /// Slot by client. A slot is free again once its entry is gone, so numbers are reused.
    /// </summary>
    readonly Dictionary<ulong, int> spawnSlots = [];
    /// <summary>
    /// Nonce to expiry in Unix seconds, by this machine's clock like the tickets themselves.
    /// </summary>
    readonly Dictionary<string, long> consumedTickets = new(StringComparer.Ordinal);
    readonly BroadcastObserverRules broadcastObservers = new();

    /// <summary>
    /// Set by PrepareResume, for modes whose players can return. While it is null, FindSlot hands
    /// out slots itself and no places are kept.
    /// </summary>
    ResumeAdmissionRegistry? resumeRegistry;

    public IReadOnlyCollection<BroadcastObserverRules.Binding> ObserverBindings => broadcastObservers.Active;
    public bool IsObserver(ulong client) => broadcastObservers.Contains(client);

    public bool TryGetApprovedPlayer(ulong client, out JoinTicketClaims claims) => approvals.TryGetValue(client, out claims!);
    /// <summary>
    /// A client without a slot gets int.MaxValue and so sorts behind all who have one.
    /// </summary>
    public int ApprovedJoinOrder(ulong client) => spawnSlots.GetValueOrDefault(client, int.MaxValue);

    /// The characters of all connected players, once for each participant: of two connections the later one counts.
    public IEnumerable<NetworkCharacter> ApprovedPlayers
    {
        get
        {
            var characters = new OrderedDictionary<string, NetworkCharacter>(StringComparer.Ordinal);
            foreach (var client in network.ConnectedClientIds)
                if (approvals.ContainsKey(client) && network.PlayerObjectOf(client)?.SceneObject.Get<NetworkCharacter>() is { IsSpawned: true, AuthoritativeHobrinId.Length: > 0 } character
                    && !(characters.TryGetValue(character.AuthoritativeHobrinId, out var other) && other.OwnerClientId > client))
                    characters[character.AuthoritativeHobrinId] = character;
            return characters.Values;
        }
    }

    /// <summary>
    /// An unknown client counts as slot 0. The remainder keeps the index below the social mode's
    /// greatest number of players.
    /// </summary>
    public int CosmeticIndexOf(ulong client) => spawnSlots.GetValueOrDefault(client) % Rules.GameMode.Social.MostPlayers;
    public int CosmeticIndexForHobrin(string hobrin) => (resumeRegistry?.Find(hobrin)?.Slot ?? 0) % Rules.GameMode.Social.MostPlayers;

    /// <summary>
    /// Four slots fill a row, and after 16 they repeat. Slot 6 is row 1, column 2, which gives
    /// (0.25, -2.5, 0); slot 16 stands where slot 0 does.
    /// </summary>
    public static Vector3 SpawnPosition(int slot)
    {
        var row = slot / 4 % 4;
        return new((row == 1 ? narrowColumns : columns)[slot % 4], rows[row], 0);
    }

    public void Approve(byte[] payload, ulong client, ApprovalResponse response)
    {
        // Everything starts as refused, so a branch that returns early lets nobody in.
        // CreatePlayerObject stays false for observers.
        response.Approved = response.CreatePlayerObject = response.Pending = false;
        var ticket = lenientUtf8.GetString(payload);
        if (!gameplayLoaded) Refuse(client, response, "gameplay-not-ready");
        else if (!ticket.StartsWith(ObserverTicketCodec.WirePrefix, StringComparison.Ordinal)) ApprovePlayer(ticket, client, response);
        else
        {
            response.Approved = AdmitsObserver(ticket, client);
            response.Reason = response.Approved ? "" : InvalidTicket;
        }
    }

    /// <summary>
    /// The order matters: the signature is checked before the payload is read, and the nonce only
    /// once the claims match. FindSlot comes last because the registry may admit the player there,
    /// which must not happen for a ticket that fails another check.
    /// </summary>
    void ApprovePlayer(string ticket, ulong client, ApprovalResponse response)
    {
        var now = App.Clock.UtcMs / 1000;
        if (!JoinTicketCodec.TryVerify(ticket, secret, out var payload)) Refuse(client, response, "ticket-invalid");
        else if (TicketClaims.Read<JoinTicketClaims>(payload) is not { } claims) Refuse(client, response, "ticket-payload-invalid");
        else if (!JoinTicketCodec.ClaimsMatch(claims, MatchId, gameVersion, protocolVersion, now)) Refuse(client, response, "ticket-claims-invalid");
        else if (IsConsumed(claims.nonce, now)) Refuse(client, response, "ticket-replayed", "Join ticket has already been used.");
        else if (FindSlot(claims, client, response) is { } slot)
        {
            // For a resume this also despawns the character that was kept, so it must run only
            // after the slot has been granted.
            response.Position = claims.resume ? ResumePosition(claims.hobrinId, slot) : SpawnPosition(slot);
            response.Rotation = Quaternion.Identity;
            approvals[client] = claims;
            spawnSlots[client] = slot;
            // Spent only on success: a ticket refused because the room was full is not marked as
            // used here.
            consumedTickets[claims.nonce] = claims.expiresAt;
            response.Approved = response.CreatePlayerObject = true;
            response.Reason = "";
            Diagnostic("approval-accepted", $"client={client} approved={approvals.Count} players={network.ConnectedClientIds.Count}");
        }
    }

    /// A ticket opens the door once. After its expiry nobody has to remember it.
    bool IsConsumed(string nonce, long now)
    {
        // A Dictionary allows Remove while it is being enumerated, but adding a key in this loop
        // would make it throw.
        foreach (var (used, expiry) in consumedTickets)
            if (expiry <= now) consumedTickets.Remove(used);
        return consumedTickets.ContainsKey(nonce);
    }

    /// The lowest free one, or none after a refusal. A social match keeps the slots of those who dropped.
    int? FindSlot(JoinTicketClaims claims, ulong client, ApprovalResponse response)
    {
        if (resumeRegistry is not null)
        {
            if (resumeRegistry.TryAdmit(claims, client, App.MatchTime, out var binding, out var reason)) return binding!.Slot;
            Refuse(client, response, reason, "This connection cannot be admitted. Retry resume or return to the lobby.");
            return null;
        }
        // Both counts are tested because a client can have a slot before it is connected, or be
        // connected without one.
        if (network.ConnectedClientIds.Count >= maxPlayers || spawnSlots.Count >= maxPlayers)
        {
            Refuse(client, response, "room-full", "The room is full.");
            return null;
        }
        // With slots 0 and 2 taken this gives 1. Fewer than maxPlayers are taken here, so the
        // result stays below maxPlayers.
        var slot = 0;
        while (spawnSlots.ContainsValue(slot)) slot++;
        return slot;
    }

    /// <summary>
    /// Admit ends the chain because it records the observer; it is reached only with a verified
    /// ticket whose claims fit this match. Outside a social match the answer is no.
    /// </summary>
    bool AdmitsObserver(string ticket, ulong client)
    {
        var now = App.Clock.UtcMs / 1000;
        return IsSocial && ObserverTicketCodec.TryVerify(ticket, secret, out var payload)
            && TicketClaims.Read<ObserverTicketClaims>(payload) is { } claims
            && ObserverTicketCodec.ClaimsMatch(claims, MatchId, gameVersion, protocolVersion, now)
            && broadcastObservers.Admit(client, ScopeOf(claims), claims.nonce, claims.expiresAt, now);
    }

    /// <summary>
    /// The client reads only the general text in `told`; the exact reason goes to the log.
    /// </summary>
    void Refuse(ulong client, ApprovalResponse response, string reason, string told = InvalidTicket)
    {
        response.Reason = told;
        Diagnostic("approval-rejected", $"client={client} reason={reason} approved={approvals.Count} players={network.ConnectedClientIds.Count}");
    }

    void Arrived(ulong client)
    {
        // Returns before hadPlayers is set: a match that only observers have visited still counts
        // as one to which nobody came.
        if (IsObserver(client)) { Visit("HOBRIN_OBSERVER_CONNECTED"); return; }
        hadPlayers = true;
        Diagnostic("layer-connected", $"client={client} players={approvals.Count}");
        Visit($"HOBRIN_PLAYER_CONNECTED client={client} players={approvals.Count}");
    }

    void Left(ulong client)
    {
        if (IsObserver(client))
        {
            broadcastObservers.Remove(client);
            Visit("HOBRIN_OBSERVER_DISCONNECTED");
            return;
        }
        // Must come before the entry leaves approvals, since the claims lead to the kept
        // character. It is halted so that it doesn't go on moving without its owner.
        if (approvals.TryGetValue(client, out var claims) && retainedHobrins.TryGetValue(claims.hobrinId, out var player)
            && player is { Exists: true, IsSpawned: true }) player.SceneObject.Get<NetworkCharacter>()?.HaltForTransportLoss();
        resumeRegistry?.Disconnected(client, App.MatchTime, forfeited: false);
        approvals.Remove(client);
        spawnSlots.Remove(client);
        Diagnostic("layer-disconnected", $"client={client} event={network.LastDisconnect} players={approvals.Count}");
        Visit($"HOBRIN_PLAYER_DISCONNECTED client={client} players={approvals.Count}");
    }
}
