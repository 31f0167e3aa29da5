/*
 * Carries the council, the animals, the work at the benches, the job card with coins and salvage,
 * and the night guards, each with a writer and a reader that must agree field by field. People
 * travel as resident ids from NetSeats, with 0 for nobody. The readers compare the old state with
 * the new one before overwriting it, and start or end scenes on the difference. The later blocks
 * may be missing, so their readers ask whether the stream has ended and fall back to having
 * nothing.
 */
using Pelmora.Net;

namespace Pelmora.Village;

/// Council, animals, work and guards.
public sealed partial class NetSnapshots
{
    /// <summary>
    /// First byte of the extension block. A reader with another value skips the block whole, so a
    /// change of its layout needs a new number here.
    /// </summary>
    const byte VillageExtensionVersion = 177;

    void NetWriteCouncil(NetWriter writer, Resident recipient, double now)
    {
        var (council, clearing, seats) = (village.Council, village.Clearing, online.Seats);
        writer.Byte((byte)council.councilPhase).Float((float)council.councilTime).UInt32((uint)council.councilLastDay).UInt32((uint)council.councilDawns);
        writer.Float(NetLeft(council.councilReadyAt, now)).Float((float)(now - council.councilBeganAt)).Byte((byte)seats.NetResidentId(council.councilCaller));
        writer.Byte((byte)seats.NetResidentId(council.CouncilCondemned?.person)).Byte((byte)seats.NetResidentId(clearing.leverHobrin)).Bool(council.councilTied);
        var verdict = council.councilPhase == CouncilPhase.Verdict;
        // Outside a council the count is 0, and the reader then empties its seat list through
        // RemoveRange.
        writer.Byte((byte)(council.CouncilActive ? council.CouncilSeats.Count : 0));
        if (council.CouncilActive)
            foreach (var seat in council.CouncilSeats)
            {
                writer.Byte((byte)seats.NetResidentId(seat.person)).Byte((byte)seat.trade).Byte((byte)seat.likeness).Text(seat.name);
                // The ballot passes through sbyte so that a negative value survives: -1 travels as
                // 255 and SByte gives -1 again. Vote counts stay 0 until the verdict.
                writer.Byte((byte)(sbyte)BallotFor(recipient, seat, verdict)).Byte((byte)(verdict ? seat.votes : 0)).Text(seat.spoken ?? "").Float(NetLeft(seat.speechUntil, now));
            }
        writer.Byte((byte)clearing.councilBays.Count);
        foreach (var bay in clearing.councilBays)
            writer.Byte((byte)seats.NetResidentId(bay.exile)).Byte((byte)bay.job).UInt32((uint)bay.day).Bool(bay.bones).Float((float)(now - bay.started));
    }

    /// What others choose stays secret. Of a verdict one learns who has kept his stone.
    static int BallotFor(Resident recipient, CouncilSeat seat, bool verdict)
    {
        // An uncast ballot is shown as it is, so others can see who has yet to choose. A cast one
        // goes out as 0: somebody else's choice of 3 reads 0 during the vote and still 0 at the
        // verdict.
        if (seat.person == recipient || seat.ballot == CouncilRules.Uncast) return seat.ballot;
        return verdict && seat.ballot == CouncilRules.Abstain ? CouncilRules.Abstain : 0;
    }

    void NetReadCouncil(ref StateReader reader, double now)
    {
        var (council, clearing, seats) = (village.Council, village.Clearing, online.Seats);
        var (before, phase) = (council.councilPhase, (CouncilPhase)reader.Byte());
        // This must be settled while the old phase is still known, as the next line overwrites it.
        if (before == CouncilPhase.PatrolRinging && phase != before) village.Belfry.RestorePatrolRinger();
        council.councilPhase = phase;
        (council.councilTime, council.councilLastDay, council.councilDawns) = (reader.Float(), reader.Int32(), reader.Int32());
        (council.councilReadyAt, council.councilBeganAt) = (now + reader.Float(), now - reader.Float());
        council.councilCaller = seats.NetResident(reader.Byte());
        var (condemned, lever) = (seats.NetResident(reader.Byte()), seats.NetResident(reader.Byte()));
        council.councilTied = reader.Bool();
        var count = reader.Byte();
        for (var i = 0; i < count; i++)
        {
            var person = seats.NetResident(reader.Byte());
            // An id outside the roster gives null, and a seat without a person could not be drawn
            // or judged, so the state is refused.
            StateReader.Demand(person is not null, "Nobody sits there.");
            // The seats stay the same ones, or whoever writes a line would lose it.
            if (i == council.CouncilSeats.Count) council.CouncilSeats.Add(new(person!, "", i + 1));
            var seat = council.CouncilSeats[i];
            (seat.person, seat.trade, seat.likeness, seat.name, seat.isTraveller) = (person!, reader.Byte(), reader.Byte(), reader.Text(), seats.NetIsHuman(person));
            seat.ownName = seat.isTraveller;
            (seat.ballot, seat.votes, seat.spoken, seat.speechUntil) = (reader.SByte(), reader.Byte(), reader.Text(), now + reader.Float());
            // The writer sends empty text for null, so it is turned back here.
            if (seat.spoken.Length == 0) seat.spoken = null;
        }
        // The loop has added seats up to count, so the length to remove cannot be negative.
        council.CouncilSeats.RemoveRange(count, council.CouncilSeats.Count - count);
        // The seats must be up to date before the condemned is looked up among them.
        council.CouncilCondemned = council.SeatFor(condemned);
        // True just in the state that brings the end, so the clearing is closed once. The other
        // branch opens it for a sitting phase if it is not yet occupied, which also serves a guest
        // who arrives in the middle of a council.
        var ended = phase == CouncilPhase.None && before != CouncilPhase.None;
        if (ended)
        {
            clearing.FinishCouncilClearing();
            council.CloseCouncilDraft();
        }
        else if (phase is CouncilPhase.Discussion or CouncilPhase.Voting or CouncilPhase.Verdict or CouncilPhase.PatrolBriefing && !clearing.CouncilClearingOccupied)
            clearing.BeginCouncilClearing([.. council.CouncilSeats.Select(seat => seat.person)]);
        // The bays have to be read even when the council has ended, or their bytes would be taken
        // for the next block.
        ReadBays(ref reader, condemned, lever, now);
        if (!ended) return;
        // ReadResidents leaves the figures alone while the clearing is occupied, so they get their
        // visibility here once it is over.
        foreach (var person in village.Cast.residents) person.figure.Enabled = netInSight.Contains(person) && !council.councilExiles.Contains(person);
    }

    void ReadBays(ref StateReader reader, Resident? condemned, Resident? lever, double now)
    {
        var clearing = village.Clearing;
        for (int i = 0, count = reader.Byte(); i < count; i++)
        {
            var (exile, job, day, bones, started) = (online.Seats.NetResident(reader.Byte()), reader.Byte(), reader.Int32(), reader.Bool(), now - reader.Float());
            // AddCouncilBay has to append to the list, because the next line reads the same index.
            if (i == clearing.councilBays.Count) clearing.AddCouncilBay();
            var bay = clearing.councilBays[i];
            // The sentence is acted out when the condemned appears in a bay that was empty until
            // now. The old exile must be compared before it is overwritten below, and then the
            // next state with the same exile no longer matches.
            if (village.Council.councilPhase == CouncilPhase.Verdict && exile is not null && exile == condemned && bay.exile is null)
            {
                (clearing.enactedBay, clearing.leverHobrin) = (bay, lever);
                if (lever is not null) clearing.PlanCouncilApproach(clearing.CouncilSeatPosition(lever), bay.at + CouncilClearing.leverSide);
            }
            (bay.exile, bay.job, bay.day, bay.bones, bay.started) = (exile, Math.Min((int)job, TradeNames.Length - 1), day, bones, started);
        }
    }

    void NetWriteFauna(NetWriter writer, Vector2? viewpoint)
    {
        var fauna = village.Wildlife.fauna;
        var rows = NetRowsInView(fauna, viewpoint, static animal => animal.at);
        writer.Byte((byte)rows.Count);
        foreach (var row in rows)
        {
            var animal = fauna[row];
            // Rows hold just the animals in view, so an index means nothing from one state to the
            // next; the networkId tells which animal it is.
            writer.UInt32((uint)animal.networkId).Byte((byte)animal.drawingKind).Vector2(animal.at).Float(animal.lift).Byte(Share(animal.fade)).Bool(animal.ink.FlipX);
            writer.Byte((byte)animal.PoseNumber).Float((float)animal.poseTime);
        }
    }

    void NetReadFauna(ref StateReader reader)
    {
        var wildlife = village.Wildlife;
        // The animals are received between BeginState and EndState, and the same sequence number
        // goes to both Receive and EndState, which ties the listed animals to this state. The
        // arguments are read from left to right, so their order is the order of the stream.
        wildlife.BeginState();
        for (int i = 0, count = reader.Byte(); i < count; i++)
            wildlife.Receive(reader.Int32(), reader.Byte(), reader.Point(), reader.Float(), reader.Byte() / 255f, reader.Bool(), reader.Byte(), reader.Float(), netSnapshotSequence, Now);
        wildlife.EndState(netSnapshotSequence);
    }

    void NetWriteCraftState(NetWriter writer, int peer)
    {
        var benches = village.Benches;
        // Work runs on the benches' own time, so the times left are counted from craftTime and not
        // from the clock the other writers are given.
        var now = benches.craftTime;
        writer.Bool(benches.bridgeMended).Float(NetLeft(village.Belfry.bellUntil, now));
        // No count is sent: both ends must have the same worksites in the same order.
        foreach (var site in benches.worksites) writer.UInt32((uint)site.orders).Byte((byte)site.flour).Float(NetLeft(site.ready, now));
        // A peer without a worker gets an empty notice and no bench.
        var work = benches.netWorkers.GetValueOrDefault(peer)?.progress;
        writer.Text(work?.workNotice ?? "").Float(work is null ? 0 : NetLeft(work.noticeUntil, now));
        // No bench is -1, which travels as 65535; the reader's cast to short makes it -1 again.
        // Nothing more follows in that case, and the reader stops at the same point.
        writer.UInt16((ushort)(work?.bench is { } bench ? benches.worksites.IndexOf(bench) : -1));
        if (work?.bench is null) return;
        writer.Float((float)work.workAge).Float(work.measure).Float(work.oilMark).Float(work.millGate).Float(work.grist).Float((float)work.replayFrom).Float(work.millSeed).Float(work.millHandle);
        writer.UInt32((uint)work.millTick).Byte((byte)work.stage).Byte((byte)work.choice).Byte((byte)work.cutCount).Byte((byte)work.cutLength);
        // Unlike the deadlines above, hintUntil and struckAt go out as they stand and are read
        // back without adding the clock.
        writer.Float((float)work.hintUntil).Float((float)work.struckAt).Byte((byte)work.lastBell).Bool(work.pouring).Bool(work.timberBow).Bool(work.workHelp).Text(work.workHint ?? "");
        WriteCuts(writer, work.pattern);
        WriteCuts(writer, work.cut);
        WriteCuts(writer, work.herbWanted);
        WriteCuts(writer, work.herbIn);
        WriteCuts(writer, work.mortise);
    }

    /// <summary>
    /// Sends no length, so the array must be as long at the other end, and each value has to fit 0
    /// to 255.
    /// </summary>
    static void WriteCuts(NetWriter writer, int[] values)
    {
        foreach (var value in values) writer.Byte((byte)value);
    }

    static void ReadCuts(ref StateReader reader, int[] values)
    {
        for (var i = 0; i < values.Length; i++) values[i] = reader.Byte();
    }

    /// <summary>
    /// Fills the guest's own work in place. At the end the work is run ahead to make up for the
    /// journey: a round trip of 80 ms gives 0.04 seconds, one of 200 ms or more gives the cap of
    /// 0.1, and no connection gives 0.
    /// </summary>
    void NetReadCraftState(ref StateReader reader, double now)
    {
        var benches = village.Benches;
        var work = benches.work;
        benches.craftTime = now;
        benches.SetBridge(reader.Bool());
        // From keeps 0 for no deadline; adding now to it would make a deadline out of nothing.
        village.Belfry.bellUntil = From(reader.Float(), now);
        foreach (var site in benches.worksites) (site.orders, site.flour, site.ready) = (reader.Int32(), reader.Byte(), From(reader.Float(), now));
        (work.workNotice, work.noticeUntil) = (reader.Text(), now + reader.Float());
        var bench = (short)reader.UInt16();
        // Checked before it is used as an index, with -1 allowed for standing at no bench.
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
        benches.RunAhead(Math.Min((online.net?.RttMs ?? 0) * 0.0005, 0.1));
    }

    /// A deadline, or 0 for none.
    static double From(float left, double now) => left > 0 ? now + left : 0;

    void ReadBellClue(ref StateReader reader)
    {
        // A stream that ends here counts as no clue, and a clue of 0 has no point after it.
        var clue = reader.AtEnd ? (byte)0 : reader.Byte();
        village.Belfry.netBellClue = (clue, clue == 0 ? default : reader.Point());
    }

    void NetWriteVillageExtensions(NetWriter writer, Resident recipient, double now)
    {
        writer.Byte(VillageExtensionVersion).Bool(village.Watch.villageFieldOrderDone);
        // Asking for the card may create it, so writing the state can change the village's jobs.
        var card = village.Jobs.EnsureVillageJob(recipient, online.NetHobrinTrade(recipient));
        writer.Bool(card is not null);
        if (card is not null)
            writer.Byte((byte)card.trade).Byte((byte)card.offer).Byte((byte)card.stage).Byte((byte)card.completedToday).Bool(card.readyAt > 0).Float(NetLeft(card.readyAt, now));
        writer.UInt16((ushort)village.Satchels.Owner(recipient).coins);
        // One byte holds the site and, in the top bit, whether it is emptied: site 5 goes out as 5
        // or as 133. Since 255 means no site, numbers must stay below 127.
        foreach (var cache in village.Market.villageSalvage) writer.Byte(cache.site < 0 ? byte.MaxValue : (byte)(cache.site + (cache.emptied ? 128 : 0)));
    }

    void NetReadVillageExtensions(ref StateReader reader, double now)
    {
        // The reader is passed by reference, so putting an empty one in its place makes the blocks
        // read after this one find the end and fall back, instead of taking unknown bytes for
        // their own.
        if (reader.AtEnd || reader.Byte() != VillageExtensionVersion)
        {
            // Nobody knows what the rest means.
            reader = new([]);
            village.Jobs.remoteJob = null;
            return;
        }
        village.Watch.villageFieldOrderDone = reader.Bool();
        village.Jobs.remoteJob = reader.Bool() ? ReadJob(ref reader, village.Jobs.remoteJob ?? new(), now) : null;
        village.Satchels.Owner(village.Cast.Acting.localResident).coins = Math.Min((int)reader.UInt16(), Satchels.MostCoins);
        var salvage = village.Market.villageSalvage;
        for (var i = 0; i < salvage.Length; i++)
        {
            // The remainder of 128 gives the site: 133 becomes site 5, emptied. The 255 for no
            // site leaves 127, which lies outside a list of sites of usual length and becomes -1.
            var box = reader.Byte();
            (salvage[i].site, salvage[i].emptied) = (box % 128 < SalvageSites[i].Length ? box % 128 : -1, box >= 128);
        }
    }

    /// A card that is in no book is none.
    static JobCard? ReadJob(ref StateReader reader, JobCard card, double now)
    {
        (card.trade, card.offer, card.stage, card.completedToday) = (reader.Byte(), reader.Byte(), reader.Byte(), reader.Byte());
        // The flag tells whether there is a deadline, so that one with no time left is not
        // mistaken for none.
        var (runs, left) = (reader.Bool(), reader.Float());
        card.readyAt = runs ? now + left : 0;
        // The order matters: the trade is checked before it picks the offers, and the offer before
        // it picks the stops. All fields are already read, so a refused card leaves the stream in
        // step.
        return card.completedToday <= VillageJobs.DailyOrderLimit && card.trade < VillageJobBook.Length && card.offer < VillageJobBook[card.trade].Length
            && card.stage < VillageJobBook[card.trade][card.offer].stops.Length ? card : null;
    }

    void NetWritePatrols(NetWriter writer, double now, Vector2? viewpoint)
    {
        var patrols = village.Patrols.patrols;
        var rows = NetRowsInView(patrols, viewpoint, static guard => guard.position);
        writer.Byte((byte)rows.Count);
        foreach (var row in rows)
        {
            var guard = patrols[row];
            // The top bit says that the guard is moving, so phases must stay below 128. The age
            // counts sixtieths of a second and stops at 255, which is 4.25 seconds.
            writer.Byte(guard.id).Byte((byte)((int)guard.phase | (guard.moving ? 128 : 0))).Byte((byte)Math.Clamp(Math.Round((now - guard.phaseAt) * 60), 0, 255));
            WritePatrolPoint(writer, guard.position);
            // A full turn is 256 steps. Looking along negative Y gives -64, which wraps to 192;
            // the reader turns 192 into three quarters of a turn, the same direction.
            writer.Byte((byte)(int)MathF.Round(MathF.Atan2(guard.look.Y, guard.look.X) * (128 / MathF.PI)));
            if (guard.phase == PatrolPhase.Fire) WritePatrolPoint(writer, guard.shotPoint);
        }
    }

    /// <summary>
    /// Places travel in half units, so 100.3 becomes 201 and is read as 100.5. A coordinate has to
    /// lie between 0 and 32767.5 to fit.
    /// </summary>
    static void WritePatrolPoint(NetWriter writer, Vector2 point) => writer.UInt16((ushort)MathF.Round(point.X * 2)).UInt16((ushort)MathF.Round(point.Y * 2));
    static Vector2 ReadPatrolPoint(ref StateReader reader) => new(reader.UInt16() * 0.5f, reader.UInt16() * 0.5f);

    void NetReadPatrols(ref StateReader reader, double now)
    {
        // No patrol block at all ends the patrols, whereas a count of 0 merely removes the guards
        // below.
        if (reader.AtEnd)
        {
            village.Patrols.EndPatrols();
            return;
        }
        var (patrols, count, seen) = (village.Patrols.patrols, reader.Byte(), 0);
        StateReader.Demand(count <= NightPatrols.Capacity, "Invalid patrol count.");
        for (var i = 0; i < count; i++)
        {
            var (id, state, age) = (reader.Byte(), reader.Byte(), reader.Byte());
            // Each id has a bit in seen, so the same guard cannot come twice in one state. With
            // ids 0 and 3 read, seen is 9.
            StateReader.Demand(id < NightPatrols.Capacity && (seen >> id & 1) == 0 && state % 128 <= (int)PatrolPhase.Reload, "Invalid patrol pose.");
            seen |= 1 << id;
            var at = ReadPatrolPoint(ref reader);
            var (sine, cosine) = MathF.SinCos(reader.Byte() * MathF.Tau / 256);
            var (look, phase) = (new Vector2(cosine, sine), (PatrolPhase)(state % 128));
            // The shot's target is in the stream just for the Fire phase, as in the writer;
            // otherwise the guard's own place stands in.
            var shot = phase == PatrolPhase.Fire ? ReadPatrolPoint(ref reader) : at;
            var guard = patrols.Find(guard => guard.id == id);
            if (guard is null) patrols.Add(guard = new(id, at, look, now));
            // The time since the last state becomes the length of the next glide, held between
            // 0.08 and 0.22 seconds, with 0.125 for a guard's first. It must be worked out before
            // snapshotAt is overwritten. The glide starts from the current position, so a late
            // state causes no jump back.
            guard.snapshotDuration = guard.onSnapshot ? Math.Clamp(now - guard.snapshotAt, 0.08, 0.22) : 0.125;
            (guard.snapshotAt, guard.from, guard.onSnapshot, guard.to, guard.toLook) = (now, guard.position, true, at, look);
            (guard.phase, guard.moving, guard.shotPoint, guard.phaseAt) = (phase, state >= 128, shot, now - age / 60.0);
        }
        // Guards the state did not list go: with seen at 9, guard 1 is removed and guards 0 and 3
        // stay.
        patrols.RemoveAll(guard => (seen >> guard.id & 1) == 0);
    }
}
