/*
 * Collects timings, payload sizes and tick counts of a running match. An instance puts itself into
 * the app's shared state on waking, and the static Record methods add to the one they find there
 * or do nothing without one, so callers needn't know whether measuring has begun. Build reads the
 * sums at the end.
 */
using System.Diagnostics;
using Pelmora.Engine;
using Pelmora.Net;

namespace Pelmora.Match;

/// Measures what a social match costs its server, and writes it down at the end. Without one nothing is counted.
public sealed partial class SocialMatchMetrics : Component
{
    const int MostRecipients = 32;

    sealed class Shared { public SocialMatchMetrics? Active; }

    readonly Samples visibility = new(), refresh = new();
    readonly Dictionary<string, Payload> payloads = new(StringComparer.Ordinal);
    Network? network;
    double started, cpuStarted, observerPairs;
    long ticks, frames, observerSamples;

    static SocialMatchMetrics? Active => App.Current.State<Shared>().Active;

    public static void Ensure(SceneObject on)
    {
        if (Active is null) on.Add<SocialMatchMetrics>();
    }

    public static void RecordRefresh(double milliseconds) => Active?.refresh.Add(milliseconds);

    /// <summary>
    /// A negative count adds 0 but is still a sample. Pairs of 2, 4 and 6 make 12 over 3 samples,
    /// which Build reports as a mean of 4.
    /// </summary>
    public static void RecordVisibility(double milliseconds, int visiblePairs)
    {
        if (Active is not { } active) return;
        active.visibility.Add(milliseconds);
        active.observerPairs += Math.Max(0, visiblePairs);
        active.observerSamples++;
    }

    public static void RecordPayload(string hobrin, int bytes)
    {
        if (Active is not { } active || hobrin.Length == 0 || bytes < 0) return;
        if (!active.payloads.TryGetValue(hobrin, out var payload))
        {
            // Once 32 recipients are known, new ones are left out, while the known ones go on
            // counting.
            if (active.payloads.Count >= MostRecipients) return;
            active.payloads[hobrin] = payload = new() { hobrin_id = hobrin };
        }
        payload.bytes += bytes;
        payload.messages++;
    }

    /// <summary>
    /// Adds to a recipient that RecordPayload has entered and makes no entry itself, so a sample
    /// before his first payload is dropped.
    /// </summary>
    public static void RecordWorld(string hobrin, int visibleHobrins)
    {
        if (Active?.payloads.GetValueOrDefault(hobrin) is not { } payload) return;
        payload.world_samples++;
        payload.visible_hobrin_total += Math.Max(0, visibleHobrins);
        payload.visible_hobrin_max = Math.Max(payload.visible_hobrin_max, visibleHobrins);
    }

    protected override void OnWake()
    {
        App.State<Shared>().Active = this;
        network = App.Scenes.First<Network>();
        (started, cpuStarted) = (App.Clock.RealTime, CpuSeconds());
    }

    protected override void OnDestroy()
    {
        var shared = App.State<Shared>();
        // Another instance may have taken the place by now, and its entry has to stay.
        if (shared.Active == this) shared.Active = null;
    }

    protected override void OnFixedStep()
    {
        if (network is { Exists: true, IsServer: true }) ticks++;
    }

    protected override void OnUpdate()
    {
        if (network is { Exists: true, IsServer: true }) frames++;
    }

    /// <summary>
    /// Counts from the start of the process, which is why OnWake keeps a first reading to subtract.
    /// </summary>
    static double CpuSeconds()
    {
        using var process = Process.GetCurrentProcess();
        return process.TotalProcessorTime.TotalSeconds;
    }
}
