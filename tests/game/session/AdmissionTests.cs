/*
 * Tests whom a match server lets in and which place he gets. Refused sends a new client to a
 * running Station and compares what the client hears with the reason in the server's log, because
 * several reasons share one text for the client. The other tests join players and compare join
 * order, spawned characters and spawn positions.
 */
using Hobrin;
using Pelmora.Match;

namespace Pelmora.Game;

public class AdmissionTests
{
    const string Invalid = "Invalid or expired join ticket.";

    /// What a refused client is told, and the reason that the server logs.
    static void Refused(Station station, JoinInfo admission, string told, string logged)
    {
        var client = station.Client();
        client.App.Do(() => client.Session.Connect(admission));
        station.Until(() => client.Heard.Count > 0);
        // Compares the whole list, so a refused client must hear this one message and no
        // "connected" before it.
        Assert.Equal([told], client.Heard);
        // The text after the reason closes it off, so a longer reason that begins alike does not
        // pass.
        Assert.Contains($"reason={logged} approved=", station.Server.Log);
        Assert.False(client.Session.IsReturningToLobby || client.Network.IsListening);
    }

    [Theory]
    [InlineData("ticket-invalid", "")]
    [InlineData("ticket-payload-invalid", "[]")]
    [InlineData("ticket-claims-invalid", "{}")]
    public void TellsBadTicketsApartOnlyInItsLog(string reason, string payload)
    {
        using var station = new Station();
        var admission = station.Admission();
        // The payloads "[]" and "{}" are signed with the station's own secret, so their signature
        // holds and the refusal has to come from their content.
        admission.joinTicket = payload.Length == 0 ? "x.y" : JoinTicketCodec.Sign(payload, Station.Secret);
        Refused(station, admission, Invalid, reason);
    }

    [Fact]
    public void TicketOpensTheDoorOnce()
    {
        using var station = new Station();
        var admission = station.Admission();
        var first = station.Client();
        first.App.Do(() => first.Session.Connect(admission));
        station.Until(() => first.Own is not null);
        Assert.Equal(["connected"], first.Heard);
        Refused(station, admission, "Join ticket has already been used.", "ticket-replayed");
        // The same used ticket now fails for its claims, which shows that its age is checked
        // before its reuse.
        station.Seconds(61);
        Refused(station, admission, Invalid, "ticket-claims-invalid");
    }

    [Fact]
    public void LowestFreePlaceIsGivenFirst()
    {
        using var station = new Station(players: 2);
        var first = station.Joined("Ada");
        station.Joined("Ines");
        Refused(station, station.Admission(), "The room is full.", "room-full");
        first.App.Do(first.Session.Disconnect);
        station.Until(() => first.Heard.Contains("Disconnected from the room."));
        // The client may hear of its own leaving before the server has counted it out, and Mori
        // would then find the room full.
        station.Until(() => station.Server.Network.ConnectedClientIds.Count == 1);
        station.Joined("Mori");
        // Ada was client 1, Ines 2, the refused one 3 and Mori 4. Mori takes Ada's order 0, Ines
        // keeps 1, and the departed client 1 has int.MaxValue.
        Assert.Equal((0, 1, int.MaxValue), (station.Server.Session.ApprovedJoinOrder(4), station.Server.Session.ApprovedJoinOrder(2), station.Server.Session.ApprovedJoinOrder(1)));
        var newcomer = station.Server.Character(4)!;
        Assert.Equal(("Mori", MatchSession.SpawnPosition(0)), (newcomer.PlayerName, newcomer.SceneObject.Position));
    }

    [Fact]
    public void EverybodyKnowsEverybody()
    {
        using var station = new Station();
        var ada = station.Joined("Ada");
        var ines = station.Joined("Ines");
        station.Seconds(0.5);
        foreach (var side in new[] { ada, ines })
        {
            // The order counts as well: both programs list Ada first.
            Assert.Equal(["Ada", "Ines"], side.Network.Spawned.Select(each => each.SceneObject.Get<NetworkCharacter>()!.PlayerName));
            Assert.Equal([$"{1001:x32}", $"{1002:x32}"], side.Network.Spawned.Select(each => each.SceneObject.Get<HobrinCharacter>()!.HobrinId));
            Assert.Equal([0, 1], side.Network.Spawned.Select(each => each.SceneObject.Get<NetworkCharacter>()!.CosmeticIndex));
        }
        // Ada's program holds two characters, but only hers may listen to input, or her keys would
        // move Ines too.
        Assert.Equal(1, ada.App.Scenes.All<PlayerInputSource>().Count(each => each.Enabled));
    }

    [Fact]
    public void PlacesStandFreeAndApart()
    {
        var places = Enumerable.Range(0, 16).Select(MatchSession.SpawnPosition).ToArray();
        Assert.Equal(16, places.Distinct().Count());
        // Sixteen places exist, so index 16 wraps round to place 0.
        Assert.Equal((new(-0.25f, -2.5f, 0), new(1.8f, 0.8f, 0), places[0]), (places[5], places[15], MatchSession.SpawnPosition(16)));
    }
}
