using System.Diagnostics;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using Pelmora.Modes.StationModes;
using SDL;
using Silk.NET.OpenGL;
using static SDL.SDL3;

namespace Pelmora.Bench;

/// What walking together costs, and how well the own character hides a bad line.
static class Match
{
    const int Players = 16;

    public static void Run(Report report)
    {
        if (SocialServer.Serve()) return;
        SocialServer.Run(report);
        SocialMatch.Run(report);
        Views.Run(report);
        Tick(report);
        StationTick(report);
        foreach (var delay in (int[])[0, 80, 150]) Correction(report, delay);
        Evenness(report);
        ClientFrame(report);
    }

    /// The time that a server with walking players needs for one second of play.
    static void Tick(Report report)
    {
        using var station = new Station(players: Players);
        Serve(report, "tick", station, Walkers(station));
    }

    /// The same while an incident is under way and everybody hears of it.
    static void StationTick(Report report)
    {
        using var station = new Station(players: Players);
        var walkers = Walkers(station);
        for (var i = 0; i < 2; i++)
        {
            var command = new SelectRoleCommand { Role = CrewRole.Engineer + i, CorrelationId = "duty", MatchId = Station.MatchId };
            station.Server.App.Do(() => IncidentSession.Current!.Request(walkers[i].Client.Own!.AuthoritativeHobrinId, command));
        }
        station.Until(() => walkers[0].Client.Own!.SceneObject.Get<NetworkInvestigation>()!.Cooling.IncidentStatus == IncidentStatus.Active);
        Serve(report, "station-tick", station, walkers);
    }

    static void Serve(Report report, string name, Station station, (Side Client, Steering Steering)[] walkers)
    {
        // The first seconds would measure the compiler.
        station.Seconds(40);
        var frames = 60 * 20;
        var watch = new Stopwatch();
        for (var frame = 0; frame < frames; frame++)
        {
            if (frame % 30 == 0) Turn(walkers, frame / 30);
            station.Time.Move(1.0 / 60);
            watch.Start();
            station.Server.App.Tick();
            watch.Stop();
            foreach (var (client, _) in walkers) client.App.Tick();
        }
        report.Add(name, watch.Elapsed.TotalSeconds / (frames / 60.0), "share of one core");
    }

    /// How far the drawn character is from where it should be, in world units.
    static void Correction(Report report, int delay)
    {
        using var station = new Station();
        (station.Medium.Delay, station.Medium.Loss) = (delay / 1000.0, 0.02);
        var walker = Walker(station, 0);
        double largest = 0, sum = 0;
        var frames = 60 * 60;
        for (var frame = 0; frame < frames; frame++)
        {
            if (frame % 30 == 0) Turn([walker], frame / 30);
            station.Tick();
            var correction = walker.Client.Own!.VisibleCorrection;
            largest = Math.Max(largest, correction);
            sum += correction;
        }
        report.Add($"correction-{delay}ms-largest", largest, "world units");
        report.Add($"correction-{delay}ms-mean", sum / frames, "world units");
    }

    /// How evenly a walk looks on a bad line, to the walker himself and to another player: how far a frame's step is from the even one.
    static void Evenness(Report report)
    {
        using var station = new Station();
        (station.Medium.Delay, station.Medium.Jitter, station.Medium.Loss) = (0.08, 0.03, 0.02);
        var (walker, steering) = Walker(station, 0);
        var other = station.Joined("Watcher").Character(walker.Network.LocalClientId)!;
        NetworkCharacter[] seen = [walker.Own!, other];
        var (largest, squares, before) = (new double[2], new double[2], new float[2]);
        const int turns = 40, frames = 60;
        for (var turn = 0; turn < turns; turn++)
        {
            var way = turn % 2 == 0 ? -1 : 1;
            steering.Value = new(way, 0);
            station.Seconds(0.6);
            for (var frame = 0; frame < frames; frame++)
            {
                for (var i = 0; i < seen.Length; i++) before[i] = seen[i].PresentationPosition.X;
                station.Tick();
                for (var i = 0; i < seen.Length; i++)
                {
                    var off = Math.Abs(seen[i].PresentationPosition.X - before[i] - way * seen[i].MaxSpeed / 60);
                    largest[i] = Math.Max(largest[i], off);
                    squares[i] += off * off;
                }
            }
        }
        for (var i = 0; i < seen.Length; i++)
        {
            var name = i == 0 ? "own-step" : "other-step";
            report.Add(name + "-largest", largest[i], "world units");
            report.Add(name + "-mean", Math.Sqrt(squares[i] / (turns * frames)), "world units");
        }
    }

    /// A whole frame of a client that sees everybody, drawn without a graphics card.
    static void ClientFrame(Report report)
    {
        using var station = new Station(players: Players);
        var drawn = station.Join(station.DrawnClient(), "Watcher");
        drawn.App.Frame.VerticalSync = false;
        (Side Client, Steering Steering)[] walkers = [.. Enumerable.Range(1, Players - 1).Select(number => Walker(station, number))];
        station.Seconds(1);
        using var gl = GL.GetApi(name => SDL_GL_GetProcAddress(name));
        var times = new double[600];
        for (var frame = 0; frame < times.Length; frame++)
        {
            if (frame % 30 == 0) Turn(walkers, frame / 30);
            station.Time.Move(1.0 / 60);
            station.Server.App.Tick();
            foreach (var (client, _) in walkers) client.App.Tick();
            var began = Stopwatch.GetTimestamp();
            drawn.App.Tick();
            gl.Finish();
            times[frame] = Stopwatch.GetElapsedTime(began).TotalMilliseconds;
        }
        Array.Sort(times);
        report.Add("client-frame", times[times.Length / 2], "ms");
    }

    static (Side Client, Steering Steering)[] Walkers(Station station) => [.. Enumerable.Range(0, Players).Select(number => Walker(station, number))];

    static (Side Client, Steering Steering) Walker(Station station, int number)
    {
        var client = station.Joined($"Walker {number}");
        var steering = new Steering();
        client.Own!.SetLocalInputSource(steering);
        return (client, steering);
    }

    /// Everybody somewhere else, the same each time.
    static void Turn((Side Client, Steering Steering)[] walkers, int turn)
    {
        for (var i = 0; i < walkers.Length; i++)
        {
            var (sin, cos) = MathF.SinCos(i * 2.4f + turn * 1.9f);
            walkers[i].Steering.Value = new(cos, sin);
        }
    }
}
