using System.Numerics;
using Pelmora.Engine.Drawing;
using SkiaSharp;
using Xunit;

namespace Pelmora.Engine;

/// Real pictures from a drawing device without a display.
[Collection("Screen")]
public sealed class ScreenTests : IDisposable
{
    const int Side = 128;
    readonly StringWriter output = new();
    readonly App app;
    readonly Scene scene;

    public ScreenTests()
    {
        app = new(new() { Arguments = ["--batch", "-screen-width", "128", "-screen-height", "128"], Environment = new Dictionary<string, string>(), Output = output, Time = new MovedTime() });
        app.Scenes.Register("Empty", _ => { });
        app.Start("Empty");
        scene = app.Scenes.Active!;
    }

    public void Dispose()
    {
        app.Dispose();
        Assert.Equal("", output.ToString());
    }

    Camera Look(float size = 2) => scene.Create("camera").Add<Camera>(camera => (camera.Size, camera.Background) = (size, new Color32(10, 20, 30)));

    static Sprite Plain(Color32 color) => new(Texture.FromPixels(1, 1, [color.Red, color.Green, color.Blue, color.Alpha]), 1);

    SpriteRenderer Show(Sprite sprite, Vector3 at, int order = 0, SceneObject? parent = null)
    {
        var thing = scene.Create("thing", parent);
        thing.LocalPosition = at;
        return thing.Add<SpriteRenderer>(renderer => (renderer.Sprite, renderer.Order) = (sprite, order));
    }

    Picture Draw()
    {
        app.Tick();
        return app.Do(app.Graphics.ReadScreen);
    }

    /// Else the one who first meets it would see plain sprites. What only belongs to others has no result.
    [Fact]
    public void Every_shader_of_the_program_can_be_made()
    {
        var folder = Path.GetDirectoryName(Path.GetDirectoryName(app.Resources.Find("Engine/Common", ".glsl")))!;
        using var dot = new RenderTexture(1, 1);
        foreach (var file in Directory.GetFiles(folder, "*.glsl", SearchOption.AllDirectories))
        {
            var text = File.ReadAllText(file);
            if (!text.Contains("result = ")) continue;
            var material = new Material(new(Path.GetRelativePath(folder, file), text));
            app.Do(() => app.Graphics.FullScreenPass(material, dot));
            var keywords = text.Split('\n').Where(line => line.StartsWith("#pragma keywords ")).SelectMany(line => line.Split(' ')[2..]).ToList();
            if (keywords.Count == 0) continue;
            foreach (var word in keywords) material.SetKeyword(word.Split(':')[0], true);
            app.Do(() => app.Graphics.FullScreenPass(material, dot));
        }
    }

    [Fact]
    public void Only_the_filled_part_of_a_sprite_is_drawn_and_stands_where_it_stood()
    {
        Look();
        var sheet = Texture.FromPixels(2, 1, [255, 0, 0, 255, 0, 255, 0, 255]);
        var sprite = new Sprite(sheet, new(0, 0, 2, 1), new(0.5f, 0.5f), 1, filled: new(0, 0, 1, 1));
        Show(sprite, default);
        Assert.Equal(new(2, 1), sprite.Size);
        var picture = Draw();
        Assert.Equal(new Color32(255, 0, 0), picture.At(Side / 2 - 16, Side / 2));
        Assert.Equal(new Color32(10, 20, 30), picture.At(Side / 2 + 16, Side / 2));
    }

    [Fact]
    public void Sprites_cover_each_other_by_order_then_by_creation_and_what_no_camera_sees_is_black()
    {
        Look().Viewport = new(0, 0, 1, 0.75f);
        Show(Plain(new(255, 0, 0)), default, order: 1);
        Show(Plain(new(0, 255, 0)), default);
        Show(Plain(new(0, 0, 255)), new(0.5f, 0, 0));
        var picture = Draw();
        Assert.Equal(new Color32(10, 20, 30), picture.At(2, 2));
        Assert.Equal(new Color32(255, 0, 0), picture.At(Side / 2, 48));
        Assert.Equal(new Color32(0, 0, 255), picture.At(Side / 2 + 20, 48));
        Assert.Equal(new Color32(0, 0, 0), picture.At(2, Side - 2));
        var part = app.Do(() => app.Graphics.ReadScreen(new(Side / 2, 40, 30, 20)));
        Assert.Equal((30, 20, picture.At(Side / 2, 48), picture.At(Side / 2 + 20, 48)), (part.Width, part.Height, part.At(0, 8), part.At(20, 8)));
    }

    sealed class Sign : Component
    {
        bool ready;
        public int Painted;
        protected override void OnStart() => ready = true;
        protected override void OnGui(GuiPainter painter) => Painted += ready ? 1 : throw new InvalidOperationException("It paints before it has started.");
    }

    [Fact]
    public void What_is_made_late_in_a_frame_starts_before_it_paints()
    {
        Look();
        Sign? sign = null;
        app.Frame.InsertBefore(typeof(FrameSteps.Cameras), new(typeof(Sign), () => sign ??= scene.Create("sign").Add<Sign>()));
        Draw();
        Assert.Equal(0, sign!.Painted);
        Draw();
        Assert.Equal(1, sign.Painted);
    }

    [Fact]
    public void Where_the_lower_one_stands_in_front_its_badge_stays_with_it()
    {
        Look().LowerInFront = true;
        var (red, white, blue) = (Plain(new(255, 0, 0)), Plain(new(255, 255, 255)), Plain(new(0, 0, 255)));
        var front = Show(blue, new(0, -0.2f, 0));
        var behind = Show(red, new(0, 0.2f, 0));
        Show(white, default, order: 1, behind.SceneObject);
        Assert.Equal(new Color32(0, 0, 255), Draw().At(Side / 2, Side / 2));
        front.SceneObject.Position = new(0, 0.3f, 0);
        Assert.Equal(new Color32(255, 255, 255), Draw().At(Side / 2, Side / 2));
    }

    [Fact]
    public void Shaders_take_own_values_before_the_materials_and_these_before_everybodys()
    {
        Look();
        var shader = new Shader("Test", """
            #pragma keywords LOUD
            uniform vec4 _Tone;
            uniform vec4 _Steps[3];
            uniform float _Missing;
            #ifdef VERTEX
            void main() { gl_Position = onScreen(position); }
            #else
            void main()
            {
                result = vec4(_Tone.rgb + _Steps[2].rgb + _Missing, 1.0);
            #ifdef LOUD
                result.b = 1.0;
            #endif
            }
            #endif
            """);
        app.Do(() => Assert.True(shader.Supported));
        var (one, other) = (new Material(shader), new Material(shader));
        app.Graphics.Globals.Set("_Tone", new Vector4(0, 0.2f, 0, 0));
        app.Graphics.Globals.Set("_Steps", [default, default, new(0.4f, 0, 0, 0)]);
        other.Values.Set("_Tone", new Vector4(0, 0.6f, 0, 0));
        var white = Plain(new(255, 255, 255));
        var left = Show(white, new(-1, 0, 0));
        var middle = Show(white, default);
        var right = Show(white, new(1, 0, 0));
        (left.Material, middle.Material, right.Material) = (one, other, other);
        var own = new ShaderValues();
        own.Set("_Tone", new Vector4(0, 1, 0, 0));
        middle.SetValues(own);
        var picture = Draw();
        Assert.Equal([new Color32(102, 51, 0), new(102, 255, 0), new(102, 153, 0)], new[] { 32, 64, 96 }.Select(x => picture.At(x, 64)));
        other.SetKeyword("LOUD", true);
        middle.SetValues(null);
        picture = Draw();
        Assert.Equal([new Color32(102, 51, 0), new(102, 153, 255), new(102, 153, 255)], new[] { 32, 64, 96 }.Select(x => picture.At(x, 64)));
    }

    [Fact]
    public void Everybodys_keyword_switches_only_materials_that_have_its_companion()
    {
        Look();
        var shader = new Shader("Test", """
            #pragma keywords TURNS:HOUSE
            #ifdef VERTEX
            void main() { gl_Position = onScreen(position); }
            #elif defined(TURNS)
            void main() { result = vec4(0.0, 1.0, 0.0, 1.0); }
            #else
            void main() { result = vec4(1.0, 0.0, 0.0, 1.0); }
            #endif
            """);
        var (tree, house) = (new Material(shader), new Material(shader));
        house.SetKeyword("HOUSE", true);
        Show(Plain(new(255, 255, 255)), new(-1, 0, 0)).Material = tree;
        Show(Plain(new(255, 255, 255)), new(1, 0, 0)).Material = house;
        Color32[] Seen()
        {
            var picture = Draw();
            return [picture.At(32, 64), picture.At(96, 64)];
        }
        Assert.Equal([new(255, 0, 0), new(255, 0, 0)], Seen());
        app.Graphics.SetKeyword("TURNS", true);
        Assert.Equal([new(255, 0, 0), new(0, 255, 0)], Seen());
    }

    [Fact]
    public void A_broken_shader_is_not_supported_and_the_plain_one_stands_in()
    {
        Look();
        var shader = new Shader("Broken", "void main() { nonsense }");
        app.Do(() => Assert.False(shader.Supported));
        Show(Plain(new(0, 255, 0)), default).Material = new(shader);
        Assert.Equal(new Color32(0, 255, 0), Draw().At(64, 64));
        Assert.Contains("Shader Broken", output.ToString());
        output.GetStringBuilder().Clear();
    }

    [Fact]
    public void A_mesh_can_be_rewritten_and_a_camera_can_draw_into_a_texture_that_another_shows()
    {
        var page = new RenderTexture(16, 16);
        var inner = Look(1);
        inner.Target = page;
        var mesh = new Mesh { Positions = new Vector3[3], Colors = [new(255, 0, 0), new(255, 0, 0), new(255, 0, 0)], Indices = [0, 1, 2] };
        scene.Create("mesh").Add<MeshRenderer>(renderer => renderer.Mesh = mesh);
        new Vector3[] { new(-9, -9, 0), new(9, -9, 0), new(-9, 9, 0) }.CopyTo(mesh.Positions, 0);
        mesh.Upload();
        Draw();
        var pixels = app.Do(page.ReadPixels);
        Assert.Equal([255, 0, 0, 255], pixels[..4]);
        new Vector3[] { new(0, -9, 0), new(9, -9, 0), new(0, 9, 0) }.CopyTo(mesh.Positions, 0);
        mesh.Upload();
        Draw();
        Assert.Equal([10, 20, 30, 255], app.Do(page.ReadPixels)[..4]);

        inner.Enabled = false;
        mesh.Dispose();
        scene.Roots.First(thing => thing.Name == "mesh").Active = false;
        Look().SceneObject.Position = new(100, 0, 0);
        Show(new(page, 16), new(100, 0, 0));
        var picture = Draw();
        Assert.Equal([new Color32(10, 20, 30), new(255, 0, 0)], new[] { 56, 72 }.Select(x => picture.At(x, 56)));
    }

    [Fact]
    public void The_sun_throws_the_shadow_of_what_casts_one_on_what_receives_it()
    {
        Look();
        var ground = new Material(new Shader("Test", """
            #pragma blend off
            varying vec3 place;
            #ifdef VERTEX
            void main() { place = (_Object * vec4(position, 1.0)).xyz; gl_Position = onScreen(position); }
            #else
            void main() { result = vec4(sunlight(place, vec3(0.0, 0.0, -1.0)), 1.0); }
            #endif
            """));
        var wall = scene.Create("wall").Add<MeshRenderer>(it => (it.Mesh, it.Material, it.CastsShadow) = (Square(2), ground, false));
        // Outside of the picture: only its shadow is seen.
        var blind = scene.Create("blind").Add<MeshRenderer>(it => (it.Mesh, it.Material) = (Square(0.3f), ground)).SceneObject;
        blind.Position = new(-3, 0, -3);
        var sun = scene.Create("sun").Add<Sun>(it => (it.Color, it.ShadowStrength) = (new(1, 0.6f, 0), 0.5f));
        sun.SceneObject.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, MathF.PI / 4);
        var picture = Draw();
        Assert.Equal(new Color32(180, 108, 0), picture.At(1, 1));
        Assert.Equal(new Color32(90, 54, 0), picture.At(Side / 2, Side / 2));
        wall.ReceivesShadow = false;
        Assert.Equal(new Color32(180, 108, 0), Draw().At(Side / 2, Side / 2));
        wall.ReceivesShadow = true;
        blind.Position = new(-6, 0, -3);
        Assert.Equal(new Color32(180, 108, 0), Draw().At(Side / 2, Side / 2));
        sun.Enabled = false;
        Assert.Equal(new Color32(0, 0, 0), Draw().At(1, 1));

        static Mesh Square(float half)
        {
            var mesh = new Mesh { Positions = [new(-half, -half, 0), new(half, -half, 0), new(half, half, 0), new(-half, half, 0)], Indices = [0, 2, 1, 0, 3, 2] };
            mesh.Upload();
            return mesh;
        }
    }

    [Fact]
    public void What_was_drawn_in_one_program_can_be_drawn_in_the_next()
    {
        var sprite = Plain(new(0, 255, 0));
        var material = new Material(new Shader("Green", """
            #ifdef VERTEX
            void main() { gl_Position = onScreen(position); }
            #else
            void main() { result = vec4(0.0, 1.0, 0.0, 1.0); }
            #endif
            """));
        for (var i = 0; i < 2; i++)
        {
            using var next = new ScreenTests();
            next.Look();
            next.Show(sprite, default);
            next.Show(sprite, new(1, 0, 0)).Material = material;
            var picture = next.Draw();
            Assert.Equal([new Color32(0, 255, 0), new(0, 255, 0)], new[] { 64, 96 }.Select(x => picture.At(x, 64)));
        }
    }

    [Fact]
    public void The_interface_lies_above_the_painter_above_the_world_and_leaves_the_device_as_it_was()
    {
        Look();
        Show(Plain(new(0, 255, 0)), default).SceneObject.LocalScale = new(4, 4, 1);
        scene.Create("gui").Add<Corner>();
        using var paint = new SKPaint { Color = SKColors.Red };
        app.Graphics.InterfaceDrawn += canvas => canvas.DrawRect(0, 0, 32, 32, paint);
        for (var i = 0; i < 3; i++)
        {
            var picture = Draw();
            Assert.Equal([new Color32(255, 0, 0), new(0, 0, 255), new(0, 255, 0)], new[] { 16, 48, 80 }.Select(x => picture.At(x, Side - 16)));
        }
    }

    sealed class Corner : Component
    {
        protected override void OnGui(GuiPainter painter)
        {
            using (painter.Keep())
            {
                painter.Transform = Matrix3x2.CreateScale(2);
                painter.Clip = new(0, 0, 32, 32);
                painter.Tint = new(0, 0, 1);
                painter.Fill(new(0, 0, 64, 64));
            }
            Assert.Null(painter.Clip);
        }
    }
}
