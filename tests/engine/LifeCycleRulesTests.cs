/*
 * Lets seeded random callbacks create, destroy, switch and reload objects while the engine is in
 * the middle of calling them, and checks that each component still gets its calls in a legal
 * order. World picks the actions; each Being notes what it has been through, asserts that the
 * present call is allowed, and then lets World act again from inside that call. Between frames the
 * test compares these notes with the state that the engine reports. A seed fixes World's choices,
 * so a failure can be repeated from its seed.
 */
namespace Pelmora.Engine;

/// Whatever callbacks do to each other's objects, each component lives by the same rules.
public class LifeCycleRulesTests
{
    sealed class World(TestApp test, int seed)
    {
        readonly SeededRandom random = new(seed);
        public readonly List<Being> All = [];
        /// <summary>
        /// How many Acts are nested in each other at this moment, since an action may call back
        /// into Act.
        /// </summary>
        public int Depth;

        T Any<T>(IReadOnlyList<T> list) => list[random.Next(list.Count)];

        /// Something that a careless callback could do.
        public void Act()
        {
            // Two of three calls do nothing, and nesting ends at seven; without both the callbacks
            // could set each other off without end.
            if (Depth > 6 || random.Next(3) > 0) return;
            Depth++;
            // May be one that is already gone, since All is only cleared between frames. Acting on
            // such a one is part of the test.
            var being = All.Count > 0 ? Any(All) : null;
            // Where a guard fails the turn passes without an action. Loading and reloading have a
            // further chance of 1 in 20, so that scenes live long enough to fill.
            switch (random.Next(12))
            {
                case 0 when All.Count < 200: Make(being is { Exists: true } && random.Next(2) == 0 ? being.SceneObject : null); break;
                case 1 when All.Count < 200: test.Scene.Build(_ => { Make(null); Act(); return Make(null); }); break;
                case 2: being?.SceneObject.Destroy(); break;
                case 3: being?.Destroy(); break;
                case 4 or 5 when being is not null: being.Enabled = !being.Enabled; break;
                case 6 or 7 when being is not null: being.SceneObject.Active = !being.SceneObject.Active; break;
                case 8 when being is { ActiveAndEnabled: true }: being.StartRoutine(Wander()); break;
                case 9 when random.Next(20) == 0: test.App.Scenes.Load("Empty"); break;
                // The build fails after it has made objects and run other actions; the exception
                // has to reach the caller.
                case 10 when All.Count < 200 && Depth < 3: Assert.Throws<InvalidDataException>(() => test.Scene.Build<Being>(_ => { Make(null); Act(); throw new InvalidDataException(); })); break;
                case 11 when random.Next(20) == 0: test.App.Scenes.Reload(test.Scene); break;
            }
            Depth--;
        }

        /// <summary>
        /// The setup runs before OnWake, which already needs World.
        /// </summary>
        Being Make(SceneObject? parent) => test.Scene.Create("Being", parent).Add<Being>(being => { being.World = this; All.Add(being); });

        IEnumerator<IWait> Wander()
        {
            for (var i = 0; i < 5; i++)
            {
                yield return random.Next(2) == 0 ? Wait.Frame : Wait.EndOfFrame;
                Act();
            }
        }
    }

    sealed class Being : Component
    {
        public World World = null!;
        bool woken, on, started, gone;

        /// <summary>
        /// Asserts first and acts afterwards, because Act may lead to further callbacks on this
        /// same component.
        /// </summary>
        void Live(bool allowed)
        {
            Assert.True(allowed && !gone && Exists);
            World.Act();
        }

        /// <summary>
        /// The flag is set before Live, so that calls nested in it find the component woken. The
        /// other callbacks do the same.
        /// </summary>
        protected override void OnWake() { var first = !woken; woken = true; Live(first); }
        protected override void OnEnable() { var was = on; on = true; Live(woken && !was); }
        protected override void OnStart() { var first = !started; started = true; Live(on && first); }
        protected override void OnFixedStep() => Live(on && started && ActiveAndEnabled);
        protected override void OnUpdate() => Live(on && started && ActiveAndEnabled);
        protected override void OnLateUpdate() => Live(on && started && ActiveAndEnabled);
        protected override void OnDisable() { var was = on; on = false; Live(was); }
        /// <summary>
        /// Does not act. OnDisable must have come before, and one that never woke must not get
        /// here.
        /// </summary>
        protected override void OnDestroy() { Assert.True(woken && !on && !gone); gone = true; }

        public void Check()
        {
            Assert.Equal(on, woken && ActiveAndEnabled);
            // Waking depends on the object alone: a component that is itself switched off must
            // have woken too.
            Assert.True(woken || !Exists || !SceneObject.ActiveInTree);
            Assert.Equal(gone, woken && !Exists);
        }
    }

    [Fact]
    public void EveryComponentLivesByTheRules()
    {
        for (var seed = 0; seed < 1500; seed++)
        {
            using var test = new TestApp();
            var world = new World(test, seed);
            for (var frame = 0; frame < 60; frame++)
            {
                for (var i = 0; i < 4; i++) test.App.Do(world.Act);
                test.Tick();
                // An assertion that fails inside a callback is caught by the engine and only
                // logged, so the empty log is what proves those assertions.
                Assert.True(test.Log == "", $"seed {seed}, frame {frame}: {test.Log}");
                foreach (var being in world.All) being.Check();
                // After the check, so that each one that has gone is checked once more before it
                // is dropped.
                world.All.RemoveAll(being => !being.Exists);
            }
            test.App.Dispose();
            Assert.All(world.All, being => Assert.False(being.Exists));
        }
    }
}
