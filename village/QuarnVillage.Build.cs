/*
 * Builds the whole village in one pass, from the loaded assets to the first shown frame.
 * CreateVillage settles which form it makes, a headless room server, the plain view or the flat
 * view, and the later choices follow from that. The parts that need only map and drawings come
 * first, then those that are handed the village itself and may look up their neighbours in it, so
 * the order of construction matters. At the end it runs the view, camera and sky steps once with
 * no time passed, so that the village is posed before its first real frame.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Village;

namespace Hobrin.Presentation;

public sealed partial class QuarnVillage
{
    void CreateVillage()
    {
        netHeadlessWorld = App.Arguments.Has("--quarn-server");
        // The missing component is what selects the plain view. FlatView is then null in spite of
        // the mark that silences the compiler, so code that uses it must ask PlainView first.
        var flatView = SceneObject.Get<QuarnFlatVillage>();
        (FlatView, PlainView) = (flatView!, flatView is null);
        if (PlainView && netHeadlessWorld) throw new InvalidOperationException("A room server runs the village of the flat view.");
        var assets = Assets(App.Resources);
        var map = VillageAssets.Read<Layout>(assets.layout, "QuarnFlat/Village/layout");
        if (map.pixelsPerUnit < 1) throw new InvalidOperationException("The village map has no scale.");

        StartAt = flatView?.startAt ?? new(map.spawnX, map.spawnY);
        if (PlainView) Journey = new(this);

        Library = new();
        foreach (var drawing in assets.drawings) Library.Add(drawing);
        // Extension drawings have to be in the library before Prepare takes Library.All, or the
        // flat view would not get them.
        Library.LoadExtensionDrawings(App.Resources, onlyBeasts: netHeadlessWorld);
        if (!netHeadlessWorld) flatView?.Prepare(Library.All, map);

        if (assets.lightOwners is null) throw new InvalidOperationException("Rebuild the Quarn light maps and scene.");
        Fires = new(map, App.Graphics.Globals);
        // A copy: this village closes trails while its bridge is broken.
        Ground = new(map, VillageAssets.Read<TrailMap>(assets.runeClearings, "QuarnFlat/Village/runeClearings"), [.. assets.hareTrails], Walkable(assets.paths, map));

        var renderedVillage = Scene.Create("Village drawings", SceneObject);
        View = new(map, villageCamera, flatView);
        // A handheld has a way of its own to draw less.
        if (!PlainView && !App.Handheld) villageCamera.PixelsPerUnit = map.pixelsPerUnit;
        Figures = netHeadlessWorld ? new VillageFigures(View, renderedVillage)
            : PlainView ? new ReliefFigures(View, renderedVillage, assets, Library, map)
            : new DrawnFigures(View, renderedVillage, assets, Library, map, flatView);
        Scenery = new(map, View, Figures, flatView, Dice);
        Cast = new(this);
        Messages = new(this);
        Watch = new(this);
        Witnesses = new(this);
        Satchels = new(this);
        Conditions = new(this);
        Hud = new(this);
        // The builder is handed the village, so it can use the parts made above, but nothing that
        // is constructed further down.
        new VillageBuilder(this, flatView).Build(assets.ground, onlyRuled: netHeadlessWorld);

        AddOwnTraveller(StartAt);
        Sky = new(Clock, Dice, View, Figures, map, netHeadlessWorld ? null : assets);
        Steps = new(this);
        Wishes = new(this);
        Life = new(this);
        Altars = new(this);
        Altars.RaiseStones();

        // In this order: each finds what the ones before it have put into the village.
        ItemInks = new(Figures, map.pixelsPerUnit);
        Items = new(this);
        Effects = new(this);
        if (!PlainView) Satchels.PrepareSatchel();
        Market = new(this);
        Benches = new(this);
        Belfry = new(this);
        Jobs = new(this);
        Bats = new(this);
        Clearing = new(this);
        Council = new(this);
        Hunter = new(this);
        Patrols = new(this);
        WatchInk = new(this);
        Wildlife = new(this);

        // The rules move people; the view only turns what stands. On a journey everybody but the traveller stands.
        if (!PlainView)
            foreach (var person in Cast.residents) Scenery.Release(person.figure);
        // The focus is set before the first camera step. The zero passed to UpdateView makes it
        // pose everything once, if the view reports a change.
        View.cameraFocus = StartAt;
        UpdateView(0, null);
        UpdateCamera(0);
        Wildlife.Settle(Clock.Now);
        Watch.ResumeWatch();
        if (!netHeadlessWorld) Scenery.PrepareMobileScenery(Library);
        UpdateNightSky(0, Clock.Now, preview: false);
        ShowWorld(0, Clock.Now);
    }

    void AddOwnTraveller(Vector2 at)
    {
        var trade = Library[VillageTables.Professions[0]];
        var figure = Figures.Place("Traveller", trade.still, at, (int)at.Y);
        Cast.AddTraveller(Cast.AddResident(trade, figure, null, at)).carriesWolfMark = true;
    }

    /// The mask's rows count from the bottom, those of the map from the top.
    static Func<int, int, bool> Walkable(Pelmora.Engine.Drawing.Texture paths, Layout map)
    {
        if (paths.Width != map.width || paths.Height != map.height) throw new InvalidOperationException("The walk mask does not match village dimensions.");
        var pixels = paths.PassingPixels();
        // Four values belong to each pixel, and the first decides: 127 blocks, 128 lets pass. On a
        // map 10 wide and 8 high, (3, 0) reads mask row 7, so pixel 73 and index 292. The index
        // uses the map's width, hence the size check above; x and y must lie within the map.
        return (x, y) => pixels[((map.height - 1 - y) * map.width + x) * 4] >= 128;
    }
}
