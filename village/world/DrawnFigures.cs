/*
 * Gives renderers their sprites and materials and feeds the shaders with values for each picture.
 * SetDrawing lets the flat view exchange the sprite, then MaterialOf finds or builds the one
 * material of its texture. A material with solid cover also gets a see-through copy, and its
 * renderers join the set that LetShowThrough and Covered search. ChooseInk sets shader keywords
 * and counts the first pictures, and TrackTravellerInk and LetShowThrough go by that count. When
 * the camera renders, ChooseLights hands the light pass the lights within reach, provided
 * ChooseInk wanted light.
 */
namespace Pelmora.Village;

/// Figures with the materials of their textures, one for each texture.
public class DrawnFigures : VillageFigures
{
    /// In map pixels: who stands so far below the screen is still seen.
    const int TallestDrawing = 150;

    /// So many pictures use every part of the shader at first, so that neither dusk nor a turn has to wait for one later.
    const int Early = 8;

    readonly VillageAssets assets;
    readonly VillageLibrary library;
    readonly Layout map;
    readonly QuarnFlatVillage? flatView;
    readonly Dictionary<Texture, Drawing> drawings = [];
    readonly Dictionary<Texture, Material> materials = [];
    readonly Dictionary<int, Sprite> glows = [];

    /// What may cover the watched figure: its usual material, and the one that lets him show through.
    readonly HashSet<SpriteRenderer> covering = [];
    /// <summary>
    /// From a usual material to its see-through copy; only materials whose _QuarnSolidCover is
    /// above 0 have an entry.
    /// </summary>
    readonly Dictionary<Material, Material> seenThrough = [];
    readonly List<SpriteRenderer> nowCovering = [];
    /// <summary>
    /// Both lists in ChooseLights are gathered here in turn, so at most 16 lights of either may
    /// reach the view.
    /// </summary>
    readonly Vector4[] seenLights = new Vector4[16];
    readonly ViewPicture light, groundLight;
    readonly Graphics graphics;
    Sprite? trackedPose, hurtPose;
    Shader inkShader;
    int pictures;
    bool trackedFlip, hurtFlip;

    public DrawnFigures(VillageView view, SceneObject renderedVillage, VillageAssets assets, VillageLibrary library, Layout map, QuarnFlatVillage? flatView)
        : base(view, renderedVillage)
    {
        (this.assets, this.library, this.map, this.flatView, inkShader) = (assets, library, map, flatView, assets.inkShader);
        graphics = renderedVillage.Scene.App.Graphics;
        view.villageCamera.Rendering += _ => ChooseLights();
        light = new(view, assets.lightShader, "_QuarnLit", dot: 2, below: TallestDrawing);
        light.Material.Values.Set("_QuarnLight", assets.lanternLight.Texture);
        light.Material.Values.Set("_QuarnOwners", assets.lightOwners);
        groundLight = new(view, assets.groundLightShader, "_QuarnGroundLight");
        foreach (var drawing in library.All) drawings.TryAdd(drawing.still.Texture, drawing);
        // The ground is seen at every angle; its shader keeps the pixels sharp by itself.
        assets.ground.Texture.Filter = Filter.Smooth;
        // Light has no pixels of its own.
        assets.lanternLight.Texture.Filter = Filter.Smooth;
    }

    public override void SetDrawing(SpriteRenderer renderer, Sprite sprite)
    {
        // The exchange comes before the comparison, because the flat view must note the renderer
        // and its phase even when the sprite stays the same.
        if (flatView is not null) sprite = flatView.Resolve(renderer, sprite);
        if (renderer.Sprite == sprite) return;
        renderer.Sprite = sprite;
        renderer.Material = MaterialOf(sprite.Texture);
        // Can be asked only after MaterialOf, which makes the copy. A renderer stays in the set
        // when it gets another drawing later, so LetShowThrough looks up its material anew.
        if (seenThrough.ContainsKey(renderer.Material)) covering.Add(renderer);
        // Comes last, since the edge is made from the renderer's present sprite and material.
        flatView?.BindBillboard(renderer);
    }

    public override SpriteRenderer PlaceGlow(SpriteRenderer on, Vector2 above, int radius)
    {
        var thing = on.Scene.Create("Glow", on.SceneObject);
        thing.LocalPosition = new Vector3(above, 0) / map.pixelsPerUnit;
        return thing.Add<SpriteRenderer>(glow =>
        {
            glow.Enabled = false;
            glow.Sprite = Glow(radius);
        });
    }

    public override void UseShader(Shader shader)
    {
        // Kept for materials that MaterialOf builds later; the loops reach those that exist, the
        // ground's included.
        inkShader = shader;
        foreach (var material in materials.Values) material.Shader = shader;
        foreach (var material in seenThrough.Values) material.Shader = shader;
    }

    public override void LetShine(Texture sheet) => Become(sheet, Surface.Glow);

    public override void KeepColour(Texture sheet) => MaterialOf(sheet).Values.Set("_QuarnKeepsColour", 1);

    public override void LetBurn(Texture sheet) => Become(sheet, Surface.Fire);

    public override void ChooseInk(float darkness)
    {
        // Runs from 1 to 8 in the first eight calls and then stays at 8, which forces nothing.
        // Darkness is forced at 1, 2, 5 and 6, the turn at 1, 3, 5 and 7, and the hurt ink while
        // the count is at most 4. Together that gives all eight mixtures: 3, for example, has turn
        // and hurt without forced darkness.
        var early = pictures < Early ? ++pictures : Early;
        var dark = light.Wanted = groundLight.Wanted = darkness > 0 || early is 1 or 2 or 5 or 6;
        graphics.SetKeyword("QUARN_DARK", dark);
        graphics.SetKeyword("QUARN_CAMERA_TURN", flatView is { BetweenBearings: true } || early is 1 or 3 or 5 or 7);
        MaterialOf(assets.ground.Texture).SetKeyword("QUARN_ASLANT", View.viewCos * View.viewSin != 0 || early is 1 or 3 or 5 or 7);
    }

    public override void TrackTravellerInk(SpriteRenderer watched, SpriteRenderer? hurt)
    {
        LetShowThrough(watched.Bounds, hurt?.Bounds);
        graphics.SetKeyword("QUARN_HURT", hurt is not null || pictures <= Early / 2);
        var globals = graphics.Globals;
        // Sent in every call, since the figure may move or fade without a new pose; with nobody
        // hurt all four numbers are zero.
        globals.Set("_QuarnHurtAt", hurt is null ? default : new Vector4(View.Pixel(hurt.SceneObject.LocalPosition), hurt.Color.Alpha, 0));
        if (hurt?.Sprite is { } lying && (lying != hurtPose || hurt.FlipX != hurtFlip))
        {
            (hurtPose, hurtFlip) = (lying, hurt.FlipX);
            globals.Set("_QuarnHurtTex", lying.Texture);
            globals.Set("_QuarnHurtRect", Frame(lying));
            globals.Set("_QuarnHurtAnchor", Anchor(lying));
            globals.Set("_QuarnHurtFlip", hurtFlip ? -1 : 1);
        }
        if (watched.Sprite is not { } sprite || sprite == trackedPose && watched.FlipX == trackedFlip) return;
        (trackedPose, trackedFlip) = (sprite, watched.FlipX);
        globals.Set("_QuarnPoseFlip", trackedFlip ? -1 : 1);
        globals.Set("_QuarnTravellerTex", sprite.Texture);
        globals.Set("_QuarnPoseRect", Frame(sprite));
        globals.Set("_QuarnPoseAnchor", Anchor(sprite));

        static Vector4 Frame(Sprite pose) => new(pose.Rect.X, pose.Rect.Y, pose.Rect.EndX, pose.Rect.EndY);
        static Vector4 Anchor(Sprite pose) =>
            new(new Vector2(pose.Rect.X, pose.Rect.Y) + pose.PivotPixels, 1f / pose.Texture.Width, 1f / pose.Texture.Height);
    }

    public override bool Covered(SpriteRenderer figure)
    {
        foreach (var renderer in covering)
            if (renderer is { Exists: true, Enabled: true } && renderer.Order > figure.Order && renderer.Bounds.Meets(figure.Bounds)) return true;
        return false;
    }

    /// Of all that can cover somebody only a few things stand where he is: the others are drawn in a simpler way.
    void LetShowThrough(in Box figure, in Box? hurt)
    {
        // The usual materials come back first, because seenThrough is keyed by them: a renderer
        // still wearing its copy would find no entry below.
        foreach (var renderer in nowCovering)
            if (renderer is { Exists: true, Sprite: { } sprite }) renderer.Material = MaterialOf(sprite.Texture);
        nowCovering.Clear();
        // During the first pictures each enabled renderer that has a copy wears it, wherever it
        // stands, so that this part of the shader is used early too.
        foreach (var renderer in covering)
        {
            // A HashSet may lose entries while it is walked, but adding one here would break the
            // loop.
            if (!renderer.Exists) covering.Remove(renderer);
            else if (renderer.Enabled && (pictures < Early || renderer.Bounds.Meets(figure) || hurt is { } lying && renderer.Bounds.Meets(lying)) && seenThrough.TryGetValue(renderer.Material!, out var material))
            {
                renderer.Material = material;
                nowCovering.Add(renderer);
            }
        }
    }

    /// Only those that reach the view: the shader's work grows with each.
    void ChooseLights()
    {
        if (!light.Wanted) return;
        Choose("_QuarnTorches", "_QuarnTorchCount");
        Choose("_QuarnWildLights", "_QuarnWildCount");

        void Choose(string list, string count)
        {
            var found = 0;
            foreach (var one in graphics.Globals.GetList(list)[..(int)graphics.Globals.Get(count).X])
            {
                // Z widens the view on each side, and TallestDrawing is added at the lower edge
                // only. With half a height of 100 and a Z of 30, Y may lie between -130 and 280.
                var (at, half) = (View.ToScreen(new Vector2(one.X, one.Y) - View.cameraFocus), View.ViewHalf + new Vector2(one.Z));
                if (Math.Abs(at.X) < half.X && at.Y > -half.Y && at.Y < half.Y + TallestDrawing) seenLights[found++] = one;
            }
            light.Material.Values.Set(list, seenLights);
            // Entries past this number are left over from earlier lists, so the count must go with
            // the list.
            light.Material.Values.Set(count, found);
        }
    }

    void Become(Texture sheet, Surface surface)
    {
        var material = MaterialOf(sheet);
        material.Values.Set("_QuarnSurface", (int)surface);
        material.SetKeyword("QUARN_GLOW", true);
    }

    /// Three discs of ember over each other.
    Sprite Glow(int radius)
    {
        if (glows.TryGetValue(radius, out var known)) return known;
        var size = 2 * radius + 1;
        var pixels = new byte[size * size * 4];
        for (var i = 0; i < size * size; i++)
        {
            var (x, y) = (i % size - radius, i / size - radius);
            // The share that shines through, cut to 0.83 by each disc that holds the pixel. With
            // radius 10 the discs reach 3, 6 and 10 pixels, and alpha is 43 in the outer ring, 79
            // in the next and 109 in the middle. Comparing with r * (r + 1) takes in half a pixel
            // more than r * r.
            var clear = 1f;
            for (var disc = 1; disc <= 3; disc++)
                if (x * x + y * y <= disc * radius / 3 * (disc * radius / 3 + 1)) clear *= 0.83f;
            new byte[] { 232, 132, 60, (byte)(255 * (1 - clear)) }.CopyTo(pixels, i * 4);
        }
        return glows[radius] = new(Texture.FromPixels(size, size, pixels), map.pixelsPerUnit);
    }

    /// <summary>
    /// Builds a material once for each texture and keeps it. The albums must be loaded before one
    /// of their sheets is first asked for, or Configure is missed for good.
    /// </summary>
    Material MaterialOf(Texture sheet)
    {
        if (materials.TryGetValue(sheet, out var known)) return known;
        var ground = sheet == assets.ground.Texture;
        var material = new Material(ground ? assets.groundShader : inkShader);
        var values = material.Values;
        material.Texture = sheet;
        values.Set("_WorldToLight", new Vector4((float)map.pixelsPerUnit / map.width, (float)map.pixelsPerUnit / map.height, 0, 1));
        values.Set("_LightResponse", ground ? 1 : 0.21f);
        var drawing = drawings.GetValueOrDefault(sheet);
        values.Set("_QuarnSurface", (int)(ground ? Surface.Walked : drawing?.Surface ?? Surface.Plain));
        values.Set("_QuarnSolidCover", drawing is { Covers: true } ? 1 : 0);
        values.Set("_PixelsPerUnit", map.pixelsPerUnit);
        // A texture without a known drawing glows too; only a drawing that denies it does not.
        material.SetKeyword("QUARN_GLOW", drawing is not { Glows: false });
        flatView?.Albums?.Configure(material, sheet, library);
        // Asks the value and not the drawing, because Configure may have changed it: a bridge's
        // deck loses its cover, while its rails gain one. The copy is made after Configure so that
        // it carries those values as well.
        if (values.Get("_QuarnSolidCover").X > 0)
        {
            var copy = seenThrough[material] = material.Copy();
            copy.SetKeyword("QUARN_COVER", true);
        }
        return materials[sheet] = material;
    }
}
