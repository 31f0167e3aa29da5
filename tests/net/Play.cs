using System.Diagnostics;
using System.Net;
using System.Text;
using Pelmora.Engine;

namespace Pelmora.Net;

public enum Wire { Memory, Udp, Dtls }

/// A server and its clients, each an App of its own, on one moved clock; between them a network in memory or real sockets.
sealed class Play : IDisposable
{
    readonly List<Side> sides = [];
    readonly Wire wire;

    public Play(Wire wire = Wire.Memory, Action<Side>? prepare = null, int seed = 1)
    {
        this.wire = wire;
        Prepare = prepare;
        Medium = new(Time, seed);
        Server = Join("server");
        Server.Network.Approve = (_, _, response) => { response.Approved = true; response.CreatePlayerObject = true; };
        Assert.True(Server.Network.StartServer(IPAddress.Loopback, 0));
        Port = (ushort)Server.Network.Port;
    }

    public MovedTime Time { get; } = new();
    public MemoryNet Medium { get; }
    public Side Server { get; }
    public ushort Port { get; }
    Action<Side>? Prepare { get; }

    /// A client that has not done anything yet.
    public Side Join(string name)
    {
        var side = new Side(Time, wire == Wire.Memory ? new MemoryTransport(Medium) : null);
        if (wire == Wire.Dtls)
        {
            side.Network.Settings.Server = Certificates.Server;
            side.Network.Settings.Client = Certificates.Client;
        }
        Prepare?.Invoke(side);
        sides.Add(side);
        return side;
    }

    /// A client that has begun to connect.
    public Side Client(string data = "") => Client(Port, data);

    public Side Client(ushort port, string data = "")
    {
        var client = Join("client");
        Assert.True(client.Network.StartClient("localhost", port, Encoding.UTF8.GetBytes(data)));
        return client;
    }

    /// A client that has been let in.
    public Side Connected(string data = "")
    {
        var client = Client(data);
        Until(() => client.Network.IsConnectedClient);
        return client;
    }

    public void Tick(int frames = 1)
    {
        for (var i = 0; i < frames; i++)
        {
            Time.Move(1.0 / 60);
            foreach (var side in sides) side.App.Tick();
            if (wire != Wire.Memory) Thread.Sleep(1);
        }
    }

    public void Seconds(double seconds) => Tick((int)(seconds * 60));

    /// Within a minute of play. Sockets and handshakes go by the machine's own clock, so they get a minute of that, too.
    public void Until(Func<bool> test)
    {
        var real = Stopwatch.StartNew();
        for (var frames = 3600; frames > 0 || wire != Wire.Memory && real.Elapsed.TotalSeconds < 60; frames--)
        {
            if (test()) return;
            Tick();
        }
        Assert.Fail("It did not happen. " + string.Concat(sides.Select(side => side.Log)));
    }

    /// Whatever happened, nobody may have complained, unless the test has read the log away.
    public void Dispose()
    {
        foreach (var side in sides) side.App.Dispose();
        foreach (var side in sides) Assert.Equal("", side.Log);
    }
}

/// One process of a play.
sealed class Side
{
    readonly StringWriter output = new();

    public Side(TimeSource time, ITransport? transport)
    {
        Wire = transport as MemoryTransport;
        App = new(new() { Arguments = ["--batch", "--no-graphics"], Environment = new Dictionary<string, string>(), Time = time, Output = output });
        App.Scenes.Register("Lobby", scene => Network = scene.Create("network").Add<Network>());
        App.Scenes.Register("Hall", scene => scene.Create("hall"));
        App.Start("Lobby");
        Network!.Settings.Transport = transport;
        Network.Settings.Scenes.Add("Hall");
        Network.Templates.Add(NetTemplates.Player, scene =>
        {
            var made = Figure.Make(scene, "player");
            Prepare?.Invoke(made);
            return made;
        });
        Network.Templates.Add("body", scene => Figure.Make(scene, "body"));
        Network.ClientConnected += id => Heard.Add($"connected {id}");
        Network.ClientDisconnected += id => Heard.Add($"disconnected {id}");
        Network.LinkFailed += () => Heard.Add("failed");
    }

    public App App { get; }
    public Network Network { get; private set; } = null!;
    public MemoryTransport? Wire { get; }
    public List<string> Heard { get; } = [];

    /// For every player object.
    public Action<NetObject>? Prepare { get; set; }
    public string Log => output.ToString();

    public Figure? Own => Network.LocalPlayerObject?.SceneObject.Get<Figure>();
    public Figure? FigureOf(ulong id) => Network.Spawned.FirstOrDefault(each => each.Id == id)?.SceneObject.Get<Figure>();
    public Figure? PlayerOf(ulong client) => Network.PlayerObjectOf(client)?.SceneObject.Get<Figure>();

    public List<uint> Numbers(ulong owner) => App.State<Record>().Of(owner);

    /// The server's own making.
    public Figure Spawn(ulong owner = 0, Action<NetObject>? prepare = null)
    {
        var made = Network.Templates.Make("body", new(3, 4, 0));
        prepare?.Invoke(made);
        made.Spawn(owner);
        return made.SceneObject.Get<Figure>()!;
    }

    /// Errors that a test expects.
    public string TakeLog()
    {
        var text = output.ToString();
        output.GetStringBuilder().Clear();
        return text;
    }
}
