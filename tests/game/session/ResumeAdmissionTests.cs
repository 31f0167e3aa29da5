/*
 * Tests the registry that gives out places and keeps them for dropped players, on its own without
 * server or network. Time is the field `now`, which a test moves by hand and passes to each call.
 * Fresh makes the claims of a first join, With those of a return by credential, and Admit gives
 * the reason for a refusal or an empty text on success. The test framework makes a new instance
 * for every case, so each starts with an empty registry of four places.
 */
using Hobrin;
using Pelmora.Match;

namespace Pelmora.Game;

public class ResumeAdmissionTests
{
    const long Grace = 30_000;

    readonly ResumeAdmissionRegistry registry = new(4, Grace);
    long now = 1_800_000_000_000;

    static string Id(int number) => number.ToString("x32");

    static JoinTicketClaims Fresh(int hobrin, string name = "Ada") => new() { hobrinId = Id(hobrin), playerName = name, connectionGeneration = 1 };

    /// <summary>
    /// Takes id, generation and credential from the one issued, but the name from the test, so that
    /// a return under another name can be tried.
    /// </summary>
    static JoinTicketClaims With(ResumeCredentialClaims credential, string name = "Ada") => new()
    {
        hobrinId = credential.hobrinId, playerName = name, connectionGeneration = 1,
        resume = true, resumeGeneration = credential.generation, resumeCredentialId = credential.credentialId,
    };

    /// <summary>
    /// For people who must have a credential. A revoked one gets null, so that test asks the
    /// registry itself.
    /// </summary>
    ResumeCredentialClaims Credential(int hobrin) => registry.Credential(Id(hobrin), Id(99), "1", "4", now)!;

    string Admit(JoinTicketClaims claims, ulong client) => registry.TryAdmit(claims, client, now, out _, out var reason) ? "" : reason;

    [Fact]
    public void DroppedPlayerComesBackToItsSlot()
    {
        Assert.Equal("", Admit(Fresh(1), 1));
        Assert.Equal("", Admit(Fresh(2), 2));
        var first = Credential(2);
        Assert.Equal("resume_unavailable", Admit(With(first), 3));   // still connected
        registry.Disconnected(2, now, false);
        now += Grace - 1;
        // A wrong name is refused and does not use up the credential, which works for the right
        // name just below.
        Assert.Equal("resume_unavailable", Admit(With(first, "Eve"), 3));
        var claims = With(first);
        Assert.Equal("", Admit(claims, 3));
        // The registry writes the raised generation into the claims it was given, which is why
        // they are kept in a variable.
        Assert.Equal(2ul, claims.connectionGeneration);
        // Slots count from 0, so the second player is back in slot 1, now under client id 3.
        Assert.Equal((1, 3ul), (registry.Find(Id(2))!.Slot, registry.Find(Id(2))!.ClientId));
        Assert.NotEqual(first.credentialId, Credential(2).credentialId);
    }

    [Fact]
    public void OldCredentialCountsUntilTheNewOneIsConfirmed()
    {
        Admit(Fresh(1), 1);
        var first = Credential(1);
        // Clients 2 and 3 both return with the first credential, although a newer one is issued
        // after each return. As long as none is acknowledged, the old one goes on counting.
        for (ulong client = 2; client < 4; client++)
        {
            registry.Disconnected(client - 1, now, false);
            Assert.Equal("", Admit(With(first), client));
            Credential(1);
        }
        // Both numbers have to fit: 99 and 2 each spoil one of them, and a failed call confirms
        // nothing.
        Assert.False(registry.Acknowledge(Id(1), 3, 99));
        Assert.False(registry.Acknowledge(Id(1), 2, 3));
        Assert.True(registry.Acknowledge(Id(1), 3, 3));
        registry.Disconnected(3, now, false);
        Assert.Equal("resume_unavailable", Admit(With(first), 4));
    }

    [Theory]
    [InlineData(Grace, 0)]          // the place is no longer kept
    [InlineData(0, 120_000)]        // the credential has run out while connected
    public void TooLateIsTooLate(long away, long silent)
    {
        Admit(Fresh(1), 1);
        var credential = Credential(1);
        now += silent;
        registry.Disconnected(1, now, false);
        // Exactly Grace is already too late, while Grace - 1 is still in time in the first test.
        // In the second case no time passes here, so only the credential's age can be the reason.
        now += away;
        Assert.Equal("resume_unavailable", Admit(With(credential), 2));
    }

    [Fact]
    public void PlaceIsKeptForTheGraceAndThenGivenAway()
    {
        for (var i = 1; i <= 4; i++) Assert.Equal("", Admit(Fresh(i), (ulong)i));
        registry.Disconnected(2, now, false);
        // The dropped player's place still counts as taken during the grace.
        Assert.Equal("room_full", Admit(Fresh(5), 5));
        now += Grace;
        Assert.Equal("", Admit(Fresh(5), 5));
        // The newcomer gets the place that was given up, slot 1, since the other three are in use.
        Assert.Equal(1, registry.Find(Id(5))!.Slot);
        Assert.Equal("room_full", Admit(Fresh(2), 6));   // known already
    }

    [Fact]
    public void WithoutCredentialThereIsNoWayBack()
    {
        Admit(Fresh(1), 1);
        var credential = Credential(1);
        registry.Revoke(Id(1));
        Assert.Null(registry.Credential(Id(1), Id(99), "1", "4", now));
        registry.Disconnected(1, now, false);
        // After a revocation no grace is granted, so the place is not held.
        Assert.Equal(0, registry.Find(Id(1))!.GraceUntil);
        Assert.Equal("resume_unavailable", Admit(With(credential), 2));
    }

    [Fact]
    public void ThirtyTwoPeopleAMatch()
    {
        for (var i = 1; i <= 32; i++)
        {
            Assert.Equal("", Admit(Fresh(i), (ulong)i));
            // With true the place is free at once: the clock stands still, and yet 32 people pass
            // through four places. The 33rd is therefore refused for the number of people, not for
            // want of a place.
            registry.Disconnected((ulong)i, now, true);
        }
        Assert.Equal("room_full", Admit(Fresh(33), 33));
    }

    /// <summary>
    /// Each case sets one limit just out of range and leaves the other at a value that the tests
    /// above use with success.
    /// </summary>
    [Theory]
    [InlineData(1, 30_000)]
    [InlineData(17, 30_000)]
    [InlineData(4, 999)]
    [InlineData(4, 120_001)]
    public void RefusesImpossibleLimits(int capacity, long grace) =>
        Assert.Equal("Invalid admission limits.", Assert.Throws<ArgumentException>(() => new ResumeAdmissionRegistry(capacity, grace)).Message);
}
