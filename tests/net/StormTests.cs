using System.Numerics;

namespace Pelmora.Net;

public class StormTests
{
    const int Clients = 8;

    /// A minute of everything at once over a bad network. Each client keeps its own record of the numbered calls;
    /// in the end everybody has exactly what the server says he may have.
    [Theory, InlineData(Wire.Memory, 1), InlineData(Wire.Memory, 2), InlineData(Wire.Memory, 3), InlineData(Wire.Udp, 4), InlineData(Wire.Dtls, 5)]
    public void NothingReliableIsLostDoubledOrOutOfOrder(Wire wire, int seed)
    {
        var random = new Random(seed);
        using var play = new Play(wire);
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

        var frames = wire == Wire.Memory ? 3600 : 1200;
        for (var frame = 0; frame < frames; frame++)
        {
            if (frame == frames / 3) server.Network.LoadScene("Hall");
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
            Return();
            play.Tick();
        }

        foreach (var id in server.Network.ConnectedClientIds) server.Network.PlayerObjectOf(id)!.Show(id);
        play.Until(() =>
        {
            // Whom the server sent away last may hear of it only now.
            Return();
            return server.Network.ConnectedClientIds.Count == Clients && clients.All(client => client.Network.IsConnectedClient);
        });
        play.Seconds(5);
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

        void Return()
        {
            foreach (var client in clients)
                if (!client.Network.IsListening) client.Network.StartClient("127.0.0.1", play.Port, []);
        }
    }
}
