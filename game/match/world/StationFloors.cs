using System.Numerics;

namespace Pelmora;

/// Where the stations have floor, from the lower left to the upper right corner of each. The build reads this file, too:
/// it draws floors, walls and doorways by it. So does the agent that plays, to find its way.
static class StationFloors
{
    public static readonly (Vector2 Min, Vector2 Max)[]
        MainHall =
        [
            (new(-6.27f, -3.4f), new(6.27f, 2.6f)), // main hall
            (new(-0.9f, -5), new(0.9f, -3.4f)),
            (new(-4.2f, -9), new(4.2f, -5)),        // engineering
        ],
        Social =
        [
            (new(-3.2f, -3.4f), new(3.2f, 1.6f)),   // main hall
            (new(-0.7f, -5), new(0.7f, -3.4f)),
            (new(-2.4f, -9.3f), new(2.4f, -5)),     // engineering
            (new(3.2f, 0.2f), new(7, 1.4f)),
            (new(5.9f, 1.4f), new(7, 2.3f)),
            (new(4.7f, 2.3f), new(8.2f, 5.2f)),     // security
            (new(3.3f, -5.3f), new(4.3f, 0.2f)),
            (new(3.3f, -8.4f), new(7, -5.3f)),      // storage
        ];
}
