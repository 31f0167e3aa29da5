/*
 * Moves one spectator's camera and decides on requests to change it. FollowCurrentTarget brings it
 * step by step towards the followed participant's current pose. Select checks a request with
 * Eligible, lets Aim work out the new camera and, if granted, starts a new view epoch. The time
 * and target of the last step are kept between calls, so ResetCamera must restate them whenever
 * the camera is replaced.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

// The spectator's camera: it rests on a place of the station or follows somebody, and may change every eight seconds.
partial class BroadcastViewProjector
{
    const long SwitchPauseMs = 8_000, LongestCommandMs = 5_000;
    const int LongestCorrelation = 64;

    /// <summary>
    /// The places where the camera can rest. The main hall's must agree with the starting position
    /// of `camera` below.
    /// </summary>
    static readonly Dictionary<string, (float X, float Y)> anchors = new(StringComparer.Ordinal)
    {
        [RoomId.MainHall] = (0, -0.94f), [RoomId.Engineering] = (0, -6.54f), [RoomId.Security] = (6.44f, 3.77f), [RoomId.Storage] = (5.34f, -6.83f),
    };

    BroadcastCamera camera = new() { AnchorId = RoomId.MainHall, Y = -0.94f, VisibilityRadius = SocialVisibilitySystem.UsualRadius, OrthographicSize = 3.4f, Aspect = 4 / 3f };
    double cameraAt = -1;
    float previousTargetX, previousTargetY;
    bool hasTarget;
    long switchedAt;

    /// Glides after the followed participant; jumps when he did, or when something would come between.
    public void FollowCurrentTarget(double at)
    {
        // Without a pose the camera stays where it is. Clearing hasTarget makes it jump, not
        // glide, once the target is back.
        if (camera.FocusHobrinId.Length == 0 || !currentPoses.TryGetValue(camera.FocusHobrinId, out var target))
        {
            (hasTarget, cameraAt) = (false, at);
            return;
        }
        var passed = cameraAt < 0 ? 0 : at - cameraAt;
        double dx = target.X - previousTargetX, dy = target.Y - previousTargetY;
        // Jumps after a gap of more than a quarter second, on a new target, or when the target
        // moved more than 1.5 units since the last step (1.5 squared is 2.25).
        if (passed > 0.25 || !hasTarget || dx * dx + dy * dy > 2.25) (camera.X, camera.Y) = target;
        else if (passed > 0)
        {
            // The share of the remaining way depends on the time passed, not on the frame rate:
            // 0.02 s covers about 15 percent. The cap of 0.1 s limits one step to about 57
            // percent.
            var share = 1 - Math.Exp(-Math.Min(passed, 0.1) / 0.12);
            // The step is taken only if sight is open both from the old place to the new and from
            // there to the target; otherwise the camera lands on the target.
            var x = (float)(camera.X + ((double)target.X - camera.X) * share);
            var y = (float)(camera.Y + ((double)target.Y - camera.Y) * share);
            (camera.X, camera.Y) = sight(camera.X, camera.Y, x, y) && sight(x, y, target.X, target.Y) ? (x, y) : target;
        }
        (previousTargetX, previousTargetY, cameraAt, hasTarget) = (target.X, target.Y, at, true);
    }

    /// <summary>
    /// The camera's own place stands in for the previous target, so the next step jumps if the
    /// target is more than 1.5 units away from it.
    /// </summary>
    public void ResetCamera(double at) =>
        (cameraAt, previousTargetX, previousTargetY, hasTarget) = (at, camera.X, camera.Y, camera.FocusHobrinId.Length > 0);

    /// A granted change begins a new epoch: what was sent or drawn before no longer counts.
    public BroadcastViewSelectionResultEvent Select(BroadcastSelectViewCommand? command, long at)
    {
        var clocked = TryClock(out var clock);
        // Eligible goes first because Aim relies on a command that is not null. A refusal leaves
        // camera, epoch and pause untouched.
        var wanted = clocked && Eligible(command, at) ? Aim(command!, at, clock) : null;
        if (wanted is not null)
        {
            camera = wanted;
            ResetCamera(clock);
            scope.ViewEpoch++;
            switchedAt = at;
            (presented, last) = (null, null);
            Array.Clear(prepared);
            lastRooms.Clear();
            ResetMovement();
        }
        // Copied after the epoch was raised, so a granted answer already carries the new one. A
        // correlation id that is missing or too long comes back empty.
        return new()
        {
            Scope = scope.Clone(),
            CorrelationId = command?.CorrelationId is { Length: <= LongestCorrelation } correlation ? correlation : "",
            Accepted = wanted is not null,
            ReasonCode = wanted is not null ? "view_selected" : "view_unavailable",
        };
    }

    /// <summary>
    /// The expiry must lie ahead, but by no more than five seconds: at 100,000 it may be 100,001 to
    /// 105,000. The last test demands exactly one of anchor and focus, so both or neither is
    /// refused.
    /// </summary>
    bool Eligible(BroadcastSelectViewCommand? command, long at) =>
        command is not null && BroadcastObserverRules.SameScope(scope, command.Scope) && BroadcastObserverRules.Id(command.CorrelationId)
        && command.ExpiresAtUnixMs > at && command.ExpiresAtUnixMs <= at + LongestCommandMs && at - switchedAt >= SwitchPauseMs
        && command.AnchorId.Length > 0 != command.FocusHobrinId.Length > 0;

    /// Only somebody whom the spectator has just been shown can be followed.
    BroadcastCamera? Aim(BroadcastSelectViewCommand command, long at, double clock)
    {
        // Works on a copy that keeps radius, size and aspect, so returning null leaves the present
        // camera as it was.
        var aimed = camera.Clone();
        (aimed.AnchorId, aimed.FocusHobrinId) = (command.AnchorId, command.FocusHobrinId);
        if (command.AnchorId.Length > 0)
        {
            if (!anchors.TryGetValue(command.AnchorId, out var place)) return null;
            (aimed.X, aimed.Y) = place;
            return aimed;
        }
        var focus = command.FocusHobrinId;
        // The presented view must be recent and not from the future. Being among its camera
        // targets, if those were drawn, or being shown in it is enough.
        if (presented is null || at - presented.ObservedAtUnixMs is < 0 or > FreshMs
            || !(targetsPresented && presented.CameraTargets.Any(each => each.HobrinId == focus)) && !Shows(presented, focus)) return null;
        // A recent pose puts the camera on the target at once. Otherwise it keeps its old
        // position, and FollowCurrentTarget brings it over once there is a pose.
        if (at - worldObservedAt is >= 0 and <= FreshMs && worldAt >= 0 && clock - worldAt <= 0.5 && currentPoses.TryGetValue(focus, out var pose))
            (aimed.X, aimed.Y) = pose;
        return aimed;
    }
}
