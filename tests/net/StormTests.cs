using System.Numerics;

namespace Pelmora.Net;

public class StormTests
{
    const int Clients = 8;

    /// A minute of everything at once over a bad network. Each client keeps its own record of the numbered calls;
    /// in the end everybody has exactly what the server says he may have.
    [Theory, InlineData(1), InlineData(2), InlineData(3)]
    public void NothingReliableIsLostDoubledOrOutOfOrder(int seed)
    {
        var random = new Random(seed);
        using var play = new Play();
        play.Medium.Delay = 0.15;
        play.Medium.Jitter = 0.03;
        play.Medium.Loss = 0.05;
        play.Medium.Doubles = 0.02;
        var server = play.Server;
        var clients = Enumerable.Range(0, Clients).Select(_ => play.Connected()).ToList();
        var sent = new Dictionary<ulong, uint>();
        var commands = new Dictionary<ulong, uint>();
        var things = new List<Figure>();
        play.Until(() => clients.All(client => client.Own is not null));

        for (var frame = 0; frame < 3600; frame++)
        {
            if (frame == 1200) server.Network.LoadScene("Hall");
            foreach (var id in server.Network.ConnectedClientIds)
            {
                var figure = server.PlayerOf(id)!;
                if (random.Next(10) == 0) figure.Answer(sent[id] = sent.GetValueOrDefault(id) + 1);
                if (random.Next(60) == 0) figure.Object.Hide(id);
                if (random.Next(30) == 0) figure.Object.Show(id);
                if (random.Next(4) == 0) figure.AnswerLoosely(random.Next(3000));
                figure.SceneObject.Position += new Vector3(random.NextSingle() - 0.5f, 0, 0);
            }
            foreach (var client in clients)
                if (client.Own is { } own && random.Next(10) == 0) own.Ask(commands[client.Network.LocalClientId] = commands.GetValueOrDefault(client.Network.LocalClientId) + 1);
            if (random.Next(20) == 0) things.Add(server.Spawn(prepare: made => made.SpawnsHidden = random.Next(2) == 0));
            if (things.Count > 0)
            {
                var thing = things[random.Next(things.Count)];
                var who = server.Network.ConnectedClientIds[random.Next(server.Network.ConnectedClientIds.Count)];
                thing.Number.Value = (uint)frame;
                if (random.Next(3) == 0) thing.Object.Show(who);
                if (random.Next(3) == 0) thing.Object.Hide(who);
                if (random.Next(20) == 0)
                {
                    things.Remove(thing);
                    thing.Object.Despawn();
                }
            }
            if (random.Next(300) == 0)
            {
                var leaving = clients[random.Next(Clients)];
                if (leaving.Network.IsConnectedClient)
                {
                    if (random.Next(2) == 0) leaving.Network.Shutdown();
                    else server.Network.Disconnect(leaving.Network.LocalClientId);
                }
            }
            foreach (var client in clients)
                if (!client.Network.IsListening) client.Network.StartClient("127.0.0.1", play.Port, []);
            play.Tick();
        }

        foreach (var id in server.Network.ConnectedClientIds) server.Network.PlayerObjectOf(id)!.Show(id);
        play.Seconds(5);
        Assert.Equal(Clients, server.Network.ConnectedClientIds.Count);
        foreach (var client in clients)
        {
            var id = client.Network.LocalClientId;
            var visible = server.Network.Spawned.Where(each => each.IsVisibleTo(id)).ToList();
            Assert.Equal(visible.Select(each => each.Id), client.Network.Spawned.Select(each => each.Id));
            foreach (var each in visible)
            {
                var copy = client.FigureOf(each.Id)!;
                Assert.Equal(each.SceneObject.Get<Figure>()!.Number.Value, copy.Number.Value);
                Assert.Equal(each.SceneObject.Position, copy.SceneObject.Position);
                Assert.DoesNotContain("torn", copy.Heard);
            }
            Assert.Equal(Enumerable.Range(1, (int)sent.GetValueOrDefault(id)).Select(number => (uint)number), client.Numbers(id));
            Assert.Equal(Enumerable.Range(1, (int)commands.GetValueOrDefault(id)).Select(number => (uint)number), server.Numbers(id));
        }
    }
}
