/*
 * Measures what a shared village costs its server in processor time, and its guests in bytes
 * received. Run opens one server and its guests as separate apps, joined by a network in memory
 * and a stub of the web service. All of them share one clock, which only Step moves: it ticks the
 * server, then the guests, and counts the server's tick alone. Share adds up such steps, also for
 * the nights of CompareWatch, while CompareStates leaves the clock alone and times the writing and
 * reading of states directly.
 */
using System.Globalization;
using System.Text.Json;
using Hobrin.Presentation;
using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Game;
using Pelmora.Match;
using Pelmora.Net;
using Pelmora.Village;

namespace Pelmora.Bench;

/// What a village costs that eight people share. Server and guests are programs of their own in one process, on a clock
/// that is moved; only the server's frames count.
static class Room
{
    /// <summary>
    /// Seconds and NightSeconds are measured on the moved clock, not in real time.
    /// </summary>
    const int Guests = 8, Seconds = 20, Rounds = 9, States = 2000, Nights = 40, NightSeconds = 8;
    const ushort Port = 7000;

    static readonly MovedTime time = new();
    static readonly MemoryNet medium = new(time) { Delay = 0.04 };
    static int seats;

    public static void Run(Report report)
    {
        using var web = new WebStub { Answer = Answer };
        using var server = Open(new() { ["QUARN_WORKER_KEY"] = "key", ["QUARN_CALLBACK"] = web.Url }, "--quarn-server", "--quarn-code", "ABC234", "--quarn-capacity", "8", "--quarn-port", Port.ToString(CultureInfo.InvariantCulture));
        // Taken before any guest is opened, so it shows what the server costs by itself.
        report.Add("empty-room", Share(server, [], out _), "% of a core");
        var guests = Enumerable.Range(0, Guests).Select(_ => Open([], "--quarn-api", web.Url, "--quarn-join", "ABC234")).ToList();
        while (!guests.TrueForAll(guest => Village(guest).Online.NetGuest))
        {
            Step(server, guests);
            // The web stub does not live on the moved clock, so the loop leaves it a little real
            // time to answer.
            Thread.Sleep(1);
        }
        report.Add("room", Share(server, guests, out var bytes), "% of a core");
        report.Add("room-bytes", bytes, "bytes a second for each guest");
        CompareWatch(report, server, guests);
        CompareStates(report, server, guests[0]);
        foreach (var guest in guests) guest.Dispose();
    }

    static QuarnVillage Village(App of) => of.Scenes.First<QuarnVillage>()!;
    static MemoryTransport Line(App of) => (MemoryTransport)of.State<RoomService>().Transport!;

    /// Everybody walks to and fro.
    static double Share(App server, List<App> guests, out double bytes, int seconds = Seconds)
    {
        // Received only counts up, so the bytes of this span are the difference to the sum noted
        // here.
        var (effort, received) = (TimeSpan.Zero, guests.Sum(guest => Line(guest).Received));
        for (var second = 0; second < seconds; second++)
        {
            foreach (var guest in guests)
            {
                // Even seconds go one way and odd ones back, so nobody strays far. The old key is
                // let go before the new one is pressed.
                guest.Input.Keyboard!.Release(second % 2 == 0 ? Key.A : Key.D);
                guest.Input.Keyboard.Press(second % 2 == 0 ? Key.D : Key.A);
            }
            // As many steps as the target rate make one second of the moved clock.
            for (var frame = 0; frame < server.Frame.TargetRate; frame++) effort += Step(server, guests);
        }
        // With 8 guests, 1,600,000 bytes in 20 seconds are 10,000 a second for each. Without
        // guests there is nothing to divide by.
        bytes = guests.Count == 0 ? 0 : (guests.Sum(guest => Line(guest).Received) - received) / (double)seconds / guests.Count;
        // 0.4 s of processor time in 20 moved seconds is 2 % of a core.
        return 100 * effort.TotalSeconds / seconds;
    }

    /// The server's frames in a night of the watch, with a hunting beast, snares, flour and everybody's tracks, against the
    /// same night without one. The monster is somebody whom nobody plays any more.
    static void CompareWatch(Report report, App server, List<App> guests)
    {
        var village = Village(server);
        var hunter = village.Cast.residents.Find(person => village.Online.NetPeerOf(person) == 0)!;
        var (watch, plain) = (new List<double>(), new List<double>());
        // The ten nights below zero warm up both kinds and are thrown away; forty are kept.
        for (var night = -Nights / 4; night < Nights; night++)
        {
            // The two kinds take turns, so a slow drift of the machine touches both alike.
            Bench.Village.Alarm(village, hunter);
            var with = Night();
            Bench.Village.Calm(village);
            var without = Night();
            if (night < 0) continue;
            watch.Add(with);
            plain.Add(without);
        }
        watch.Sort();
        plain.Sort();
        // The middle of the sorted nights is not moved by a few disturbed ones. A share of 1 % is
        // 10 ms of work a second, so 3 % at 30 frames a second is 10 * 3 / 30 = 1 ms a frame.
        report.Add("watch-server-frame", 10 * watch[Nights / 2] / server.Frame.TargetRate, "ms", watch[Nights / 2] / plain[Nights / 2]);

        double Night()
        {
            // Every night begins at the same time of day, so that both kinds cover the same
            // stretch.
            village.Clock.timeOfDay = 0.9;
            return Share(server, guests, out _, NightSeconds);
        }
    }

    static TimeSpan Step(App server, List<App> guests)
    {
        time.Move(1.0 / server.Frame.TargetRate);
        // The figure covers all threads of the process. It is read again before the guests tick,
        // or their work would count as the server's.
        var before = Environment.CpuUsage.TotalTime;
        server.Tick();
        var effort = Environment.CpuUsage.TotalTime - before;
        foreach (var guest in guests) guest.Tick();
        return effort;
    }

    /// One state written and read, against the bare writer and reader with as many numbers.
    static void CompareStates(Report report, App server, App guest)
    {
        var (states, reader) = (((VillageOnline)Village(server).Online).Snapshots, ((VillageOnline)Village(guest).Online).Snapshots);
        // The guest's own state: another one ends where its own record should be.
        var seat = ((VillageOnline)Village(guest).Online).NetLocalPeer;
        // The serial rises with each state written in the rounds, so the reader meets none of
        // these numbers twice. The length of one state sets the size of the bare work.
        var (serial, plain, length) = (1 << 20, new NetWriter(8192), states.NetWriteState(seat, 1).Length);
        var ratios = new List<double>();
        for (var round = 0; round < Rounds; round++)
        {
            var own = Effort(() => guest.Do(() => reader.NetReceiveState(states.NetWriteState(seat, ++serial))));
            var bare = Effort(() => Bare(plain, length));
            // Each round compares two neighbouring timings, and the median of these ratios is
            // reported.
            ratios.Add(own / bare);
        }
        ratios.Sort();
        // Only writing is counted, on this thread. The rounds above have already run that path
        // many times, so first-time costs are over.
        var before = GC.GetAllocatedBytesForCurrentThread();
        for (var i = 0; i < States; i++) states.NetWriteState(seat, 1);
        report.Add("snapshot-allocation", (GC.GetAllocatedBytesForCurrentThread() - before) / (double)States, "bytes a state");
        report.Add("snapshot", length, "bytes", ratios[ratios.Count / 2]);
    }

    static double Effort(Action work)
    {
        var before = Environment.CpuUsage.TotalTime;
        for (var i = 0; i < States; i++) work();
        return (Environment.CpuUsage.TotalTime - before).TotalSeconds;
    }

    static void Bare(NetWriter writer, int length)
    {
        // Each pass of the loop writes a float and four single bytes, 8 in all: a length of 1000
        // takes 125 passes. Reading stops when no further float is left.
        writer.Clear();
        // Half of a state's bytes are numbers of four, the rest flags and small ones.
        for (var i = 0; i < length; i += 8) writer.Float(i).Byte(1).Byte(2).Byte(3).Byte(4);
        var reader = new NetReader(writer.Written);
        while (reader.Float(out _)) for (var i = 0; i < 4; i++) reader.Byte(out _);
    }

    /// <summary>
    /// Every app has its own transport on the common medium, put in before the scene starts. The
    /// tick at the end gives the scene its first frame before anybody looks into it.
    /// </summary>
    static App Open(Dictionary<string, string> variables, params string[] arguments)
    {
        var app = new App(new() { Arguments = ["--batch", "--no-graphics", .. arguments], Environment = variables, Time = time });
        app.State<RoomService>().Transport = new MemoryTransport(medium);
        Pelmora.Village.StartScenes.Register(app);
        app.Start(Pelmora.Village.StartScenes.Flat);
        app.Tick();
        return app;
    }

    /// A room service that lets everybody in.
    static (int Status, string Body) Answer(WebStub.Request request)
    {
        if (request.Path.EndsWith("/beat", StringComparison.Ordinal)) return (200, """{"expired":[]}""");
        if (request.Path.EndsWith("/redeem", StringComparison.Ordinal))
        {
            // The ticket is the seat's number filled up with zeros to 32 digits, so parsing it
            // gives the peer back and no table of tickets is needed.
            var seat = int.Parse(JsonDocument.Parse(request.Body).RootElement.GetProperty("ticket").GetString()!, CultureInfo.InvariantCulture);
            return (200, $$"""{"peer":{{seat}},"generation":1,"name":"Гость {{seat}}"}""");
        }
        // Any other request takes the next seat. The first is 1, so peer 0 is never handed out
        // here. The increment is atomic, so two requests at once cannot get the same seat.
        var next = Interlocked.Increment(ref seats);
        return (200, $$"""{"code":"ABC234","host":"127.0.0.1","ticket":"{{next:D32}}","resumeToken":"x","serverName":"","peer":{{next}},"port":{{Port}},"protocol":3,"ready":true,"secure":false}""");
    }
}
