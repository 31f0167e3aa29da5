/*
 * Starts a spectator client once per row, with at most one flaw in what it is launched with, and
 * checks whether it connects, what it logs and what the lobby says. Each row builds an identity,
 * has Spectators sign it into an admission, spoils one part and hands the result over as
 * environment variables. The client gets one second of station time before its session, log and
 * lobby status are read.
 */
using Hobrin;
using Pelmora.Engine;
using Pelmora.Match;

namespace Pelmora.Game;

/// Who may become a spectator's program, and who stays in the lobby.
public class ObserverAdmissionTests
{
    const string Refusal = "HOBRIN_BROADCAST admission_or_local_bridge_unavailable";

    [Theory]
    [InlineData("K7Q2MD", "", true, false)]
    [InlineData("AAAAAA", "", false, true)]
    [InlineData(null, "observer", false, true)]
    [InlineData(null, "parts", false, true)]
    [InlineData(null, "long", false, true)]
    [InlineData(null, "token", false, true)]
    [InlineData(null, "text", false, true)]
    [InlineData(null, "port", false, false)]
    [InlineData(null, "identity", false, false)]
    [InlineData(null, "version", false, false)]
    [InlineData(null, "room", false, false)]
    public void OnlyASoundAdmissionConnects(string? room, string fault, bool connects, bool told)
    {
        using var station = new Station(MatchSession.Social, 6);
        var identity = station.Identity('b');
        // Changed before signing, so the ticket is properly signed for a version that doesn't fit.
        // The faults in the switch come after signing, so no signature covers them.
        if (fault == "version") identity.gameVersion = "0.9.0";
        var admission = Spectators.Admission(identity);
        switch (fault)
        {
            case "observer": admission.joinTicket = admission.joinTicket[ObserverTicketCodec.WirePrefix.Length..]; break;
            case "parts": admission.joinTicket += ".more"; break;
            // Pads the ticket to 1037 characters in all, whatever its length was.
            case "long": admission.joinTicket += new string('A', 1037 - admission.joinTicket.Length); break;
            case "port": admission.port = 1023; break;
            case "identity": admission.observerId = new('c', 32); break;
            case "room": admission.roomCode = "k7q2md"; break;
        }
        Dictionary<string, string> variables = new()
        {
            ["HOBRIN_BRIDGE_TOKEN"] = new('t', fault == "token" ? 31 : 32), ["HOBRIN_OBSERVER_TICKET"] = "other",
            ["HOBRIN_OBSERVER_ADMISSION"] = fault == "text" ? "{" : Json.Write(admission),
        };
        var watcher = station.Client(variables, ["--batch", "--no-graphics", "--broadcast-observer", .. room is null ? [] : new[] { "--auto-room", room }]);
        station.Seconds(1);
        // The port, identity, version and room faults keep the client out without this log line,
        // so for them both values are false.
        Assert.Equal((connects, told), (watcher.Session.IsConnected, watcher.Log.Contains(Refusal)));
        Assert.Equal(!connects, watcher.App.Scenes.First<LobbyMenuView>()!.Status.StartsWith("This match can't be watched.", StringComparison.Ordinal));
        // Refused or not, the client has taken the ticket and the admission out of the dictionary
        // and left the bridge token.
        Assert.Equal(["HOBRIN_BRIDGE_TOKEN"], variables.Keys);
    }
}
