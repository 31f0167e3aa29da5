/*
 * Tries VillageRooms with a clock that is only a number, handed in as the last argument, so that a
 * test can jump over a minute without waiting. Create gives a room with its key and a grant for
 * the first seat; Join and Resume give further tickets by the room's code. The room's server uses
 * the key to redeem tickets, to beat for the seats it holds and to acknowledge the expired ones.
 * Since time and seats carry over from call to call, the order of the calls within a test matters.
 */
namespace Pelmora.Local;

/// The rules of the village's rooms, at any time that the test wants.
public class VillageRoomsTests
{
    static readonly VillageRequest wish = new(3, 2, "Вечер", "Анна");
    /// <summary>
    /// Two rooms at most: the last test creates two, and the third is refused.
    /// </summary>
    readonly VillageRooms rooms = new(2);

    static string Refused(Action call) => Assert.Throws<Refusal>(call).Message;

    [Fact]
    public void TicketsOpenOnceAndForAMinute()
    {
        var (room, grant) = rooms.Create(wish, 1, 0);
        Assert.Equal((1, 64, 64, false), (grant.Peer, grant.Ticket.Length, grant.ResumeToken.Length, grant.Ready));
        // The ticket stands where the room's key belongs. The refusal must not use the ticket up,
        // as the next line still redeems it at second 59.
        Assert.Equal("Это не ваша деревня", Refused(() => rooms.Redeem(room.Code, grant.Ticket, new(Ticket: grant.Ticket), 1)));
        Assert.Equal(new(1, 1, "Анна"), rooms.Redeem(room.Code, room.Key, new(Ticket: grant.Ticket), 59));
        Assert.Equal("Билет недействителен", Refused(() => rooms.Redeem(room.Code, room.Key, new(Ticket: grant.Ticket), 59)));

        // A new ticket for a seat replaces the older one; seat and token stay.
        var (old, back) = (rooms.Resume(room.Code, new(3, ResumeToken: grant.ResumeToken), 60), rooms.Resume(room.Code, new(3, ResumeToken: grant.ResumeToken), 61));
        Assert.Equal((1, grant.ResumeToken), (back.Peer, back.ResumeToken));
        // At 62 this ticket is only two seconds old, so it is refused for having been replaced and
        // not for its age.
        Assert.Throws<Refusal>(() => rooms.Redeem(room.Code, room.Key, new(Ticket: old.Ticket), 62));
        // The beat names seat 1 so that it is still held at 121. The ticket from 61 is then
        // exactly 60 seconds old, which is already too late, while 59 was in time.
        rooms.Beat(room.Code, room.Key, new(Seats: [new(1, 1, "")]), 100);
        Assert.Throws<Refusal>(() => rooms.Redeem(room.Code, room.Key, new(Ticket: back.Ticket), 121));
    }

    [Fact]
    public void ExpiredSeatIsFreeOnceItsServerKnows()
    {
        var (room, _) = rooms.Create(wish, 1, 0);
        var second = rooms.Join(room.Code, wish, 0);
        // The creator and the second player fill the capacity of 2.
        Assert.Equal("В деревне нет мест", Refused(() => rooms.Join(room.Code, wish, 0)));
        rooms.Leave(room.Code, new(3, ResumeToken: second.ResumeToken), 1);
        // After leaving, the seat is closed to its old player and still not open to a new one; it
        // stays so until the server acknowledges it.
        Assert.Equal("Место уже занято", Refused(() => rooms.Resume(room.Code, new(3, ResumeToken: second.ResumeToken), 1)));
        Assert.Equal("В деревне нет мест", Refused(() => rooms.Join(room.Code, wish, 1)));

        // No beat brings it back, and it is told until it is understood.
        Assert.Equal([new(2, 1)], rooms.Beat(room.Code, room.Key, new(Seats: [new(2, 1, "")]), 2).Expired);
        // An acknowledgement counts only if both numbers fit: (2, 7) has the wrong second number
        // and 99 is no seat here, so (2, 1) is told again.
        Assert.Equal([new(2, 1)], rooms.Beat(room.Code, room.Key, new(Ack: [new(2, 7), new(99, 1)]), 3).Expired);
        Assert.Empty(rooms.Beat(room.Code, room.Key, new(Ack: [new(2, 1)]), 4).Expired);
        // The freed seat 2 is given out with second number 2, which tells its new holder from the
        // old (2, 1). A blank player name is replaced.
        var next = rooms.Join(room.Code, wish with { PlayerName = " " }, 5);
        Assert.Equal(new(2, 2, "Путник"), rooms.Redeem(room.Code, room.Key, new(Ticket: next.Ticket), 6));
    }

    [Fact]
    public void RoomLivesAsLongAsSomebodyMayComeBack()
    {
        var (room, _) = rooms.Create(wish, 1, 0);
        rooms.Beat(room.Code, room.Key, new(Started: true, Seats: [new(1, 1, "")]), 50);
        Assert.Equal("Дозор уже идёт", Refused(() => rooms.Join(room.Code, wish, 51)));
        // The last beat was at 50: seven seconds later the room is ready, nine seconds later it is
        // not.
        Assert.Equal((true, true), (rooms.Get(room.Code, 57).Ready, rooms.Get(room.Code, 57).Started));
        Assert.False(rooms.Get(room.Code, 59).Ready);
        // The room counts as left 60 seconds after the beat at 50, so at 110 and not yet at 109.
        // IsLeft only answers; Forget removes the room.
        Assert.False(rooms.IsLeft(room, 109));
        Assert.True(rooms.IsLeft(room, 110));
        rooms.Forget(room);
        Assert.Equal("Такой комнаты нет", Refused(() => rooms.Get(room.Code, 111)));
    }

    [Fact]
    public void WishesAreCheckedAndNamesCut()
    {
        Assert.Equal("Обновите версию игры", Refused(() => rooms.Create(wish with { Protocol = 2 }, 1, 0)));
        foreach (var bad in new[] { wish with { Capacity = 1 }, wish with { Capacity = 9 }, wish with { Name = " \n" } })
            Assert.Equal("Неверные данные комнаты", Refused(() => rooms.Create(bad, 1, 0)));
        // The emoji takes two UTF-16 units, so the player's name has 19. Only the 17 letters may
        // remain: half an emoji would be broken text. The room's name goes from 40 to 32, and its
        // code is also found in lower case.
        var (room, grant) = rooms.Create(wish with { Name = new('в', 40), PlayerName = new string('a', 17) + "😀" }, 1, 0);
        Assert.Equal(32, rooms.Get(room.Code.ToLowerInvariant(), 0).Name.Length);
        Assert.Equal(new('a', 17), rooms.Redeem(room.Code, room.Key, new(Ticket: grant.Ticket), 0).Name);
        // This is the second room, as the refused wishes above took no place.
        rooms.Create(wish, 1, 0);
        Assert.Equal("Все деревни заняты", Refused(() => rooms.Create(wish, 1, 0)));
    }
}
