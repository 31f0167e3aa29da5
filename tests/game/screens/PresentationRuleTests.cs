using Pelmora.Engine;

namespace Pelmora.Game;

public class PresentationRuleTests
{
    /// More places in a match need more dresses, or two people look the same.
    [Fact]
    public void EverybodyInAMatchHasADressOfHisOwn()
    {
        Assert.True(CrewDress.All.Count == Rules.GameMode.Social.MostPlayers, "There are as many dresses in CrewDress.All as people can play: add one, or take one away.");
        foreach (var part in (Func<CrewDress, string>[])[dress => dress.Cloth, dress => dress.Hat, dress => dress.Mark])
            Assert.Equal(CrewDress.All.Count, CrewDress.All.Select(part).Distinct().Count());
    }

    [Fact]
    public void AKillIsShownOnceAndOnlyToWhomItIsMeantFor()
    {
        var ledger = new PresentationLedger();
        var (body, now) = (Guid.NewGuid().ToString("N"), 1_800_000_000_000L);
        bool Accept(string id, string match = "match", string recipient = "me", string victim = "her", float x = 0, long late = 0) =>
            ledger.Accept("match", "me", match, recipient, id, body, victim, x, 0, now - late, now);
        string New() => Guid.NewGuid().ToString("N");

        var first = New();
        Assert.True(Accept(first));
        Assert.False(Accept(first));
        Assert.False(Accept("no id") || Accept(New(), match: "other") || Accept(New(), recipient: "you") || Accept(New(), victim: new('v', 129))
            || Accept(New(), x: float.NaN) || Accept(New(), late: 3500) || Accept(New(), late: -1500));
        Assert.True(Accept(New(), late: 2900) && Accept(New(), late: -500));
        for (var i = 0; i < 256; i++) Assert.True(Accept(New()));
        Assert.Equal(256, ledger.Count);
        Assert.True(Accept(first));
    }

    [Fact]
    public void TheFogOpensSoftlyAndClosesAtOnce()
    {
        Assert.Equal(1.632f, TemporalFogRules.Step(2, 1, 0.075, false), 3);
        Assert.Equal([2, 1, 1, 0, 2], new[] { TemporalFogRules.Step(2, 1, 0.25, false), TemporalFogRules.Step(1, 2, 0.01, false), TemporalFogRules.Step(2, 1, 0, false), TemporalFogRules.Step(0, 1, 0.01, false), TemporalFogRules.Step(2, 1, 0.01, true) });
        Assert.Equal([2, 1.5f, 2], new[] { FogRefreshRules.FinishOpening(2, 1.99995f), FogRefreshRules.FinishOpening(2, 1.5f), FogRefreshRules.FinishOpening(2, 2.5f) });
        Assert.Equal(10 + 2 / 30.0, FogRefreshRules.NextIdleDeadline(10.05, 10), 9);
        Assert.Equal(10.02, FogRefreshRules.NextIdleDeadline(10, 10.02));
        Assert.Equal(10.3 + 1 / 30.0, FogRefreshRules.NextIdleDeadline(10.3, 10), 9);
    }

    [Fact]
    public void AnotherViewShowsItsEmergencyAtOnce()
    {
        var seen = new StationAtmosphereScope("match", 1, 7, false, "", "");
        Assert.True(seen.Matches(seen));
        foreach (var other in (StationAtmosphereScope[])[seen with { Epoch = 8 }, seen with { Connection = 2 }, seen with { Match = "" }, seen with { Observer = true }]) Assert.False(seen.Matches(other));
        var glow = 0f;
        for (var i = 0; i < 130; i++) glow = StationAtmosphereRules.EmergencyEnvelope(glow, true, true, 1 / 60.0, false);
        Assert.Equal(1, glow);
        Assert.Equal([1, 0, 1], new[] { StationAtmosphereRules.EmergencyEnvelope(0, true, true, 0.01, true), StationAtmosphereRules.EmergencyEnvelope(1, false, true, 0.01, false), StationAtmosphereRules.EmergencyEnvelope(0, true, true, 0.6, false) });
    }

    [Fact]
    public void TheFogsReportCountsAllFramesAndRanksTheLatest()
    {
        var counters = new FogPerformanceCounters();
        for (var i = 0; i < 5000; i++) counters.Record(i * 0.01, i < 904 ? 100 : i % 100, 1, 0, 193, true, i % 2 == 0, 0);
        counters.Record(60, 1, 1, 0, 194, true, true, 0);
        counters.Record(1, 1, 1, 0, 1, true, true, 0);
        var report = counters.Snapshot(legacyTiming: false);
        Assert.Equal((5000, 5000, 2500, 5000L * 193, 4096), (report.active_frames, report.geometry_updates, report.moving_frames, report.actual_sight_queries, report.fog_cpu_ms.count));
        Assert.Equal((100, 99, 50), (report.max_fog_cpu_ms_all_frames, report.fog_cpu_ms.max, Math.Round(report.fog_cpu_ms.p50)));
        Assert.StartsWith("{\"schema\":\"hobrin.fog-performance.v1\",\"algorithm\":\"human-current-eye-v1\",\"timing\":\"per-render-moving\"", Json.Write(report));
    }
}
