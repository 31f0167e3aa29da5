/*
 * Measures two sides of watching a match. View builds and writes one view of a late match many
 * times and compares that with cloning and writing a finished one. Confirmed plays a match in
 * memory with a watching device and counts the views that the device has presented. The first
 * works on handmade observations with a clock of its own, the second on a station, so they share
 * nothing but the report.
 */
using System.Diagnostics;
using Google.Protobuf;
using Hobrin;
using Pelmora.Game;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Bench;

/// What a spectator costs the match server, and how many views his screen confirms.
static class Views
{
    const int Rounds = 40, Each = 250, Seconds = 20;

    public static void Run(Report report)
    {
        View(report);
        Confirmed(report);
    }

    static string Id(int number) => number.ToString("x32");

    /// Building and writing one view late in a match, against copying and writing the same view ready-made.
    static void View(Report report)
    {
        var scope = new BroadcastScope { MatchId = Id(1), BroadcastSessionId = Id(2), ObserverId = Id(3), ConnectionGeneration = 1, ViewEpoch = 1 };
        var now = 1_800_000_000_000;
        var start = now;
        var projector = new BroadcastViewProjector(scope, static (_, _, _, _) => true, now, () => (now - start) / 1000.0);
        var state = new SocialMatchStateObservation { MatchId = Id(1), Phase = SocialPhase.Discussion, PhaseRevision = 4, TaskThreshold = 8, CrewTasksCompleted = 5, VisibilityRadius = 3.5f, PhaseEndsAtUnixMs = now + 60_000 };
        var emergency = new SocialEmergencyStateObservation { MatchId = Id(1) };
        var meeting = new SocialMeetingObservation { MatchId = Id(1), MeetingId = Id(4) };
        var players = new BroadcastViewProjector.Hobrin[6];
        for (var i = 0; i < players.Length; i++)
        {
            players[i] = new(Id(10 + i), $"Player {i}", "main-hall", i * 0.5f - 1.5f, -1, 0, 0, 0, (uint)i, true);
            meeting.Participants.Add(new SocialMeetingParticipant { HobrinId = players[i].Id, DisplayName = players[i].Name, Life = SocialLife.Alive });
        }
        BroadcastViewProjector.Body[] bodies = [new(Id(20), Id(10), "Player 0", 0, -2, 0), new(Id(21), Id(11), "Player 1", 1, -2, 1)];
        // The notes go round the six players, 16 for each, so that the view carries the history of
        // a long match.
        for (var i = 0; i < 96; i++) projector.Note("discussion-claim", Id(100 + i), Id(10 + i % 6), "", "I was in security and saw nobody there.", "", now, 2, $"Player {i % 6}", 0);
        var buffer = new byte[BroadcastSession.MaxBytes];
        var ready = projector.Build(state, emergency, meeting, players, bodies, null, now);

        var (built, copied) = (new double[Rounds], new double[Rounds]);
        var allocated = 0L;
        // Ten rounds warm up the building and are dropped. The other 40, with 250 views each, make
        // 10,000 measured views.
        for (var round = -10; round < Rounds; round++)
        {
            var before = GC.GetAllocatedBytesForCurrentThread();
            var time = Time(() =>
            {
                // The projector's clock function reads this same variable, so for it too each view
                // comes 33 ms after the one before.
                now += 33;
                Write(projector.Build(state, emergency, meeting, players, bodies, null, now));
            });
            if (round < 0) continue;
            // Taken before the copy runs in the next statement, so the clones do not count.
            allocated += GC.GetAllocatedBytesForCurrentThread() - before;
            (built[round], copied[round]) = (time, Time(() => Write(ready.Clone())));
        }
        // Pairs the two times of one round, and so has to come before the sorting, which moves the
        // built times out of their rounds.
        double[] ratios = [.. built.Zip(copied, static (one, other) => one / other)];
        Array.Sort(built);
        Array.Sort(ratios);
        report.Add("view", built[Rounds / 2] * 1000, "µs", ratios[Rounds / 2]);
        report.Add("view-allocated", allocated / (double)Rounds / Each, "bytes a view");

        // The target has to be exactly as long as the message, hence the size first. One buffer
        // serves all views, so it adds nothing to the allocation; a view above its length would
        // throw.
        void Write(BroadcastView view) => view.WriteTo(buffer.AsSpan(0, view.CalculateSize()));
    }

    /// On a resting camera, with a device that draws 60 frames a second. The clock is moved, so a slow machine changes nothing.
    static void Confirmed(Report report)
    {
        using var station = new Station(MatchSession.Social, 6);
        for (var i = 0; i < 4; i++) station.Joined($"Player {i}");
        var watcher = station.Watch('b', options: ["-screen-width", "800", "-screen-height", "600"]);
        station.Seconds(1);
        // The counter runs from the start of the watching, so the first second is taken off. 600
        // more after 20 s are 30 a second.
        var before = watcher.Broadcast().MotionDiagnostics().client_presented;
        station.Seconds(Seconds);
        report.Add("views", (watcher.Broadcast().MotionDiagnostics().client_presented - before) / (double)Seconds, "confirmed a second");
    }

    /// Milliseconds for one.
    static double Time(Action work)
    {
        var began = Stopwatch.GetTimestamp();
        for (var i = 0; i < Each; i++) work();
        return Stopwatch.GetElapsedTime(began).TotalMilliseconds / Each;
    }
}
