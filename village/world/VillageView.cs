using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// From which side and where the village is seen: the turning of the view, the camera that follows, and the ways
/// between map and screen directions.
public sealed class VillageView(Layout map, Camera villageCamera, QuarnFlatVillage? flatView)
{
    const float DepthStep = 0.001f;
    const float EscapeMargin = 43;

    /// How far from the picture's edges somebody in a corner of the map is kept.
    static readonly Vector2 MostAtCorner = new(40, 95);

    readonly float unit = flatView is null ? 90 : 45;
    readonly double turnSeconds = flatView is null ? 0.32 : 0.39;
    float turnStart, turnTarget, turnVelocity, initialTurnVelocity;
    double turnProgress = 1;
    Vector2 leadVelocity, cameraVelocity;

    public readonly Camera villageCamera = villageCamera;

    /// The bearing at which the view rests or to which it turns.
    public int quarterTurn;

    /// In degrees; during a turn it may run outside 0 to 360.
    public float viewAngle;
    public float viewCos = 1, viewSin;

    /// Stands a figure upright on the turned screen.
    public Quaternion upright = Quaternion.Identity;

    /// The point of the map in the middle of the screen, and how far ahead of a walker it lies.
    public Vector2 cameraFocus, lead;

    /// How far the camera leans towards a companion.
    public float sharedLook;

    public bool Turning => turnProgress < 1;

    /// Half the width and height of the view in map pixels.
    public Vector2 ViewHalf => new Vector2(villageCamera.Aspect, 1) * (villageCamera.Size * map.pixelsPerUnit);

    public Vector3 World(Vector2 pixel) => new(pixel.X / map.pixelsPerUnit, -pixel.Y / map.pixelsPerUnit, 0);

    /// The point of the map under a place in the scene.
    public Vector2 Pixel(Vector3 place) => new Vector2(place.X, -place.Y) * map.pixelsPerUnit;
    public Vector2 ToScreen(Vector2 p) => new(p.X * viewCos - p.Y * viewSin, p.Y * viewCos + p.X * viewSin);
    public Vector2 FromScreen(Vector2 p) => new(p.X * viewCos + p.Y * viewSin, p.Y * viewCos - p.X * viewSin);

    /// What stands lower on the screen covers what stands higher.
    public int ViewDepth(Vector2 root, float bias = 0) => (int)MathF.Round(root.X * viewSin + root.Y * viewCos + bias) + Layers.Neutral;
    public static Vector3 DepthOffset(int order) => new(0, 0, -(order - Layers.Neutral) * DepthStep);

    /// The name of a screen direction.
    public static string FacingFire(Vector2 delta) =>
        Math.Abs(delta.X) > Math.Abs(delta.Y) ? delta.X >= 0 ? "East" : "West" : delta.Y >= 0 ? "South" : "North";

    static readonly string[] bearings = ["СЗ", "С", "СВ", "З", "", "В", "ЮЗ", "Ю", "ЮВ"];

    /// Compass letters of a way on the map.
    public static string Bearing(Vector2 offset)
    {
        var east = Math.Abs(offset.X) > Math.Abs(offset.Y) * 0.4142f ? MathF.Sign(offset.X) : 0;
        var south = Math.Abs(offset.Y) > Math.Abs(offset.X) * 0.4142f ? MathF.Sign(offset.Y) : 0;
        return bearings[3 * (south + 1) + east + 1];
    }

    /// Rises smoothly from 0 at `low` to 1 at `high`.
    public static float Ramp(float low, float high, float value)
    {
        var t = low == high ? 0 : Math.Clamp((value - low) / (high - low), 0, 1);
        return t * t * (3 - 2 * t);
    }

    public bool OutsideView(Vector2 point, float margin)
    {
        var seen = ToScreen(point - cameraFocus);
        var half = ViewHalf;
        return Math.Abs(seen.Y) > half.Y + margin || Math.Abs(seen.X) > half.X + margin;
    }

    /// One of the four points beyond the corners of the view; 0 is the nearest, 3 the opposite one.
    public Vector2 EscapeCorner(int choice, Vector2 point)
    {
        var seen = ToScreen(point - cameraFocus);
        var half = ViewHalf + new Vector2(EscapeMargin);
        var corner = new Vector2(seen.X < 0 ? -half.X : half.X, seen.Y < 0 ? -half.Y : half.Y);
        var sidewaysFirst = Math.Abs(seen.X) * half.X < Math.Abs(seen.Y) * half.Y;
        if (choice == 3 || choice == (sidewaysFirst ? 1 : 2)) corner.X = -corner.X;
        if (choice == 3 || choice == (sidewaysFirst ? 2 : 1)) corner.Y = -corner.Y;
        return cameraFocus + FromScreen(corner);
    }

    /// Turns the view as the keys ask; without time it rests on its bearing at once. Says whether anything changed.
    public bool UpdateView(double dt, Keyboard? keys)
    {
        var step = TakeStep(keys);
        if (step != 0)
        {
            quarterTurn = flatView?.TargetBearing ?? (step + quarterTurn + 4) % 4;
            turnStart = viewAngle;
            initialTurnVelocity = turnVelocity;
            turnTarget = viewAngle + ShortestTurn(unit * quarterTurn - viewAngle);
            turnProgress = 0;
        }
        else if (!Turning && dt > 0) return false;
        Ease(dt);
        var (sine, cosine) = MathF.SinCos(viewAngle * (MathF.PI / 180));
        var onAxis = !Turning && (flatView is null || quarterTurn % 2 == 0);
        (viewSin, viewCos) = onAxis ? (MathF.Round(sine), MathF.Round(cosine)) : (sine, cosine);
        flatView?.SetAngle(viewAngle);
        upright = Quaternion.CreateFromAxisAngle(Vector3.UnitZ, viewAngle * (MathF.PI / 180));
        villageCamera.SceneObject.LocalRotation = upright;
        villageCamera.App.Graphics.Globals.Set("_QuarnViewAxes", new Vector4(viewCos, viewSin, 0, 0));
        return true;
    }

    /// Between two travellers who walk together, else on the one who acts.
    public Vector2 PartyCameraTarget(double dt, Vector2 feet, Vector2? companion, bool companionWalks)
    {
        if (companion is not { } other) return feet;
        var apart = ToScreen(other - feet);
        var half = ViewHalf;
        var lean = companionWalks && Math.Abs(apart.X) < 1.28f * half.X && Math.Abs(apart.Y) < 1.16f * half.Y ? 0.5f : 0;
        sharedLook = Towards(sharedLook, lean, (float)(1.5 * dt));
        return feet + (other - feet) * Math.Clamp(sharedLook, 0, 1);
    }

    /// Follows `target` and looks ahead of somebody who moved by `stride`; without time the camera only takes its place.
    public void UpdateCamera(double dt, Vector2 target, Vector2 stride, float walkSpeed)
    {
        if (dt > 0)
        {
            var velocity = stride / (float)dt;
            if (velocity.Length() > walkSpeed) velocity = walkSpeed > 0 ? Vector2.Normalize(velocity) * walkSpeed : Vector2.Zero;
            lead = Smooth.Damp(lead, velocity * 0.32f, ref leadVelocity, 0.28f, (float)dt);
            cameraFocus = Smooth.Damp(cameraFocus, target + lead, ref cameraVelocity, 0.19f, (float)dt);
        }
        var size = new Vector2(map.width, map.height);
        var half = Vector2.Min(size * 0.5f, ViewHalf);
        var (sine, cosine) = (Math.Abs(viewSin), Math.Abs(viewCos));
        cameraFocus.X = Inside(cameraFocus.X, half.Y * sine + cosine * half.X, map.width);
        cameraFocus.Y = Inside(cameraFocus.Y, half.Y * cosine + sine * half.X, map.height);
        if (sine * cosine > 0) KeepInPicture(target, half - MostAtCorner * (2 * sine * cosine));
        villageCamera.SceneObject.LocalPosition = World(cameraFocus) with { Z = -10 };
    }

    /// Seen at a slant the map's corners lie far outside a picture that shows nothing but map: whoever is there comes first.
    void KeepInPicture(Vector2 target, Vector2 reach)
    {
        var seen = ToScreen(target - cameraFocus);
        cameraFocus += FromScreen(seen - Vector2.Clamp(seen, -reach, reach));
    }

    /// After a jump of the focus nothing of the old movement may go on.
    public void StopCamera()
    {
        cameraVelocity = leadVelocity = lead = Vector2.Zero;
        sharedLook = 0;
    }

    public static float Towards(float value, float target, float most) =>
        Math.Abs(target - value) <= most ? target : value + MathF.CopySign(most, target - value);

    int TakeStep(Keyboard? keys)
    {
        if (flatView is not null)
        {
            if (keys is null) return flatView.TakeTurn(0, 0);
            var pressed = One(keys.Pressed(Keys.TurnRight)) - One(keys.Pressed(Keys.TurnLeft));
            var held = One(keys.Held(Keys.TurnRight)) - One(keys.Held(Keys.TurnLeft));
            return flatView.TakeTurn(pressed, held);
        }
        if (keys is null || !keys.Pressed(Keys.TurnLeft)) return 0;
        return keys.Modifiers.HasFlag(Modifiers.Shift) ? -1 : 1;
    }

    void Ease(double dt)
    {
        var p = dt == 0 ? 1 : turnProgress + dt / turnSeconds;
        if (p >= 1)
        {
            turnProgress = 1;
            turnVelocity = 0;
            viewAngle = unit * quarterTurn;
            return;
        }
        turnProgress = p;
        var (t, duration) = ((float)p, (float)turnSeconds);
        if (flatView is null)
        {
            var s = Ramp(0, 1, t);
            viewAngle = turnTarget * s + turnStart * (1 - s);
            return;
        }
        var (way, rest) = (turnTarget - turnStart, 1 - t);
        var slope = Math.Clamp(duration * initialTurnVelocity, -2 * Math.Abs(way), 2 * Math.Abs(way));
        viewAngle = turnStart + (3 - 2 * t) * t * t * way + rest * rest * t * slope;
        turnVelocity = (6 * rest * t * way + (1 - 3 * t) * rest * slope) / duration;
    }

    static float ShortestTurn(float degrees)
    {
        degrees -= MathF.Floor(degrees / 360) * 360;
        return degrees > 180 ? degrees - 360 : degrees;
    }

    static float Inside(float value, float edge, float size) => value < edge ? edge : value > size - edge ? size - edge : value;

    static int One(bool yes) => yes ? 1 : 0;
}
