/*
 * Keeps a network object for each body the rules report: SynchronizeBodies despawns those no
 * longer listed, then spawns the missing ones, matching both by body id.
 */
namespace Pelmora.Match;

// The bodies that nobody has found yet, as objects.
partial class SocialMatchSession
{
    readonly Dictionary<string, SocialBody> bodyObjects = new(StringComparer.Ordinal);

    void SynchronizeBodies()
    {
        if (authority is null || network is null) return;
        var states = authority.BodyStates();
        foreach (var (id, body) in bodyObjects)
        {
            if (states.Any(state => state.BodyId == id)) continue;
            bodyObjects.Remove(id);
            if (body is { Exists: true, IsSpawned: true }) body.Object.Despawn();
        }
        foreach (var state in states)
        {
            if (bodyObjects.ContainsKey(state.BodyId)) continue;
            var made = network.Templates.Make(SocialBody.Template, new(state.X, state.Y, 0));
            var body = made.SceneObject.Get<SocialBody>()!;
            // Has to come before Spawn: OnSpawned copies the configured state into the replicated
            // values, and without one it leaves them alone.
            body.Configure(state, Served?.CosmeticIndexForHobrin(state.VictimHobrinId) ?? 0);
            bodyObjects[state.BodyId] = body;
            made.Spawn();
        }
    }
}
