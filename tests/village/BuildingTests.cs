/*
 * Builds small villages from layout text and checks what appears in them, or what the log says
 * when the data is broken. Most tests pass a layout to TinyVillage, whose constructor already
 * builds the village, so Log and App can be read on the next line. Lights and Put write the JSON
 * for layouts, and Faults pairs each broken input with the message it must cause. The remaining
 * tests cut a drawing atlas directly or run the start scene in a bare App.
 */
using System.Globalization;
using Pelmora.Engine;

namespace Pelmora.Village;

public class BuildingTests
{
    static string Lights(int count) =>
        string.Join(',', Enumerable.Range(0, count).Select(i => string.Create(CultureInfo.InvariantCulture, $$"""{"x":{{i}},"y":5}""")));

    /// <summary>
    /// The default place counts: the messages expected for the dark lamp and the closed yard
    /// contain coordinates that come from 300, 200.
    /// </summary>
    static string Put(string asset, string clip = "", int x = 300, int y = 200) => $$"""{"asset":"{{asset}}","clip":"{{clip}}","x":{{x}},"y":{{y}},"flip":false}""";

    /// <summary>
    /// Each row holds a label, the expected message and a layout. Where the layout is sound, the
    /// label tells the test which part of the draft to spoil, so a renamed label must be renamed
    /// there too.
    /// </summary>
    public static TheoryData<string, string, string> Faults => new()
    {
        { "64 light sources", "Rebuild the Quarn light maps and scene.", TinyVillage.Layout(lights: Lights(64)) },
        { "no light maps", "Rebuild the Quarn light maps and scene.", TinyVillage.Layout() },
        { "trails", "Hare trails do not match village dimensions.", TinyVillage.Layout() },
        { "unknown drawing", "The village has no drawing Castle.", TinyVillage.Layout(Put("Castle")) },
        { "dark lamp", "The lamp post at 300, 200 has no light source.", TinyVillage.Layout(Put("LampPost", "Lit")) },
        { "twice", "The village has two drawings Well.", TinyVillage.Layout() },
        { "closed yard", "Cannot approach Bakehouse at <300, 208>", TinyVillage.Layout(Put("Bakehouse")) },
        { "nobody's place", "objects[0] is no Placement", """{"width":800,"height":600,"pixelsPerUnit":32,"objects":[null],"lightSources":[]}""" },
        { "no scale", "The village map has no scale.", TinyVillage.Layout().Replace("\"pixelsPerUnit\":32", "\"pixelsPerUnit\":0") },
        { "no trail cells", "Hare trails do not match village dimensions.", TinyVillage.Layout() },
        { "not JSON", "QuarnFlat/Village/layout: The text is not JSON.", "{" },
    };

    [Theory]
    [MemberData(nameof(Faults))]
    public void Broken_data_stops_the_building_and_no_frame_runs_on_half_a_village(string fault, string message, string layout)
    {
        using var tiny = new TinyVillage(layout, change: draft =>
        {
            if (fault == "no light maps") draft.Owners = null;
            // Sites and trails are emptied together, yet the complaint is the same as for a trail
            // array of the wrong length.
            if (fault == "no trail cells") (draft.Clearings, draft.Trails) = ("""{"sites":[]}""", []);
            if (fault == "trails") draft.Trails = [1];
            // Clearing keeps the length of the array, so the check of dimensions still passes.
            // Every cell is then 0, ground where nobody can stand, and the building fails later,
            // at the approach to the Bakehouse.
            if (fault == "closed yard") Array.Clear(draft.Trails);
            // The same drawing is listed a second time, so only its repeated name is at fault.
            if (fault == "twice") draft.List.Add(draft.List.Find(drawing => drawing.name == "Well")!);
        });
        Assert.Contains(message, tiny.Log);
        // Ten frames must add nothing to the log. A frame that ran on a half-built village would
        // show itself here by a further error.
        var written = tiny.Log.Length;
        tiny.Tick(10);
        Assert.Equal(written, tiny.Log.Length);
        Assert.False(tiny.App.Quitting);
    }

    [Fact]
    public void A_program_may_end_before_its_village_stands()
    {
        // The app is disposed straight after Start, before any Tick, and must not write a word
        // about it.
        var output = new StringWriter();
        using (var app = new App(new() { Arguments = ["--batch", "--no-graphics"], Time = new MovedTime(), Output = output }))
        {
            StartScenes.Register(app);
            app.Start(StartScenes.Flat);
        }
        Assert.Equal("", output.ToString());
    }

    /// <summary>
    /// With three frames the valid indices are 0 to 2. Start 2 with count 2 would need frame 3,
    /// start -1 lies before the first, and a clip of no frames is refused as well.
    /// </summary>
    [Theory]
    [InlineData(0, 3, true)]
    [InlineData(2, 2, false)]
    [InlineData(-1, 1, false)]
    [InlineData(0, 0, false)]
    public void A_clip_shows_only_frames_that_its_drawing_has(int start, int count, bool good)
    {
        // Three frames of 8 x 8 in two columns take two rows, which the atlas of 16 x 16 just
        // holds. So only the clip can be the cause of a refusal.
        var entry = new ExtensionDrawing { name = "Hare", width = 8, height = 8, columns = 2, frameCount = 3, clips = [new() { name = "Bound", start = start, count = count, seconds = 0.1 }] };
        var atlas = TinyVillage.Picture(16, 16);
        if (good) Assert.Equal(count, VillageLibrary.Cut(entry, atlas).Clip("Bound").frames.Length);
        else Assert.Equal("Incorrect Quarn drawing atlas: Hare", Assert.Throws<InvalidOperationException>(() => VillageLibrary.Cut(entry, atlas)).Message);
    }

    /// <summary>
    /// The same broken text leaves an ordinary program running, but a server must quit with a code
    /// that its caller can read.
    /// </summary>
    [Fact]
    public void A_room_server_that_cannot_build_ends_with_code_4()
    {
        using var tiny = new TinyVillage("{", "--quarn-server");
        Assert.Equal((true, 4), (tiny.App.Quitting, tiny.App.ExitCode));
    }

    /// <summary>
    /// The last count that passes; the first row of Faults shows that 64 is refused.
    /// </summary>
    [Fact]
    public void Sixty_three_light_sources_still_fit()
    {
        using var tiny = new TinyVillage(TinyVillage.Layout(lights: Lights(63)));
        Assert.Equal("", tiny.Log);
    }

    [Fact]
    public void A_room_server_places_only_what_the_rules_know()
    {
        var objects = string.Join(',', Put("Baker", "IdleSouth"), Put("OilTorch", "Unlit"), Put("RepairBridge", "Broken"), Put("Belfry"), Put("Well"), Put("Fir"), Put("Herbs", "Wind"));
        // Builds the same objects under the given arguments and returns the names of what is
        // drawn. The checks inside hold for server and player alike: two residents, one torch and
        // an empty log even after 30 frames.
        string[] Names(string arguments)
        {
            using var tiny = new TinyVillage(TinyVillage.Layout(objects), arguments);
            Assert.Equal("", tiny.Log);
            tiny.Tick(30);
            Assert.Equal(2, tiny.Village.Cast.residents.Count);
            Assert.Single(tiny.Village.Fires.torches);
            Assert.Equal("", tiny.Log);
            return [.. tiny.Village.Figures.renderedVillage.Children.Select(child => child.Name)];
        }
        var server = Names("--quarn-server");
        Assert.Contains("Belfry", server);
        Assert.DoesNotContain("Well", server);
        Assert.DoesNotContain("Night air", server);
        // The first argument is the expected subset: whatever the server places must also stand in
        // the ordinary village.
        Assert.Superset(server.ToHashSet(), Names("").ToHashSet());
    }

    [Fact]
    public void A_workshop_has_a_door_and_the_broken_bridge_a_gap_in_the_trails()
    {
        // The Belfry stands slightly off, at 501, 301, to show that its door comes out at the even
        // point 500, 308.
        using var tiny = new TinyVillage(TinyVillage.Layout(string.Join(',', Put("Belfry", x: 501, y: 301), Put("RepairBridge", "Broken", 600, 300))));
        var (ground, benches) = (tiny.Village.Ground, tiny.Village.Benches);
        Assert.Equal((4, new Vector2(500, 308)), (benches.worksites[0].trade, benches.worksites[0].door));
        Assert.Equal(benches.worksites[0].door, benches.CouncilBellDoor);
        // The gap lies 28 above the foot of the bridge. The foot itself and a point 22 to the side
        // stay open, so the hole must not spread that far.
        var middle = new Vector2(600, 272);
        Assert.False(ground.CanStand(middle));
        Assert.Equal(0, ground.trail[ground.Node(middle)]);
        Assert.True(ground.CanStand(new(600, 300)));
        Assert.True(ground.CanStand(new(622, 272)));
    }

    [Fact]
    public void What_stands_lower_covers_what_stands_higher_and_the_ground_lies_below_all()
    {
        // Both extra drawings borrow an existing picture, as only their order matters. Plank is
        // marked as walked on, while RiverGlints gets no surface here and still lands in a layer
        // of its own.
        using var tiny = new TinyVillage(TinyVillage.Layout(string.Join(',', Put("Fir", y: 200), Put("Fir", y: 240), Put("Plank", y: 220), Put("RiverGlints", y: 230))),
            change: draft => draft.List.AddRange([new("RiverGlints", draft.List[0].still, []), new("Plank", draft.List[0].still, []) { Surface = Surface.Walked }]));
        var orders = tiny.Village.Figures.renderedVillage.Children.Where(child => child.Name is "Fir" or "Plank" or "RiverGlints" or "River valley")
            .Select(child => child.Get<Engine.Drawing.SpriteRenderer>()!.Order);
        // Standing things get 3200 + y, so the Fir at 240 covers the one at 200. The Plank gets
        // 220 - 2200 = -1980 and the glints 230 - 3000 = -2770, both between the valley at -5000
        // and the firs.
        Assert.Equal([-5000, 3400, 3440, 220 - 2200, 230 - 3000], orders);
    }
}
