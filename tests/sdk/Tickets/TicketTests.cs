/*
 * Tests the three kinds of signed tickets and the claims they carry. A codec's Sign turns text and
 * a 32-byte secret into a ticket, and TryVerify gives the text back only if the ticket is
 * unchanged and of the same kind. TicketClaims turns claims into JSON and back, and ClaimsMatch
 * then judges their content against what the server expects and the current time. The claims tests
 * start from a valid record and change one field at a time, so each refusal has one cause.
 */
using System.Security.Cryptography;
using System.Text;

namespace Hobrin;

public class TicketTests
{
    /// <summary>
    /// The 64 characters of URL-safe base64, from which the encoded parts of a ticket are made.
    /// </summary>
    const string Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    /// <summary>
    /// Unix time in seconds here, so Now + 300 is five minutes.
    /// </summary>
    const long Now = 1_800_000_000;
    static readonly byte[] Secret = [.. Enumerable.Range(1, 32).Select(n => (byte)n)];
    static readonly string Id = new('a', 32);

    /// <summary>
    /// Func cannot have an out parameter, hence a delegate type of its own.
    /// </summary>
    delegate bool Verify(string? ticket, byte[]? secret, out string? payload);
    /// <summary>
    /// The numbers in the theory below are indexes into this array.
    /// </summary>
    static readonly (Func<string, byte[], string> Sign, Verify Verify)[] Kinds =
    [
        (JoinTicketCodec.Sign, JoinTicketCodec.TryVerify),
        (ObserverTicketCodec.Sign, ObserverTicketCodec.TryVerify),
        (ResumeCredentialCodec.Sign, ResumeCredentialCodec.TryVerify),
    ];

    [Theory, InlineData(0), InlineData(1), InlineData(2)]
    public void Any_changed_character_is_refused(int kind)
    {
        var (sign, verify) = Kinds[kind];
        // Letters outside ASCII show that the text survives the way through bytes and back.
        var ticket = sign("{\"playerName\":\"Ёлка\"}", Secret);
        Assert.True(verify(ticket, Secret, out var payload));
        Assert.Equal("{\"playerName\":\"Ёлка\"}", payload);

        // Tries each position with each other character. The last one matters most: 43 characters
        // carry 258 bits for a 256-bit signature, so a lenient decoder would ignore two of them
        // and accept a changed ticket.
        for (var i = 0; i < ticket.Length; i++)
            foreach (var other in Alphabet + ".= \n+/é")
                if (other != ticket[i])
                    Assert.False(verify($"{ticket[..i]}{other}{ticket[(i + 1)..]}", Secret, out _), $"{i}: {other}");

        foreach (var bad in new[] { null, "", ".", ticket[..^1], ticket + "=", ticket + " ", ticket + ".", ticket.ToUpperInvariant() })
            Assert.False(verify(bad, Secret, out _));
        // In turn: no secret, an empty one, 31 bytes, 32 with the last changed, and 33. A longer
        // or shorter key must be refused, not cut or padded.
        foreach (var secret in new[] { null, [], Secret[..31], [.. Secret[..31], (byte)0], [.. Secret, (byte)1] })
        {
            Assert.False(verify(ticket, secret, out payload));
            Assert.Null(payload);
        }
        for (var other = 0; other < Kinds.Length; other++)
            if (other != kind)
            {
                Assert.False(Kinds[other].Verify(ticket, Secret, out _));
                // Nor does a ticket pass with the prefix of another kind: each kind has a key of its own.
                var prefix = Kinds[other].Sign("x", Secret).Split('.')[..^2];
                // Puts the other kind's prefix before this ticket's own claims and signature,
                // which are its last two parts.
                Assert.False(Kinds[other].Verify(string.Join('.', [.. prefix, .. ticket.Split('.')[^2..]]), Secret, out _));
            }
    }

    [Fact]
    public void Length_is_limited_before_anything_is_decoded()
    {
        // 735 bytes of claims make 980 characters, the full stop and the signature the other 44.
        Assert.True(JoinTicketCodec.TryVerify(JoinTicketCodec.Sign(new('x', 735), Secret), Secret, out _));
        // One byte more makes 982 characters of claims and 1026 in all, over the limit of 1024.
        // Sign still produces it and only TryVerify refuses.
        Assert.False(JoinTicketCodec.TryVerify(JoinTicketCodec.Sign(new('x', 736), Secret), Secret, out _));
        // The limit counts bytes, not characters: "é" takes two in UTF-8, so 351 of them make 702.
        // At the end 350, exactly 700 bytes, pass.
        Assert.Throws<ArgumentException>(() => ObserverTicketCodec.Sign(new('é', 351), Secret));
        Assert.Throws<ArgumentException>(() => ObserverTicketCodec.Sign("{}", Secret[..31]));
        Assert.Throws<ArgumentException>(() => ResumeCredentialCodec.Sign(new('é', 351), Secret));
        Assert.Throws<ArgumentException>(() => ResumeCredentialCodec.Sign("{}", [.. Secret, 0]));
        Assert.NotEmpty(ResumeCredentialCodec.Sign(new('é', 350), Secret));
    }

    [Fact]
    public void Signed_bytes_that_are_no_text_are_refused()
    {
        // 0xc3 opens a two-byte UTF-8 character but 0x28 cannot continue it. Sign takes only text,
        // so the signature over these bytes is computed by hand.
        var claims = Convert.ToBase64String([0xc3, 0x28, 0x20]);
        var signature = Convert.ToBase64String(HMACSHA256.HashData(Secret, Encoding.ASCII.GetBytes(claims)));
        Assert.False(JoinTicketCodec.TryVerify($"{claims}.{signature.TrimEnd('=').Replace('+', '-').Replace('/', '_')}", Secret, out var payload));
        Assert.Null(payload);
    }

    static JoinTicketClaims Join() => new()
    {
        lobbyId = "m", playerName = "Анна", gameVersion = "0.10.0", protocolVersion = "4", expiresAt = Now + 300,
        nonce = Id, hobrinId = Id, connectionGeneration = 1,
    };

    /// <summary>
    /// A resuming player has connection generation 0 and instead names a credential and its
    /// generation, the reverse of a first join.
    /// </summary>
    static JoinTicketClaims Resume() => Join() with { resume = true, connectionGeneration = 0, resumeGeneration = 3, resumeCredentialId = Id };

    [Fact]
    public void Join_claims_admit_only_what_the_lobby_meant()
    {
        bool Match(JoinTicketClaims? claims, string protocol = "4") => JoinTicketCodec.ClaimsMatch(claims, "m", "0.10.0", protocol, Now);

        Assert.True(Match(Join()));
        Assert.True(Match(Resume()));
        Assert.True(Match(Join() with { expiresAt = Now + 1 }));
        // Under protocol "3" a ticket passes without a hobrinId or connection generation, which
        // "4" demands.
        Assert.True(Match(new() { lobbyId = "m", playerName = "Ann", gameVersion = "0.10.0", protocolVersion = "3", expiresAt = Now + 1, nonce = Id }, "3"));
        // Besides wrong values this holds the edges: expiring at Now is too late, 301 seconds is
        // too long, and long.MinValue would overflow if Now were subtracted from it. A nonce of
        // the right length still fails if it starts with a space, and a Guid with dashes is no
        // valid id.
        JoinTicketClaims?[] refused =
        [
            null, new(),
            Join() with { lobbyId = "M" }, Join() with { gameVersion = "0.10" }, Join() with { protocolVersion = "3" },
            Join() with { expiresAt = Now }, Join() with { expiresAt = Now + 301 }, Join() with { expiresAt = long.MinValue },
            Join() with { playerName = " Ann" }, Join() with { nonce = "" }, Join() with { nonce = $" {Id[..31]}" }, Join() with { nonce = $" {Id}" },
            Join() with { hobrinId = "" }, Join() with { hobrinId = Guid.NewGuid().ToString() },
            Join() with { connectionGeneration = 2 }, Join() with { resumeGeneration = 1 }, Join() with { resumeCredentialId = Id },
            Resume() with { resumeGeneration = 0 }, Resume() with { resumeCredentialId = "" },
        ];
        Assert.All(refused, claims => Assert.False(Match(claims)));
    }

    [Fact]
    public void Observer_claims_live_for_a_minute()
    {
        var good = new ObserverTicketClaims
        {
            audience = ObserverTicketCodec.Audience, lobbyId = Id, broadcastSessionId = Id, observerId = Id,
            gameVersion = "1", protocolVersion = "4", expiresAt = Now + 60, nonce = Id, connectionGeneration = 1_000_000,
        };
        bool Match(ObserverTicketClaims? claims, string? lobby = null, long now = Now) => ObserverTicketCodec.ClaimsMatch(claims, lobby ?? Id, "1", "4", now);

        Assert.True(Match(good));
        Assert.True(Match(good with { connectionGeneration = 1, expiresAt = Now + 1 }));
        // The ticket would expire two seconds after this clock, well within the minute, so it is
        // the negative time that must be refused.
        Assert.False(Match(good with { expiresAt = 1 }, now: -1));
        // Both sides agree on this lobby id, so only its dashed form can be the reason for
        // refusal.
        var dashed = Guid.NewGuid().ToString();
        Assert.False(Match(good with { lobbyId = dashed }, dashed));
        // The last rows stand just outside the ranges accepted above: 1 to 60 seconds left and
        // generations 1 to 1,000,000.
        ObserverTicketClaims?[] refused =
        [
            null, new(), good with { audience = ObserverTicketCodec.Audience.ToUpperInvariant() }, good with { lobbyId = new('b', 32) },
            good with { broadcastSessionId = "" }, good with { observerId = "" }, good with { nonce = "" },
            good with { gameVersion = "2" }, good with { protocolVersion = "3" },
            good with { expiresAt = Now }, good with { expiresAt = Now + 61 },
            good with { connectionGeneration = 0 }, good with { connectionGeneration = 1_000_001 },
        ];
        Assert.All(refused, claims => Assert.False(Match(claims)));
    }

    [Fact]
    public void Resume_claims_live_for_three_minutes()
    {
        var good = new ResumeCredentialClaims
        {
            matchId = Id, hobrinId = Id, playerName = "Ann", gameVersion = "1", protocolVersion = "4", credentialId = Id,
            generation = 1, expiresAt = Now + 180,
        };
        bool Match(ResumeCredentialClaims? claims) => ResumeCredentialCodec.ClaimsMatch(claims, Id, "1", "4", Now);

        Assert.True(Match(good));
        // The highest generation accepted is one below ulong.MaxValue; the maximum itself is among
        // the refused.
        Assert.True(Match(good with { generation = ulong.MaxValue - 1, expiresAt = Now + 1 }));
        ResumeCredentialClaims?[] refused =
        [
            null, new(), good with { matchId = new('b', 32) }, good with { hobrinId = "" }, good with { credentialId = "" },
            good with { playerName = "A" }, good with { gameVersion = "2" }, good with { protocolVersion = "3" },
            good with { generation = 0 }, good with { generation = ulong.MaxValue },
            good with { expiresAt = Now }, good with { expiresAt = Now + 181 },
        ];
        Assert.All(refused, claims => Assert.False(Match(claims)));
    }

    /// <summary>
    /// A name has 2 to 24 characters. Spaces may stand inside, even two together, but not at the
    /// ends. "é" as one character passes, while "e" with a separate accent does not, nor does a
    /// letter outside the basic plane.
    /// </summary>
    [Theory]
    [InlineData("Ян", true), InlineData("Я", false), InlineData("", false), InlineData(null, false)]
    [InlineData("abcdefghijklmnopqrstuvwx", true), InlineData("abcdefghijklmnopqrstuvwxy", false)]
    [InlineData("a  b", true), InlineData(" ab", false), InlineData("ab ", false), InlineData("a\tb", false), InlineData("a+b", false)]
    [InlineData("..", true), InlineData("José_1-2.3", true), InlineData("Jose\u0301", false), InlineData("O'Neil", false), InlineData("ab\ud835\udc00", false)]
    public void Names(string? name, bool valid) => Assert.Equal(valid, JoinTicketCodec.IsPlayerNameValid(name));

    [Fact]
    public void Claims_travel_as_json_and_never_reach_a_log()
    {
        var json = TicketClaims.Write(Join());
        // The order of the members is fixed and Cyrillic letters are written as they are, not
        // escaped.
        Assert.StartsWith("{\"lobbyId\":\"m\",\"playerName\":\"Анна\",\"gameVersion\":\"0.10.0\",", json);
        Assert.EndsWith("\"connectionGeneration\":1,\"resume\":false,\"resumeGeneration\":0,\"resumeCredentialId\":\"\"}", json);
        Assert.Equal(Join(), TicketClaims.Read<JoinTicketClaims>(json));
        // A null string is read as empty and unknown members are skipped, so neither spoils the
        // claims.
        Assert.Equal("", TicketClaims.Read<JoinTicketClaims>("{\"hobrinId\":null,\"more\":[1]}")!.hobrinId);
        // Bad input gives null instead of an exception: wrong types, a fraction or a negative
        // number where none fits, half a surrogate pair, and JSON that breaks off.
        foreach (var bad in new[] { null, "", "null", "[]", "{\"nonce\":1}", "{\"expiresAt\":1.5}", "{\"connectionGeneration\":-1}", "{\"nonce\":\"\\ud800\"}", "{" })
            Assert.Null(TicketClaims.Read<JoinTicketClaims>(bad));
        // A record would normally print its members, so each claims type must replace that text or
        // a nonce could end up in a log line.
        Assert.Equal("JoinTicketClaims [private]", $"{Join()}");
        Assert.Equal("ObserverTicketClaims [private]", $"{new ObserverTicketClaims()}");
        Assert.Equal("ResumeCredentialClaims [private]", $"{new ResumeCredentialClaims()}");
    }
}
