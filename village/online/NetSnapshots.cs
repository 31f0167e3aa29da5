using Pelmora.Net;

namespace Pelmora.Village;

/// The village as one guest may know it: written by the room server up to eight times a second, and read by the guest.
/// Who is out of sight travels without place or state, and so do all secrets of others.
public sealed partial class NetSnapshots(QuarnVillage village, VillageOnline online)
{
    const byte Format = 2;

    /// In seconds. Each state renews it.
    const double CallStands = 0.5;

    readonly NetWriter netWriter = new(8192);
    readonly List<int> netVisibleRows = [];
    bool complained;
    int netSnapshotSequence;
    double netStrikeEpoch = -1;
    readonly CallForHelp[] calls = [.. Enumerable.Range(0, NetSeats.MostPeers + 1).Select(static _ => new CallForHelp())];
    (string Text, double Until) heardCall;

    /// A state has been read to its end.
    public bool netReceived { get; private set; }

    /// When that was.
    public double HeardAt { get; private set; }
    public bool netHasWeather { get; private set; }
    public readonly HashSet<Resident> netInSight = [];

    /// The line of news for each seat; 0 is for all.
    public readonly Dictionary<int, (string Text, double Until)> netNotices = [];

    /// Stands among a guest's advice, as it does for whoever plays alone.
    public string? CallFromAfar => Now < heardCall.Until ? heardCall.Text : null;

    double Now => village.Clock.Now;

    /// The next state is a first one, whatever its number: the room server may be another.
    public void Forget()
    {
        netReceived = netHasWeather = false;
        netSnapshotSequence = 0;
    }

    /// From where somebody sees; nowhere means everything, as for who has fallen.
    public Vector2? NetViewpoint(Resident observer) => village.Conditions.ResidentFallen(observer) ? null : observer.at;

    public static bool NetInRange(Vector2? viewpoint, Vector2 point) => viewpoint is not { } from || Vector2.DistanceSquared(from, point) <= NetSightRadius * NetSightRadius;

    /// The numbers of those records that can be seen; valid until the next call.
    List<int> NetRowsInView<T>(List<T> entries, Vector2? viewpoint, Func<T, Vector2> at, Func<T, Vector2>? end = null)
    {
        netVisibleRows.Clear();
        for (var i = 0; i < entries.Count; i++)
            if (NetInRange(viewpoint, at(entries[i])) && (end is null || NetInRange(viewpoint, end(entries[i])))) netVisibleRows.Add(i);
        return netVisibleRows;
    }

    static float NetLeft(double end, double now) => (float)Math.Max(0, end - now);

    /// The bytes are valid until the next call.
    public ReadOnlySpan<byte> NetWriteState(int peer, int serial)
    {
        var (watch, sky, now, writer) = (village.Watch, village.Sky, Now, netWriter.Clear());
        writer.Byte(Format).UInt32((uint)serial).UInt32((uint)online.netRound).Float((float)village.Clock.timeOfDay);
        writer.Byte((byte)watch.vigil).UInt32((uint)watch.watchDay).Byte((byte)watch.watchJobs).Text(watch.watchResult);
        writer.Byte((byte)sky.nightWeather).Float((float)sky.strikeAt).Float((float)(now - sky.strikeAt)).Float(sky.strikeSeed).Vector2(sky.strikeGround);
        var recipient = online.Seats.netSeats[peer];
        if (!netNotices.TryGetValue(peer, out var notice) || notice.Until <= now) notice = netNotices.GetValueOrDefault(0, ("", 0));
        if (notice.Until <= now && UnseenVictim(peer, recipient) is { } victim) notice = (calls[peer].Of(recipient, victim), now + CallStands);
        writer.Text(notice.Until > now ? notice.Text : "").Float(NetLeft(notice.Until, now));

        var viewpoint = NetViewpoint(recipient);
        WriteResidents(writer, recipient, viewpoint, now);
        var torches = village.Fires.torches;
        writer.UInt16((ushort)torches.Count);
        foreach (var torch in torches) writer.Bool(torch.lit && NetInRange(viewpoint, torch.position));
        var stones = village.Altars.stones;
        writer.UInt16((ushort)stones.Count);
        foreach (var stone in stones)
        {
            if (recipient != village.Cast.rivalTraveller && !NetInRange(viewpoint, stone.at))
            {
                writer.Byte(0);
                continue;
            }
            writer.Byte((byte)((int)stone.phase | (stone.debris ? 8 : 0)));
            if (stone.phase != StonePhase.Dormant) writer.Float((float)(now - stone.since));
        }
        NetWriteGround(writer, now, viewpoint, recipient);
        NetWriteCouncil(writer, recipient, now);
        NetWriteFauna(writer, viewpoint);
        NetWriteCraftState(writer, peer);
        var clue = village.Belfry.FindCraftBellClue(recipient.at, out var bell);
        writer.Byte(clue);
        if (clue != 0) writer.Vector2(bell);
        NetWriteVillageExtensions(writer, recipient, now);
        NetWritePatrols(writer, now, viewpoint);
        return writer.Written;
    }

    /// For whoever would read it alone, too: the monster doesn't, nor who needs help himself.
    Resident? UnseenVictim(int peer, Resident recipient)
    {
        if (!village.Watch.WatchRunning || !online.NetMayAct(peer) || recipient == village.Cast.rivalTraveller) return null;
        if (village.Conditions.IsWoundedResident(recipient) || village.Council.councilExiles.Contains(recipient)) return null;
        return village.Conditions.NearestVictim(recipient) is { } victim && !NetInRange(recipient.at, victim.at) ? victim : null;
    }

    /// A state that cannot be read to its end costs only itself.
    public void NetReceiveState(ReadOnlySpan<byte> data)
    {
        if (online.net is not { IsAuthority: false } || data.IsEmpty) return;
        try { Read(new(data)); }
        catch (Exception error) when (error is InvalidDataException or InvalidOperationException or KeyNotFoundException)
        {
            if (!complained) village.App.Log.Error("The village's state cannot be read: " + error.Message);
            complained = true;
        }
    }

    void Read(StateReader reader)
    {
        var format = reader.Byte();
        if (format is not (1 or Format)) return;
        var serial = reader.Int32();
        if (serial <= netSnapshotSequence) return;
        netSnapshotSequence = serial;
        var round = reader.Int32();
        var fresh = !netReceived || round != online.netRound;
        var now = Now;
        if (fresh) BeginRound(round);
        ReadWorld(ref reader, now);
        var before = village.Council.councilPhase;
        var own = ReadResidents(ref reader, now, fresh, format);
        var torches = village.Fires.torches;
        for (int i = 0, count = reader.UInt16(); i < count; i++)
            if (reader.Bool() is var lit && i < torches.Count) village.Fires.SetTorchLit(torches[i], lit);
        ReadStones(ref reader, now);
        NetReadGround(ref reader, now);
        NetReadCouncil(ref reader, now);
        NetReadFauna(ref reader);
        NetReadCraftState(ref reader, now);
        if (before == CouncilPhase.PatrolBriefing && !village.Council.CouncilActive && !village.Conditions.ResidentFallen(village.Cast.Acting.localResident))
        {
            online.Movement.Place(own);
            village.UpdateCamera(0);
        }
        ReadBellClue(ref reader);
        NetReadVillageExtensions(ref reader, now);
        NetReadPatrols(ref reader, now);
        (netReceived, HeardAt) = (true, now);
    }

    /// Until its end has been read nothing counts as received: the next state then begins anew, too.
    void BeginRound(int round)
    {
        netReceived = false;
        online.Movement.NetStopMovement();
        village.Clearing.FinishCouncilClearing();
        village.Clearing.NetClearMemorials();
        village.Council.ResetCouncil();
        village.Council.CloseCouncilDraft();
        village.Benches.NetResetCraft();
        online.netRound = round;
        netStrikeEpoch = -1;
        netHasWeather = false;
        village.Watch.vampireNight = false;
        village.Bats.batDestination = -1;
    }

    void ReadWorld(ref StateReader reader, double now)
    {
        var (watch, sky, clock) = (village.Watch, village.Sky, village.Clock);
        clock.timeOfDay = Math.Clamp(reader.Float(), 0, 1);
        watch.vigil = (Vigil)reader.Byte();
        watch.watchDay = reader.Int32();
        watch.watchJobs = reader.Byte();
        watch.watchResult = reader.Text();
        sky.nightWeather = (NightWeather)(reader.Byte() & 3);
        netHasWeather = true;
        sky.nightSelected = clock.NightSky;
        var (epoch, age) = (reader.Float(), reader.Float());
        (sky.strikeSeed, sky.strikeGround) = (reader.Float(), reader.Point());
        if (epoch != netStrikeEpoch)
        {
            netStrikeEpoch = epoch;
            sky.HearStrike(now - age, age, village.Cast.Acting.feet);
        }
        var (text, left) = (reader.Text(), reader.Float());
        // An empty line leaves alone what a guest has told itself.
        if (text.StartsWith(CallForHelp.Beginning, StringComparison.Ordinal)) heardCall = (text, now + left);
        else if (left > 0) (village.Messages.runeMessage, village.Messages.messageUntil) = (text, now + left);
    }

    void ReadStones(ref StateReader reader, double now)
    {
        var stones = village.Altars.stones;
        for (int i = 0, count = reader.UInt16(); i < count; i++)
        {
            var state = reader.Byte();
            var phase = (StonePhase)(state & 7);
            var since = phase == StonePhase.Dormant ? -20 : now - reader.Float();
            if (i >= stones.Count) continue;
            var stone = stones[i];
            (stone.phase, stone.since, stone.debris) = (phase, since, (state & 8) != 0);
            if (phase == StonePhase.Dormant && stone.figure is not null) stone.figure.Enabled = false;
            if (stone.remains is not null) stone.remains.Enabled = stone.debris;
        }
        village.Altars.IndexSolidAltars();
    }
}
