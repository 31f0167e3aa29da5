using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// The drawn house of a scene: the sky below, floors and walls as one picture behind everybody, the low southern rims in front,
/// door posts among the people. `HouseLight` gives all of it the light of the moment.
public sealed class House
{
    /// The houses that there are, by the path of their pictures.
    public const string MainHall = "Art/MainHall", Social = "Art/Social";

    const int Solid = -300, Behind = -100, InFront = 10;

    /// What covers all below it is drawn first and keeps the card from drawing there again.
    const float Above = -0.1f;

    /// One hidden point hides all of a piece: the smaller they are, the closer the wall follows the shadows.
    const int Pieces = 4;
    const float Overlap = 0.2f;

    sealed class Plan
    {
        public float left, bottom, right, top, pixelsPerUnit;
        public int side, margin, columns, rows;
        public bool alarms;
        public int[] squares = [], open = [];
        public Wall[] walls = [];
        public Area[] floors = [], rims = [];
        public Post[] posts = [];
        public Wheel[] wheels = [];
    }
    sealed class Wall { public float from, to, y; public int bays; }
    sealed class Area { public float left, bottom, right, top; }
    sealed class Post { public float x, y; }
    sealed class Wheel { public float x, y, flat, turn, step; }

    readonly Scene scene;
    readonly string path;
    readonly Plan plan;
    readonly HouseLight light;
    Material? surface;

    public House(Scene scene, string path, SpriteSheet things)
    {
        (this.scene, this.path) = (scene, path);
        var resources = scene.App.Resources;
        plan = Json.Read<Plan>(resources.Need<string>(path));
        light = scene.Create("Light").Add<HouseLight>(light => light.PixelsPerUnit = plan.pixelsPerUnit);

        Area[] everywhere = [new() { left = plan.left, bottom = plan.bottom, right = plan.right, top = plan.top }];
        for (var i = 0; i * SheetSquares < plan.squares.Length / 2; i++)
        {
            var sheet = Picture("FloorCalm" + i);
            var alarm = plan.alarms ? Picture("FloorAlarm" + i, later: true) : sheet;
            var (solid, ground) = (Ground("Art/StationSolid", sheet, alarm), Ground("Art/StationFloor", sheet, alarm));
            Lay(scene, "Floor", everywhere, solid, Solid, open: false, i);
            Lay(scene, "Floor with panes", everywhere, ground, Behind, open: true, i);
            Lay(scene, "Rims", plan.rims, ground, InFront, open: null, i);
        }
        if (plan.wheels.Length > 0) Turn(scene, new(resources, path + "Wheels"));
        foreach (var post in plan.posts) Stand(scene, "Door post", things["Jamb"], new(post.x, post.y));
    }

    /// Whoever is about to come here gets its pictures meanwhile.
    public static void Expect(App app, string path)
    {
        if (!app.HasWindow) return;
        foreach (var name in (string[])["Art/Things", path + "Calm", path + "Walls"]) Expect(name);
        for (var i = 0; Expect(path + "FloorCalm" + i); i++) { }

        bool Expect(string name)
        {
            if (app.Resources.Load<Texture>(name) is not { } picture) return false;
            picture.Filter = Filter.Smooth;
            app.Graphics.Expect(picture);
            return true;
        }
    }

    /// For what stands in the light of this house and is no part of its one picture.
    public Material Material
    {
        get
        {
            if (surface is not null) return surface;
            surface = new(scene.App.Resources.Need<Shader>("Art/StationSurface"));
            surface.Values.Set("_House", new Vector4(plan.left, plan.bottom, 1 / (plan.right - plan.left), 1 / (plan.top - plan.bottom)));
            light.Add(surface, Picture("Calm"), Picture("Alarm"));
            return surface;
        }
    }

    /// The northern walls in pieces of a quarter bay, each with the line on which it stands, to be drawn above a fog. The drawings
    /// reach beyond the lines on both sides, as far as there is wall.
    public IEnumerable<(Sprite Sprite, Vector2 From, Vector2 To)> Fronts()
    {
        var (picture, unit) = (Picture("Walls"), plan.pixelsPerUnit);
        for (var row = 0; row < plan.walls.Length; row++)
        {
            var wall = plan.walls[row];
            var piece = (wall.to - wall.from) / wall.bays / Pieces;
            for (var i = 0; i < Pieces * wall.bays; i++)
            {
                var (from, to) = (wall.from + i * piece, wall.from + (i + 1) * piece);
                var (left, right) = (Math.Max(wall.from, from - Overlap), Math.Min(wall.to, to + Overlap));
                // Stands on the line's left end.
                var drawn = new Rect((left - wall.from) * unit, picture.Height - (row + 1) * unit, (right - left) * unit, unit);
                yield return (new(picture, drawn, new((from - left) / (right - left), 0), unit, "Wall"), new(from, wall.y), new(to, wall.y));
            }
        }
    }

    /// The sky below the panes, for a scene that has no atmosphere of its own.
    public void Sky(Scene scene)
    {
        var sky = light.Sky = Piece("Art/StationBackdrop");
        Lay(scene, "Sky", plan.floors, sky, Behind - 100, open: true);
    }

    public static SpriteRenderer Stand(Scene scene, string name, Sprite sprite, Vector2 at)
    {
        var thing = scene.Create(name);
        thing.Position = new(at, 0);
        return thing.Add<SpriteRenderer>(renderer => renderer.Sprite = sprite);
    }

    Texture Picture(string name, bool later = false)
    {
        var picture = scene.App.Resources.Need<Texture>(path + name);
        picture.Filter = Filter.Smooth;
        if (!later) scene.App.Graphics.Expect(picture);
        return picture;
    }

    int SheetSquares => plan.columns * plan.rows;

    Material Ground(string shader, Texture calm, Texture alarm)
    {
        var material = Piece(shader);
        light.Add(material, calm, alarm);
        return material;
    }

    /// For a part of the one picture.
    Material Piece(string shader)
    {
        var material = new Material(scene.App.Resources.Need<Shader>(shader));
        material.Values.Set("_Corner", new Vector4(plan.left, plan.top, 0, 0));
        return material;
    }

    /// Puts the squares of a sheet together again, or those of all, as far as they lie in these areas: the solid parts, the open ones or all.
    void Lay(Scene scene, string name, Area[] areas, Material material, int order, bool? open, int? sheet = null)
    {
        const int Parts = 4;
        var (begin, end) = (sheet * SheetSquares ?? 0, Math.Min((sheet + 1) * SheetSquares ?? int.MaxValue, plan.squares.Length / 2));
        var (unit, cell, part) = (plan.pixelsPerUnit, plan.side + 2 * plan.margin, plan.side / Parts);
        var (positions, shares, indices) = (new List<Vector3>(), new List<Vector4>(), new List<int>());
        var (width, height) = (plan.columns * cell, (end - begin + plan.columns - 1) / plan.columns * cell);
        for (var i = begin; i < end; i++)
        {
            var (fromLeft, fromTop) = (plan.squares[2 * i] * plan.side, plan.squares[2 * i + 1] * plan.side);
            var (left, top) = (plan.left + fromLeft / unit, plan.top - fromTop / unit);
            var (x, y) = (i % plan.columns * cell + plan.margin, (i - begin) / plan.columns * cell + plan.margin);
            bool Wanted(int at) => open is null || (plan.open[i] >> at & 1) != 0 == open;
            if (open is null || plan.open[i] == 0)
            {
                if (open is not true) Piece(0, 0, plan.side, plan.side);
                continue;
            }
            for (var row = 0; row < Parts; row++)
                for (var (column, from) = (0, 0); column <= Parts; column++)
                {
                    if (column < Parts && Wanted(row * Parts + column)) continue;
                    if (column > from) Piece(from * part, row * part, column * part, (row + 1) * part);
                    from = column + 1;
                }

            // Pixels in the square, from its top left. Neighbours compute their common edge alike, or the sky would flash between them.
            void Piece(int fromX, int fromY, int toX, int toY)
            {
                foreach (var area in areas)
                {
                    var low = Vector2.Max(new(plan.left + (fromLeft + fromX) / unit, plan.top - (fromTop + toY) / unit), new(area.left, area.bottom));
                    var high = Vector2.Min(new(plan.left + (fromLeft + toX) / unit, plan.top - (fromTop + fromY) / unit), new(area.right, area.top));
                    if (low.X >= high.X || low.Y >= high.Y) continue;
                    var first = positions.Count;
                    foreach (var corner in (ReadOnlySpan<Vector2>)[low, new(high.X, low.Y), high, new(low.X, high.Y)])
                    {
                        positions.Add(new(corner, Above));
                        shares.Add(new((x + (corner.X - left) * unit) / width, 1 - (y + (top - corner.Y) * unit) / height, 0, 0));
                    }
                    indices.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
                }
            }
        }
        if (indices.Count == 0) return;
        var mesh = new Mesh { Name = name, Positions = [.. positions], Texture0 = [.. shares], Indices = [.. indices] };
        mesh.Upload();
        scene.Create(name).Add<MeshRenderer>(drawn => (drawn.Mesh, drawn.Material, drawn.Order) = (mesh, material, order));
    }

    void Turn(Scene scene, SpriteSheet drawings)
    {
        var clockwork = scene.Create("Clockwork").Add<Clockwork>();
        for (var i = 0; i < plan.wheels.Length; i++)
        {
            var wheel = plan.wheels[i];
            var bed = scene.Create("Wheel", clockwork.SceneObject);
            (bed.Position, bed.LocalScale) = (new(wheel.x, wheel.y, 0), new(1, wheel.flat, 1));
            var turned = scene.Create("Turned", bed);
            turned.Add<SpriteRenderer>(drawn => (drawn.Sprite, drawn.Material, drawn.Order) = (drawings["Wheel" + i], Material, Behind + 1));
            clockwork.Wheels.Add((turned, wheel.turn, wheel.step));
        }
    }
}
