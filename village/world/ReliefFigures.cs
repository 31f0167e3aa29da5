namespace Pelmora.Village;

/// The figures of the plain view: whatever has a relief stands on the map as a solid thing, and the view turns round it.
public sealed class ReliefFigures : DrawnFigures
{
    readonly Layout map;
    readonly Shader reliefShader;
    readonly Texture? joinery;
    readonly Dictionary<string, Mesh> solids;
    readonly Dictionary<SpriteRenderer, SolidInk> reliefDrawings = [];
    readonly Dictionary<Material, Material> inks = [];
    readonly Material rimInk;
    SpriteRenderer? rim;

    public ReliefFigures(VillageView view, SceneObject renderedVillage, VillageAssets assets, VillageLibrary library, Layout map) : base(view, renderedVillage, assets, library, map, null)
    {
        this.map = map;
        const string folder = "QuarnFlat/Village/";
        var resources = renderedVillage.Scene.App.Resources;
        solids = resources.Load<byte[]>(folder + "relief") is { } villageGeometry ? ReliefReader.Read(villageGeometry, map.pixelsPerUnit) : [];
        joinery = resources.Load<Texture>(folder + "joinery");
        reliefShader = resources.Load<Shader>(folder + "Relief") ?? assets.inkShader;
        rimInk = new(resources.Load<Shader>(folder + "TravellerRim") ?? assets.inkShader);
    }

    /// A relief, where it stands, and what its shader is told.
    sealed record SolidInk(MeshRenderer Surface, Vector2 Middle, ShaderValues Values);

    public override bool AttachGeometry(SpriteRenderer drawing, bool mirror)
    {
        if (!solids.TryGetValue(drawing.SceneObject.Name, out var mesh)) return false;
        drawing.Enabled = false;
        var surface = drawing.Scene.Create(mesh.Name, drawing.SceneObject.Parent).Add<MeshRenderer>(it =>
        {
            it.Mesh = mesh;
            it.Order = drawing.Order;
        });
        surface.SceneObject.LocalPosition = drawing.SceneObject.LocalPosition with { Z = 0 };
        var ink = new SolidInk(surface, Middle(mesh, mirror), new());
        ink.Values.Set("_QuarnRelief", 1);
        ink.Values.Set("_QuarnMirror", mirror ? -1 : 1);
        ink.Values.Set("_QuarnCelSources", WindowSource(View.Pixel(surface.SceneObject.LocalPosition), mesh));
        reliefDrawings[drawing] = ink;
        SyncGeometry(drawing, ink);
        return true;
    }

    public override void SetDrawing(SpriteRenderer renderer, Sprite sprite)
    {
        base.SetDrawing(renderer, sprite);
        if (reliefDrawings.TryGetValue(renderer, out var ink)) SyncGeometry(renderer, ink);
    }

    /// Villagers of the traveller's trade look like him: he alone has a light rim.
    public override void TrackTravellerInk(SpriteRenderer watched, SpriteRenderer? hurt)
    {
        base.TrackTravellerInk(watched, hurt);
        rim ??= watched.Scene.Create("Rim", watched.SceneObject).Add<SpriteRenderer>(it => it.Material = rimInk);
        (rim.Sprite, rim.FlipX, rim.Order, rim.Enabled) = (watched.Sprite, watched.FlipX, watched.Order, watched.Enabled);
    }

    public override void TurnGeometry()
    {
        foreach (var ink in reliefDrawings.Values)
            if (ink.Surface.Order > Layers.Standing) ink.Surface.Order = View.ViewDepth(View.Pixel(ink.Surface.SceneObject.LocalPosition) + ink.Middle);
    }

    /// The relief shows what its drawing shows.
    void SyncGeometry(SpriteRenderer drawing, SolidInk ink)
    {
        var (sprite, sheet) = (drawing.Sprite!, drawing.Sprite!.Texture);
        var (frame, pivot) = (sprite.Rect, sprite.PivotPixels);
        ink.Values.Set("_QuarnSourceFrame", new Vector4(frame.X + pivot.X, frame.Y + pivot.Y, 1f / sheet.Width, 1f / sheet.Height));
        ink.Values.Set("_QuarnTrim", new Vector4(-pivot, frame.Width - pivot.X, frame.Height - pivot.Y));
        ink.Surface.SetValues(ink.Values);
        ink.Surface.Material = InkOf(drawing.Material!);
    }

    /// The drawing's own material, for something that has a depth.
    Material InkOf(Material drawn)
    {
        if (inks.TryGetValue(drawn, out var known)) return known;
        var ink = drawn.Copy();
        ink.Shader = reliefShader;
        ink.SetKeyword("QUARN_COVER", drawn.Values.Get("_QuarnSolidCover").X > 0);
        ink.Values.Set("_QuarnJoinery", joinery);
        return inks[drawn] = ink;
    }

    /// The number of the light behind a house's windows, 0 where there is none.
    int WindowSource(Vector2 at, Mesh mesh)
    {
        const int ahead = 10;
        var half = mesh.Bounds.Max.X * map.pixelsPerUnit / 4;
        return Array.FindIndex(map.lightSources ?? [], source => Math.Abs(source.x - at.X) < half && Math.Abs(source.y - at.Y) < ahead) + 1;
    }

    /// The middle of the ground that it covers: who stands lower on the screen is seen before it.
    Vector2 Middle(Mesh mesh, bool mirror)
    {
        if (mesh.Positions.Length == 0) return default;
        var (low, high) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        foreach (var corner in mesh.Positions)
            if (corner.Z < 0) (low, high) = (Vector3.Min(low, corner), Vector3.Max(high, corner));
        var middle = View.Pixel((low + high) / 2);
        return mirror ? middle with { X = -middle.X } : middle;
    }
}
