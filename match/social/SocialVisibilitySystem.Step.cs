using Pelmora.Net;

namespace Pelmora.Match;

// The pass has a step of its own in every frame: after what came over the network and the fixed steps, before the updates.
partial class SocialVisibilitySystem
{
    /// Marks that step.
    public sealed class BeforeSocialNetworkTick;

    sealed class Shared
    {
        public readonly List<SocialVisibilitySystem> Enabled = [], Snapshot = [];
        public bool HookInstalled;
    }

    public bool PreNetworkHookInstalled => App.State<Shared>().HookInstalled;

    protected override void OnWake() => FindManager();

    protected override void OnEnable()
    {
        FindManager();
        App.State<Shared>().Enabled.Add(this);
        Install();
    }

    protected override void OnUpdate()
    {
        if (!PreNetworkHookInstalled) Install();
    }

    /// The last pass takes away everything that is not a client's own: a system that is off allows nothing else.
    protected override void OnDisable()
    {
        ObserverPolicy = null;
        RefreshNow();
        App.State<Shared>().Enabled.Remove(this);
    }

    void FindManager()
    {
        manager ??= SceneObject.Get<Network>();
        match ??= SceneObject.Get<MatchSession>();
    }

    void Install()
    {
        var shared = App.State<Shared>();
        App.Frame.Remove(typeof(BeforeSocialNetworkTick));
        shared.HookInstalled = App.Frame.InsertBefore(typeof(Network.PreUpdate), new(typeof(BeforeSocialNetworkTick), () => BeforeNetworkTick(shared)));
    }

    static void BeforeNetworkTick(Shared shared)
    {
        shared.Snapshot.Clear();
        shared.Snapshot.AddRange(shared.Enabled);
        foreach (var system in shared.Snapshot)
        {
            if (!system.Exists) continue;
            system.LastPreNetworkFrame = (int)system.App.Clock.FrameNumber;
            system.RefreshNow();
        }
    }
}
