using Hobrin.Protocol.Standard.V1;

namespace Pelmora.Local;

/// The simplest agent: it walks about, and goes another way when it gets nowhere.
public static class Stroller
{
    const string Walk = "hobrin.standard.locomotion2d", Place = "hobrin.standard.transform2d";
    static readonly TimeSpan Pace = TimeSpan.FromMilliseconds(150);     // the game forgets a step after a quarter of a second
    const int StepsToGetSomewhere = 7;
    const uint StepMs = 400;

    public static async Task Play(AgentSession session)
    {
        await session.Accept();
        var beating = session.KeepAlive();
        var heading = Random.Shared.NextDouble() * Math.Tau;
        var steps = 0;
        Transform2DObservation? here = null, from = null;
        var walks = session.Manifest.Capabilities.Any(offered => offered.CapabilityId == Walk);     // a spectator has nothing to walk with
        var walking = walks ? session.Repeat(Pace, Step) : Task.CompletedTask;
        while (await session.Hear() is { } heard)
            if (heard.Observation is { } frame)
                here = frame.Observations.FirstOrDefault(seen => seen.CapabilityId == Place)?.Payload.Unpack<Transform2DObservation>();
        await Task.WhenAll(beating, walking);

        async Task Step()
        {
            if (here is not { } place) return;
            if (steps++ % StepsToGetSomewhere == 0)
            {
                if (from is not null && Math.Abs(place.X - from.X) + Math.Abs(place.Y - from.Y) < 0.5f) heading += 1 + Random.Shared.NextDouble() * 4;
                from = place;
            }
            await session.Command(Walk, new Locomotion2DCommand { DesiredMoveX = (float)Math.Cos(heading), DesiredMoveY = (float)Math.Sin(heading) }, StepMs);
        }
    }
}
