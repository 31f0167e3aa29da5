/*
 * Keeps the facts for one spectator and decides when something is worth stating. Note checks and
 * stores a fact, and Trim then holds the list to its limits of age, number and bytes. Facts leave
 * in two ways: Revoke puts the id among the withdrawn ones, while DropStaleFacts removes
 * uncommitted facts without naming them. ObserveMovement and ObservePublicState compare a view
 * with what they last reported and call Note when it differs. Facts must leave through Drop, which
 * keeps `factBytes` in step with the list.
 */
using System.Text;
using Google.Protobuf;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

// Short dated statements of what this spectator could see or hear. A fact never changes once it is noted, so views share it.
partial class BroadcastViewProjector
{
    const int MostFacts = 96, MostFactBytes = 32_768, MostSeen = 512, MostTextBytes = 512;
    const long RetentionMs = 300_000, MovementPauseMs = 8_000;
    /// <summary>
    /// Directions take 1 to 8, and 0 in `reportedMovement` means that nothing has been reported
    /// yet.
    /// </summary>
    const int Still = 9;

    readonly List<BroadcastEditorialFact> facts = [];
    readonly Queue<string> revoked = new(), seenOrder = new();
    /// <summary>
    /// `seen` outlives the facts themselves, so a fact that was dropped cannot come back under the
    /// same event id. `committed` marks those that may not vanish unnamed.
    /// </summary>
    readonly HashSet<string> seen = new(StringComparer.Ordinal), committed = new(StringComparer.Ordinal);
    ulong semantic = 1;
    int factBytes;
    BroadcastView? told;
    string movementHobrin = "";
    float movementX, movementY;
    long movementAt;
    int movementState, reportedMovement;

    /// What is malformed or too long is left out in silence, and so is an event that was noted before.
    public void Note(string predicate, string eventId, string hobrin, string target, string text, string room, long at, int priority, string label, long value)
    {
        // The length patterns refuse null as well. Text is measured in UTF-8 bytes and the others
        // in characters: 300 letters of two bytes each make 600 and are too long.
        if (!BroadcastObserverRules.Id(eventId) || seen.Contains(eventId) || predicate is not { Length: <= 48 } || room is not { Length: <= 32 }
            || label is not { Length: <= 128 } || hobrin is not { Length: <= 128 } || target is not { Length: <= 128 }
            || text is null || Encoding.UTF8.GetByteCount(text) > MostTextBytes) return;
        seen.Add(eventId);
        seenOrder.Enqueue(eventId);
        // The 513th id pushes out the oldest, which could then be noted again.
        if (seenOrder.Count > MostSeen) seen.Remove(seenOrder.Dequeue());

        var fact = new BroadcastEditorialFact
        {
            EvidenceId = eventId, SourceEventId = eventId, Version = 1,
            Kind = predicate == "discussion-claim" ? BroadcastFactKind.PlayerClaim : BroadcastFactKind.Observation,
            Predicate = predicate, ObservedAtUnixMs = at, RetentionExpiresAtUnixMs = at + RetentionMs,
            Priority = (uint)Math.Clamp(priority, 0, 3), TopicKey = $"{predicate}:{hobrin}:{target}",
            Text = text, RoomId = room, HobrinId = hobrin, TargetHobrinId = target, Value = value, Label = label,
        };
        if (hobrin.Length > 0) fact.SubjectIds.Add(hobrin);
        // Someone who is both actor and target is listed once.
        if (target.Length > 0 && target != hobrin) fact.SubjectIds.Add(target);
        facts.Add(fact);
        // Taken only when the fact is complete. Drop subtracts the size measured again, so a later
        // change to the fact would make the sum wrong.
        factBytes += fact.CalculateSize();
        semantic++;
        Trim(at);
    }

    /// What is withdrawn is named, so that the spectator's agent can forget it.
    public void Trim(long at)
    {
        // The index advances only when nothing was removed, because a removal moves the next fact
        // into the same place.
        for (var i = 0; i < facts.Count;)
            if (facts[i].RetentionExpiresAtUnixMs <= at) Revoke(i);
            else i++;
        while (facts.Count > MostFacts || factBytes > MostFactBytes) Revoke(0);
        while (revoked.Count > MostFacts) revoked.Dequeue();
    }

    void Revoke(int place)
    {
        // The id must be read before Drop takes the fact off the list.
        var id = facts[place].EvidenceId;
        Drop(place);
        committed.Remove(id);
        revoked.Enqueue(id);
    }

    void Drop(int place)
    {
        factBytes -= facts[place].CalculateSize();
        facts.RemoveAt(place);
    }

    /// What the spectator has not seen yet and is no longer so need not be told at all.
    void DropStaleFacts(BroadcastView view)
    {
        var phase = view.Phase.ToString();
        // Runs backwards, so a removal does not shift the facts still to be checked.
        for (var i = facts.Count - 1; i >= 0; i--)
            if (!committed.Contains(facts[i].EvidenceId) && !Holds(facts[i])) Drop(i);

        // Only statements about a present state can lapse. Others, such as a witnessed attack or a
        // claim, tell of something that happened and keep holding.
        bool Holds(BroadcastEditorialFact fact) => fact.Predicate switch
        {
            "hobrin-seen" => Shows(view, fact.HobrinId),
            "movement-seen" => fact.HobrinId == movementHobrin && fact.Value == movementState,
            "body-seen" => view.Bodies.Any(each => each.VictimHobrinId == fact.HobrinId),
            "public-state" => fact.Label == phase,
            _ => true,
        };
    }

    /// Tells when the followed participant has really set out or stopped, and not at every step.
    public void ObserveMovement(BroadcastView view)
    {
        if (camera.FocusHobrinId.Length == 0 || view.Hobrins.FirstOrDefault(each => each.HobrinId == camera.FocusHobrinId) is not { } followed)
        {
            ResetMovement();
            return;
        }
        // The first view of a newly followed participant only sets the starting point; nothing is
        // told yet.
        if (followed.HobrinId != movementHobrin)
        {
            (movementHobrin, movementState, reportedMovement) = (followed.HobrinId, Still, 0);
            (movementX, movementY, movementAt) = (followed.X, followed.Y, now);
            return;
        }
        double vx = followed.VelocityX, vy = followed.VelocityY;
        // Two thresholds keep the state from flickering. Someone standing must reach a speed of
        // 0.08 to count as moving, and someone moving must fall below 0.04 to count as still; at
        // 0.06 the state stays as it was.
        var still = vx * vx + vy * vy < (movementState == Still ? 0.0064 : 0.0016);
        // Eight sectors of 45 degrees, counted from +Y towards +X, each centred on its direction
        // by the added eighth of pi. Velocity (0, 1) gives 8.5, floor 8, modulo 0, so 1; (1, 0)
        // gives 10.5 and so 3. The full turn added keeps the value positive before the modulo.
        movementState = still ? Still : 1 + (int)Math.Floor((Math.Atan2(vx, vy) + 2 * Math.PI + Math.PI / 8) / (Math.PI / 4)) % 8;

        double dx = followed.X - movementX, dy = followed.Y - movementY;
        // After a report nothing more is told for eight seconds, not even a stop.
        if (reportedMovement != 0 && now - movementAt < MovementPauseMs) return;
        // Standing still is told only after a movement was reported. Moving is told only at half a
        // unit or more from the last reported place, or from the starting point (0.5 squared is
        // 0.25).
        if (still ? reportedMovement is 0 or Still : dx * dx + dy * dy < 0.25) return;
        Note("movement-seen", Ids.New(), followed.HobrinId, "", "", lastRooms.GetValueOrDefault(followed.HobrinId) ?? "", now, 2, followed.DisplayName, movementState);
        (movementX, movementY, movementAt, reportedMovement) = (followed.X, followed.Y, now, movementState);
    }

    public void ResetMovement() => (movementHobrin, movementState, reportedMovement) = ("", 0, 0);

    void ObservePublicState(BroadcastView view)
    {
        // Compares with the last view that said something new, not with the one just before.
        if (told is not null && SaysNothingNew(told, view)) return;
        told = view;
        // Rises here as well as in Note, so the change counts even if Note leaves the statement
        // out.
        semantic++;
        Note("public-state", Ids.New(), "", "", "", view.EmergencyRoomId, now, view.Terminal ? 0 : 2, view.Phase.ToString(), view.CrewTasksCompleted);
    }

    static bool SaysNothingNew(BroadcastView before, BroadcastView view)
    {
        // Once the match is over only the outcome matters; movement or bodies no longer make news.
        if (view.Terminal) return before.Terminal && TerminalSignature(before) == TerminalSignature(view);
        if (before.Phase != view.Phase || before.PhaseRevision != view.PhaseRevision || before.CrewTasksCompleted != view.CrewTasksCompleted
            || before.EmergencyActive != view.EmergencyActive || (before.Meeting?.Resolution ?? "") != (view.Meeting?.Resolution ?? "")
            || before.Hobrins.Count != view.Hobrins.Count || before.Bodies.Count != view.Bodies.Count) return false;
        // The counts are equal by now, so the index fits both lists. The same participants in
        // another order count as news; their positions are not compared.
        for (var i = 0; i < view.Hobrins.Count; i++)
            if (before.Hobrins[i].HobrinId != view.Hobrins[i].HobrinId) return false;
        for (var i = 0; i < view.Bodies.Count; i++)
            if (before.Bodies[i].BodyId != view.Bodies[i].BodyId) return false;
        return true;
    }

    public static string TerminalSignature(BroadcastView view)
    {
        var outcome = new BroadcastView { WinningSide = view.WinningSide, WinReason = view.WinReason };
        // Sorted, so the same outcome gives the same text whatever order the players arrive in.
        // The later keys settle ties between equal ids.
        outcome.FinalPlayers.Add(view.FinalPlayers.OrderBy(each => each.HobrinId, StringComparer.Ordinal).ThenBy(each => each.DisplayName, StringComparer.Ordinal)
            .ThenBy(each => each.Alignment).ThenBy(each => each.Life));
        return "GameOver:" + outcome.ToByteString().ToBase64();
    }
}
