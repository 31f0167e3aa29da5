/*
 * Takes a scripted watch through its steps: arranging the world on the server, sending one wish
 * from a guest, and checking the result on each side. BeginGameStage runs on the server only; it
 * picks the acting guest (hobrin), the other guest, the subject and a stone index, lets Arrange
 * place people and goods, and leaves these numbers to be broadcast. Each guest then runs
 * IssueGameProofCommand once and polls GameStageVerified, which the server polls too. The steps
 * build on one another: goods, wounds and council phases left by one are the ground of the next,
 * so their order matters.
 */
namespace Pelmora.Village;

/// The steps: what the room server arranges, what a guest then wishes, and how everybody knows that it has happened.
public sealed partial class GameProof
{
    /// <summary>
    /// Null while the peer holds no seat, which happens during the forced reconnect.
    /// </summary>
    Resident? P(int peer) => online.Seats.netSeats.GetValueOrDefault(peer);
    Resident? Subject => online.Seats.NetResident(subject);
    Traveller? Who(int peer) => village.Cast.TravellerOf(P(peer));
    PocketOwner Owner(Resident? person) => village.Satchels.Owner(person!);
    /// <summary>
    /// Looked up anew at each use, so the acting wolf follows the present seats.
    /// </summary>
    int Wolf => online.Seats.NetPeerOf(village.Cast.rivalTraveller);
    Vector2 Start => village.FlatView.startAt;

    /// <summary>
    /// A nextWire of 0 makes the next RunAuthority broadcast the new step at once.
    /// </summary>
    void BeginGameStage(QuarnNetSession session, ProofStage next)
    {
        (stage, changed, nextWire) = (next, Now, 0);
        // Receipts count for one step only; kept ones would let the next step pass before a guest
        // had seen it.
        acknowledged.Clear();
        // The closing steps must leave here, because a guest may already be gone and the search
        // for a second peer below would then throw.
        if (next is ProofStage.Done or ProofStage.Failed)
        {
            BroadcastGameStage(session);
            return;
        }
        var owner = session.OwnerPeer;
        var second = session.Peers.First(peer => peer != owner);
        // Chosen once, with 0 for not yet chosen, so that the resident who is wounded, rescued,
        // condemned and remembered is the same one throughout.
        if (victim == 0) victim = online.Seats.NetResidentId(village.Cast.residents.Find(person => !online.Seats.NetIsHuman(person) && !village.Conditions.ResidentFallen(person)));
        (hobrin, other, subject, index) = (owner, second, victim, 0);
        // Arrange may replace all four values just set, so it comes after them and before the
        // command count of the acting guest is read.
        Arrange(owner, second);
        // The refused steps change nothing that could be seen, so the server compares with this
        // count to know that the wish has really arrived.
        commandBase = online.LastCommand(hobrin);
        online.HurryAll();
        village.App.Log.Message($"[Quarn scenario] {stage} subject={subject} hobrin={hobrin} fixture={index}");
    }

    /// <summary>
    /// Here o is the owner, s the second guest, w the wolf's peer and v the guest who is not the
    /// wolf. StartWatch, PrivateRole, MovePocket, DropOne and Speak have no case: they go on from
    /// what the step before left.
    /// </summary>
    void Arrange(int o, int s)
    {
        var (w, clock, council, now) = (Wolf, village.Clock, village.Council, village.Clock.Now);
        // With owner 1, second 2 and wolf 2, v is 1; with wolf 1 it is 2.
        var v = o == w ? s : o;
        // The ranges lean on the order of ProofStage: from CollectOne to Wound the wolf acts,
        // reconnect and changes of shape included, and from Rescue to VillageVictory the other
        // guest does. A step inserted in between gets its actor from its place.
        var acting = stage switch
        {
            ProofStage.PrivateRole or (>= ProofStage.CollectOne and <= ProofStage.Wound) => w,
            ProofStage.ShareItem => s,
            >= ProofStage.Rescue and <= ProofStage.VillageVictory => v,
            _ => o,
        };
        (hobrin, other) = (acting, acting == o ? s : o);
        switch (stage)
        {
            // These two flour feed a chain: the next steps move them to pocket 3, drop one and let
            // the second guest take it, and the counts checked there follow from this 2.
            case ProofStage.SelectPocket:
                ProofPlace(P(o), Start);
                ProofPlace(P(s), Near(Start, Vector2.UnitY, 3));
                Give(o, 4, QuarnItem.Flour, 2);
                Owner(P(o)).bag.Stow();
                break;
            case ProofStage.ShareItem:
                // The second guest is put right on the dropped flour, so ShareItem can only verify
                // once it has left the ground near him. If none is found within 26 of the owner,
                // nobody is moved.
                if (village.Satchels.looseItems.Find(item => item.kind == QuarnItem.Flour && Vector2.Distance(item.at, P(o)!.at) < 26) is { } flour) ProofPlace(P(s), flour.at);
                break;
            case ProofStage.LightTorch:
                var torch = village.Fires.torches[0];
                // Put out first, so that a burning torch afterwards is owed to the guest's wish.
                village.Fires.SetTorchLit(torch, false);
                ProofPlace(P(o), Near(torch.position, Vector2.UnitY, 12));
                ProofPlace(P(s), Near(torch.position, Vector2.UnitX, 48));
                break;
            case ProofStage.EatBread:
                ProofPlace(P(o), Start);
                Hold(o, QuarnItem.Bread);
                break;
            // The subject stands 42 to one side and the second guest 35 to the other, out of the
            // line between shooter and subject. With a single bolt given, a total of 0 shows that
            // it was spent.
            case ProofStage.ShootBolt:
                ProofPlace(P(o), Start);
                ProofPlace(Subject, Near(Start, Vector2.UnitX, 42));
                ProofPlace(P(s), Near(Start, -Vector2.UnitX, 35));
                Give(o, 3, QuarnItem.Bolt, 1);
                Hold(o, QuarnItem.Crossbow);
                break;
            // The target is the second guest himself and not the usual victim, so subject is
            // replaced here.
            case ProofStage.CastTrackingSalt or ProofStage.LayTrap:
                ProofPlace(P(o), Start);
                ProofPlace(P(s), Near(Start, Vector2.UnitX, 23));
                Hold(o, stage == ProofStage.LayTrap ? QuarnItem.Snare : QuarnItem.WispSalt);
                subject = online.Seats.NetPeerResident(s);
                break;
            // No guest sends a wish for this step; standing the second guest on the snare laid
            // last is the whole cause.
            case ProofStage.TriggerTrap:
                subject = online.Seats.NetPeerResident(s);
                if (village.Effects.watchSnares is [.., var snare]) ProofPlace(P(s), snare.at);
                break;
            case >= ProofStage.CollectOne and <= ProofStage.CollectThree:
                // Ends the hold of the snare from TriggerTrap, since the second guest may be the
                // one who has to act now.
                Owner(P(s)).snareEnd = 0;
                clock.timeOfDay = 0.48;
                // A collected stone is Spent, so each of the three steps finds another one. With
                // none charged the index stays -1, nobody is moved and the step can't verify.
                index = village.Altars.stones.FindIndex(stone => stone.phase == StonePhase.Charged);
                if (index < 0) break;
                var site = village.Altars.stones[index].at;
                ProofPlace(P(w), Near(site, Vector2.UnitY, 14));
                // For CollectTwo the other guest goes to the stone farthest from the site, because
                // that step checks that he does not learn of the change; for the other two he
                // stands 32 away and must see it.
                ProofPlace(P(v), Near(stage == ProofStage.CollectTwo ? Farthest(site) : site, Vector2.UnitX, 32));
                break;
            case ProofStage.ResumePrivateSeat:
                // Remembered before RunAuthority drops the connection, to be compared with the
                // seat the guest gets on his return.
                resumeResident = online.Seats.NetPeerResident(w);
                break;
            case ProofStage.DayTransformDenied: clock.timeOfDay = 0.48; break;
            // The weather is set on the server alone and checked on every side, so the step also
            // shows that it reaches the guests.
            case ProofStage.NightTransform:
                clock.timeOfDay = 0.83;
                (village.Sky.nightWeather, village.Sky.nightSelected) = (NightWeather.Thunderstorm, true);
                ProofPlace(P(v), Near(P(w)!.at, Vector2.UnitX, 48));
                break;
            // The watcher is sent towards the stone farthest from the wolf, to be outside the
            // range within which the server tells him of it.
            case ProofStage.HiddenWolf: ProofPlace(P(v), Near(Farthest(P(w)!.at), Vector2.UnitY, 18)); break;
            case ProofStage.Wound:
                ProofPlace(P(v), Near(Start, -Vector2.UnitX, 52));
                ProofPlace(P(w), Start);
                ProofPlace(Subject, Near(Start, Vector2.UnitX, 5));
                break;
            case ProofStage.Rescue: ProofPlace(P(v), Subject!.at); break;
            // The four bell steps share the place and differ by the hour: 0.84 and 0.34 must be
            // refused, 0.66 must open the council.
            case ProofStage.NightBellDenied or ProofStage.EarlyBellDenied or ProofStage.Ring or ProofStage.SecondBell:
                ProofPlace(P(v), village.Benches.CouncilBellDoor);
                clock.timeOfDay = stage switch { ProofStage.NightBellDenied => 0.84, ProofStage.EarlyBellDenied => 0.34, _ => 0.66 };
                if (stage == ProofStage.SecondBell) council.councilReadyAt = now;
                break;
            // Sets the time of the discussion far on, as this step can only act and verify once
            // the council is voting.
            case ProofStage.SealBallot: council.councilTime = 23; break;
            case ProofStage.Verdict: Condemn(Subject); break;
            case ProofStage.DawnMemorial: council.councilTime = 6; break;
            case ProofStage.ExileWolf:
                subject = online.Seats.NetPeerResident(w);
                // The second test reads the phase again after the first has stepped it, so a
                // council still ringing goes through the discussion in the same call. In the other
                // order it would stop there.
                if (council.councilPhase == CouncilPhase.Ringing) council.StepCouncil(3.1);
                if (council.councilPhase == CouncilPhase.Discussion) council.StepCouncil(23.1);
                break;
            case ProofStage.VillageVictory:
                // BeginGameStage has put the victim back as subject, so the wolf must be named
                // again before Condemn reads it.
                subject = online.Seats.NetPeerResident(w);
                Condemn(Subject);
                break;
        }
    }

    Vector2 Near(Vector2 point, Vector2 direction, float distance) => village.Ground.DropSpot(point, direction, distance);
    /// <summary>
    /// Squared distances give the same order as true ones. There must be at least one stone.
    /// </summary>
    Vector2 Farthest(Vector2 from) => village.Altars.stones.MaxBy(stone => Vector2.DistanceSquared(stone.at, from))!.at;

    /// <summary>
    /// Does nothing for null, so an empty seat needs no test by the caller.
    /// </summary>
    void ProofPlace(Resident? person, Vector2 point)
    {
        if (person is null) return;
        person.at = point;
        var owner = Owner(person);
        // Goal and home move along and the next errand lies 100 ahead; otherwise a resident who
        // walks by himself could leave the spot before the step is checked.
        owner.lastStep = owner.destination = owner.home = point;
        owner.nextErrand = village.Clock.Now + 100;
        // The old feet go to the same point, so the jump leaves no distance between the two
        // positions.
        if (village.Cast.TravellerOf(person) is { } who) who.previousFeet = point;
    }

    void Give(int peer, int pocket, QuarnItem kind, int count) => Owner(P(peer)).bag.RestorePocket(pocket, kind, count);

    /// <summary>
    /// Uses pocket 4 for what is in hand, so other goods of the same step need another pocket, as
    /// the bolt does with 3; EatBread checks that 4 is empty afterwards.
    /// </summary>
    void Hold(int peer, QuarnItem kind)
    {
        Give(peer, 4, kind, 1);
        Owner(P(peer)).bag.RestoreSelection(4);
    }

    /// Everybody who is nobody's votes for one seat.
    void Condemn(Resident? person)
    {
        // A person without a seat changes no ballot and no time, and the step then waits until it
        // times out.
        if (village.Council.SeatFor(person) is not { } accused) return;
        // Ballots hold the seat number less one, and -1 names nobody: for accused seat 5 the
        // others get 4 and seat 5 itself gets -1. The guests' own ballots stay as they cast them.
        foreach (var seat in village.Council.CouncilSeats)
            if (!seat.isTraveller) seat.ballot = seat == accused ? -1 : accused.number - 1;
        // RunAuthority holds the voting time at 1 or less during the ballot steps; this lets it
        // run out.
        village.Council.councilTime = 18;
    }

    /// <summary>
    /// Called on a guest once for each step. Steps without a case, such as PrivateRole, TriggerTrap
    /// or Verdict, are only watched, though the caller marks them as sent all the same.
    /// </summary>
    void IssueGameProofCommand(QuarnNetSession session)
    {
        var mine = session.LocalPeer == hobrin;
        // The subject travels as one byte here and in the notice, so its number must fit into 0 to
        // 255.
        Span<byte> target = [(byte)subject, 0];
        switch (stage)
        {
            case ProofStage.Speak:
                village.Council.CouncilSpeak("У кварна " + session.LocalPeer);
                break;
            case ProofStage.SealBallot or ProofStage.ExileWolf:
                // Both guests vote, the acting one for the subject and the other for nobody. Seat
                // 5 goes out as 4, and -1 as the byte 255.
                if (village.Council.SeatFor(Subject) is { } seat) online.NetSendCommand(NetVote, [(byte)(sbyte)(mine ? seat.number - 1 : -1)]);
                break;
            // Stops the guest who is not acting. Steps in which both take part must stand above
            // this case, and those for one guest below it.
            case var _ when !mine: break;
            case ProofStage.StartWatch: online.NetSendCommand(NetStart, []); break;
            case ProofStage.SelectPocket: village.Satchels.SelectItemSlot(4); break;
            case ProofStage.MovePocket: village.Satchels.MoveItemSlot(4, 3); break;
            case ProofStage.DropOne: village.Satchels.DropItemSlot(3, false); break;
            case ProofStage.ShareItem: online.NetSendCommand(NetPickup, []); break;
            case ProofStage.LightTorch: online.NetSendCommand(NetTorch, []); break;
            case >= ProofStage.EatBread and <= ProofStage.LayTrap: online.NetSendCommand(NetUse, target); break;
            case >= ProofStage.CollectOne and <= ProofStage.CollectThree or ProofStage.Wound: online.NetSendCommand(NetInteract, []); break;
            case ProofStage.DayTransformDenied or ProofStage.NightTransform: online.NetSendCommand(NetTransform, []); break;
            case ProofStage.Rescue: online.NetSendCommand(NetRescue, []); break;
            case ProofStage.NightBellDenied or ProofStage.EarlyBellDenied or ProofStage.Ring or ProofStage.SecondBell: online.NetSendCommand(NetRing, []); break;
        }
    }

    /// Whether this side sees that the step has happened. What is another player's own only he and the server can see.
    bool GameStageVerified(QuarnNetSession session)
    {
        var mine = session.LocalPeer == hobrin;
        // Where own is false, the private half of a condition is passed over: in DropOne the other
        // guest checks the flour on the ground but not the count in the pocket.
        var own = authority || mine;
        var (person, who, council, now) = (P(hobrin), Who(hobrin), village.Council, village.Clock.Now);
        // Until the acting peer has both seat and traveller nothing counts as seen, so the
        // reconnect simply waits here.
        if (person is null || who is null) return false;
        var (bag, me) = (Owner(person).bag, village.Cast.Acting);
        switch (stage)
        {
            case ProofStage.StartWatch: return village.Watch.WatchRunning;
            // A guest must find the mark on himself exactly when he is the acting one, and on no
            // other resident he knows of; a role shown to the wrong guest fails the step.
            case ProofStage.PrivateRole:
                return authority ? who.carriesWolfMark
                    : me.carriesWolfMark == mine && !village.Cast.residents.Exists(each => each != me.localResident && village.Cast.TravellerOf(each) is { carriesWolfMark: true });
            case ProofStage.SelectPocket: return bag.Equipped == QuarnItem.Flour && (!own || bag.Active == 4 && bag.Count(4) == 2);
            case ProofStage.MovePocket: return bag.Equipped == QuarnItem.Flour && (!own || bag.Active == 3 && bag.Count(3) == 2 && bag.Count(4) == 0);
            case ProofStage.DropOne: return FlourNear(person, 30) && (!own || bag.Count(3) == 1);
            case ProofStage.ShareItem: return !FlourNear(person, 24) && (!own || bag.Total(QuarnItem.Flour) == 1);
            case ProofStage.LightTorch: return village.Fires.torches[0].lit && (!own || bag.Total(QuarnItem.Oil) == 0);
            // The guest who does not eat has nothing to check and agrees at once.
            case ProofStage.EatBread: return !own || Owner(person).fedEnd > now && online.Seats.NetHobrinSpeed(person) > 78 && bag.Count(4) == 0;
            case ProofStage.ShootBolt:
                return Owner(Subject).restraint == QuarnItem.Crossbow && village.Conditions.IsSnaredResident(Subject) && (!own || bag.Total(QuarnItem.Bolt) == 0);
            // The server and the marked guest must see more than 0.2 left of the mark; the caster
            // only has to know the target.
            case ProofStage.CastTrackingSalt: return authority || !mine ? Owner(Subject).markEnd > now + 0.2 : Subject is not null;
            case ProofStage.LayTrap: return village.Effects.watchSnares.Count > 0;
            case ProofStage.TriggerTrap: return village.Conditions.IsSnaredResident(Subject);
            case >= ProofStage.CollectOne and <= ProofStage.CollectThree:
                // In CollectTwo the distant guest must still hold the stone for Dormant while the
                // server and the collector see it Spent.
                var expected = stage == ProofStage.CollectTwo && !own ? StonePhase.Dormant : StonePhase.Spent;
                // The count follows from the place in the enum: CollectThree less CollectOne plus
                // 1 is 3. The other guest checks that his own count is still 0.
                return index >= 0 && village.Altars.stones[index].phase == expected && (authority ? who : me).runeCount == (own ? stage - ProofStage.CollectOne + 1 : 0);
            // The server wants the leave and the return seen in that order, the same resident and
            // all three runes; a guest compares his own runes and mark once the session has both
            // peers again.
            case ProofStage.ResumePrivateSeat:
                return authority ? resumed && online.Seats.NetPeerResident(hobrin) == resumeResident && who.runeCount == 3
                    : me.runeCount == (mine ? 3 : 0) && me.carriesWolfMark == mine && session is { IsClientReady: true, Peers.Count: 2 };
            // The state before the wish and after a refusal is alike, so without the command count
            // the server would pass this before anything was asked.
            case ProofStage.DayTransformDenied:
                return !village.Conditions.ResidentIsWolf(person) && (!authority || online.LastCommand(hobrin) > commandBase) && (!own || who.runeCount == 3);
            case ProofStage.NightTransform: return who is { wolfForm: true, ChangingShape: false } && village.Sky.nightWeather == NightWeather.Thunderstorm;
            // Three views of one fact: the server finds the wolf out of the watcher's range, the
            // wolf sees his own shape, and the watcher has no movement of him at all.
            case ProofStage.HiddenWolf:
                return authority ? P(other) is { } watcher && !NetSnapshots.NetInRange(online.Snapshots.NetViewpoint(watcher), person.at)
                    : mine ? me.wolfForm : !online.Movement.Knows(online.Seats.NetResidentId(person));
            case ProofStage.Wound: return village.Conditions.IsWoundedResident(Subject);
            case ProofStage.Rescue: return !village.Conditions.IsWoundedResident(Subject) && (!own || bag.Total(QuarnItem.Bandage) == 0);
            case ProofStage.NightBellDenied or ProofStage.EarlyBellDenied: return !council.CouncilActive && (!authority || online.LastCommand(hobrin) > commandBase);
            case ProofStage.Ring or ProofStage.SecondBell: return council.CouncilActive;
            case ProofStage.Speak:
                // Both guests' lines must have arrived, not only that of the acting one.
                return council.councilPhase == CouncilPhase.Discussion && Spoke(council.SeatFor(person)) && online.Seats.netSeats.Count == 2 && council.CouncilSeats.Count(seat => seat.isTraveller && Spoke(seat)) == 2;
            // The server examines the acting guest's ballot, a guest his own.
            case ProofStage.SealBallot or ProofStage.ExileWolf: return council.councilPhase == CouncilPhase.Voting && BallotsAreSealed(council, authority ? person : me.localResident, own);
            case ProofStage.Verdict: return council.councilPhase == CouncilPhase.Verdict && council.CouncilCondemned?.person == Subject && village.Clearing.councilBays.Exists(bay => bay.exile == Subject);
            case ProofStage.DawnMemorial: return !council.CouncilActive && village.Clearing.councilBays.Exists(bay => bay.exile == Subject && bay.bones);
            // The pattern fits exactly two bays: the first, from the earlier exile, must hold
            // bones already, and the second must be the wolf's.
            case ProofStage.VillageVictory: return village.Watch.vigil == Vigil.VillageWins && village.Clearing.councilBays is [{ bones: true }, var last] && last.exile == Subject;
            default: return false;
        }
    }

    bool FlourNear(Resident person, float reach) => village.Satchels.looseItems.Exists(item => item.kind == QuarnItem.Flour && Vector2.Distance(item.at, person.at) < reach);
    /// <summary>
    /// The words must equal those sent by IssueGameProofCommand; the peer number in them ties each
    /// line to its speaker.
    /// </summary>
    bool Spoke(CouncilSeat? seat) => seat?.spoken == "У кварна " + online.Seats.NetPeerOf(seat?.person);

    bool BallotsAreSealed(Council council, Resident examined, bool own)
    {
        if (council.SeatFor(Subject) is not { } accused || council.SeatFor(examined)?.ballot != (own ? accused.number - 1 : -1)) return false;
        // The server knows the other guest's real ballot, -1, while a guest must find 0 there and
        // not what was cast.
        foreach (var seat in council.CouncilSeats)
            if (seat.isTraveller && seat.person != examined && seat.ballot != (authority ? -1 : 0)) return false;
        return true;
    }
}
