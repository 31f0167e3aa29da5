using System.Numerics;
using Pelmora.Engine.Drawing;
using Xunit;

namespace Pelmora.Engine;

/// Without a device: all of it is plain data there.
public class SpriteTests
{
    static Sprite Sprite(string name = "") => new(Texture.FromPixels(64, 32, new byte[64 * 32 * 4]), new(32, 0, 32, 16), new(0.25f, 0), 16, name);

    [Fact]
    public void Bounds_follow_place_flip_and_scale_at_once()
    {
        using var test = new TestApp();
        var renderer = test.Scene.Create("thing").Add<SpriteRenderer>();
        renderer.Sprite = Sprite();
        renderer.SceneObject.Position = new(10, 5, 0);
        Assert.Equal(new Box(new(9.5f, 5, 0), new(11.5f, 6, 0)), renderer.Bounds);
        renderer.FlipX = true;
        Assert.Equal(new Box(new(8.5f, 5, 0), new(10.5f, 6, 0)), renderer.Bounds);
        renderer.SceneObject.LocalScale = new(1, 3, 1);
        Assert.Equal(8, renderer.Bounds.Max.Y);
        renderer.Sprite = null;
        Assert.Equal(default, renderer.Bounds.Size);
    }

    [Fact]
    public void Own_values_are_replaced_as_a_whole_and_can_be_read_back_to_keep_some()
    {
        using var test = new TestApp();
        var renderer = test.Scene.Create("thing").Add<SpriteRenderer>();
        var values = new ShaderValues();
        values.Set("_SkinColor", Color.White);
        values.Set("_Lights", [new(1), new(2)]);
        renderer.SetValues(values);
        values.Clear();
        renderer.ReadValues(values);
        values.Set("_Bend", 0.5f);
        renderer.SetValues(values);
        var now = new ShaderValues();
        renderer.ReadValues(now);
        Assert.Equal((Vector4.One, 0.5f, new Vector4(2)), (now.Get("_SkinColor"), now.Get("_Bend").X, now.GetList("_Lights")[1]));
        values.Clear();
        values.Set("_Bend", 1);
        renderer.SetValues(values);
        renderer.ReadValues(now);
        Assert.False(now.Has("_SkinColor"));
    }

    [Fact]
    public void An_animation_keeps_its_step_when_its_frames_or_its_direction_are_exchanged()
    {
        using var test = new TestApp();
        var thing = test.Scene.Create("walker");
        var renderer = thing.Add<SpriteRenderer>();
        var animator = thing.Add<SpriteAnimator>();
        SpriteFrames Frames(string coat) => new()
        {
            ["Base Layer.Walk_Down"] = new([.. Enumerable.Range(0, 4).Select(i => Sprite($"{coat} down {i}"))], 8),
            ["Base Layer.Walk_Up"] = new([.. Enumerable.Range(0, 4).Select(i => Sprite($"{coat} up {i}"))], 8),
        };
        animator.Frames = Frames("red");
        animator.Play("Base Layer.Walk_Down");
        test.Tick();
        Assert.Equal("red down 0", renderer.Sprite!.Name);
        test.Tick(1, 0.3);
        Assert.Equal("red down 2", renderer.Sprite.Name);
        animator.Frames = Frames("blue");
        Assert.Equal("blue down 2", renderer.Sprite.Name);
        animator.Play("Base Layer.Walk_Up", animator.Share);
        Assert.Equal("blue up 2", renderer.Sprite.Name);
        animator.Speed = 0;
        test.Tick(10);
        Assert.Equal(0.6f, animator.Share, 1e-5);
    }
}
