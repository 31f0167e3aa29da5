namespace Pelmora.Local;

/// All villages of this machine and what their players may ask. Requests come from many threads; every call leaves the
/// rooms whole.
sealed class VillageRooms(int most)
{
    const int LongestRoomName = 32, LongestPlayerName = 18;

    readonly Lock gate = new();
    readonly Dictionary<string, VillageRoom> rooms = new(StringComparer.OrdinalIgnoreCase);

    public VillageRoomList List(double now)
    {
        lock (gate) return new([.. rooms.Values.OrderByDescending(room => room.Opened).Select(room => room.Info(now))]);
    }

    public VillageRoomInfo Get(string code, double now)
    {
        lock (gate) return Find(code).Info(now);
    }

    /// Opens a room whose server will listen at `port`; its creator has the first seat.
    public (VillageRoom Room, VillageGrant Grant) Create(VillageRequest wish, int port, double now)
    {
        Check(wish);
        var name = Cut(wish.Name, LongestRoomName);
        if (name.Length == 0 || wish.Capacity is < 2 or > 8) throw new Refusal(400, "", "Неверные данные комнаты");
        lock (gate)
        {
            if (rooms.Count >= most) throw new Refusal(503, "", "Все деревни заняты");
            var room = new VillageRoom(RoomCodes.New(rooms.ContainsKey), name, wish.Capacity, port, now);
            rooms.Add(room.Code, room);
            return (room, room.Join(PlayerName(wish), now));
        }
    }

    public VillageGrant Join(string code, VillageRequest wish, double now)
    {
        Check(wish);
        lock (gate) return Find(code).Join(PlayerName(wish), now);
    }

    public VillageGrant Resume(string code, VillageRequest wish, double now)
    {
        Check(wish);
        lock (gate) return Find(code).Resume(wish.ResumeToken, now);
    }

    public void Leave(string code, VillageRequest wish, double now)
    {
        lock (gate) Find(code).Leave(wish.ResumeToken, now);
    }

    public VillageMember Redeem(string code, string? key, VillageRequest wish, double now)
    {
        lock (gate) return Serving(code, key).Redeem(wish.Ticket, now);
    }

    public VillageBeatResult Beat(string code, string? key, VillageBeat beat, double now)
    {
        lock (gate) return Serving(code, key).Beat(beat, now);
    }

    /// Nobody sits there any more, and nobody may come back.
    public bool IsLeft(VillageRoom room, double now)
    {
        lock (gate) return !room.HasLife(now);
    }

    /// In any of them.
    public bool ArePlayed(double now)
    {
        lock (gate) return rooms.Values.Any(room => room.HasLife(now));
    }

    public void Forget(VillageRoom room)
    {
        lock (gate) rooms.Remove(room.Code);
    }

    VillageRoom Find(string code) => rooms.GetValueOrDefault(code) ?? throw new Refusal(404, "", "Такой комнаты нет");

    /// The room of the server that reports, and nobody else's.
    VillageRoom Serving(string code, string? key) => Find(code) is var room && room.IsKey(key) ? room : throw new Refusal(403, "", "Это не ваша деревня");

    static void Check(VillageRequest wish)
    {
        if (wish.Protocol != VillageRoom.Protocol) throw new Refusal(400, "", "Обновите версию игры");
    }

    static string PlayerName(VillageRequest wish) => Cut(wish.PlayerName, LongestPlayerName) is { Length: > 0 } name ? name : "Путник";

    /// Never through the middle of a character.
    static string Cut(string text, int most)
    {
        text = string.Concat(text.Where(letter => !char.IsControl(letter))).Trim();
        if (text.Length <= most) return text;
        return text[..(char.IsHighSurrogate(text[most - 1]) ? most - 1 : most)].TrimEnd();
    }
}
