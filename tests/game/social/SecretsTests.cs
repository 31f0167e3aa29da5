/*
 * Records the traffic of each of five clients and searches it for ids and names after a murder.
 * The taps are put around the transports before the clients join, the players are spread over
 * three places, and the recordings of two are emptied just before the kill. The witness is the
 * counterproof: what must be missing from the lonely player's bytes must be found in his.
 */
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

/// What reaches a client, byte for byte.
public class SecretsTests
{
    /// Somebody alone in storage hears of a murder in the hall neither by body, nor by name, nor by what the dead one is now.
    [Fact]
    public void WhoSeesNothingReceivesNothing()
    {
        using var play = new SocialPlay(players: 0);
        var taps = new Dictionary<Side, Tap>();
        foreach (var name in (string[])["Anna", "Boris", "Clara", "Dmitri", "Elena"])
        {
            var player = play.Station.Client();
            // The tap wraps the client's real transport and is kept under its player in the same
            // step.
            player.Network.Settings.Transport = taps[player] = new(player.Network.Settings.Transport!);
            play.Players.Add(play.Station.Join(player, name));
        }
        play.Begin();
        var (impostor, victim, witness, lonely) = (play.Impostor, play.Crew[0], play.Crew[1], play.Crew[2]);
        play.Place(new(5, -7), lonely);
        play.Place(new(-2, -1), impostor, victim, witness);
        play.Place(new(6, 3.5f), play.Crew[3]);
        // Outlasts the kill cooldown of 5000 ms and lets the news of the moves pass before the
        // recordings are emptied.
        play.Station.Seconds(5);
        taps[lonely].Heard.SetLength(0);
        taps[witness].Heard.SetLength(0);

        var target = SocialPlay.Of(victim).Self;
        Assert.Equal("kill_completed", play.Do(impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = target }).ReasonCode);
        play.Station.Seconds(2);
        // Single also asserts that the murder left exactly one body.
        var body = play.Server.Network.Spawned.Select(each => each.SceneObject.Get<SocialBody>()).Single(each => each is not null)!.BodyId;

        Assert.True(taps[witness].Knows(body) && taps[witness].Knows(target));
        // Shows that the lonely client was still being sent data; with silence the checks below
        // would prove nothing.
        Assert.True(taps[lonely].Heard.Length > 500);
        Assert.False(taps[lonely].Knows(body));
        foreach (var other in play.Players.Where(each => each != lonely))
            Assert.False(taps[lonely].Knows(SocialPlay.Of(other).Self) || taps[lonely].Knows(other.Own!.PlayerName));
        // Only his own character exists on his client, so the others are absent as objects too.
        Assert.Single(lonely.Network.Spawned);
    }
}
