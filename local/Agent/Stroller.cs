using Hobrin.Protocol.Standard.V1;

namespace Pelmora.Local;

/// The simplest agent: it walks about, and goes another way when it gets nowhere.
public static class Stroller
{
    const string Walk = "hobrin.standard.locomotion2d", Place = "hobrin.standard.transform2d";
    const int FramesToGetSomewhere = 15;
    const uint StepMs = 400;

    public static async Task Play(AgentSession session)
    {
        await session.Accept();
        var beating = session.KeepAlive();
        var walks = session.Manifest.Capabilities.Any(offered => offered.CapabilityId == Walk);     // a spectator has nothing to walk with
        var heading = Random.Shared.NextDouble() * Math.Tau;
        Transform2DObservation from = new();
        for (var frames = 0; await session.Hear() is { } heard;)
        {
            var seen = heard.Observation?.Observations.FirstOrDefault(seen => seen.CapabilityId == Place);
            if (!walks || seen is null) continue;
            if (frames++ % FramesToGetSomewhere == 0)
            {
                var here = seen.Payload.Unpack<Transform2DObservation>();
                if (Math.Abs(here.X - from.X) + Math.Abs(here.Y - from.Y) < 0.5f) heading += 1 + Random.Shared.NextDouble() * 4;
                from = here;
            }
            if (frames % 2 == 0)    // the game forgets a step after a quarter of a second
                await session.Command(Walk, new Locomotion2DCommand { DesiredMoveX = (float)Math.Cos(heading), DesiredMoveY = (float)Math.Sin(heading) }, StepMs);
        }
        await beating;
    }
}
