using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Presentation;

/// The drawn house of a scene: floor and walls behind everybody, the low southern rims in front, door posts among the people.
public static class House
{
    const int Behind = -100, InFront = 10;

    sealed class Plan { public float left, bottom, right, top, pixelsPerUnit; public Post[] posts = []; }
    sealed class Post { public float x, y; }

    /// `path` names the pictures: "Art/MainHall".
    public static void Draw(Scene scene, string path, SpriteSheet things)
    {
        var resources = scene.App.Resources;
        var plan = Json.Read<Plan>(resources.Load<string>(path) ?? throw new FileNotFoundException($"The pictures {path} are missing. Build the program again."));
        Add(scene, "Floor", path, plan, Behind);
        Add(scene, "Rims", path + "Rims", plan, InFront);
        foreach (var post in plan.posts) Stand(scene, "Door post", things["Jamb"], new(post.x, post.y));
    }

    public static SpriteRenderer Stand(Scene scene, string name, Sprite sprite, Vector2 at)
    {
        var thing = scene.Create(name);
        thing.Position = new(at, 0);
        return thing.Add<SpriteRenderer>(renderer => renderer.Sprite = sprite);
    }

    static void Add(Scene scene, string name, string path, Plan plan, int order)
    {
        var picture = scene.App.Resources.Load<Texture>(path) ?? throw new FileNotFoundException($"The picture {path} is missing. Build the program again.");
        picture.Filter = Filter.Smooth;
        var drawn = Stand(scene, name, new(picture, plan.pixelsPerUnit, name), new((plan.left + plan.right) / 2, (plan.bottom + plan.top) / 2));
        drawn.Order = order;
    }
}
