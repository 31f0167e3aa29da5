namespace Pelmora.Village;

/// Figures with the materials of their textures, one for each texture.
public class DrawnFigures : VillageFigures
{
    readonly VillageAssets assets;
    readonly VillageLibrary library;
    readonly Layout map;
    readonly QuarnFlatVillage? flatView;
    readonly Dictionary<Texture, Drawing> drawings = [];
    readonly Dictionary<Texture, Material> materials = [];
    readonly Dictionary<int, Sprite> glows = [];
    readonly Graphics graphics;
    Sprite? trackedPose;
    Shader inkShader;
    int pictures;
    bool trackedFlip;

    public DrawnFigures(VillageView view, SceneObject renderedVillage, VillageAssets assets, VillageLibrary library, Layout map, QuarnFlatVillage? flatView)
        : base(view, renderedVillage)
    {
        (this.assets, this.library, this.map, this.flatView, inkShader) = (assets, library, map, flatView, assets.inkShader);
        graphics = renderedVillage.Scene.App.Graphics;
        foreach (var drawing in library.All) drawings.TryAdd(drawing.still.Texture, drawing);
        // The ground is seen at every angle; its shader keeps the pixels sharp by itself.
        assets.ground.Texture.Filter = Filter.Smooth;
        // Light has no pixels of its own.
        assets.lanternLight.Texture.Filter = Filter.Smooth;
    }

    public override void SetDrawing(SpriteRenderer renderer, Sprite sprite)
    {
        if (flatView is not null) sprite = flatView.Resolve(renderer, sprite);
        if (renderer.Sprite == sprite) return;
        renderer.Sprite = sprite;
        renderer.Material = MaterialOf(sprite.Texture);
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
        inkShader = shader;
        foreach (var material in materials.Values) material.Shader = shader;
    }

    public override void LetShine(Texture sheet) => MaterialOf(sheet).Values.Set("_QuarnSurface", (int)Surface.Glow);

    public override void LetBurn(Texture sheet) => MaterialOf(sheet).Values.Set("_QuarnSurface", (int)Surface.Fire);

    public override void ChooseInk(float darkness)
    {
        // The first four pictures use every part of the shader, so that neither dusk nor a turn has to wait for one later.
        var early = pictures < 4 ? ++pictures : 4;
        graphics.SetKeyword("QUARN_DARK", darkness > 0 || early is 1 or 2);
        graphics.SetKeyword("QUARN_CAMERA_TURN", flatView is { BetweenBearings: true } || early is 1 or 3);
        MaterialOf(assets.ground.Texture).SetKeyword("QUARN_ASLANT", View.viewCos * View.viewSin != 0 || early is 1 or 3);
    }

    public override void TrackTravellerInk(SpriteRenderer watched)
    {
        if (watched.Sprite is not { } sprite || sprite == trackedPose && watched.FlipX == trackedFlip) return;
        trackedPose = sprite;
        trackedFlip = watched.FlipX;
        var globals = graphics.Globals;
        var foot = new Vector2(sprite.Rect.X, sprite.Rect.Y) + sprite.PivotPixels;
        globals.Set("_QuarnPoseFlip", trackedFlip ? -1 : 1);
        globals.Set("_QuarnTravellerTex", sprite.Texture);
        globals.Set("_QuarnPoseRect", new Vector4(sprite.Rect.X, sprite.Rect.Y, sprite.Rect.EndX, sprite.Rect.EndY));
        globals.Set("_QuarnPoseAnchor", new Vector4(foot, 1f / sprite.Texture.Width, 1f / sprite.Texture.Height));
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
            var clear = 1f;
            for (var disc = 1; disc <= 3; disc++)
                if (x * x + y * y <= disc * radius / 3 * (disc * radius / 3 + 1)) clear *= 0.83f;
            new byte[] { 232, 132, 60, (byte)(255 * (1 - clear)) }.CopyTo(pixels, i * 4);
        }
        return glows[radius] = new(Texture.FromPixels(size, size, pixels), map.pixelsPerUnit);
    }

    Material MaterialOf(Texture sheet)
    {
        if (materials.TryGetValue(sheet, out var known)) return known;
        var material = new Material(inkShader);
        var values = material.Values;
        material.Texture = sheet;
        values.Set("_QuarnLight", assets.lanternLight.Texture);
        values.Set("_WorldToLight", new Vector4((float)map.pixelsPerUnit / map.width, (float)map.pixelsPerUnit / map.height, 0, 1));
        values.Set("_LightResponse", sheet == assets.ground.Texture ? 1 : 0.21f);
        values.Set("_QuarnOwners", assets.lightOwners);
        var drawing = drawings.GetValueOrDefault(sheet);
        values.Set("_QuarnSurface", (int)(sheet == assets.ground.Texture ? Surface.Walked : drawing?.Surface ?? Surface.Plain));
        values.Set("_QuarnSolidCover", drawing is { Covers: true } ? 1 : 0);
        material.SetKeyword("QUARN_GROUND", sheet == assets.ground.Texture);
        flatView?.Albums?.Configure(material, sheet, library);
        return materials[sheet] = material;
    }
}
