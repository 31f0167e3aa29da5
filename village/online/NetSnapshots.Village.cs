using Pelmora.Net;

namespace Pelmora.Village;

/// Council, animals, work and guards.
public sealed partial class NetSnapshots
{
    const byte VillageExtensionVersion = 177;

    void NetWriteCouncil(NetWriter writer, Resident recipient, double now)
    {
        var council = village.Council;
        writer.Byte((byte)council.councilPhase).Float((float)council.councilTime).UInt32(0).UInt32((uint)council.councilDawns);
        writer.Float(0).Float((float)(now - council.councilBeganAt)).Byte(0).Byte(0).Byte(0).Bool(false).Byte(0).Byte(0);
    }

    void NetReadCouncil(ref StateReader reader, double now)
    {
        var council = village.Council;
        council.councilPhase = (CouncilPhase)reader.Byte();
        council.councilTime = reader.Float();
        reader.Int32();
        council.councilDawns = reader.Int32();
        reader.Float();
        council.councilBeganAt = now - reader.Float();
        reader.Byte();
        reader.Byte();
        reader.Byte();
        reader.Bool();
        StateReader.Demand(reader.Byte() == 0 && reader.Byte() == 0, "This village knows no council.");
    }

    void NetWriteFauna(NetWriter writer, Vector2? viewpoint)
    {
        var fauna = village.Wildlife.fauna;
        var rows = NetRowsInView(fauna, viewpoint, static animal => animal.at);
        writer.Byte((byte)rows.Count);
        foreach (var row in rows)
        {
            var animal = fauna[row];
            writer.UInt32((uint)animal.networkId).Byte((byte)animal.drawingKind).Vector2(animal.at).Float(animal.lift).Byte(Share(animal.fade)).Bool(animal.ink.FlipX);
            writer.Byte((byte)(animal.currentPose == animal.travel ? 1 : animal.currentPose == animal.hop ? 2 : animal.currentPose == animal.gather ? 3 : 0)).Float((float)animal.poseTime);
        }
    }

    void NetReadFauna(ref StateReader reader)
    {
        var wildlife = village.Wildlife;
        wildlife.BeginState();
        for (int i = 0, count = reader.Byte(); i < count; i++)
            wildlife.Receive(reader.Int32(), reader.Byte(), reader.Point(), reader.Float(), reader.Byte() / 255f, reader.Bool(), reader.Byte(), reader.Float(), netSnapshotSequence, Now);
        wildlife.EndState(netSnapshotSequence);
    }

    void NetWriteCraftState(NetWriter writer, int peer)
    {
        var benches = village.Benches;
        var now = benches.craftTime;
        writer.Bool(benches.bridgeMended).Float(NetLeft(village.Belfry.bellUntil, now));
        foreach (var site in benches.worksites) writer.UInt32((uint)site.orders).Byte((byte)site.flour).Float(NetLeft(site.ready, now));
        var work = benches.netWorkers.GetValueOrDefault(peer)?.progress;
        writer.Text(work?.workNotice ?? "").Float(work is null ? 0 : NetLeft(work.noticeUntil, now));
        writer.UInt16((ushort)(work?.bench is { } bench ? benches.worksites.IndexOf(bench) : -1));
        if (work?.bench is null) return;
        writer.Float((float)work.workAge).Float(work.measure).Float(work.oilMark).Float(work.millGate).Float(work.grist).Float((float)work.replayFrom).Float(work.millSeed).Float(work.millHandle);
        writer.UInt32((uint)work.millTick).Byte((byte)work.stage).Byte((byte)work.choice).Byte((byte)work.cutCount).Byte((byte)work.cutLength);
        writer.Float((float)work.hintUntil).Float((float)work.struckAt).Byte((byte)work.lastBell).Bool(work.pouring).Bool(work.timberBow).Bool(work.workHelp).Text(work.workHint ?? "");
        WriteCuts(writer, work.pattern);
        WriteCuts(writer, work.cut);
        WriteCuts(writer, work.herbWanted);
        WriteCuts(writer, work.herbIn);
        WriteCuts(writer, work.mortise);
    }

    static void WriteCuts(NetWriter writer, int[] values)
    {
        foreach (var value in values) writer.Byte((byte)value);
    }

    static void ReadCuts(ref StateReader reader, int[] values)
    {
        for (var i = 0; i < values.Length; i++) values[i] = reader.Byte();
    }

    void NetReadCraftState(ref StateReader reader, double now)
    {
        var benches = village.Benches;
        var work = benches.work;
        benches.craftTime = now;
        benches.SetBridge(reader.Bool());
        village.Belfry.bellUntil = From(reader.Float(), now);
        foreach (var site in benches.worksites) (site.orders, site.flour, site.ready) = (reader.Int32(), reader.Byte(), From(reader.Float(), now));
        (work.workNotice, work.noticeUntil) = (reader.Text(), now + reader.Float());
        var bench = (short)reader.UInt16();
        StateReader.Demand(bench >= -1 && bench < benches.worksites.Count, "Unknown workshop");
        work.bench = bench < 0 ? null : benches.worksites[bench];
        if (bench < 0) return;
        (work.workAge, work.measure, work.oilMark, work.millGate, work.grist) = (reader.Float(), reader.Float(), reader.Float(), reader.Float(), reader.Float());
        (work.replayFrom, work.millSeed, work.millHandle, work.millTick) = (reader.Float(), reader.Float(), reader.Float(), reader.Int32());
        (work.stage, work.choice, work.cutCount, work.cutLength) = (reader.Byte(), reader.Byte(), reader.Byte(), reader.Byte());
        (work.hintUntil, work.struckAt, work.lastBell) = (reader.Float(), reader.Float(), reader.Byte());
        (work.pouring, work.timberBow, work.workHelp, work.workHint) = (reader.Bool(), reader.Bool(), reader.Bool(), reader.Text());
        ReadCuts(ref reader, work.pattern);
        ReadCuts(ref reader, work.cut);
        ReadCuts(ref reader, work.herbWanted);
        ReadCuts(ref reader, work.herbIn);
        ReadCuts(ref reader, work.mortise);
        // The state is as old as half of the way there and back.
        BenchPuzzles.AdvanceWorkDisplay(work, Math.Min((online.net?.RttMs ?? 0) * 0.0005, 0.1), 0);
    }

    /// A deadline, or 0 for none.
    static double From(float left, double now) => left > 0 ? now + left : 0;

    void ReadBellClue(ref StateReader reader)
    {
        if (!reader.AtEnd && reader.Byte() != 0) reader.Point();
    }

    void NetWriteVillageExtensions(NetWriter writer, Resident recipient, double now)
    {
        writer.Byte(VillageExtensionVersion).Bool(village.Watch.villageFieldOrderDone);
        var card = village.Jobs.EnsureVillageJob(recipient, online.NetHobrinTrade(recipient));
        writer.Bool(card is not null);
        if (card is not null)
            writer.Byte((byte)card.trade).Byte((byte)card.offer).Byte((byte)card.stage).Byte((byte)card.completedToday).Bool(card.readyAt > 0).Float(NetLeft(card.readyAt, now));
        writer.UInt16((ushort)village.Satchels.Owner(recipient).coins);
        foreach (var cache in village.Market.villageSalvage) writer.Byte(cache.site < 0 ? byte.MaxValue : (byte)(cache.site + (cache.emptied ? 128 : 0)));
    }

    void NetReadVillageExtensions(ref StateReader reader, double now)
    {
        if (reader.AtEnd || reader.Byte() != VillageExtensionVersion)
        {
            // Nobody knows what the rest means.
            reader = new([]);
            village.Jobs.remoteJob = null;
            return;
        }
        village.Watch.villageFieldOrderDone = reader.Bool();
        village.Jobs.remoteJob = reader.Bool() ? ReadJob(ref reader, village.Jobs.remoteJob ?? new(), now) : null;
        village.Satchels.Owner(village.Cast.Acting.localResident).coins = Math.Min((int)reader.UInt16(), 999);
        var salvage = village.Market.villageSalvage;
        for (var i = 0; i < salvage.Length; i++)
        {
            var box = reader.Byte();
            (salvage[i].site, salvage[i].emptied) = (box % 128 < SalvageSites[i].Length ? box % 128 : -1, box >= 128);
        }
    }

    /// A card that is in no book is none.
    static JobCard? ReadJob(ref StateReader reader, JobCard card, double now)
    {
        (card.trade, card.offer, card.stage, card.completedToday) = (reader.Byte(), reader.Byte(), reader.Byte(), reader.Byte());
        var (runs, left) = (reader.Bool(), reader.Float());
        card.readyAt = runs ? now + left : 0;
        return card.completedToday <= 2 && card.trade < VillageJobBook.Length && card.offer < VillageJobBook[card.trade].Length
            && card.stage < VillageJobBook[card.trade][card.offer].stops.Length ? card : null;
    }

    static void NetWritePatrols(NetWriter writer, double now, Vector2? viewpoint) => writer.Byte(0);

    void NetReadPatrols(ref StateReader reader, double now)
    {
        if (reader.AtEnd) village.Patrols.EndPatrols();
        else StateReader.Demand(reader.Byte() == 0, "Invalid patrol count.");
    }
}
