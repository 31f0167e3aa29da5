using Pelmora.Engine;

namespace Pelmora.Match;

/// Makes a program a match server.
public sealed class MatchServer : Component
{
    protected override void OnStart()
    {
        var session = SceneObject.Get<MatchSession>()!;
        session.StartRoutine(session.StartDedicatedServer());
    }
}
