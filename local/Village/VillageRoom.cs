using System.Security.Cryptography;
using System.Text;

namespace Pelmora.Local;

/// One village and its seats. All times are seconds of any clock that only goes forward.
sealed class VillageRoom(string code, string name, int capacity, int port, double now)
{
    public const int Protocol = 3;
    const double SeatLives = 60, TicketLives = 60, ReadyLives = 8;

    readonly Seat[] seats = [.. Enumerable.Range(1, capacity).Select(peer => new Seat(peer))];
    double lastBeat = double.NegativeInfinity;
    bool started;

    public string Code => code;
    public int Port => port;
    public double Opened => now;

    /// Only the room's own server knows it.
    public string Key { get; } = Secret();

    public VillageRoomInfo Info(double now)
    {
        Lapse(now);
        return new(code, name, seats.Count(seat => seat.State != SeatState.Free), capacity, IsReady(now), started);
    }

    /// Somebody sits here or may still come back.
    public bool HasLife(double now)
    {
        Lapse(now);
        return Array.Exists(seats, seat => seat.State == SeatState.Taken);
    }

    public VillageGrant Join(string player, double now)
    {
        Lapse(now);
        if (started) throw new Refusal(409, "", "Дозор уже идёт");
        var seat = Array.Find(seats, seat => seat.State == SeatState.Free) ?? throw new Refusal(409, "", "В деревне нет мест");
        (seat.State, seat.Name, seat.ResumeToken) = (SeatState.Taken, player, Secret());
        seat.Generation++;
        return Grant(seat, now);
    }

    /// The same seat and the same token, with a new ticket.
    public VillageGrant Resume(string token, double now)
    {
        Lapse(now);
        return Grant(Holder(token), now);
    }

    public void Leave(string token, double now)
    {
        Lapse(now);
        Holder(token).State = SeatState.Expired;
    }

    /// Each ticket opens the door once.
    public VillageMember Redeem(string ticket, double now)
    {
        Lapse(now);
        var seat = Array.Find(seats, seat => seat.State == SeatState.Taken && seat.Ticket is not null && now - seat.TicketAt < TicketLives && Same(seat.Ticket, ticket))
            ?? throw new Refusal(404, "", "Билет недействителен");
        seat.Ticket = null;
        seat.Alive = now;
        return new(seat.Peer, seat.Generation, seat.Name);
    }

    /// First what the server has understood, then who is there, then the answer.
    public VillageBeatResult Beat(VillageBeat beat, double now)
    {
        foreach (var told in beat.Ack ?? [])
            if (Find(told.Peer, told.Generation) is { State: SeatState.Expired } seat) seat.State = SeatState.Free;
        Lapse(now);
        foreach (var there in beat.Seats ?? [])
            if (Find(there.Peer, there.Generation) is { State: SeatState.Taken } seat) seat.Alive = now;
        (lastBeat, started) = (now, beat.Started);
        return new([.. seats.Where(seat => seat.State == SeatState.Expired).Select(seat => new VillageReceipt(seat.Peer, seat.Generation))]);
    }

    public bool IsKey(string? key) => Same(Key, key ?? "");

    public override string ToString() => $"Village {code}";

    bool IsReady(double now) => now - lastBeat < ReadyLives;

    VillageGrant Grant(Seat seat, double now)
    {
        seat.Alive = seat.TicketAt = now;
        seat.Ticket = Secret();
        return new(code, "127.0.0.1", seat.Ticket, seat.ResumeToken, "", seat.Peer, port, Protocol, IsReady(now), Secure: false);
    }

    Seat Holder(string token) => Array.Find(seats, seat => seat.State == SeatState.Taken && Same(seat.ResumeToken, token)) ?? throw new Refusal(404, "", "Место уже занято");

    Seat? Find(int peer, int generation) => peer >= 1 && peer <= seats.Length && seats[peer - 1].Generation == generation ? seats[peer - 1] : null;

    void Lapse(double now)
    {
        foreach (var seat in seats)
            if (seat.State == SeatState.Taken && now - seat.Alive >= SeatLives) seat.State = SeatState.Expired;
    }

    /// 64 hexadecimal characters that nobody can guess.
    static string Secret() => RandomNumberGenerator.GetHexString(64, lowercase: true);

    static bool Same(string secret, string told) => CryptographicOperations.FixedTimeEquals(Encoding.UTF8.GetBytes(secret), Encoding.UTF8.GetBytes(told));

    /// An expired seat stays taken until the room server has heard of it: its next holder must find an empty body.
    enum SeatState { Free, Taken, Expired }

    sealed class Seat(int peer)
    {
        public int Peer => peer;
        public SeatState State;
        public int Generation;
        public string Name = "", ResumeToken = "";
        public string? Ticket;
        public double TicketAt, Alive;
    }
}
