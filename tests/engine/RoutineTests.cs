/*
 * Checks in which frame routines go on when they wait for each other, start each other or stop
 * each other. Begin gives each test an app and a component to own the routines; the routines are
 * local functions that leave their traces in the variables of the test, which are compared after a
 * few ticks.
 */
namespace Pelmora.Engine;

public class RoutineTests
{
    sealed class Owner : Component;

    /// <summary>
    /// The caller takes over the app and has to dispose of it.
    /// </summary>
    static (TestApp, Owner) Begin()
    {
        var test = new TestApp();
        return (test, test.Scene.Create("Owner").Add<Owner>());
    }

    /// A picture taken by one routine is judged by the one that waits for it, in the frame that it shows.
    [Fact]
    public void WhoWaitsForTheEndOfFrameGoesOnInTheSameFrame()
    {
        var (test, owner) = Begin();
        using var _ = test;
        var (inner, outer) = (0, 0);
        owner.StartRoutine(Judge());
        test.Tick(2);
        // Shows that Take has run at all; otherwise 0 and 0 would count as equal.
        Assert.True(inner > 0);
        Assert.Equal(inner, outer);

        IEnumerator<IWait> Judge()
        {
            yield return Wait.Frame;
            // Take ends after the wait for the end of the frame has been served, and Judge must
            // still go on before that frame is over.
            yield return owner.StartRoutine(Take());
            outer = test.App.Clock.FrameNumber;
        }

        IEnumerator<IWait> Take()
        {
            yield return Wait.EndOfFrame;
            inner = test.App.Clock.FrameNumber;
        }
    }

    /// One that starts its successor must not keep the frame from ending.
    [Theory]
    [InlineData(true), InlineData(false)]
    public void RoutineThatStartsItselfAnewTakesATurnAFrame(bool atEnd)
    {
        var (test, owner) = Begin();
        using var _ = test;
        var turns = 0;
        test.App.Do(() => owner.StartRoutine(Again()));
        test.Tick(3);
        // One turn for each tick, although both waits are already over in the frame in which they
        // begin.
        Assert.Equal(3, turns);

        IEnumerator<IWait> Again()
        {
            yield return atEnd ? Wait.EndOfFrame : Wait.Seconds(0);
            // The limit lets a frame that runs all successors at once end with a wrong count
            // instead of hanging the test.
            if (++turns < 1000) owner.StartRoutine(Again());
        }
    }

    [Fact]
    public void RoutinesMayEndEachOtherAndThemselves()
    {
        var (test, owner) = Begin();
        using var _ = test;
        List<string> heard = [];
        Routine? first = null, second = null;
        // second is still null here. The lambda reads it only after the first Wait.Frame, when it
        // has been set.
        first = owner.StartRoutine(Steps("first", () => second!.Stop()));
        second = owner.StartRoutine(Steps("second", () => { }));
        // Switches off its own object from inside its step, which ends the routine that is running
        // as well as first, which still waits.
        var own = owner.StartRoutine(Steps("own", () => owner.SceneObject.Active = false));
        test.Tick(3);
        // first stops second and itself waits on, so second ends before it. The finally block of
        // each runs exactly once.
        Assert.Equal(["second ends", "first ends", "own ends"], heard);
        Assert.False(first.Running || second.Running || own.Running);
        Assert.Equal("", test.Log);

        IEnumerator<IWait> Steps(string name, Action act)
        {
            try
            {
                yield return Wait.Frame;
                act();
                yield return Wait.Until(() => false);
            }
            finally { heard.Add(name + " ends"); }
        }
    }
}
