using System.Numerics;

namespace Pelmora;

/// Where the stations have floor, from the lower left to the upper right corner of each. The build reads this file, too:
/// it draws floors, walls and doorways by it, and the agent that plays finds its way. The ways belong here, too: who moves a wall sees
/// what leads past it.
public static class StationFloors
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

    /// Points of the social station, each for the feet of a character, and between which of them the way is straight and free.
    public static readonly (string Id, Vector2 At)[] SocialPoints =
    [
        ("hall", new(0, -1.5f)), ("hall-east", new(2.8f, 0.3f)), ("hall-south", new(0, -3.5f)), ("engineering", new(0, -7)),
        ("east", new(3.8f, 0.3f)), ("security-door", new(6.44f, 0.3f)), ("security", new(6.44f, 2.8f)),
        ("storage-door", new(3.8f, -6.3f)), ("storage", new(5, -6.9f)),
    ];
    public static readonly (string From, string To)[] SocialWays =
    [
        ("hall", "hall-east"), ("hall", "hall-south"), ("hall-south", "engineering"), ("hall-east", "east"),
        ("east", "security-door"), ("security-door", "security"), ("east", "storage-door"), ("storage-door", "storage"),
    ];
}
