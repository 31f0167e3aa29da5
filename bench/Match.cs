/*
 * Steps a server and its clients by hand, frame after frame, to find what a match costs and how
 * smooth it looks. The measurements here open a Station of their own, and let clients join whose
 * input comes from a Steering; Turn then gives them new directions twice a second. Tick and
 * StationTick share Serve, which sets the server's processor time against Least, the bare sliding
 * and copying that walking needs. Correction and Evenness read the characters as the clients
 * present them, and ClientFrame hands one drawn client to a Floor.
 */
using System.Numerics;
using Pelmora.Engine.Collision;
using Pelmora.Game;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Bench;

/// What walking together costs, and how well the own character hides a bad line.
static class Match
{
    const int Players = 16;

    public static void Run(Report report)
    {
        // When Serve answers true, this process has had its work, and none of the measurements
        // below may run in it.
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
            // The first two walkers ask for neighbouring roles, Engineer and the one after it,
            // each under the id that the server knows for its own character.
            var command = new SelectRoleCommand { Role = CrewRole.Engineer + i, CorrelationId = "duty", MatchId = Station.MatchId };
            station.Server.App.Do(() => IncidentSession.Current!.Request(walkers[i].Client.Own!.AuthoritativeHobrinId, command));
        }
        // Waits until the first walker's client sees the incident as active, not just the server,
        // so the measured seconds begin with the news already sent round.
        station.Until(() => walkers[0].Client.Own!.SceneObject.Get<NetworkInvestigation>()!.Cooling.IncidentStatus == IncidentStatus.Active);
        Serve(report, "station-tick", station, walkers);
    }

    /// <summary>
    /// Expects walkers that have joined this station. The result is a share of one core: 0.5
    /// seconds of processor time over 20 seconds of play gives 0.025.
    /// </summary>
    static void Serve(Report report, string name, Station station, (Side Client, Steering Steering)[] walkers)
    {
        // The first seconds would measure the compiler.
        station.Seconds(40);
        const int seconds = 20;
        var effort = TimeSpan.Zero;
        for (var frame = 0; frame < 60 * seconds; frame++)
        {
            // Every half second, so 40 new directions in the 1200 frames.
            if (frame % 30 == 0) Turn(walkers, frame / 30);
            station.Time.Move(1.0 / 60);
            // Only the server's tick lies between the two readings. The usage is that of the whole
            // process, so work by its other threads during the tick counts, while the clients tick
            // after the second reading.
            var before = Environment.CpuUsage.TotalTime;
            station.Server.App.Tick();
            effort += Environment.CpuUsage.TotalTime - before;
            foreach (var (client, _) in walkers) client.App.Tick();
        }
        // Runs through the server's app, because it uses the server's collision world and
        // colliders.
        var least = station.Server.App.Do(() => Least(station, walkers, seconds));
        report.Add(name, effort.TotalSeconds / seconds, "share of one core", effort / least);
    }

    /// The least that walking together needs: everybody slides along the walls fifty times a second, and thirty times each hears
    /// where all are.
    static TimeSpan Least(Station station, (Side Client, Steering Steering)[] walkers, int seconds)
    {
        var world = station.Server.App.Collision;
        var bodies = walkers.Select(walker => station.Server.Character(walker.Client.Network.LocalClientId)!.SceneObject.Get<CapsuleCollider>()!).ToArray();
        var (places, speeds, heard) = (new Vector2[bodies.Length], new Vector2[bodies.Length], new Vector2[bodies.Length, bodies.Length]);
        // Copies of the places: the loop below moves these and leaves the characters' own
        // positions unassigned.
        for (var i = 0; i < bodies.Length; i++) places[i] = new(bodies[i].SceneObject.Position.X, bodies[i].SceneObject.Position.Y);
        // Once to warm up.
        Walk(seconds);
        var before = Environment.CpuUsage.TotalTime;
        // Goes on from where the warm-up ended; the same directions are run through again.
        Walk(seconds);
        return Environment.CpuUsage.TotalTime - before;

        void Walk(int seconds)
        {
            for (var step = 0; step < 50 * seconds; step++)
            {
                for (var i = 0; i < bodies.Length; i++)
                {
                    // The same angles as in Turn. The division is between whole numbers, so the
                    // direction holds for 25 steps of a fiftieth, half a second.
                    var (sin, cos) = MathF.SinCos(i * 2.4f + step / 25 * 1.9f);
                    speeds[i] = new Vector2(cos, sin) * walkers[i].Client.Own!.MaxSpeed;
                    places[i] = world.Slide(bodies[i], places[i], speeds[i] / 50, ref speeds[i]);
                }
                // Steps 0, 1 and 2 of every five go on to the copying: three fifths of 50 are the
                // thirty a second.
                if (step % 5 > 2) continue;
                for (var to = 0; to < bodies.Length; to++)
                    for (var i = 0; i < bodies.Length; i++) heard[to, i] = places[i];
            }
        }
    }

    /// How far the drawn character is from where it should be, in world units.
    static void Correction(Report report, int delay)
    {
        // One walker alone, on a line that loses two datagrams in a hundred; the delay comes in
        // milliseconds and is set in seconds.
        using var station = new Station();
        (station.Medium.Delay, station.Medium.Loss) = (delay / 1000.0, 0.02);
        var walker = Walker(station, 0);
        double largest = 0, sum = 0;
        // One minute of play, with a turn every half second, since a change of direction is what
        // the two sides can disagree about.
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
        // The walker's character as the second client has it, found by the walker's network id.
        // Index 0 is the walker's own view from here on, index 1 the watcher's.
        var other = station.Joined("Watcher").Character(walker.Network.LocalClientId)!;
        NetworkCharacter[] seen = [walker.Own!, other];
        var (largest, squares, before) = (new double[2], new double[2], new float[2]);
        const int turns = 40, frames = 60;
        for (var turn = 0; turn < turns; turn++)
        {
            // Left and right by turns, 1.6 seconds each, so the walk stays around the same
            // stretch.
            var way = turn % 2 == 0 ? -1 : 1;
            steering.Value = new(way, 0);
            // Leaves out the time after the turn, when the speed is still changing and the news of
            // it is still on its way.
            station.Seconds(0.6);
            for (var frame = 0; frame < frames; frame++)
            {
                // Must be read before the tick, since the step is the difference that the tick
                // makes.
                for (var i = 0; i < seen.Length; i++) before[i] = seen[i].PresentationPosition.X;
                station.Tick();
                for (var i = 0; i < seen.Length; i++)
                {
                    // At a MaxSpeed of 3 going left, the even step is -0.05. A frame that moves by
                    // -0.03 is off by 0.02, and one that stands still by 0.05.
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
            // A root of the mean square over 2400 frames, not a plain mean, so a few large jumps
            // weigh more than many small ones.
            report.Add(name + "-mean", Math.Sqrt(squares[i] / (turns * frames)), "world units");
        }
    }

    /// A whole frame of a client in the hall who sees everybody walk, drawn without a graphics card.
    static void ClientFrame(Report report)
    {
        const int Width = 1920, Height = 1080;
        using var station = new Station(players: Players);
        // The watcher takes the place of one walker: with the 15 below there are 16 in the match.
        var drawn = station.Join(station.DrawnClient("-screen-width", $"{Width}", "-screen-height", $"{Height}"), "Watcher");
        drawn.App.Frame.VerticalSync = false;
        (Side Client, Steering Steering)[] walkers = [.. Enumerable.Range(1, Players - 1).Select(number => Walker(station, number))];
        station.Seconds(1);
        using var floor = new Floor(Width, Height);
        var frame = 0;
        // The watcher's tick is handed over as the work to measure. Everything that moves the
        // match on goes in a separate action, so that it stays apart from that work.
        var (time, ratio) = floor.Measure(drawn.App.Tick, () =>
        {
            if (frame % 30 == 0) Turn(walkers, frame / 30);
            frame++;
            station.Time.Move(1.0 / 60);
            station.Server.App.Tick();
            foreach (var (client, _) in walkers) client.App.Tick();
        });
        report.Add("client-frame", time, "ms", ratio);
    }

    static (Side Client, Steering Steering)[] Walkers(Station station) => [.. Enumerable.Range(0, Players).Select(number => Walker(station, number))];

    /// <summary>
    /// Joins a client and replaces its input by a Steering, which the caller holds on to: whatever
    /// is put into its Value is where this character walks.
    /// </summary>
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
            // A direction of length one from an angle in radians. Walker 0 starts with (1, 0),
            // walker 1 with about (-0.74, 0.68), and each turn adds 1.9 to all of them.
            var (sin, cos) = MathF.SinCos(i * 2.4f + turn * 1.9f);
            walkers[i].Steering.Value = new(cos, sin);
        }
    }
}
