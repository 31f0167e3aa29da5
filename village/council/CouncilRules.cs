namespace Pelmora.Village;

/// Names, lines, stones and their count: the rules of a council that need no village.
public static class CouncilRules
{
    public const int Uncast = -2, Abstain = -1;
    const int LongestLine = 90;

    /// The name of the n-th person of a trade, counted from 0; fallen ones use up theirs.
    public static string NameOf(int trade, int n) =>
        n < CouncilNames[trade].Length ? CouncilNames[trade][n] : $"{TradeNames[trade]} {n + 1}";

    /// A player keeps his name, unless it is that of a villager or of another player.
    public static string PlayerName(string name, int peer, IEnumerable<string> others)
    {
        bool Same(string other) => string.Equals(name, other, StringComparison.OrdinalIgnoreCase);
        return CouncilNames.Any(names => names.Any(Same)) || others.Any(Same) ? $"{name} · {peer}" : name;
    }

    public static string CouncilAccusationText(CouncilSeat seat) => "Под подозрением — " + seat.name;

    /// What may be said of a typed line; empty when nothing is left of it.
    public static string Clean(string text)
    {
        var line = new System.Text.StringBuilder();
        foreach (var letter in text.AsSpan().Trim())
        {
            if (line.Length == LongestLine) break;
            if (!char.IsControl(letter) && letter is not ('<' or '>')) line.Append(letter);
        }
        // Half of a letter in two parts is none.
        if (line.Length > 0 && char.IsHighSurrogate(line[^1])) line.Length--;
        return line.ToString().Trim();
    }

    /// Whom a typed line accuses: the last seat whose accusation it is, -1 for nobody.
    public static int AccusedBy(string line, IReadOnlyList<CouncilSeat> seats, CouncilSeat speaker)
    {
        for (var i = seats.Count - 1; i >= 0; i--)
            if (seats[i] != speaker && string.Equals(line, CouncilAccusationText(seats[i]), StringComparison.OrdinalIgnoreCase)) return i;
        return -1;
    }

    /// What a villager says: what he has seen; the monster rather asks questions; everybody else tells of his day.
    public static string LineOf(CouncilSeat seat, IReadOnlyList<CouncilSeat> seats, Witness? memory, bool monster, Random random, bool vampireNight = false)
    {
        if (memory is { } seen)
        {
            var saw = Words.Of(seat.trade, "видел");
            if (seen.sight == CouncilSight.UnknownWolf)
                return seat.ownName ? $"В темноте мелькнула {(vampireNight ? "тень" : "шерсть")}. Лица не разглядеть." : $"Я {saw} {(vampireNight ? "тень" : "шерсть")} в темноте. Лица не {Words.Of(seat.trade, "разглядел")}.";
            var suspect = IndexOf(seats, seen.suspect);
            if (suspect >= 0 && seats[suspect] != seat)
            {
                seat.accusation = suspect;
                return seats[suspect].name + seen.sight switch
                {
                    // Here speaks the seat of a player who has left: its words fit every name.
                    CouncilSight.Change when seat.ownName => " — клыки проступили у меня на глазах!",
                    CouncilSight.Attack when seat.ownName => " — вот кто был у места нападения!",
                    _ when seat.ownName => " — руна в руках у алтаря, у меня на глазах.",
                    CouncilSight.Change => $" — я {saw}, как проступили клыки!",
                    CouncilSight.Attack => $" — я {Words.Of(seat.trade, "узнал")} этого {(vampireNight ? "вампира" : "волка")} у места нападения.",
                    _ => $" — я {saw} руну в руках у алтаря.",
                };
            }
        }
        if (!monster || seats.Count < 2 || random.Next(3) == 0) return CouncilAlibis[seat.trade];
        var other = random.Next(seats.Count - 1);
        if (other >= seat.number - 1) other++;
        seat.accusation = other;
        return seats[other].ownName ? $"{seats[other].name}, а где вы были перед звоном?" : $"А где {Words.Of(seats[other].trade, "был")} {seats[other].name} перед звоном?";
    }

    /// The stone of somebody who plays himself: for whom he accused, else for whom most others accuse.
    public static int ChooseBallot(CouncilSeat voter, IReadOnlyList<CouncilSeat> seats, Random random)
    {
        if (voter.accusation >= 0) return voter.accusation;
        var (pick, best, equals) = (Abstain, 0, 0);
        for (var i = 0; i < seats.Count; i++)
        {
            if (seats[i] == voter) continue;
            var count = 0;
            foreach (var seat in seats)
                if (seat.accusation == i) count++;
            if (count == 0 || count < best) continue;
            equals = count > best ? 1 : equals + 1;
            best = count;
            if (random.Next(equals) == 0) pick = i;
        }
        return best == 1 && random.Next(2) != 0 ? Abstain : pick;
    }

    public static bool AllCouncilVotesCast(IReadOnlyList<CouncilSeat> seats)
    {
        foreach (var seat in seats)
            if (seat.ballot == Uncast) return false;
        return true;
    }

    /// Counts the stones; who has cast none keeps everybody. Nobody goes unless he has more stones than there are white ones.
    public static CouncilSeat? CountCouncilBallots(IReadOnlyList<CouncilSeat> seats, Random random, out bool tie)
    {
        foreach (var seat in seats) seat.votes = 0;
        var white = 0;
        foreach (var seat in seats)
        {
            if (seat.ballot == Uncast) seat.ballot = Abstain;
            if (seat.ballot == Abstain) white++;
            else seats[seat.ballot].votes++;
        }
        var most = white + 1;
        foreach (var seat in seats) most = Math.Max(most, seat.votes);
        var leaders = seats.Where(seat => seat.votes == most).ToList();
        tie = leaders.Count > 1;
        return leaders.Count == 0 ? null : leaders[random.Next(leaders.Count)];
    }

    static int IndexOf(IReadOnlyList<CouncilSeat> seats, Resident? person)
    {
        for (var i = 0; i < seats.Count; i++)
            if (seats[i].person == person) return i;
        return -1;
    }
}
