/*
 * Sends one recipient what lies on the ground near the viewpoint (loose items, snares, flour
 * circles, bolts in flight, footprints) and rebuilds it at the receiving end. NetWriteGround and
 * NetReadGround must keep to the same order and widths of fields, because nothing in the stream
 * names a section. Moments travel as ages, which the reader takes from its own clock, so the two
 * clocks need not agree. The reader matches rows to its lists by index, reuses the drawings there
 * and lets Shorten destroy the surplus; NetPoseItems then works from the restored lists.
 */
using System.Runtime.InteropServices;
using Pelmora.Net;

namespace Pelmora.Village;

/// What lies on the ground. A guest keeps the figures it has and gives them, one by one, to what the state lists.
public sealed partial class NetSnapshots
{
    /// <summary>
    /// Scratch space refilled on each write, so that the prints can leave as one block. Filling has
    /// no bounds check: hearthPrints must not hold more than Tracks.PrintCapacity entries.
    /// </summary>
    readonly PrintBytes[] netPrints = new PrintBytes[Tracks.PrintCapacity];

    void NetWriteGround(NetWriter writer, double now, Vector2? viewpoint, Resident recipient)
    {
        var (items, effects) = (village.Satchels.looseItems, village.Effects);
        var rows = NetRowsInView(items, viewpoint, static item => item.at);
        writer.UInt16((ushort)rows.Count);
        foreach (var row in rows) writer.Byte((byte)items[row].kind).UInt32((uint)items[row].count).Vector2(items[row].at);

        rows = NetRowsInView(effects.watchSnares, viewpoint, static snare => snare.at);
        writer.UInt16((ushort)rows.Count);
        // A snare that has not sprung sends -1, which no real age can be. One sprung at 47.5 sends
        // 2.5 when now is 50.
        foreach (var row in rows)
            if (effects.watchSnares[row] is var snare) writer.Vector2(snare.at).Float(snare.sprung < 0 ? -1 : (float)(now - snare.sprung));

        rows = NetRowsInView(effects.dustCircles, viewpoint, static circle => circle.at);
        writer.UInt16((ushort)rows.Count);
        foreach (var row in rows) writer.Vector2(effects.dustCircles[row].at).Float((float)(now - effects.dustCircles[row].sown));

        rows = NetRowsInView(effects.watchBolts, viewpoint, static bolt => bolt.start, static bolt => bolt.end);
        writer.UInt16((ushort)rows.Count);
        foreach (var row in rows)
            if (effects.watchBolts[row] is var bolt) writer.Vector2(bolt.start).Vector2(bolt.end).Float((float)(now - bolt.fired)).Float((float)bolt.duration);

        // In a wild night there are more prints than everything else together.
        var (smells, count) = (effects.Tracks.CanSeeScent(recipient), 0);
        // Prints without an item kind go out to a recipient who can see scent; the filter sits
        // here, so nobody else's message contains them.
        foreach (var print in effects.Tracks.hearthPrints)
            if ((smells || print.kind != QuarnItem.None) && NetInRange(viewpoint, print.at))
                netPrints[count++] = new(print.at, print.direction, print.paw, print.rightBoot, (byte)print.kind, (float)(now - print.born));
        // The block must match what ReadPrints takes field by field: 8 + 8 + 1 + 1 + 1 + 4 = 23
        // bytes a print. Without Pack = 1 the age would be aligned to offset 20 and each print
        // would take 24.
        writer.Byte((byte)count).Raw(MemoryMarshal.AsBytes(netPrints.AsSpan(0, count)));
    }

    /// A print as it travels.
    [StructLayout(LayoutKind.Sequential, Pack = 1)]
    readonly record struct PrintBytes(Vector2 At, Vector2 Direction, bool Paw, bool RightBoot, byte Kind, float Age);

    void NetReadGround(ref StateReader reader, double now)
    {
        var (items, effects, inks, figures) = (village.Satchels.looseItems, village.Effects, village.ItemInks, village.Figures);
        // The state does not say whose a snare, circle or bolt is, so the own resident fills the
        // owner's place.
        var nobody = village.Cast.Acting.localResident;
        var count = (int)reader.UInt16();
        for (var i = 0; i < count; i++)
        {
            var (kind, amount, at) = (reader.Item(), reader.Int32(), reader.Point());
            StateReader.Demand(kind != QuarnItem.None, "Nothing lies there.");
            // With A, B, C here and B, C in the state, entry 0 becomes B, entry 1 becomes C, and
            // the third goes in Shorten. An unchanged kind and place needs just the new count.
            if (i == items.Count) items.Add(village.Satchels.LayOut(kind, amount, at));
            else if (items[i].kind == kind && items[i].at == at) items[i].count = amount;
            else
            {
                figures.SetDrawing(items[i].ink, village.Satchels.PocketIcon(kind));
                items[i] = new(kind, amount, at, items[i].ink);
            }
        }
        Shorten(items, count, static item => item.ink);

        count = reader.UInt16();
        for (var i = 0; i < count; i++)
        {
            var (at, age) = (reader.Point(), reader.Float());
            if (i == effects.watchSnares.Count) effects.LayWatchSnare(at, nobody, now);
            var snare = effects.watchSnares[i];
            // Another place means another snare in this row. The chained assignment also points
            // the local at the replacement, so that sprung is set on the new one.
            if (snare.at != at) effects.watchSnares[i] = snare = new(nobody, at, snare.ink, now);
            snare.sprung = age < 0 ? -1 : now - age;
        }
        Shorten(effects.watchSnares, count, static snare => snare.ink);

        count = reader.UInt16();
        for (var i = 0; i < count; i++)
        {
            var (at, age) = (reader.Point(), reader.Float());
            if (i == effects.dustCircles.Count) effects.SprinkleFlour(at, nobody, now - age);
            var circle = effects.dustCircles[i];
            if (circle.at != at) effects.dustCircles[i] = circle = new(nobody, at, circle.ink, now);
            circle.sown = now - age;
        }
        Shorten(effects.dustCircles, count, static circle => circle.ink);

        count = reader.UInt16();
        for (var i = 0; i < count; i++)
        {
            var (start, end, fired, duration) = (reader.Point(), reader.Point(), now - reader.Float(), reader.Float());
            var ink = i < effects.watchBolts.Count ? effects.watchBolts[i].ink : figures.Place("Тупой болт", inks.flightBolt, start, 0);
            // The floor of 0.01 keeps NetPoseItems from dividing by zero.
            var bolt = new WatchBolt(nobody, nobody, start, end, ink, fired, Math.Max(duration, 0.01));
            if (i < effects.watchBolts.Count) effects.watchBolts[i] = bolt;
            else effects.watchBolts.Add(bolt);
        }
        Shorten(effects.watchBolts, count, static bolt => bolt.ink);
        ReadPrints(ref reader, now);
    }

    void ReadPrints(ref StateReader reader, double now)
    {
        var tracks = village.Effects.Tracks;
        var prints = tracks.hearthPrints;
        var count = reader.Byte();
        for (var i = 0; i < count; i++)
        {
            // Resting prints are used up before a new figure is placed; surplus ones go back
            // through RecyclePrint below, instead of being destroyed as in Shorten.
            if (i == prints.Count) prints.Add(tracks.restingPrints.TryPop(out var resting) ? resting : new(village.Figures.Place("След", village.ItemInks.bootHeel, default, 0)));
            var print = prints[i];
            (print.at, print.direction, print.paw, print.rightBoot) = (reader.Point(), reader.Point(), reader.Bool(), reader.Bool());
            (print.kind, print.born) = (reader.Item(), now - reader.Float());
        }
        while (prints.Count > count) tracks.RecyclePrint(prints.Count - 1);
    }

    static void Shorten<T>(List<T> list, int count, Func<T, SpriteRenderer> ink)
    {
        // Going from the end, RemoveAt shifts nothing. The drawing must go first, since it is
        // reached through the entry.
        for (var i = list.Count - 1; i >= count; i--)
        {
            ink(list[i]).SceneObject.Destroy();
            list.RemoveAt(i);
        }
    }

    /// Gives everything on the ground its look in this frame; the rules that do it offline run elsewhere.
    public void NetPoseItems(double time)
    {
        var effects = village.Effects;
        village.Satchels.PoseLooseItems(time);
        foreach (var snare in effects.watchSnares) effects.ShowSnare(snare, time);
        foreach (var circle in effects.dustCircles) effects.ShowFlour(circle, time);
        foreach (var bolt in effects.watchBolts) effects.PoseFlyingBolt(bolt, (float)((time - bolt.fired) / bolt.duration));
        foreach (var print in effects.Tracks.hearthPrints) effects.Tracks.ShowPrint(print, time - print.born, visible: true);
    }
}
