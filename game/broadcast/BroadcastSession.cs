using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Broadcast;

/// Carries views of a social match to its spectators, on both sides. It sits beside the network.
public sealed partial class BroadcastSession : Component
{
    BroadcastScope? expected;

    public static BroadcastSession Ensure(Network manager) =>
        manager.SceneObject.Get<BroadcastSession>() ?? manager.SceneObject.Add<BroadcastSession>();

    /// Which views this spectator is about to be admitted to.
    public void Expect(BroadcastScope scope) => expected = scope.Clone();
}
