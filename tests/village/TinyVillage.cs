/*
 * Builds an App with a village scene from made-up assets, or starts the shipped scenes when real
 * is set, and moves it frame by frame. The constructor registers resources and the scene, starts
 * the App and ticks once, so Village is ready when it returns. After that time stands still until
 * Tick or Press is called. VillageAssetsDraft holds the assets in an open form that a test may
 * change before they are handed to the village.
 */
using Hobrin.Presentation;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using static Pelmora.Village.VillageTables;

namespace Pelmora.Village;

/// A village of a few pixels that has everything the rules ask for, in an App without devices on a clock that the test moves.
sealed class TinyVillage : IStage
{
    /// "4" stands for the four facings.
    static readonly string Drawings = $"""
        {string.Join(' ', Professions[..^1])}: Idle4 Walk4 Transform:1.5 Work:0.8 Rescue:0.6 Wounded:1
        {string.Join(' ', Professions[..^1].Select(name => name + "Winter"))}: Warm4 Cold4
        WinterBreath: Exhale
        RuneCairn: Lit Taken Empty Fall:2 Remains
        OilTorch LampPost: Lit Unlit
        RepairBridge: Broken Repaired
        Belfry: Still Ring
        Hare: Listen Bound:0.5 Gather:0.2
        Robin Tit Magpie: Perch Flight Hop
        Glowworm: Drift
        Herbs MeadowGrass Briar: Calm GustEast:1 GustWest:1
        GrassFringe: Herbs MeadowGrass SilverGrass Sedge Reeds Briar
        GardenPlants: Soil
        Shrine FerryHouse Granary Fir BentFir Birch Oak Willow Boulder Cart Fence FallenTrunk
        Supplies Woodpile Well Sawhorse GraveMarker Rowboat BarleySheaf Footbridge QuarnStones Landing KitchenGarden
        {string.Join(' ', Workshops)}
        Werewolf Vampire WerewolfWinter VampireWinter: Idle4 Run4 Lunge4 Warm4 Cold4 Wounded:1
        """;

    /// <summary>
    /// Collects what the App writes, so that a test can demand an empty Log.
    /// </summary>
    readonly StringWriter output = new();

    /// <summary>
    /// With real set, the constructor returns before the made-up scene is registered, so layout,
    /// change, resources and plain's missing QuarnFlatVillage play no part; plain then chooses
    /// between the shipped scenes.
    /// </summary>
    public TinyVillage(string? layout = null, string arguments = "", Action<VillageAssetsDraft>? change = null, Action<Resources>? resources = null, MovedTime? time = null, Dictionary<string, string>? variables = null, Net.ITransport? transport = null,
        bool handheld = false, bool plain = false, bool real = false, Look? look = null)
    {
        Time = time ?? new();
        var inWindow = look is { InWindow: true };
        // The arguments of a look replace the two batch switches, and those of the test follow
        // after them. Without a look the App runs offscreen and without graphics.
        App = new(new()
        {
            Arguments = [.. look?.Arguments ?? ["--batch", "--no-graphics"], .. arguments.Split(' ', StringSplitOptions.RemoveEmptyEntries)],
            Environment = variables ?? [], Time = Time, Output = output, Handheld = handheld, Offscreen = !inWindow, LeavesWindow = inWindow,
        });
        App.Graphics.Paused = look is not null;
        App.State<RoomService>().Transport = transport;
        if (real)
        {
            StartScenes.Register(App);
            App.Start(plain ? StartScenes.Plain : StartScenes.Flat);
            // The scene is looked up after a first frame, not straight after the start.
            Tick();
            Village = App.Scenes.First<QuarnVillage>()!;
            return;
        }
        // Resources have to be in place before App.Start, because the village may ask for them
        // while it is built. Those of the test are registered after these empty lists.
        App.Resources.Register("QuarnFlat/Buildings/Drawings", () => """{"pixelsPerUnit":32,"views":[]}""");
        App.Resources.Register("QuarnFlat/Objects/Drawings", () => """{"pixelsPerUnit":32,"views":[]}""");
        App.Resources.Register("QuarnFlat/Creatures/Drawings", () => """{"drawings":[]}""");
        resources?.Invoke(App.Resources);
        // With a transport the made-up scene takes the name of the shipped flat one, so a start by
        // that name leads here.
        var name = transport is null ? "Village" : StartScenes.Flat;
        // Village is set inside this function, so building the scene again makes the property
        // point to the new village.
        App.Scenes.Register(name, scene =>
        {
            var camera = scene.Create("Camera").Add<Camera>(camera => camera.Size = 4);
            var thing = scene.Create("Village");
            if (!plain) thing.Add<QuarnFlatVillage>(flat => flat.startAt = new(400, 300));
            Village = thing.Add<QuarnVillage>(village =>
            {
                village.villageCamera = camera;
                // Every run throws the same dice.
                (village.Dice.weather, village.Dice.councilRandom, village.Dice.workRandom, village.Dice.marketRandom) = (new(1), new(2), new(3), new(4));
                if (transport is not null) village.Online = new VillageOnline(village);
                // Each call makes a fresh draft and applies the change to it, so nothing carries
                // over from an earlier call.
                village.Assets = _ =>
                {
                    var draft = new VillageAssetsDraft(layout ?? Layout());
                    change?.Invoke(draft);
                    return draft.Finish();
                };
            });
        });
        App.Start(name);
        Tick();
    }

    public MovedTime Time { get; }
    public App App { get; }
    public QuarnVillage Village { get; private set; } = null!;
    public string Log => output.ToString();

    /// 800 x 600 pixels.
    public static string Layout(string objects = "", string lights = "") =>
        $$"""{"width":800,"height":600,"pixelsPerUnit":32,"spawnX":400,"spawnY":300,"objects":[{{objects}}],"lightSources":[{{lights}}]}""";

    /// <summary>
    /// The clock moves before the App does, so each frame already sees its own time. By default a
    /// frame lasts one fixed step; a larger delta is still a single App.Tick.
    /// </summary>
    public void Tick(int frames = 1, double delta = Clock.FixedStep)
    {
        for (var i = 0; i < frames; i++)
        {
            Time.Move(delta);
            App.Tick();
        }
    }

    /// <summary>
    /// One frame of the given length, not as many fixed steps as fit into it.
    /// </summary>
    void IStage.Tick(double seconds) => Tick(1, seconds);

    /// <summary>
    /// Takes two frames, one with the key down and one after its release, so that the game sees
    /// both changes. It needs a keyboard and fails without one.
    /// </summary>
    public void Press(Engine.Input.Key key)
    {
        App.Input.Keyboard!.Press(key);
        Tick();
        App.Input.Keyboard.Release(key);
        Tick();
    }

    /// Villagers at these places, by the names of their trades' drawings.
    public static string People(params (string Trade, int X, int Y)[] people) =>
        Layout(string.Join(',', people.Select(one => $$"""{"asset":"{{one.Trade}}","clip":"IdleSouth","x":{{one.X}},"y":{{one.Y - 1}},"flip":false}""")));

    public void Dispose() => App.Dispose();

    /// <summary>
    /// The public fields are read in Finish, so whatever a test puts there before then reaches the
    /// village.
    /// </summary>
    public sealed class VillageAssetsDraft(string layout)
    {
        public string Layout = layout, Clearings = """{"step":4,"sites":[{"x":100,"y":100,"zone":"Лес"},{"x":700,"y":500,"zone":"Луг"}]}""";
        /// <summary>
        /// One byte for each cell of 4 x 4 pixels: 800 / 4 = 200 by 600 / 4 = 150, all with the
        /// same value.
        /// </summary>
        public byte[] Trails = Enumerable.Repeat((byte)1, 200 * 150).ToArray();
        /// <summary>
        /// Line endings are made equal first, since those of a raw string follow the source file.
        /// Where a name comes up twice, the first drawing stays.
        /// </summary>
        public List<Drawing> List = [.. Drawings.ReplaceLineEndings("\n").Replace("FallenTrunk\n", "FallenTrunk ").Split('\n').SelectMany(Read).DistinctBy(drawing => drawing.name)];
        public Texture? Owners = Picture(1, 1);
        Texture paths = Picture(800, 600);

        /// For rules that need places further away; the layout must say the same.
        public void Resize(int width, int height) => (paths, Trails) = (Picture(width, height), [.. Enumerable.Repeat((byte)1, width / 4 * (height / 4))]);

        /// <summary>
        /// Resize reaches paths and trails here, while the ground remains 800 x 600.
        /// </summary>
        internal VillageAssets Finish() => new()
        {
            layout = Layout, runeClearings = Clearings, hareTrails = Trails,
            paths = paths, ground = new(Picture(800, 600)), lanternLight = new(Picture(1, 1)), lightOwners = Owners,
            drawings = List, inkShader = new("Ink", ""), weatherShader = new("Weather", ""), lightShader = new("Light", ""),
            groundLightShader = new("GroundLight", ""), groundShader = new("Ground", ""), airShader = new("Air", ""),
        };

        /// <summary>
        /// Names stand before the first colon and clips after it, and every name in the line gets
        /// all the clips. Splitting into two parts at most keeps the colons of lengths such as
        /// "Transform:1.5". A line without a colon gives drawings without clips.
        /// </summary>
        static IEnumerable<Drawing> Read(string line)
        {
            var parts = line.Split(':', 2);
            var clips = parts.Length < 2 ? [] : parts[1].Split(' ', StringSplitOptions.RemoveEmptyEntries);
            return parts[0].Split(' ', StringSplitOptions.RemoveEmptyEntries).Select(name => Figure(name, clips));
        }

        /// <summary>
        /// "Walk4" becomes WalkNorth, WalkEast, WalkSouth and WalkWest of 0.6 seconds each, the
        /// length used when none is written. "Transform:1.5" is a single clip whose second cel
        /// begins at 0.75.
        /// </summary>
        static Drawing Figure(string name, string[] clips)
        {
            var sheet = Picture(16, 28);
            Motion Clip(string clip, double length) => new(clip, length, [0, length / 2], [Cel(), Cel()]);
            Sprite Cel() => new(sheet, new(0, 0, 16, 28), new(0.5f, 0.04f), name: name);
            return new(name, Cel(), [.. clips.SelectMany(clip =>
            {
                var words = clip.Split(':');
                // The invariant culture keeps the point in "1.5" a decimal point on every machine.
                var length = words.Length > 1 ? double.Parse(words[1], System.Globalization.CultureInfo.InvariantCulture) : 0.6;
                return words[0][^1] == '4'
                    ? new[] { "North", "East", "South", "West" }.Select(facing => Clip(words[0][..^1] + facing, length))
                    : [Clip(words[0], length)];
            })]);
        }

    }

    /// <summary>
    /// Opaque white: all four bytes of each pixel are 255.
    /// </summary>
    public static Texture Picture(int width, int height)
    {
        var pixels = new byte[width * height * 4];
        Array.Fill(pixels, (byte)255);
        return Texture.FromPixels(width, height, pixels);
    }
}
