/*
 * Checks what components hear and what remains when objects are built, fail to build, are
 * destroyed or are reloaded. Teller writes down its lifecycle calls, so the tests can compare
 * their order. Each test has a TestApp of its own and ticks it where destroying, unloading or
 * reloading has to take effect.
 */
namespace Pelmora.Engine;

public class BuildingTests
{
    /// <summary>
    /// Heard keeps the calls in the order they came, so a call too many or too early fails the
    /// comparison.
    /// </summary>
    sealed class Teller : Component
    {
        public List<string> Heard = [];
        protected override void OnWake() => Heard.Add("wake");
        protected override void OnEnable() => Heard.Add("enable");
        protected override void OnDisable() => Heard.Add("disable");
        protected override void OnDestroy() => Heard.Add("destroy");
    }

    /// Whoever rebuilds something switches the old off and the rest on while the new is made.
    [Fact]
    public void WhatLivesAlreadyHearsOfChangesWhileSomethingIsBuilt()
    {
        using var test = new TestApp();
        var old = test.Scene.Create("Old").Add<Teller>();
        var asleep = test.Scene.Create("Asleep");
        asleep.Active = false;
        var sleeper = asleep.Add<Teller>();
        test.Scene.Build(scene =>
        {
            // An object from before the build hears its change at once, inside the builder.
            old.SceneObject.Active = false;
            Assert.Equal(["wake", "enable", "disable"], old.Heard);
            // This one has never been awake. Switched on during the build, it hears nothing until
            // Build returns, then wake and enable together.
            asleep.Active = true;
            Assert.Empty(sleeper.Heard);
            return scene;
        });
        Assert.Equal(["wake", "enable"], sleeper.Heard);
    }

    [Fact]
    public void WhatAFailedBuilderMadeIsGone()
    {
        using var test = new TestApp();
        List<SceneObject> made = [];
        // Leaves an object with a component behind and then throws. The list keeps hold of it, so
        // that the test can poke at it after the failure.
        SceneObject Half(Scene scene)
        {
            made.Add(scene.Create("Half"));
            made[^1].Add<Teller>();
            throw new InvalidDataException("torn");
        }

        Assert.Throws<InvalidDataException>(() => test.Scene.Build(Half));
        // The inner build fails inside an outer one that goes on: only the half made by the inner
        // one may vanish, and the outer result must still wake.
        var whole = test.Scene.Build(scene =>
        {
            Assert.Throws<InvalidDataException>(() => scene.Build(Half));
            return scene.Create("Whole").Add<Teller>();
        });
        Assert.Equal(["wake", "enable"], whole.Heard);
        Assert.Same(whole, Assert.Single(test.App.Scenes.All<Teller>()));
        // Assigned from left to right, so each discarded object is switched off and on again. That
        // must not bring its Teller back among the living.
        foreach (var half in made) (half.Active, half.Active) = (false, true);
        Assert.Same(whole, Assert.Single(test.App.Scenes.All<Teller>()));
    }

    [Fact]
    public void ComponentThatCannotBePreparedIsNotThere()
    {
        using var test = new TestApp();
        var thing = test.Scene.Create("Thing");
        // The exception from the preparing callback reaches the caller, and the component must not
        // stay on the object.
        Assert.Throws<InvalidDataException>(() => thing.Add<Teller>(_ => throw new InvalidDataException("torn")));
        Assert.Null(thing.Get<Teller>());
    }

    /// It would go on for ever, since nobody could take it away.
    [Fact]
    public void NothingIsMadeWhereEverythingIsGone()
    {
        using var test = new TestApp();
        var (scene, parent) = (test.Scene, test.Scene.Create("Parent"));
        // The parent goes first while its scene is still open, then the scene itself, so each
        // refusal is seen on its own.
        parent.Destroy();
        test.Tick();
        Assert.Throws<InvalidOperationException>(() => scene.Create("Child", parent));
        test.App.Scenes.Unload(scene);
        test.Tick();
        Assert.Throws<InvalidOperationException>(() => scene.Create("Thing"));
    }

    [Fact]
    public void ReloadedSceneStaysTheActiveOne()
    {
        using var test = new TestApp();
        test.App.Scenes.Register("Lamp", _ => { });
        // With a second scene on top, the reload could leave Lamp as the active one. Sorting the
        // names keeps the last check free of the order in which scenes are open.
        test.App.Scenes.Load("Lamp", onTop: true);
        test.App.Scenes.Reload(test.Scene);
        test.Tick();
        Assert.Equal("Empty", test.Scene.Name);
        Assert.Equal(["Empty", "Lamp"], test.App.Scenes.Open.Select(scene => scene.Name).Order());
    }
}
