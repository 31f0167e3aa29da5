/*
 * Runs a spectator that draws its views at 800 by 600 and checks what it confirms, shows and
 * passes to an agent. The constructor starts the match, then the watcher, whose agent transport is
 * replaced by the AgentStandIn before time moves on. ConfirmedIn measures through the server's
 * counter how many pictures were confirmed, and All searches the interface. The private Until is
 * for results that come through the agent bridge, where station time alone is not enough. The
 * shared xUnit collection keeps these tests from running at the same time as others in it.
 */
using System.Numerics;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Local;
using Pelmora.Net;

namespace Pelmora.Game;

/// A spectator with a real screen, though nobody looks at it.
[Collection("Screen")]
public sealed class WatchedScreenTests : IDisposable
{
    readonly SocialPlay play = new();
    readonly AgentStandIn agent = new();
    readonly Side watcher;

    public WatchedScreenTests()
    {
        // The match has to be running before a spectator can join it.
        play.Begin();
        watcher = play.Station.Watch('b', prepare: side => side.App.Scenes.First<BroadcastClientController>()!.Transport = () => agent, options: ["-screen-width", "800", "-screen-height", "600"]);
        play.Station.Seconds(0.5);
    }

    public void Dispose() => play.Dispose();

    /// <summary>
    /// The server's counter never starts anew, so the difference across the wait is what counts.
    /// </summary>
    long ConfirmedIn(double seconds)
    {
        var before = play.Server.Broadcast().MotionDiagnostics().server_presented_accepted;
        play.Station.Seconds(seconds);
        return play.Server.Broadcast().MotionDiagnostics().server_presented_accepted - before;
    }

    static IEnumerable<Element> All(Element element) => element.Children.SelectMany(All).Prepend(element);

    [Fact]
    public void OnlyAViewThatIsDrawnWholeIsConfirmed()
    {
        Assert.InRange(ConfirmedIn(1), 28, 31);
        var state = watcher.App.Do(() => All(PelmoraUI.HudLayer!).OfType<Label>().Single(label => label.Text.StartsWith("Broadcast · ")));
        // Each hindrance spoils the picture in its own way: a window on top, no fog, a status
        // label cut to a height of 20, and a panel pushed to 700 on a screen 800 wide. Its second
        // action undoes it, so that the next one starts from a whole picture.
        var fog = watcher.App.Scenes.First<SocialFogRenderer>()!.SceneObject;
        (Action Begin, Action End)[] hindrances =
        [
            (PelmoraUI.Settings, PelmoraUI.CloseModal),
            (() => fog.Active = false, () => fog.Active = true),
            (() => state.Style.Height = 20, () => state.Style.Height = Length.Auto),
            (() => state.Parent!.Style.Left = 700, () => state.Parent!.Style.Left = 16),
        ];
        for (var i = 0; i < hindrances.Length; i++)
        {
            watcher.App.Do(hindrances[i].Begin);
            // Confirmations already on their way must arrive first, or they would be counted
            // against the hindrance.
            play.Station.Tick(3);
            Assert.True(ConfirmedIn(0.3) == 0, $"hindrance {i}");
            watcher.App.Do(hindrances[i].End);
            play.Station.Tick(3);
            // Half a second allows about fifteen; more than ten shows that confirming has resumed
            // by itself.
            Assert.True(ConfirmedIn(0.5) > 10, $"after hindrance {i}");
        }
    }

    [Fact]
    public void NoRoomIsNamedWithoutAView()
    {
        Assert.True(Named());
        ((MemoryTransport)watcher.Network.Settings.Transport!).Cut();
        play.Station.Seconds(1);
        Assert.False(Named());

        bool Named() => watcher.App.Do(() => All(PelmoraUI.WorldLayer!).Any(label => label is Label { Text: "Main Hall", Displayed: true }));
    }

    /// Its last words stay in the lobby, and cost next to nothing there.
    [Fact]
    public void RestsWhenItIsOver()
    {
        Assert.False(watcher.App.Graphics.Calm);
        play.Server.App.Do(() => play.Server.Network.Disconnect(watcher.Network.LocalClientId, "The expedition has ended."));
        play.Station.Until(() => watcher.App.Graphics.Calm, 5);
        // The server's reason is kept word for word, and the client adds the second sentence.
        Assert.Equal("The expedition has ended. You can close this window.", watcher.App.Scenes.First<LobbyMenuView>()!.Status);
    }

    /// What the screen showed makes its spectator a witness, and his agent may ask for another view.
    [Fact]
    public void AnAgentSeesWhatTheScreenShowedAndTurnsTheCamera()
    {
        play.Place(new Vector2(0, -1), play.Impostor, play.Crew[0]);
        // Stands where the security camera looks, and is the one person expected in view after the
        // turn.
        play.Place(new Vector2(6.4f, 3), play.Crew[1]);
        play.Station.Seconds(5);
        var target = SocialPlay.Of(play.Crew[0]).Self;
        Assert.True(play.Do(play.Impostor, context => new SocialKillCommand { Context = context, TargetHobrinId = target }).Accepted);
        Until(() => Seen()?.View.Facts.Any(fact => fact.Predicate == "attack-witnessed" && fact.TargetHobrinId == target) == true);
        Assert.Equal(4, agent.Manifest!.Capabilities.Count);
        Assert.Equal((800u, 600u, true), (Seen()!.Presentation.Width, Seen()!.Presentation.Height, Seen()!.Presentation.CameraTargetsPresented));
        Assert.Single(Seen()!.View.Bodies);

        // With the waits before it, this passes the eight seconds during which the projector
        // refuses another view.
        play.Station.Seconds(3);
        agent.Command("pelmora.broadcast-select-view", new BroadcastSelectViewCommand
        {
            Scope = watcher.Broadcast().Received!.Scope, CorrelationId = new('e', 32), AnchorId = "security", ExpiresAtUnixMs = play.Station.Time.UtcMs + 4000,
        });
        // Waits for the new epoch and anchor together with the single player, so a last picture of
        // the hall can't pass.
        Until(() => Seen() is { View: { Scope.ViewEpoch: 2, Camera.AnchorId: "security" } view } && view.Hobrins.Count == 1);
        Assert.Contains(agent.Events, each => each.CapabilityId == "pelmora.broadcast-view-selection-result" && each.Payload.Unpack<BroadcastViewSelectionResultEvent>().Accepted);
        // Nobody and nothing of the hall is left on the screen.
        Assert.Equal(["Permitted broadcast avatar"], watcher.Network.SceneObject.Children.Select(each => each.Name));

        // Null until the agent has been given its first presented view, hence the null check in
        // the first wait.
        BroadcastPresentedViewObservation? Seen() => agent.See<BroadcastPresentedViewObservation>("pelmora.broadcast-presented-view");
    }

    /// The agent of whoever brings none.
    [Fact]
    public async Task TheDirectorFindsWhoHasLeftTheHall()
    {
        // The token must equal the one that Spectators.Watch puts into the client's environment.
        var (host, address) = await AgentRuntime.Start(new(new('t', 32), Director.Play));
        await using var _ = host;
        var directed = play.Station.Watch('c', options: ["-screen-width", "800", "-screen-height", "600", "--hobrin-endpoint", address]);
        // All four leave the hall, where the camera starts, so they can only come into view if the
        // director turns it.
        play.Place(new(4.5f, -7), [.. play.Players]);
        play.Station.Until(() => directed.Broadcast().Received!.Hobrins.Count == 4, 30, 0.05);
    }

    /// The bridge works on other threads, which need real time to answer; on a busy machine much of it.
    void Until(Func<bool> test)
    {
        // At most 300 ticks: the first fifty pause 4 ms each, which is quick when the bridge
        // answers at once, and the rest 30 ms, about 7.7 real seconds in all.
        for (var left = 300; left > 0 && !test(); left--)
        {
            play.Station.Tick();
            Thread.Sleep(left > 250 ? 4 : 30);
        }
        // Asked once more, so a result that came with the last tick still counts; the test must
        // therefore be harmless to repeat.
        Assert.True(test());
    }
}
