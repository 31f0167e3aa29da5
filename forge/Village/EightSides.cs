using System.Text.Json;
using Pelmora.Village;

namespace Pelmora.Forge.Village;

/// Houses and things as they look from the eight bearings: eight cels for each moment, all from the same boards.
sealed class EightSides : Product
{
    const string Buildings = "QuarnFlat/Buildings/", Objects = "QuarnFlat/Objects/";

    /// Cels between two bearings.
    const int Between = 3;

    /// The gardens before these houses are a second moment of their plates.
    static readonly string[] WithGarden = ["HerbCottage", "FerryHouse", "Shrine"];

    /// Still, then one stroke of the bell, as in the belfry's own drawing.
    static readonly int[] Swings = [0, 0, -1, 0, 1];

    /// The part of a cel that all cels of a plate need, measured from the pivot.
    readonly record struct Frame(int Left, int Top, int Right, int Bottom)
    {
        public int Width => Right - Left;
        public int Height => Bottom - Top;

        public static Frame Round(IEnumerable<Cel> cels)
        {
            var boxes = cels.Select(cel => cel.Bounds()).ToList();
            return new(boxes.Min(box => box.Left), boxes.Min(box => box.Top), boxes.Max(box => box.Right), boxes.Max(box => box.Bottom));
        }
    }

    public override IEnumerable<string> Inputs => ["assets/village/*.txt"];

    public override void Make(Output output)
    {
        output.Text("QuarnFlat/SoftInk.json", """{"drawings":[]}""");
        WriteAlbum(output, Buildings, Houses.All.Select(house =>
        {
            var (name, build) = (house.Name, house.Build!);
            Solid[] phases = name == "Belfry" ? [.. Swings.Select(Houses.Belfry)] : WithGarden.Contains(name) ? [build(), build()] : [build()];
            var (cels, frame) = (Seen(phases), FrameOf(phases));
            WriteSheet(output, Buildings + name + "-Emission", [.. cels.Select(cel => cel.Dyed(ink => ink == Ink.Pane ? Ink.Flame : Ink.None))], frame);
            return Plate(output, Buildings, name, phases, frame, house.Ground!);
        }));
        WriteAlbum(output, Objects,
        [
            // What is trodden on lies flat and turns with the map: as a thing that stands it would cover people's feet.
            .. Things.All.Where(thing => thing.Surface != Surface.Walked).Select(thing =>
            {
                Solid[] phases = [thing.Build!()];
                return Plate(output, Objects, thing.Name, phases, FrameOf(phases), thing.Ground ?? [-19, -12, 19, 0]);
            }),
            Bridge(output, "Footbridge", Things.Footbridge()),
            Bridge(output, "RepairBridge", Things.RepairBridge(true), Things.RepairBridge(false)),
        ]);
    }

    /// People walk between the rails, so these are sheets of their own, in cels of the same size.
    static Dictionary<string, object> Bridge(Output output, string name, params (Solid Deck, Solid NorthRail, Solid SouthRail)[] phases)
    {
        var (deck, north, south) = (phases.Select(phase => phase.Deck).ToArray(), phases.Select(phase => phase.NorthRail).ToArray(), phases.Select(phase => phase.SouthRail).ToArray());
        var frame = FrameOf([.. deck, .. north, .. south]);
        WriteSheet(output, Objects + name + "-NorthRail", Seen(north), frame);
        WriteSheet(output, Objects + name + "-SouthRail", Seen(south), frame);
        var plate = Plate(output, Objects, name, deck, frame, [-30, -41, 30, -9], north, south);
        plate["northRailBounds"] = (double[])[-30, -44, 30, -41];
        plate["southRailBounds"] = (double[])[-30, -9, 30, -6];
        return plate;
    }

    /// Beside the eight cels stand those that a turning view shows between them, rails of a bridge on sheets of their own.
    static Dictionary<string, object> Plate(Output output, string folder, string name, Solid[] phases, Frame frame, double[] footprint, Solid[]? northRail = null, Solid[]? southRail = null)
    {
        WriteSheet(output, folder + name, Seen(phases), frame);
        WriteSheet(output, folder + name + "-TurnInk", Turning(phases), frame);
        WriteSheet(output, folder + name + "-TurnSite", Turning(northRail ?? []), frame);
        WriteSheet(output, folder + name + "-TurnIndex", Turning(southRail ?? []), frame);
        return new()
        {
            ["name"] = name, ["texture"] = name, ["width"] = frame.Width, ["height"] = frame.Height, ["phases"] = phases.Length,
            ["pivotX"] = -frame.Left, ["pivotY"] = -frame.Top, ["footprint"] = footprint,
        };
    }

    static Frame FrameOf(Solid[] phases) => Frame.Round([.. Seen(phases), .. Turning(phases)]);

    static Cel[] Seen(Solid[] phases) => [.. phases.SelectMany(phase => Enumerable.Range(0, 8).Select(bearing => phase.Seen(bearing)))];

    /// For each phase rows of eight cels, each row a little farther from the bearing of its column.
    static Cel[] Turning(Solid[] phases) =>
        [.. phases.SelectMany(phase => Enumerable.Range(0, 8 * Between).Select(i => phase.Seen(i % 8 + (i / 8 + 1.0) / (Between + 1))))];

    static void WriteSheet(Output output, string name, Cel[] cels, Frame frame)
    {
        var sheet = new Raster(8 * frame.Width, Math.Max(1, cels.Length / 8 * frame.Height));
        for (var i = 0; i < cels.Length; i++) sheet.Draw(cels[i], i % 8 * frame.Width - frame.Left, i / 8 * frame.Height - frame.Top);
        using var bitmap = sheet.ToBitmap();
        output.Picture(name + ".png", bitmap);
    }

    static void WriteAlbum(Output output, string folder, IEnumerable<Dictionary<string, object>> plates) =>
        output.Text(folder + "Drawings.json", JsonSerializer.Serialize(new { pixelsPerUnit = 32, views = plates }));
}
