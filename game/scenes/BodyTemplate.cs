using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Net;

namespace Pelmora.Game;

/// Somebody who lies where he was killed.
static class BodyTemplate
{
    public static NetObject Make(Scene scene)
    {
        var root = scene.Create("Body");
        var made = root.Add<NetObject>();
        root.Add<SocialVisibilityMember>(member => member.Configure(SocialVisibilityKind.Body));
        root.Add<SocialBody>();
        scene.Create("Visual", root).Add<SpriteRenderer>(drawn => (drawn.Sprite, drawn.Order) = (CharacterPictures.Fallen(scene.App), -1));
        return made;
    }
}
