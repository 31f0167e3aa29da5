/*
 * Checks who may watch a broadcast: how many at once, with which generation, for how long a ticket
 * holds and what a revocation does. The time is handed to each call, so the tests move it by plain
 * addition from a fixed start. xUnit makes a new instance for each test, so the rules and the
 * nonce counter start afresh.
 */
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

public class BroadcastObserverTests
{
    const long Now = 1_800_000_000;

    readonly BroadcastObserverRules rules = new();
    int nonces;

    static string Id(int number) => number.ToString("x32");

    static BroadcastScope Scope(int session, int observer, ulong generation = 1) => new()
    {
        BroadcastSessionId = Id(session), ObserverId = Id(observer), MatchId = Id(99), ConnectionGeneration = generation, ViewEpoch = 1,
    };

    /// <summary>
    /// Uses a new nonce for each call, from 1000 upwards, so a refusal in these tests comes from
    /// another rule and not from a used nonce.
    /// </summary>
    bool Admit(ulong client, BroadcastScope scope, long expiry = Now + 60, long now = Now) => rules.Admit(client, scope, Id(1000 + nonces++), expiry, now);

    [Fact]
    public void TwoWatchAndTheNextWaitsForAPlace()
    {
        Assert.True(Admit(1, Scope(1, 1)));
        Assert.False(Admit(2, Scope(1, 2)));   // the session is watched already
        Assert.False(Admit(2, Scope(2, 1)));   // the observer watches already
        Assert.True(Admit(2, Scope(2, 2)));
        // Session and observer are both new here, so only the limit of two can refuse it. Removing
        // the first client frees the place.
        Assert.False(Admit(3, Scope(3, 3)));
        rules.Remove(1);
        Assert.True(Admit(3, Scope(3, 3)));
        Assert.Equal([2ul, 3ul], rules.Active.Select(each => each.Client).Order());
    }

    [Fact]
    public void ComesBackOnlyWithAHigherGeneration()
    {
        Assert.True(Admit(1, Scope(1, 1, 5)));
        rules.Remove(1);
        // Removing a client doesn't forget its generation: 5 is refused again and 6 is taken.
        Assert.False(Admit(2, Scope(1, 1, 5)));
        Assert.True(Admit(2, Scope(1, 1, 6)));
    }

    [Fact]
    public void TicketCountsOnceAndForAMinute()
    {
        // An expiry must lie after now and at most 60 seconds ahead: 61 is too far and 0 has
        // already run out.
        Assert.False(Admit(1, Scope(1, 1), Now + 61));
        Assert.False(Admit(1, Scope(1, 1), Now));
        Assert.True(rules.Admit(1, Scope(1, 1), Id(5), Now + 60, Now));
        // Session and observer are free, so it is the nonce used a second time that is refused.
        Assert.False(rules.Admit(2, Scope(2, 2), Id(5), Now + 60, Now));
        // After its expiry the nonce is forgotten, also when the newcomer is refused.
        Assert.True(rules.Admit(2, Scope(2, 2), Id(5), Now + 120, Now + 60));
    }

    [Fact]
    public void RevokedSessionNeverComesBack()
    {
        Admit(1, Scope(1, 1));
        Admit(2, Scope(2, 2));
        Assert.Equal([1ul], rules.Revoke(Id(1)));
        Assert.Empty(rules.Revoke("none"));
        // Frees the place first, so the refusal below comes from the revocation, which holds even
        // for another observer and a higher generation.
        rules.Remove(1);
        Assert.False(Admit(3, Scope(1, 3, 9)));
    }

    [Fact]
    public void FullTablesRefuseRatherThanForget()
    {
        // Each round begins when the nonce of the round before runs out, and each gives its place
        // back. What piles up is the memory of 128 pairs of session and observer.
        for (var i = 0; i < 128; i++)
        {
            Assert.True(rules.Admit(1, Scope(i, i), Id(i), Now + i * 60 + 60, Now + i * 60));
            rules.Remove(1);
        }
        Assert.False(rules.Admit(1, Scope(500, 500), Id(500), Now + 100_060, Now + 100_000));   // a new pair
        // The nonce is the one from the refused call above, so a refusal doesn't use it up. The
        // pair is known from round 5 and comes with generation 2 after 1.
        Assert.True(rules.Admit(1, Scope(5, 5, 2), Id(500), Now + 100_060, Now + 100_000));     // a known one
    }

    /// <summary>
    /// The third row is 32 characters long but begins with a space, so the length alone isn't
    /// enough. Capital and small letters may be mixed.
    /// </summary>
    [Theory]
    [InlineData("0123456789abcdefABCDEF0123456789", true)]
    [InlineData("01234567-89ab-cdef-0123-456789abcdef", false)]
    [InlineData(" 0123456789abcdef0123456789abcde", false)]
    [InlineData("0123456789abcdef0123456789abcde", false)]
    [InlineData(null, false)]
    public void IdsAre32HexadecimalDigits(string? text, bool valid) => Assert.Equal(valid, BroadcastObserverRules.Id(text));
}
