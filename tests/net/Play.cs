using System.Net;
using Pelmora.Engine;

namespace Pelmora.Net;

/// A server and its clients, each an App of its own, on one clock and one network in memory.
sealed class Play : IDisposable
{
    public const ushort Port = 47_100;

    readonly List<Side> sides = [];

    public Play(Action<Side>? prepare = null)
    {
        Prepare = prepare;
        Medium = new(Time);
        Server = Join("server");
        Server.Network.Approve = (_, _, response) => { response.Approved = true; response.CreatePlayerObject = true; };
        Assert.True(Server.Network.StartServer(IPAddress.Any, Port));
    }

    public MovedTime Time { get; } = new();
    public MemoryNet Medium { get; }
    public Side Server { get; }
    Action<Side>? Prepare { get; }

    /// A client that has begun to connect.
    public Side Client(string data = "")
    {
        var client = Join("client " + sides.Count);
        Assert.True(client.Network.StartClient("server", Port, System.Text.Encoding.UTF8.GetBytes(data)));
        return client;
    }

    /// A client that has been let in.
    public Side Connected(string data = "")
    {
        var client = Client(data);
        Until(() => client.Network.IsConnectedClient && Server.Network.ConnectedClientIds.Contains(client.Id));
        return client;
    }

    public void Tick(int frames = 1)
    {
        for (var i = 0; i < frames; i++)
        {
            Time.Move(1.0 / 60);
            foreach (var side in sides) side.App.Tick();
        }
    }

    public void Seconds(double seconds) => Tick((int)(seconds * 60));

    public void Until(Func<bool> test, double seconds = 30)
    {
        for (var frames = seconds * 60; frames > 0; frames--)
        {
            if (test()) return;
            Tick();
        }
        Assert.Fail("It did not happen. " + string.Concat(sides.Select(side => side.Log)));
    }

    /// Nobody may have complained.
    public void Dispose()
    {
        foreach (var side in sides) side.App.Dispose();
        foreach (var side in sides) Assert.Equal("", side.Log);
    }

    Side Join(string name)
    {
        var side = new Side(name, Time, new MemoryTransport(Medium));
        Prepare?.Invoke(side);
        sides.Add(side);
        return side;
    }
}

/// One process of a play.
sealed class Side
{
    readonly StringWriter output = new();

    public Side(string name, TimeSource time, ITransport? transport)
    {
        Name = name;
        Wire = transport as MemoryTransport;
        App = new(new() { Arguments = ["--batch", "--no-graphics"], Environment = new Dictionary<string, string>(), Time = time, Output = output });
        App.Scenes.Register("Lobby", scene => Network = scene.Create("network").Add<Network>());
        App.Scenes.Register("Hall", scene => scene.Create("hall"));
        App.Start("Lobby");
        Network!.Settings.Transport = transport;
        Network.Templates.Add(NetTemplates.Player, scene => Figure.Make(scene, "player"));
        Network.Templates.Add("body", scene => Figure.Make(scene, "body"));
        Network.ClientConnected += id => Heard.Add($"connected {id}");
        Network.ClientDisconnected += id => Heard.Add($"disconnected {id}");
    }

    public string Name { get; }
    public App App { get; }
    public Network Network { get; private set; } = null!;
    public MemoryTransport? Wire { get; }
    public List<string> Heard { get; } = [];
    public string Log => output.ToString();
    public ulong Id => Network.LocalClientId;

    public Figure? Own => Network.LocalPlayerObject?.SceneObject.Get<Figure>();
    public Figure? FigureOf(ulong id) => Network.Spawned.FirstOrDefault(each => each.Id == id)?.SceneObject.Get<Figure>();
}
