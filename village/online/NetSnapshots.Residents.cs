/*
 * Sends one recipient the state of the residents, one row for each in roster order, so that a
 * row's position plus one is the resident's id. What the recipient may not see is blanked before
 * it leaves, and the recipient's own row carries a private block besides. ReadResidents takes the
 * rows in the same order, fills the roster and the seats, and hands over to NetReadMonsterBody and
 * ReadOwn for the parts whose length varies. Ages are subtracted from the reader's clock and
 * remaining times are added to it.
 */
using Pelmora.Net;

namespace Pelmora.Village;

public sealed partial class NetSnapshots
{
    /// <summary>
    /// Bits of one byte. Exiled and Vampire may come without Observable, the other three go with
    /// it: somebody wounded in view sends 1 + 8 = 9, an exile out of view 4.
    /// </summary>
    const int Wounded = 1, Lost = 2, Exiled = 4, Observable = 8, Vampire = 16, Bleeding = 32;

    void WriteResidents(NetWriter writer, Resident recipient, Vector2? viewpoint, double now)
    {
        var residents = village.Cast.residents;
        writer.Byte((byte)residents.Count);
        foreach (var person in residents)
        {
            var (seen, owner) = (NetInRange(viewpoint, person.at), village.Satchels.Owner(person));
            var (wolf, morph, action, begun) = BodyOf(person, now);
            // Whose night it is one learns from being the beast, from seeing it, or when all is over.
            var knows = village.Watch.WatchFinished || seen && wolf || person == recipient && recipient == village.Cast.rivalTraveller;
            var flags = (village.Council.councilExiles.Contains(person) ? Exiled : 0) | (village.Watch.vampireNight && knows ? Vampire : 0);
            if (seen) flags |= Observable | (owner.wounded ? Wounded : 0) | (owner.lost ? Lost : 0) | (owner.patrolBleeding ? Bleeding : 0);
            // Seat and trade go out for people out of view too, but the place becomes the default,
            // so the message does not give away where they are.
            writer.Byte((byte)online.NetPeerOf(person)).Byte((byte)online.NetHobrinTrade(person)).Vector2(seen ? person.at : default);
            if (seen)
            {
                writer.Bool(wolf).Byte(Share(morph)).Byte((byte)flags);
                writer.Float(NetLeft(owner.snareEnd, now)).Float((float)owner.snareLength).Byte((byte)owner.restraint);
                writer.Float((float)(now - owner.hurtAt)).Byte((byte)owner.bag.Equipped);
                // A gesture travels by name, and just while its clip runs: begun 1.2 seconds ago
                // with a clip of 1 second, it goes out as empty text and the reader sets no
                // action.
                writer.Text(action is not null && now - begun < action.length ? action.name : "").Float(action is null ? 0 : (float)(now - begun));
            }
            else writer.Bool(false).Byte(0).Byte((byte)flags).Float(0).Float(0).Byte(0).Float(0).Byte(0).Text("").Float(0);

            // Two more fields follow when this is true, so the reader has to test it before it
            // goes on.
            var flying = seen && village.Conditions.IsBatFlying(person);
            writer.Bool(flying);
            if (flying) writer.Float((float)(now - owner.flightStarted)).Bool(owner.flightArrived);
            if (person != recipient) continue;
            // These two are taken by NetReadMonsterBody, the rest of the private block by ReadOwn.
            // Moving a field across that border shifts what follows it.
            writer.Float(NetLeft(owner.flightReady, now)).Float(NetLeft(owner.dazzledUntil, now));
            writer.Bool(recipient == village.Cast.rivalTraveller).Byte((byte)(village.Cast.TravellerOf(person)?.runeCount ?? 0)).Byte((byte)owner.bag.Active);
            for (var pocket = 0; pocket < QuarnSatchel.Size; pocket++) writer.Byte((byte)owner.bag.Item(pocket)).Byte((byte)owner.bag.Count(pocket));
            writer.Float(NetLeft(owner.fedEnd, now)).Float(NetLeft(owner.markEnd, now)).Float((float)owner.markLength).Byte((byte)owner.markKind);
            writer.Float(NetLeft(owner.lungeReady, now)).Float(NetLeft(owner.shotReady, now));
        }
    }

    /// <summary>
    /// Packs 0 to 1 into a byte, with outliers clamped: 0.5 becomes 128 and is read back as about
    /// 0.502. A full 1 comes back as exactly 1, which the dressing in ReadResidents relies on.
    /// </summary>
    static byte Share(float value) => (byte)Math.Clamp(MathF.Round(value * 255), 0, 255);

    /// Form, progress of a change, gesture and its beginning; the monster that plays itself has them elsewhere.
    (bool Wolf, float Morph, Motion? Action, double Begun) BodyOf(Resident person, double now)
    {
        if (person != village.Cast.watchHunter)
            return village.Cast.TravellerOf(person) is { } who ? (who.wolfForm, who.morph, who.action, who.actionStart) : default;
        var hunter = village.Hunter;
        var change = (float)Math.Clamp((now - hunter.hunterTransform) / hunter.hunterCivilian!.Clip("Transform").length, 0, 1);
        // On the way back to human form the progress runs down: a quarter through the clip, morph
        // is 0.75.
        if (!hunter.hunterIsWolf) return (false, 1 - change, null, 0);
        var lunges = now - hunter.hunterLastLunge < Hunter.LungeSeconds;
        return (true, change, lunges ? village.Library[village.Watch.MonsterDrawingName].Find(Gait.Lunge.Of(person.facing)) : null, hunter.hunterLastLunge);
    }

    /// Returns where the own traveller stands.
    Vector2 ReadResidents(ref StateReader reader, double now, bool fresh, int format)
    {
        var (cast, seats) = (village.Cast, online.Seats);
        var count = reader.Byte();
        // A fresh start first drops the people of the old roster; NetEnsureResident then makes up
        // the number, so that the index below is valid for each id.
        if (fresh) seats.NetResetClientRoster(count);
        seats.NetEnsureResident(count);
        seats.netSeats.Clear();
        var own = cast.Acting.feet;
        for (var id = 1; id <= count; id++)
        {
            var person = cast.residents[id - 1];
            var (peer, trade, at, wolf, morph, flags) = (reader.Byte(), reader.Byte(), reader.Point(), reader.Bool(), reader.Byte() / 255f, reader.Byte());
            StateReader.Demand(trade < Professions.Length, "Nobody has such a trade.");
            // The test against 0 matters: without it, a local peer of 0 would match the rows that
            // have no seat.
            var (me, owner) = (peer != 0 && peer == online.NetLocalPeer, village.Satchels.Owner(person));
            if (peer != 0) seats.netSeats[peer] = person;
            var who = cast.TravellerOf(person) ?? cast.AddTraveller(person);
            // Add is true just on coming into view, so the place is set outright then or on a
            // fresh start. Somebody who stays in view is not moved by this line.
            if ((flags & Observable) == 0) netInSight.Remove(person);
            else if (netInSight.Add(person) || fresh) person.at = at;

            (owner.wounded, owner.patrolBleeding, owner.lost) = ((flags & Wounded) != 0, (flags & Bleeding) != 0, (flags & Lost) != 0);
            if ((flags & Exiled) != 0) village.Council.councilExiles.Add(person);
            else village.Council.councilExiles.Remove(person);
            (owner.snareEnd, owner.snareLength, owner.restraint, owner.hurtAt) = (now + reader.Float(), reader.Float(), reader.Item(), now - reader.Float());
            var (held, gesture, begun) = (reader.Item(), reader.Text(), now - reader.Float());
            // An older format has no flight block; reading one anyway would put the fields after
            // it out of step.
            if (format >= 2) NetReadMonsterBody(ref reader, person, id, owner, me, now, at);
            // This is set and not cleared here, because a missing flag may merely mean that the
            // recipient is not to know.
            if ((flags & Vampire) != 0) village.Watch.vampireNight = true;

            (who.profession, who.wolfForm, who.morph) = (Math.Min((int)trade, TradeNames.Length - 1), wolf, morph);
            // The beast's drawing waits for the full change: at 254 of 255 the resident still
            // wears the clothes of the trade.
            village.Life.Dress(person, village.Library[wolf && morph >= 1 ? (flags & Vampire) != 0 ? "Vampire" : "Werewolf" : Professions[who.profession]]);
            (who.action, who.actionStart) = (gesture.Length == 0 ? null : person.role.Find(gesture), begun);
            if (me)
            {
                ReadOwn(ref reader, who, owner, now);
                if (fresh || who != cast.Acting) BindNetPose(who);
                own = at;
            }
            else
            {
                // Of other people one learns just what they hold, so it goes into pocket 0 as a
                // single piece and that pocket is selected.
                owner.bag.RestorePocket(0, held, held == QuarnItem.None ? 0 : 1);
                owner.bag.RestoreSelection(0);
            }
            // While the clearing is occupied the figures are left alone; NetReadCouncil sets their
            // visibility when the council ends.
            if (!village.Clearing.CouncilClearingOccupied) person.figure.Enabled = netInSight.Contains(person) && !village.Council.councilExiles.Contains(person);
        }
        return own;
    }

    /// From now on this village is seen with the traveller's eyes.
    void BindNetPose(Traveller who)
    {
        village.Cast.Lead(who);
        (who.heading, who.worldHeading) = ("South", Vector2.UnitY);
        // Both are set to the feet, so the jump to another body does not count as a step and the
        // camera starts there.
        who.previousFeet = village.View.cameraFocus = who.feet;
        village.View.StopCamera();
    }

    void ReadOwn(ref StateReader reader, Traveller who, PocketOwner owner, double now)
    {
        who.carriesWolfMark = reader.Bool();
        // The role is taken away just from this resident; if somebody else holds it, a missing
        // mark here changes nothing.
        if (who.carriesWolfMark) village.Cast.rivalTraveller = who.localResident;
        else if (village.Cast.rivalTraveller == who.localResident) village.Cast.rivalTraveller = null;
        who.runeCount = reader.Byte();
        var active = reader.SByte();
        for (var pocket = 0; pocket < QuarnSatchel.Size; pocket++)
        {
            var (kind, amount) = (reader.Item(), reader.Byte());
            owner.bag.RestorePocket(pocket, kind, amount);
        }
        owner.bag.RestoreSelection(active);
        (owner.fedEnd, owner.markEnd, owner.markLength, owner.markKind) = (now + reader.Float(), now + reader.Float(), reader.Float(), reader.Item());
        (owner.lungeReady, owner.shotReady) = (now + reader.Float(), now + reader.Float());
    }

    void NetReadMonsterBody(ref StateReader reader, Resident person, int id, PocketOwner owner, bool me, double now, Vector2 at)
    {
        var landed = false;
        if (reader.Bool())
        {
            owner.flightStarted = now - reader.Float();
            owner.flightUntil = owner.flightStarted + BatFlights.BatFlightSeconds;
            landed = reader.Bool();
            // Landing is noticed once, when the state says landed and the owner does not yet. The
            // body is then put down at the sent place; flightArrived is updated further down,
            // after this comparison.
            if (landed && !owner.flightArrived)
            {
                person.at = at;
                if (me) online.Movement.Place(at);
                else online.Movement.ForgetGait(id);
                village.Figures.PoseFigure(person.figure, at);
            }
        }
        else owner.flightUntil = 0;
        owner.flightArrived = landed;
        (owner.flightReady, owner.dazzledUntil) = me ? (now + reader.Float(), now + reader.Float()) : (0, 0);
    }
}
