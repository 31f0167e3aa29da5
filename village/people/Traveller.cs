namespace Pelmora.Village;

/// One traveller's state as the wire carries it, and as a body is handed over.
public readonly record struct TravellerPose(
    int job, int runes, bool marked, bool wolf, float morph, double gait, double idle, double actionAt, Vector2 facing, string heading, Motion? action);

/// What a resident has when a player runs it.
public sealed class Traveller(Resident localResident)
{
    public readonly Resident localResident = localResident;

    /// Where the resident stood one frame earlier.
    public Vector2 previousFeet = localResident.at;

    /// A trade, 0 to 5.
    public int profession;

    /// The monster, who may gather runes.
    public bool carriesWolfMark;
    public int runeCount;

    /// The beast form is wanted; `morph` tells how far the change has come.
    public bool wolfForm;
    public float morph;
    public double gaitTime, idleTime;

    /// The way it walked last, on the map and as the name of a screen direction.
    public Vector2 worldHeading = Vector2.UnitY;
    public string heading = "South";
    public Motion? action;
    public double actionStart;

    public ref Vector2 feet => ref localResident.at;

    public bool ChangingShape => wolfForm ? morph < 1 : morph > 0;

    public TravellerPose CaptureTraveller() =>
        new(profession, runeCount, carriesWolfMark, wolfForm, morph, gaitTime, idleTime, actionStart, worldHeading, heading, action);

    public void Take(in TravellerPose pose) =>
        (profession, runeCount, carriesWolfMark, wolfForm, morph, gaitTime, idleTime, actionStart, worldHeading, heading, action) =
        (pose.job, pose.runes, pose.marked, pose.wolf, pose.morph, pose.gait, pose.idle, pose.actionAt, pose.facing, pose.heading, pose.action);
}
