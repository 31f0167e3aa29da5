using System.Net;
using Google.Protobuf.Reflection;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Game;

/// The first match of a program would begin with code that has never run, and the picture would stand still for it.
/// Another thread plays a moment of a match beforehand, on a clock and a network of its own, and nobody sees or hears it.
public static class Rehearsal
{
    const int Frames = 30;
    const double Frame = 1.0 / 60;
    const ushort Port = 1024;

    public static void Begin() => new Thread(static () =>
    {
        // What fails here fails again in the match, and is told there.
        try { Play(); }
        catch (Exception) { }
    }) { IsBackground = true, Priority = ThreadPriority.BelowNormal, Name = nameof(Rehearsal) }.Start();

    /// Says whether the player's character came into the hall.
    public static bool Play()
    {
        // The first message of a file prepares all of them.
        FileDescriptor[] messages = [CalibrationReflection.Descriptor, IncidentsReflection.Descriptor, SocialReflection.Descriptor, StationSignalsReflection.Descriptor];
        foreach (var message in messages.SelectMany(file => file.MessageTypes)) message.Parser.ParseFrom([]);

        var time = new MovedTime();
        var medium = new MemoryNet(time);
        using var server = Open(time, "--batch", "--no-graphics");
        // With an interface, though nothing of it is drawn.
        using var client = Open(time, "--no-graphics");
        server.Do(() =>
        {
            var network = Connect(server, medium);
            network.Approve = static (_, _, answer) => answer.Approved = answer.CreatePlayerObject = true;
            network.StartServer(IPAddress.Loopback, Port);
            network.LoadScene(MainHall.Name);
        });
        var player = client.Do(() => Connect(client, medium));
        client.Do(() => client.Scenes.First<MatchSession>()!.Connect(new() { host = "localhost", port = Port, joinTicket = nameof(Rehearsal) }));
        for (var i = 0; i < Frames; i++)
        {
            time.Move(Frame);
            server.Tick();
            client.Tick();
        }
        return player.LocalPlayerObject is not null;
    }

    static App Open(TimeSource time, params string[] arguments)
    {
        // What the player has kept is not touched.
        var nothing = Path.Combine(Path.GetTempPath(), "pelmora-rehearsal");
        var app = new App(new() { Arguments = ["--data", nothing, .. arguments], Environment = new Dictionary<string, string>(), Time = time, Output = TextWriter.Null });
        StartScenes.Register(app);
        app.Scenes.Register(nameof(Rehearsal), static scene => StartScenes.Manager(scene));
        app.Start(nameof(Rehearsal));
        return app;
    }

    static Network Connect(App app, MemoryNet medium)
    {
        var network = app.Scenes.First<Network>()!;
        network.Settings.Transport = new MemoryTransport(medium);
        return network;
    }
}
