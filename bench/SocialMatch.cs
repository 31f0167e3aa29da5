/*
 * Plays a social match with six clients in memory and measures two costs: one visibility pass on
 * the server, and the bytes that reach the clients. Run first brings everybody into the match: it
 * waits for each player's own state, submits ready for each and waits for the exploration phase.
 * Both measurements then use the same station one after the other, so Visibility puts back the
 * observer policy and despawns its bodies before Traffic starts to count.
 */
using System.Diagnostics;
using Pelmora.Game;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Bench;

/// What a social match with six players costs its server.
static class SocialMatch
{
    const int Players = 6, Seconds = 30;

    public static void Run(Report report)
    {
        using var station = new Station(MatchSession.Social, Players);
        var players = Enumerable.Range(0, Players).Select(number => station.Joined($"Player {number}")).ToArray();
        // The ready command carries a context taken from the player's own match object, so nobody
        // submits before that state has arrived.
        station.Until(() => Array.TrueForAll(players, player => Of(player).HasOwnState));
        foreach (var player in players)
            player.App.Do(() => Of(player).Submit(new SocialReadyCommand { Context = Of(player).Context(), Ready = true }));
        station.Until(() => Array.TrueForAll(players, player => Of(player).State.Phase == SocialPhase.Exploration));
        Visibility(report, station);
        Traffic(report, station, players);
    }

    static NetworkSocialMatch Of(Side player) => player.Own!.SceneObject.Get<NetworkSocialMatch>()!;

    /// One pass over six characters and four bodies in one hall. The rules know of no death, so the policy asks for the bodies' sake
    /// what it asks for real ones: whether the viewer's eye reaches them.
    static void Visibility(Report report, Station station)
    {
        var system = station.Server.Network.SceneObject.Get<SocialVisibilitySystem>()!;
        station.Seconds(1);
        var rules = station.Server.App.Scenes.First<SocialMatchSession>()!;
        // Leads from a client to the identity of its character. ToDictionary throws on a second
        // object with the same owner, so this relies on each client owning just its character.
        var viewers = station.Server.Network.Spawned.Where(each => each.OwnerClientId != 0)
            .ToDictionary(each => each.OwnerClientId, each => each.SceneObject.Get<NetworkCharacter>()!.AuthoritativeHobrinId);
        var policy = system.ObserverPolicy!;
        var bodies = new List<NetObject>();
        station.Server.App.Do(() =>
        {
            for (var i = 0; i < 4; i++)
            {
                var body = station.Server.Network.Templates.Make(SocialBody.Template, new(i * 1.5f - 2, -1, 0));
                body.SceneObject.Get<SocialBody>()!.Configure(new() { BodyId = $"body-{i}", VictimHobrinId = "victim", VictimDisplayName = "Victim" }, i);
                body.Spawn();
                bodies.Add(body);
            }
        });
        // Whatever is not a body still goes to the policy that was there before, so the pass keeps
        // its usual work. A body asked about for a client outside the map would throw.
        system.ObserverPolicy = (client, about) => about.SceneObject.Get<SocialBody>() is null ? policy(client, about)
            : rules.LiveCanSee(viewers[client], about.SceneObject.Position.X, about.SceneObject.Position.Y);
        var times = new double[5000];
        long allocated = 0;
        var seen = 0;
        station.Server.App.Do(() =>
        {
            for (var round = 0; round < 2000; round++) system.RefreshNow();
            // Holds the counter's start until the difference replaces it after the loop. The
            // counter belongs to the current thread, so both readings and the passes stay inside
            // one Do.
            allocated = GC.GetAllocatedBytesForCurrentThread();
            for (var round = 0; round < times.Length; round++)
            {
                var began = Stopwatch.GetTimestamp();
                system.RefreshNow();
                times[round] = Stopwatch.GetElapsedTime(began).TotalMilliseconds;
            }
            allocated = GC.GetAllocatedBytesForCurrentThread() - allocated;
            // Counted while the bodies are still spawned. Four bodies and six viewers give at most
            // the 24 named in the report.
            seen = bodies.Sum(body => viewers.Keys.Count(body.IsVisibleTo));
            system.ObserverPolicy = policy;
            foreach (var body in bodies) body.Despawn();
        });
        Array.Sort(times);
        report.Add("visibility", times[times.Length / 2], "ms");
        report.Add("visibility-bodies", seen, "bodies in sight, of 24");
        report.Add("visibility-allocated", allocated / (double)times.Length, "bytes a pass");
    }

    /// What each client receives while everybody walks.
    static void Traffic(Report report, Station station, Side[] players)
    {
        var steering = players.Select(player =>
        {
            var one = new Steering();
            player.Own!.SetLocalInputSource(one);
            return one;
        }).ToArray();
        var transports = players.Select(player => (MemoryTransport)player.Network.Settings.Transport!).ToArray();
        var before = transports.Sum(each => each.Received);
        for (var frame = 0; frame < Seconds * 60; frame++)
        {
            if (frame % 30 == 0)
                for (var i = 0; i < steering.Length; i++)
                {
                    // The division is a whole one, so the direction changes every 30 frames. Each
                    // turn adds 1.9 radians, and neighbours stand 2.4 apart so that they do not
                    // walk alike: player 1 at frame 60 heads for 2.4 + 2 * 1.9 = 6.2.
                    var (sin, cos) = MathF.SinCos(i * 2.4f + frame / 30 * 1.9f);
                    steering[i].Value = new(cos, sin);
                }
            station.Tick();
        }
        // The sum over all clients is split by time and by client: 1,800,000 bytes in 30 s for six
        // players are 10,000 each.
        report.Add("social-bytes", (transports.Sum(each => each.Received) - before) / (double)Seconds / Players, "bytes a second for each client");
    }
}
