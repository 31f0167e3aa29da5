using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Net;

public class ObjectTests
{
    [Theory, InlineData(Wire.Memory), InlineData(Wire.Udp), InlineData(Wire.Dtls)]
    public void ASpawnCarriesPlaceAndValuesAndTellsInOrder(Wire wire)
    {
        using var play = new Play(wire);
        var client = play.Connected();
        var body = play.Server.Spawn(owner: 1, prepare: made => made.SceneObject.Get<Figure>()!.WhenSpawned = figure => figure.Title.Value = "Ночь");
        Assert.Equal(["before spawn", "spawned of 1, server, at 3, \"\"", "title >Ночь"], body.Heard);

        play.Until(() => client.FigureOf(body.Object.Id) is not null);
        var copy = client.FigureOf(body.Object.Id)!;
        Assert.Equal(["spawned of 1, client, own, at 3, \"Ночь\""], copy.Heard);
        Assert.Null(play.Server.Network.PlayerObjectOf(2));

        body.Object.Despawn();
        body.Object.Despawn();
        play.Until(() => !copy.Exists);
        Assert.Equal("despawned", copy.Heard[^1]);
        Assert.Equal("despawned", body.Heard[^1]);
        Assert.False(body.Exists);
        Assert.Single(client.Network.Spawned);
    }

    [Fact]
    public void OfAFramesValuesTheLastOneWins()
    {
        using var play = new Play();
        var client = play.Connected();
        var body = play.Server.Spawn();
        play.Tick(2);
        var copy = client.FigureOf(body.Object.Id)!;
        copy.Heard.Clear();
        body.Heard.Clear();
        body.Number.Value = 1;
        body.Number.Value = 1;
        body.Number.Value = 2;
        body.Title.Value = new string('я', 30);
        play.Tick(2);
        Assert.Equal(["number 0>1", "number 1>2", $"title >{new string('я', 30)}"], body.Heard);
        Assert.Equal([$"title >{new string('я', 30)}", "number 0>2"], copy.Heard);

        // A text that does not fit becomes empty, never a cut one.
        body.Title.Value = new string('я', 31);
        play.Tick(2);
        Assert.Equal("", copy.Title.Value);
        Assert.Throws<InvalidOperationException>(() => copy.Number.Value = 3);
    }

    [Fact]
    public void CallsReachWhomTheyAreMeantFor()
    {
        using var play = new Play();
        var owner = play.Connected();
        var other = play.Connected();
        play.Tick(2);
        var figure = play.Server.PlayerOf(1)!;
        var (own, foreign) = (owner.Own!, other.FigureOf(figure.Object.Id)!);
        foreach (var each in new[] { figure, own, foreign }) each.Heard.Clear();

        own.Ask(1);
        own.AskLoosely(2);
        figure.Answer(3);
        figure.AnswerLoosely(1000);
        figure.Shout("fire");
        play.Tick(2);
        Assert.Equal(["1: 1", "1: 2"], figure.Heard.Order());
        Assert.Equal(["0: 1000 bytes", "0: 3", "0: fire"], own.Heard.Order());
        Assert.Equal(["0: fire"], foreign.Heard);

        // Somebody else's figure obeys nobody but its owner.
        foreign.Ask(4);
        Assert.Contains("may not", other.TakeLog());
        play.Tick(2);
        Assert.Equal(2, figure.Heard.Count);
    }

    [Fact]
    public void ReliableCallsWaitForTheirObject()
    {
        using var play = new Play();
        var owner = play.Connected();
        var figure = play.Server.Spawn(owner: 1, prepare: made =>
        {
            made.SpawnsHidden = true;
            made.SceneObject.Get<Figure>()!.WhenSpawned = each => each.Answer(1);
        });
        figure.Answer(2);
        figure.AnswerLoosely(10);
        figure.Shout("unheard");
        play.Seconds(1);
        Assert.Null(owner.FigureOf(figure.Object.Id));

        figure.Object.Show(1);
        figure.Answer(3);
        play.Tick(2);
        Assert.Equal(["0: 1", "0: 2", "0: 3"], owner.FigureOf(figure.Object.Id)!.Heard[1..]);

        figure.Object.Hide(1);
        figure.Answer(4);
        play.Tick(2);
        Assert.Null(owner.FigureOf(figure.Object.Id));
        figure.Object.Show(1);
        play.Tick(2);
        Assert.Equal(["0: 4"], owner.FigureOf(figure.Object.Id)!.Heard[1..]);
    }

    [Fact]
    public void WhatIsHiddenDoesNotLeak()
    {
        using var play = new Play(prepare: side => side.Prepare = made => { made.SpawnsHidden = true; made.MaySee = _ => false; });
        var client = play.Connected();
        var other = play.Connected();
        play.Seconds(0.5);
        Assert.Empty(client.Network.Spawned);
        var figure = play.Server.PlayerOf(1)!;
        Assert.False(figure.Object.IsVisibleTo(1));
        Assert.True(figure.Object.IsVisibleTo(0));

        figure.Object.Show(1);
        figure.Object.Show(1);
        play.Tick(2);
        Assert.True(client.Own is { IsOwner: true, Object.IsPlayerObject: true });
        Assert.Same(client.Own.Object, client.Network.LocalPlayerObject);

        // Neither values nor calls nor places go to somebody who may not have them.
        var before = Traffic(other);
        for (var i = 0; i < 60; i++)
        {
            figure.Title.Value = i.ToString();
            figure.SceneObject.Position = new(i, 0, 0);
            figure.Shout("here");
            play.Tick();
        }
        Assert.Empty(other.Network.Spawned);
        Assert.Equal(before, Traffic(other));

        figure.Object.Hide(1);
        play.Tick(2);
        Assert.Null(client.Network.LocalPlayerObject);

        static long Traffic(Side side) => side.Wire!.Received;
    }

    /// As the modes do it: every frame, before the network's own step, somebody decides anew who sees what.
    [Fact]
    public void APassBeforeEachUpdateDecidesWhoSeesWhat()
    {
        using var play = new Play(prepare: side => side.Prepare = made => { made.SpawnsHidden = true; made.MaySee = _ => false; });
        var network = play.Server.Network;
        Assert.True(play.Server.App.Frame.InsertBefore(typeof(Network.PreUpdate), new(typeof(ObjectTests), () =>
        {
            foreach (var each in network.Spawned)
                foreach (var client in network.ConnectedClientIds)
                    if (Near(client, each)) each.Show(client);
                    else each.Hide(client);
        })));
        var first = play.Connected();
        var second = play.Connected();
        play.Seconds(0.2);
        Assert.Equal(2, first.Network.Spawned.Count);
        play.Server.PlayerOf(2)!.SceneObject.Position = new(50, 0, 0);
        play.Seconds(0.2);
        Assert.Equal(first.Own!.Object, first.Network.Spawned.Single());
        Assert.Equal(second.Own!.Object, second.Network.Spawned.Single());

        bool Near(ulong client, NetObject what) =>
            Vector3.Distance(network.PlayerObjectOf(client)!.SceneObject.Position, what.SceneObject.Position) < 10;
    }

    [Fact]
    public void AnObjectMayOutliveItsOwnersConnection()
    {
        using var play = new Play();
        var first = play.Connected();
        var second = play.Connected();
        var figure = play.Server.PlayerOf(1)!;
        figure.Object.StaysWithoutOwner = true;
        var goes = play.Server.Spawn(owner: 1);
        first.Network.Shutdown();
        play.Seconds(0.5);
        Assert.True(figure.IsSpawned);
        Assert.Equal(1ul, figure.OwnerClientId);
        Assert.False(goes.Exists);
        Assert.NotNull(second.FigureOf(figure.Object.Id));
        figure.Answer(1);

        var third = play.Connected();
        play.Tick(2);
        Assert.Equal(3, third.Network.Spawned.Count);
        Assert.False(third.FigureOf(figure.Object.Id)!.IsOwner);
    }

    [Fact]
    public void ClientsFollowThePlacesOfTheServer()
    {
        using var play = new Play();
        play.Medium.Delay = 0.05;
        play.Medium.Jitter = 0.03;
        play.Medium.Loss = 0.05;
        var client = play.Connected();
        play.Until(() => client.Own is not null);
        var figure = play.Server.PlayerOf(1)!;

        // Steps of a walk at 3 units a second: even, never backwards, never beyond.
        var last = 0f;
        var longest = 0f;
        for (var i = 0; i < 240; i++)
        {
            figure.SceneObject.Position += new Vector3(3 / 60f, 0, 0);
            play.Tick();
            var at = client.Own!.SceneObject.Position.X;
            if (i > 60) longest = Math.Max(longest, at - last);
            Assert.InRange(at - last, -0.0001f, 0.5f);
            Assert.True(at <= figure.SceneObject.Position.X);
            last = at;
        }
        Assert.InRange(longest, 0.04f, 0.12f);
        Assert.InRange(figure.SceneObject.Position.X - last, 0.3f, 0.7f);

        play.Seconds(0.5);
        Assert.Equal(figure.SceneObject.Position, client.Own!.SceneObject.Position);
        client.Own.SceneObject.Position = new(100, 100, 0);
        play.Tick();
        Assert.Equal(figure.SceneObject.Position, client.Own.SceneObject.Position);
    }

    [Fact]
    public void ScenesComeBeforeTheObjectsInThem()
    {
        using var play = new Play();
        var early = play.Connected();
        var seen = new List<string>();
        play.Server.Network.SceneChanged += (change, client, name) => seen.Add($"{change} {client} {name}");
        early.Network.SceneChanged += (change, client, name) => seen.Add($"{change} {client} {name}");
        Assert.False(play.Server.Network.LoadScene("Nowhere"));
        Assert.True(play.Server.Network.LoadScene("Hall"));
        var figure = play.Server.Spawn();
        play.Tick(2);
        Assert.Equal(["LoadStarted 0 Hall", "LoadCompleted 0 Hall", "LoadStarted 1 Hall", "LoadCompleted 1 Hall"], seen);
        var late = play.Connected();
        play.Tick(2);
        foreach (var side in new[] { early, late })
        {
            Assert.Equal(["Lobby", "Hall"], side.App.Scenes.Open.Select(scene => scene.Name));
            Assert.Equal("Hall", side.FigureOf(figure.Object.Id)!.Scene.Name);
        }
    }

    [Fact]
    public void LargeLooseCallsComeWholeOrNotAtAll()
    {
        using var play = new Play();
        var client = play.Connected();
        play.Until(() => client.Own is not null);
        var figure = play.Server.PlayerOf(1)!;
        client.Own!.Heard.Clear();
        figure.AnswerLoosely(16_000);
        play.Tick(2);
        Assert.Equal(["0: 16000 bytes"], client.Own.Heard);

        play.Medium.Jitter = 0.04;
        play.Medium.Loss = 0.05;
        play.Medium.Doubles = 0.1;
        for (var i = 0; i < 200; i++)
        {
            figure.AnswerLoosely(1500 + i);
            play.Tick(6);
        }
        Assert.DoesNotContain("torn", client.Own.Heard);
        Assert.InRange(client.Own.Heard.Count, 150, 200);
        Assert.Equal(client.Own.Heard.Count, client.Own.Heard.Distinct().Count());
    }
}
