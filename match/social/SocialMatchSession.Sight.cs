using System.Numerics;
using Pelmora.Net;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

// Who may have which object, and whose eye reaches where.
partial class SocialMatchSession
{
    /// Before roles are dealt, after his death and at the end nobody has any object but his own.
    public bool CanObserve(ulong client, NetObject about)
    {
        if (authority is not { IsTerminal: false } rules || !clients.TryGetValue(client, out var viewer)
            || !rules.Assigned(viewer) || rules.Life(viewer) != SocialLife.Alive) return false;
        var thing = about.SceneObject;
        if (thing.Get<NetworkCharacter>() is { } character)
            return rules.Life(character.AuthoritativeHobrinId) == SocialLife.Alive && character.Feet is { } capsule && Sees(viewer, capsule.Bounds.Center);
        return thing.Get<SocialBody>() is { } body && bodyObjects.ContainsKey(body.BodyId) && Sees(viewer, new(thing.Position.X, thing.Position.Y));
    }

    public bool LiveCanSee(string hobrin, float x, float y) => Sees(hobrin, new(x, y));

    bool Sees(string hobrin, Vector2 point) =>
        endpoints.TryGetValue(hobrin, out var player) && player.IsThere && SocialVisibilitySystem.Sees(player.Center, configuration.VisibilityRadius, point);
}
