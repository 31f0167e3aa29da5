/*
 * Decides who gets a slot in a social match and who may return to it after losing the connection.
 * TryAdmit passes a ticket either to Join, which makes a new binding in the lowest free slot, or
 * to Resume, which revives a disconnected binding under a new generation and a new credential id.
 * Credential then gives that id its expiry, Acknowledge drops the one before it, and Disconnected
 * starts the grace time or ends the claim. Bindings stay in the dictionary even when revoked or
 * expired, so an id can join only once.
 */
using Hobrin;

namespace Pelmora.Match;

/// Everybody who was ever admitted to a social match: their slot, their generation of connection, the credential
/// that brings them back, and how long their place is kept. Times are match time.
public sealed class ResumeAdmissionRegistry
{
    /// <summary>
    /// Counts everybody ever admitted, gone or not, while the capacity limits only the slots held
    /// at one time.
    /// </summary>
    const int MostBindings = 32;
    const long CredentialLife = 120_000;
    const string Unavailable = "resume_unavailable";
    const string Full = "room_full";

    readonly Dictionary<string, Binding> bindings = new(StringComparer.Ordinal);
    readonly int capacity;
    readonly long graceMs;

    public ResumeAdmissionRegistry(int capacity, long graceMs)
    {
        if (capacity is < 2 or > 16 || graceMs is < 1000 or > 120_000) throw new ArgumentException("Invalid admission limits.");
        this.capacity = capacity;
        this.graceMs = graceMs;
    }

    public sealed class Binding
    {
        public string Hobrin { get; init; } = "";
        public string Name { get; init; } = "";
        public string CredentialId { get; internal set; } = "";

        /// Still good while the client has not confirmed the newer one.
        public string PreviousCredentialId { get; internal set; } = "";

        /// Which connection of this participant it is, from 1.
        public ulong Generation { get; internal set; }
        public ulong ClientId { get; internal set; }
        public ulong PreviousGeneration { get; internal set; }
        public int Slot { get; init; }
        public bool Connected { get; internal set; }
        public bool CredentialAcknowledged { get; internal set; }
        /// <summary>
        /// Zero while connected and after a revocation; otherwise the first moment at which the
        /// place is no longer kept.
        /// </summary>
        public long GraceUntil { get; internal set; }
        public long PreviousExpiresAt { get; internal set; }
        /// <summary>
        /// Zero until Credential is called for the current id; until then that id can't bring
        /// anybody back.
        /// </summary>
        public long CredentialExpiresAt { get; internal set; }

        /// Holds a slot.
        public bool ActiveAt(long now) => Connected || now < GraceUntil;

        public override string ToString() => "ResumeBinding [private]";
    }

    /// <summary>
    /// A live view, not a copy: a join during an enumeration makes the enumeration throw.
    /// </summary>
    public IReadOnlyCollection<Binding> Bindings => bindings.Values;

    public Binding? Find(string? hobrin) => hobrin is null ? null : bindings.GetValueOrDefault(hobrin);

    /// On success the claims carry the generation of this connection.
    public bool TryAdmit(JoinTicketClaims? claims, ulong client, long now, out Binding? binding, out string reason)
    {
        binding = null;
        reason = Unavailable;
        if (claims is null || !Ids.Valid(claims.hobrinId) || !JoinTicketCodec.IsPlayerNameValid(claims.playerName)) return false;
        binding = claims.resume ? Resume(claims, client, now) : Join(claims, client, now, out reason);
        if (binding is null) return false;
        claims.connectionGeneration = binding.Generation;
        reason = "";
        return true;
    }

    /// Without a credential, or when the place is given up, there is no way back.
    public void Disconnected(ulong client, long now, bool forfeited)
    {
        // Only a connected binding matches, so a repeated notice for the same client can't extend
        // the grace time.
        if (bindings.Values.FirstOrDefault(each => each.Connected && each.ClientId == client) is not { } binding) return;
        binding.Connected = false;
        // Somebody revoked while still connected arrives here without an id, gets no grace time
        // and frees his slot at once.
        if (forfeited || binding.CredentialId.Length == 0) Revoke(binding.Hobrin);
        else binding.GraceUntil = now + graceMs;
    }

    /// <summary>
    /// Leaves Connected alone: a revoked player who is still connected holds his slot until
    /// Disconnected is called.
    /// </summary>
    public void Revoke(string? hobrin)
    {
        if (Find(hobrin) is not { } binding) return;
        binding.CredentialId = binding.PreviousCredentialId = "";
        binding.GraceUntil = binding.PreviousExpiresAt = binding.CredentialExpiresAt = 0;
    }

    /// <summary>
    /// Client and generation must both be those of the present connection, so a late answer from an
    /// earlier one changes nothing.
    /// </summary>
    public bool Acknowledge(string? hobrin, ulong generation, ulong client)
    {
        if (Find(hobrin) is not { Connected: true } binding || binding.ClientId != client || binding.Generation != generation) return false;
        binding.PreviousCredentialId = "";
        binding.PreviousExpiresAt = 0;
        binding.CredentialAcknowledged = true;
        return true;
    }

    /// A renewal keeps the id and moves the expiry.
    public ResumeCredentialClaims? Credential(string? hobrin, string match, string gameVersion, string protocolVersion, long now)
    {
        if (Find(hobrin) is not { Connected: true, CredentialId.Length: > 0 } binding) return null;
        // Kept in milliseconds but claimed in whole seconds, rounded down: at 5_500 the registry
        // keeps 125_500 and the claims say 125.
        binding.CredentialExpiresAt = now + CredentialLife;
        return new()
        {
            matchId = match,
            hobrinId = binding.Hobrin,
            playerName = binding.Name,
            gameVersion = gameVersion,
            protocolVersion = protocolVersion,
            credentialId = binding.CredentialId,
            generation = binding.Generation,
            expiresAt = binding.CredentialExpiresAt / 1000,
        };
    }

    Binding? Resume(JoinTicketClaims claims, ulong client, long now)
    {
        // The same grace test as in ActiveAt, so nobody returns to a slot that Join may have given
        // away. At the greatest generation the increment below would wrap to 0.
        if (Find(claims.hobrinId) is not { Connected: false } binding || binding.Name != claims.playerName
            || now >= binding.GraceUntil || binding.Generation == ulong.MaxValue) return null;

        // Suppose A belongs to generation 1. Returning with A gives generation 2 and B, and A
        // becomes the previous id. If the connection drops before B is acknowledged, the client
        // may show A with generation 1 again and gets generation 3 and C, with A still the
        // previous id. Once B is acknowledged, A is refused.
        if (claims.resumeGeneration == binding.Generation && Same(claims.resumeCredentialId, binding.CredentialId) && now < binding.CredentialExpiresAt)
        {
            binding.PreviousCredentialId = binding.CredentialId;
            binding.PreviousGeneration = binding.Generation;
            binding.PreviousExpiresAt = binding.CredentialExpiresAt;
        }
        else if (binding.CredentialAcknowledged || claims.resumeGeneration != binding.PreviousGeneration
            || !Same(claims.resumeCredentialId, binding.PreviousCredentialId) || now >= binding.PreviousExpiresAt) return null;

        binding.Connected = true;
        binding.CredentialAcknowledged = false;
        binding.GraceUntil = 0;
        binding.Generation++;
        binding.ClientId = client;
        binding.CredentialId = Ids.New();
        binding.CredentialExpiresAt = 0;
        return binding;
    }

    Binding? Join(JoinTicketClaims claims, ulong client, long now, out string reason)
    {
        reason = Unavailable;
        if (claims.connectionGeneration != 1 || claims.resumeGeneration != 0 || !string.IsNullOrEmpty(claims.resumeCredentialId)) return null;
        reason = Full;
        // A known id is refused here even when its place has lapsed; its only way in is Resume.
        if (bindings.ContainsKey(claims.hobrinId) || bindings.Count >= MostBindings) return null;
        var taken = bindings.Values.Where(each => each.ActiveAt(now)).Select(each => each.Slot).ToHashSet();
        if (taken.Count >= capacity) return null;

        // With slots 0 and 2 taken this gives 1. Fewer slots are taken than the capacity, so the
        // result stays below it.
        var slot = 0;
        while (taken.Contains(slot)) slot++;
        return bindings[claims.hobrinId] = new()
        {
            Hobrin = claims.hobrinId,
            Name = claims.playerName,
            Slot = slot,
            Generation = 1,
            ClientId = client,
            CredentialId = Ids.New(),
            Connected = true,
        };
    }

    /// <summary>
    /// A cleared id matches nothing, not even an equally empty one from a ticket.
    /// </summary>
    static bool Same(string? given, string known) => known.Length > 0 && string.Equals(given, known, StringComparison.Ordinal);
}
