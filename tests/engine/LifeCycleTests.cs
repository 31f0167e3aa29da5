/*
 * Fixes the order in which a frame calls components and routines, and when objects, scenes and
 * routines begin and end. Most tests hang a Teller on an object; it writes each callback into a
 * list, and the test compares that list after one or more ticks. Some effects come at once, such
 * as waking, switching off or stopping a routine, while destroying and replacing a scene wait for
 * the end of the frame. The remaining tests cover positions under a parent, memory held after a
 * scene has gone, and allocation in steady frames.
 */
using System.Runtime.CompilerServices;

namespace Pelmora.Engine;

public class LifeCycleTests
{
    /// <summary>
    /// Shared by Tellers that were given no list of their own. Nobody reads it, but it grows, which
    /// SteadyFramesAllocateNothing has to reckon with.
    /// </summary>
    static readonly List<string> none = [];

    class Teller : Component
    {
        public List<string> Heard = none;
        public string Tag = "";

        protected override void OnWake() => Say("wake");
        protected override void OnEnable() => Say("enable");
        protected override void OnStart() => Say("start");
        protected override void OnFixedStep() => Say("fixed");
        protected override void OnUpdate() => Say("update");
        protected override void OnLateUpdate() => Say("late");
        protected override void OnDisable() => Say("disable");
        protected override void OnDestroy() => Say("destroy");
        protected override void OnFocus(bool has) => Say("focus " + has);
        protected override void OnQuit() => Say("quit");

        /// <summary>
        /// With an empty Tag the concatenation returns the given string itself and allocates
        /// nothing.
        /// </summary>
        protected void Say(string what) => Heard.Add(Tag + what);
    }

    /// <summary>
    /// The lower number is updated first.
    /// </summary>
    [Priority(-50)] sealed class Early : Teller;
    [Priority(50)] sealed class Late : Teller;

    sealed class Failing : Component
    {
        public int Updates;
        protected override void OnUpdate() { Updates++; throw new InvalidDataException("torn"); }
    }

    /// <summary>
    /// Runs up to its first yield as soon as it is started, then marks where in a frame each kind
    /// of wait ends.
    /// </summary>
    static IEnumerator<IWait> Steps(List<string> heard)
    {
        heard.Add("routine begins");
        yield return Wait.Frame;
        heard.Add("routine goes on");
        yield return Wait.EndOfFrame;
        heard.Add("routine at end of frame");
    }

    [Fact]
    public void FrameRunsInItsOrder()
    {
        using var test = new TestApp();
        List<string> heard = [];
        test.Tick();
        // Inserts a step of its own before each marker, so that the list also shows between which
        // engine steps the callbacks fall.
        foreach (var marker in (Type[])[typeof(FrameSteps.Replies), typeof(FrameSteps.Updates), typeof(FrameSteps.Cameras), typeof(FrameSteps.FrameEnd)])
            Assert.True(test.App.Frame.InsertBefore(marker, new(typeof(LifeCycleTests), () => heard.Add("before " + marker.Name))));

        // Added in the order 50, 0, -50, against the priorities, so that the list tells the two
        // orders apart.
        test.Scene.Build(scene =>
        {
            var thing = scene.Create("Thing");
            thing.Add<Late>(each => (each.Heard, each.Tag) = (heard, "50 "));
            thing.Add<Teller>(each => each.Heard = heard);
            return thing.Add<Early>(each => (each.Heard, each.Tag) = (heard, "-50 "));
        }).StartRoutine(Steps(heard));
        test.Tick();

        // Wake, enable and start follow the order of adding, and all three wake before the first
        // is enabled. Updates and late updates follow the priority. Wait.Frame ends between the
        // two, Wait.EndOfFrame after the late updates and before FrameEnd.
        Assert.Equal(
        [
            "50 wake", "wake", "-50 wake", "50 enable", "enable", "-50 enable", "routine begins",
            "before Replies",
            "before Updates", "50 start", "start", "-50 start", "-50 update", "update", "50 update", "routine goes on",
            "-50 late", "late", "50 late",
            "before Cameras", "routine at end of frame",
            "before FrameEnd",
        ], heard);

        heard.Clear();
        test.Tick(delta: 0.04);
        // 0.04 seconds hold two fixed steps. Each runs through all three components before the
        // next begins, and both come before the updates.
        Assert.Equal(["before Replies", "-50 fixed", "fixed", "50 fixed", "-50 fixed", "fixed", "50 fixed", "before Updates"], heard[..8]);

        heard.Clear();
        test.App.Dispose();
        // Quit and destroy begin with -50, while disable keeps to the order of adding. Nothing is
        // destroyed before all are disabled.
        Assert.Equal(["-50 quit", "quit", "50 quit", "50 disable", "disable", "-50 disable", "-50 destroy", "destroy", "50 destroy"], heard);
    }

    [Fact]
    public void FixedStepsNeverPileUp()
    {
        using var test = new TestApp();
        List<string> heard = [];
        test.Scene.Create("Thing").Add<Teller>(each => each.Heard = heard);
        test.Tick();
        heard.Clear();
        test.Tick(delta: 10);
        // At two steps for 0.04 seconds, ten seconds would ask for 500. The frame runs 12, so that
        // one long frame doesn't make the next one long as well.
        Assert.Equal(12, heard.Count(each => each == "fixed"));
    }

    [Fact]
    public void FailureEndsOnlyItself()
    {
        using var test = new TestApp();
        List<string> heard = [];
        var thing = test.Scene.Create("Thing");
        var failing = thing.Add<Failing>();
        thing.Add<Teller>(each => each.Heard = heard);
        var routine = failing.StartRoutine(Fails());
        test.Tick(2);
        // The component is updated again after it threw; only the call that failed is cut short.
        Assert.Equal(2, failing.Updates);
        Assert.Equal(2, heard.Count(each => each == "update"));
        // A routine that throws is over, unlike a component, since its enumerator can't go on.
        Assert.False(routine.Running);
        Assert.Contains("torn", test.Log);
        Assert.Contains("routine broke", test.Log);

        static IEnumerator<IWait> Fails()
        {
            yield return Wait.Frame;
            throw new InvalidDataException("routine broke");
        }
    }

    [Fact]
    public void DestroyedAtFrameEndButHiddenAtOnce()
    {
        using var test = new TestApp();
        List<string> heard = [];
        var parent = test.Scene.Create("Parent");
        var child = test.Scene.Create("Child", parent);
        var teller = child.Add<Teller>(each => each.Heard = heard);
        parent.Destroy();
        // Destroy only marks the object: until the frame ends its components exist and can be
        // found.
        Assert.True(teller.Exists);
        Assert.Same(teller, test.App.Scenes.First<Teller>());

        parent.Active = false;
        // Switching off acts at once and also hides the teller from First. There is no start in
        // the list because no tick has run yet.
        Assert.Equal(["wake", "enable", "disable"], heard);
        Assert.Null(test.App.Scenes.First<Teller>());

        test.Tick();
        Assert.Equal("destroy", heard[^1]);
        Assert.False(teller.Exists || child.Exists || parent.Exists);
        // An object that has gone takes no new components.
        Assert.Throws<InvalidOperationException>(() => child.Add<Teller>());
    }

    [Fact]
    public void OthersGoOnWhenOneLeaves()
    {
        using var test = new TestApp();
        List<string> heard = [];
        var tellers = Enumerable.Range(0, 3).Select(i => test.Scene.Create("Thing").Add<Teller>(each => (each.Heard, each.Tag) = (heard, $"{i} "))).ToArray();
        // The first tick brings the starts, so that later only steady calls are counted.
        test.Tick(2);
        tellers[1].Enabled = false;
        heard.Clear();
        test.Tick(2);
        // Each neighbour appears exactly once a frame, so taking out the middle one neither skips
        // nor repeats the one after it.
        Assert.Equal(["0 update", "2 update", "0 update", "2 update"], heard.Where(each => each.EndsWith("update")));
        Assert.Equal("", test.Log);
    }

    [Fact]
    public void InactiveObjectsWakeLater()
    {
        using var test = new TestApp();
        List<string> heard = [];
        var thing = test.Scene.Create("Thing");
        thing.Active = false;
        // Both the object and the component are off, so adding it calls nothing yet.
        var teller = thing.Add<Teller>(each => (each.Heard, each.Enabled) = (heard, false));
        test.Tick();
        Assert.Empty(heard);
        thing.Active = true;
        // The active object wakes its component although that is still switched off; only enable
        // waits for Enabled.
        Assert.Equal(["wake"], heard);
        teller.Enabled = true;
        test.Tick();
        // Enable comes at once with the property, start and the updates with the tick.
        Assert.Equal(["wake", "enable", "start", "update", "late"], heard);
    }

    [Fact]
    public void LoadTakesAwayAtFrameEndAndSurvivorsStay()
    {
        using var test = new TestApp();
        var loads = new List<string>();
        test.App.Scenes.Loaded += (scene, onTop) => loads.Add(scene.Name + (onTop ? " on top" : ""));
        test.App.Scenes.Register("Hall", scene => scene.Create("Lamp").Add<Teller>());
        // Lasting is a scene of its own that a load does not clear.
        var kept = test.App.Scenes.Lasting.Create("Kept");
        var old = test.Scene.Create("Old");

        // An unknown name is answered with false and leaves what is open as it was.
        Assert.False(test.App.Scenes.Load("Nowhere"));
        Assert.True(test.App.Scenes.Load("Hall", onTop: true));
        // On top means beside: the new scene is open at once and Empty remains.
        Assert.Equal(["Empty", "Hall"], test.App.Scenes.Open.Select(scene => scene.Name));
        Assert.True(test.App.Scenes.Load("Hall"));
        // Without onTop the old objects live on until the tick, so callbacks of this frame can
        // still use them.
        Assert.True(old.Exists);
        test.Tick();
        // Both Empty and the Hall that lay on top have gone; the one left is the newest.
        Assert.Equal("Hall", Assert.Single(test.App.Scenes.Open).Name);
        Assert.False(old.Exists);
        Assert.True(kept.Exists);

        var before = test.Scene;
        test.App.Scenes.Reload(before);
        test.Tick();
        // Reloading makes a new scene object under the same name, so references to the old one are
        // of no use.
        Assert.NotSame(before, test.Scene);
        Assert.Equal(["Hall on top", "Hall", "Hall"], loads);
    }

    /// The focus of a window may change once an evening.
    [Fact]
    public void WhatHasGoneIsNotKeptForCallbacksThatAreStillToCome()
    {
        using var test = new TestApp();
        var gone = Leave();
        GC.Collect();
        // A list of callbacks that still held the teller, such as one for OnFocus, would keep it
        // alive.
        Assert.False(gone.IsAlive);

        // Kept out of line so that no local or register of the test still refers to the teller
        // when the collector runs.
        [MethodImpl(MethodImplOptions.NoInlining)]
        WeakReference Leave()
        {
            var teller = test.Scene.Create("Thing").Add<Teller>();
            test.Tick();
            test.App.Scenes.Load("Empty");
            test.Tick();
            return new(teller);
        }
    }

    [Fact]
    public void RoutinesWaitForEachOtherWithinAFrame()
    {
        using var test = new TestApp();
        List<string> heard = [];
        var thing = test.Scene.Create("Thing");
        var teller = thing.Add<Teller>();
        var outer = test.App.Do(() => teller.StartRoutine(Outer()));
        // 0.5 seconds are less than the 1 that Inner waits for; with the 0.6 of the next tick they
        // make 1.1.
        test.Tick(delta: 0.5);
        Assert.Equal(["inner"], heard);
        test.Tick(delta: 0.6);
        // Outer goes on in the same tick in which Inner ends, not one frame later.
        Assert.Equal(["inner", "inner done", "outer"], heard);
        thing.Active = false;
        // Switching the object off ends its routines at once and runs their finally blocks.
        Assert.Equal("finally", heard[^1]);
        Assert.True(outer.Done);

        IEnumerator<IWait> Outer()
        {
            try
            {
                yield return teller.StartRoutine(Inner());
                heard.Add("outer");
                // Is never fulfilled, so only an end from outside can lead to the finally block.
                yield return Wait.Until(() => false);
            }
            finally { heard.Add("finally"); }
        }

        IEnumerator<IWait> Inner()
        {
            heard.Add("inner");
            yield return Wait.Seconds(1);
            heard.Add("inner done");
        }
    }

    [Fact]
    public void PlacesFollowTheirParents()
    {
        using var test = new TestApp();
        var parent = test.Scene.Create("Parent");
        var child = test.Scene.Create("Child", parent);
        child.LocalPosition = new(1, 0, 0);
        parent.LocalScale = new(2, 2, 1);
        parent.Position = new(5, 0, 0);
        // The parent's place plus the scaled local place: 5 + 2 * 1 = 7. Backwards, (9 - 5) / 2 =
        // 2 and 2 / 2 = 1.
        Assert.Equal(new(7, 0, 0), child.Position);
        child.Position = new(9, 2, 0);
        Assert.Equal(new(2, 1, 0), child.LocalPosition);
    }

    [Fact]
    public void SteadyFramesAllocateNothing()
    {
        using var test = new TestApp();
        for (var i = 0; i < 50; i++) test.App.Do(() => test.Scene.Create("Thing").Add<Early>().StartRoutine(Forever()));
        // Room for the words of all 50 tellers. If the list had to grow during the measurement,
        // that would count as an allocation of the frame.
        none.Capacity = 100_000;
        Steady.AllocatesNothing(() => test.Tick());

        static IEnumerator<IWait> Forever() { while (true) yield return Wait.Frame; }
    }
}
