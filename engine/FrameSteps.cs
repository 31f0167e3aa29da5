namespace Pelmora.Engine;

/// The markers of the engine's own frame steps, in their order.
/// The network receives before `Replies`, has its pre-update before `Updates`, and sends before `FrameEnd`.
public static class FrameSteps
{
    public static readonly Type[] Order =
    [
        typeof(Clocks), typeof(WindowEvents), typeof(UiEvents),
        typeof(Replies),
        typeof(FixedSteps),
        typeof(Updates), typeof(Routines), typeof(Animations),
        typeof(LateUpdates), typeof(Sounds),
        typeof(UiLayout), typeof(Cameras), typeof(Gui), typeof(UiDrawing), typeof(EndOfFrame), typeof(Destruction), typeof(Present),
        typeof(FrameEnd),
    ];

    public sealed class Clocks;
    public sealed class WindowEvents;
    public sealed class UiEvents;
    public sealed class Replies;
    public sealed class FixedSteps;
    public sealed class Updates;
    public sealed class Routines;
    public sealed class Animations;
    public sealed class LateUpdates;
    public sealed class Sounds;
    public sealed class UiLayout;
    public sealed class Cameras;
    public sealed class Gui;
    public sealed class UiDrawing;
    public sealed class EndOfFrame;
    public sealed class Destruction;
    public sealed class Present;
    public sealed class FrameEnd;
}
