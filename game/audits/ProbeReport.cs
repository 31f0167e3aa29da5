using System.Numerics;

namespace Pelmora.Game;

/// What the self-test writes for the one who started it. The fields are the keys, in this order.
sealed class ProbeReport
{
    public string role = "", playerName = "";
    public bool connected, completed;
    public float maxSpeed, visualResponseMs, authoritativeResponseMs, releaseResponseMs, idleError;
    public ProbePeer[] peers = [];
    public ProbeCheck[] checks = [];
    public string[] errors = [], warnings = [];
    public MotionSample[] trajectory = [];
}

sealed class ProbePeer
{
    public string hobrinId = "", playerName = "", facing = "";
    public ulong clientId;
    public bool owner;
    public PlanePoint position = new(default), velocity = new(default);
    public SpacePoint presentationPosition = new(default);
}

sealed class ProbeCheck
{
    public string name = "";
    public bool passed;
    public string detail = "";
}

/// `root` is the place that the server gave, `visual` the one where the character is drawn.
sealed class MotionSample
{
    public double time;
    public string stage = "";
    public SpacePoint root = new(default), visual = new(default);
    public PlanePoint velocity = new(default);
}

sealed class PlanePoint(Vector2 point)
{
    public float x = point.X, y = point.Y;
}

sealed class SpacePoint(Vector3 point)
{
    public float x = point.X, y = point.Y, z = point.Z;
}
