/*
 * Checks the limits on what a bridge is set up with: its options, the runtime's address and the
 * token. Options are judged by ValidatedCopy, address and token by the BridgeEndpoint constructor,
 * and all of them refuse with an ArgumentException. Nothing is started or connected here.
 */
namespace Hobrin;

public class SettingsTests
{
    [Fact]
    public void Options_have_bounds()
    {
        // The empty change stands for the defaults. The others sit on the bounds, which belong to
        // the range: 1 to 60 for the rate, 2 to 4096 for the queue.
        Action<HobrinBridgeOptions>[] valid =
        [
            _ => { }, o => o.ObservationRateHz = 1, o => o.ObservationRateHz = 60, o => o.QueueCapacity = 2, o => o.QueueCapacity = 4096,
            o => o.MaxCommandsPerPump = 1, o => o.MaxCommandsPerPump = 4096,
        ];
        Action<HobrinBridgeOptions>[] invalid =
        [
            o => o.ObservationRateHz = 0.5, o => o.ObservationRateHz = 61, o => o.ObservationRateHz = double.NaN,
            o => o.HeartbeatIntervalSeconds = 0, o => o.HeartbeatIntervalSeconds = double.NaN,
            o => o.PeerTimeoutSeconds = 1, o => o.PeerTimeoutSeconds = double.PositiveInfinity,
            o => o.HandshakeTimeoutSeconds = 0, o => o.HandshakeTimeoutSeconds = double.PositiveInfinity,
            o => o.QueueCapacity = 1, o => o.QueueCapacity = 4097, o => o.MaxCommandsPerPump = 0, o => o.MaxCommandsPerPump = 4097,
        ];
        // A fresh object for each change, so a refusal comes from that one value and not from an
        // earlier one.
        static HobrinBridgeOptions With(Action<HobrinBridgeOptions> change) { var options = new HobrinBridgeOptions(); change(options); return options; }
        Assert.All(valid, change => Assert.NotNull(With(change).ValidatedCopy()));
        Assert.All(invalid, change => Assert.Equal("Invalid bridge timing/buffer options.", Assert.Throws<ArgumentException>(() => With(change).ValidatedCopy()).Message));
    }

    [Theory]
    [InlineData("http://127.0.0.1:50051", true), InlineData("http://localhost/", true), InlineData("http://[::1]:1/", true), InlineData("HTTP://LOCALHOST:9", true)]
    [InlineData("https://127.0.0.1", false), InlineData("http://127.0.0.2", false), InlineData("http://example.org", false), InlineData("http://0.0.0.0", false)]
    [InlineData("http://127.0.0.1/a", false), InlineData("http://127.0.0.1/?a", false), InlineData("http://127.0.0.1/#a", false), InlineData("http://a@127.0.0.1/", false)]
    public void The_runtime_is_on_this_machine(string address, bool valid)
    {
        // An endpoint may end up in a log as text, so its string form must not show the token.
        if (valid) Assert.DoesNotContain(Rig.Token, $"{new BridgeEndpoint(address, Rig.Token)}");
        else Assert.Equal("address", Assert.Throws<ArgumentException>(() => new BridgeEndpoint(address, Rig.Token)).ParamName);
    }

    /// <summary>
    /// Both ends are tested: lengths 32 and 1024 pass, 31 and 1025 do not; '!' and '~' are the
    /// first and last letters allowed, with space and 007f just outside.
    /// </summary>
    [Theory]
    [InlineData(31, 'a', "Bridge token must contain 32–1024 ASCII characters."), InlineData(1025, 'a', "Bridge token must contain 32–1024 ASCII characters.")]
    [InlineData(32, ' ', "Bridge token must contain printable ASCII without whitespace."), InlineData(32, 'é', "Bridge token must contain printable ASCII without whitespace.")]
    [InlineData(32, '\u007f', "Bridge token must contain printable ASCII without whitespace.")]
    [InlineData(32, '!', null), InlineData(1024, '~', null)]
    public void Tokens_are_printable(int length, char letter, string? refusal)
    {
        void Make() => _ = new BridgeEndpoint("http://localhost", new string(letter, length));
        if (refusal is null) Make();
        else Assert.StartsWith(refusal, Assert.Throws<ArgumentException>(Make).Message);
    }
}
