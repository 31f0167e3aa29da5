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
        writer.Bool(benches.bridgeMended).Float(NetLeft(village.Belfry.bellUntil, benches.craftTime));
        foreach (var site in benches.worksites) writer.UInt32((uint)site.orders).Byte((byte)site.flour).Float(NetLeft(site.ready, benches.craftTime));
        writer.Text("").Float(0).UInt16(ushort.MaxValue);
    }

    void NetReadCraftState(ref StateReader reader, double now)
    {
        var benches = village.Benches;
        benches.craftTime = now;
        reader.Bool();
        village.Belfry.bellUntil = From(reader.Float(), now);
        foreach (var site in benches.worksites) (site.orders, site.flour, site.ready) = (reader.Int32(), reader.Byte(), From(reader.Float(), now));
        reader.Text();
        reader.Float();
        StateReader.Demand(reader.UInt16() == ushort.MaxValue, "Unknown workshop");
    }

    /// A deadline, or 0 for none.
    static double From(float left, double now) => left > 0 ? now + left : 0;

    void ReadBellClue(ref StateReader reader)
    {
        if (!reader.AtEnd && reader.Byte() != 0) reader.Point();
    }

    void NetWriteVillageExtensions(NetWriter writer, Resident recipient, double now) =>
        writer.Byte(VillageExtensionVersion).Bool(village.Watch.villageFieldOrderDone).Bool(false).UInt16((ushort)village.Satchels.Owner(recipient).coins);

    void NetReadVillageExtensions(ref StateReader reader, double now)
    {
        if (reader.AtEnd || reader.Byte() != VillageExtensionVersion)
        {
            // Nobody knows what the rest means.
            reader = new([]);
            return;
        }
        village.Watch.villageFieldOrderDone = reader.Bool();
        reader.Bool();
        village.Satchels.Owner(village.Cast.Acting.localResident).coins = Math.Min((int)reader.UInt16(), 999);
    }

    static void NetWritePatrols(NetWriter writer, double now, Vector2? viewpoint) => writer.Byte(0);

    void NetReadPatrols(ref StateReader reader, double now)
    {
        if (reader.AtEnd) village.Patrols.EndPatrols();
        else StateReader.Demand(reader.Byte() == 0, "Invalid patrol count.");
    }
}
