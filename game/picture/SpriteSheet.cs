/*
 * Loads a texture and a JSON list from the same resource path and cuts the one into named sprites
 * by the other.
 */
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Sprites by name from one picture and the list beside it, as the forge makes them.
public sealed class SpriteSheet
{
    readonly Dictionary<string, Sprite> sprites = new(StringComparer.Ordinal);

    sealed class Listing { public float pixelsPerUnit; public Part[] sprites = []; }
    sealed class Part { public string name = ""; public int x, y, width, height; public float pivotX, pivotY; }

    public SpriteSheet(Resources resources, string path)
    {
        var picture = resources.Need<Texture>(path);
        picture.Filter = Filter.Smooth;
        App.Current.Graphics.Expect(picture);
        var listing = Json.Read<Listing>(resources.Need<string>(path));
        // The list measures y from the opposite edge: in a picture 100 high, a part at y 10 with
        // height 20 starts at 70. A name listed twice throws.
        foreach (var part in listing.sprites)
            sprites.Add(part.name, new(picture, new(part.x, picture.Height - part.y - part.height, part.width, part.height),
                new(part.pivotX, part.pivotY), listing.pixelsPerUnit, part.name));
    }

    /// <summary>
    /// Case matters, and an unknown name throws.
    /// </summary>
    public Sprite this[string name] => sprites[name];
}
