/*
 * Checks how a social match treats a player whose connection breaks, from the kept character
 * through the resume to its expiry, and how leaving, quitting and observing differ from that.
 * SocialMatch builds a station whose web stub answers resume requests through Exchange. Player
 * connects a client and gives it leave to move, and Drop cuts it off from the server's side.
 * Player has to come before Drop, because a resume needs the private credential that Player waits
 * for. Tests replace Web.Answer midway to let the service refuse, fail or revoke.
 */
using System.Text.Json;
using Hobrin;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

public class ResumeTests
{
    /// <summary>
    /// Movement is allowed whoever asks, so a character that stands still does so for another
    /// reason than the rules. GameOver alone can be changed, which lets a test decide the match
    /// while it runs.
    /// </summary>
    sealed class Rules : ISocialRules
    {
        public bool GameOver { get; set; }
        public bool CanMove(string hobrin) => true;
        public bool Solid(string hobrin) => true;
    }

    static Station SocialMatch()
    {
        var station = new Station(MatchSession.Social, 4);
        station.Server.Session.SocialRules = new Rules();
        // Paths that don't end in /resume get an empty 200, so other calls to the service succeed
        // without a body. The resume answer is worked out from the request itself, which makes a
        // wrong credential fail in Exchange.
        station.Web.Answer = request => request.Path.EndsWith("/resume") ? (200, Json.Write(Exchange(station, request.Body))) : (200, "");
        return station;
    }

    /// What the lobby service makes of a credential.
    static JoinInfo Exchange(Station station, string body)
    {
        var credential = JsonDocument.Parse(body).RootElement.GetProperty("resumeCredential").GetString();
        // A credential that doesn't verify under the station's secret fails the test here, before
        // an admission is made from it.
        Assert.True(ResumeCredentialCodec.TryVerify(credential, Station.Secret, out var payload));
        var kept = TicketClaims.Read<ResumeCredentialClaims>(payload)!;
        // Fresh claims are made for the kept name, then the identity, generation and credential id
        // are carried over and marked as a resume. Without that the server would be given a
        // newcomer instead of the player it kept.
        var claims = station.Claims(kept.playerName);
        (claims.hobrinId, claims.resume, claims.resumeGeneration, claims.resumeCredentialId) = (kept.hobrinId, true, kept.generation, kept.credentialId);
        return Station.Admission(claims, MatchSession.Social);
    }

    /// <summary>
    /// Waits for the resume credential before returning, as a connection dropped earlier would have
    /// nothing to come back with.
    /// </summary>
    static Side Player(Station station)
    {
        var client = station.Client();
        client.App.Do(() => client.Session.Connect(station.Admission()));
        station.Until(() => client.Session.HasPrivateResumeCredential);
        LetMove(station, client);
        return client;
    }

    /// What the rules would tell a player who may walk.
    static void LetMove(Station station, Side client) => station.Server.App.Do(() =>
    {
        // Works on the character's own channel on the server, so the character must have been
        // spawned for this client already.
        var channel = station.Server.Character(client.Network.LocalClientId)!.SceneObject.Get<NetworkSocialMatch>()!;
        channel.Deliver(new SocialMatchStateObservation { MatchId = Station.MatchId });
        // Generation 1 belongs to a first connection; a resumed one has generation 2, so this
        // observation suits a player that has not resumed yet.
        channel.Deliver(new SocialOwnStateObservation { MatchId = Station.MatchId, HobrinId = channel.Self, ConnectionGeneration = 1, CanMove = true });
        channel.Deliver(new SocialVisibleWorldObservation { MatchId = Station.MatchId, RecipientHobrinId = channel.Self, ServerRevision = 1 });
    });

    /// <summary>
    /// The server ends the connection, so the client sees a loss and not a departure of its own.
    /// Waiting for the message makes sure that the client has noticed before a test goes on.
    /// </summary>
    static void Drop(Station station, Side client)
    {
        station.Server.App.Do(() => station.Server.Network.Disconnect(client.Network.LocalClientId));
        station.Until(() => client.Heard.Contains("Connection was lost. You can reconnect from the lobby."));
    }

    [Fact]
    public void DroppedPlayerGoesOnWhereItStood()
    {
        using var station = SocialMatch();
        var client = Player(station);
        var steering = new Steering { Value = new(1, 0) };
        // The input keeps pushing to the right and is never released, so the drop happens in the
        // middle of a walk.
        client.Own!.SetLocalInputSource(steering);
        station.Seconds(1);
        Drop(station, client);

        var kept = Assert.Single(station.Server.Session.RetainedSocialPlayers);
        var place = kept.SceneObject.Position;
        // The last input must not go on driving the kept character: its velocity is zero at once,
        // and five seconds later it is still at the same place.
        Assert.Equal(default, kept.Velocity);
        station.Seconds(5);
        Assert.Equal(place, kept.SceneObject.Position);

        Assert.True(client.Session.CanResume);
        client.App.Do(client.Session.ResumeConnection);
        Assert.True(client.Session.IsResuming);
        // A character of its own is the sign that the resume is complete; only then may IsResuming
        // be false.
        station.Until(() => client.Own is not null);
        Assert.False(client.Session.IsResuming);
        // The resumed connection has client id 2, yet its character stands where the one of the
        // first connection stopped. A single spawned object shows that no second character was put
        // beside the kept one.
        Assert.Equal(place, station.Server.Character(2)!.SceneObject.Position);
        Assert.Single(station.Server.Network.Spawned);
        // A player that isn't approved gives 0 here, so the comparison with 2 fails instead of
        // reading claims that aren't there.
        Assert.Equal(2ul, station.Server.Session.TryGetApprovedPlayer(2, out var claims) ? claims.connectionGeneration : 0);
    }

    [Fact]
    public void CharacterGoesWhenNobodyComesBack()
    {
        using var station = SocialMatch();
        var client = Player(station);
        Drop(station, client);
        // The wait ends between 29 and 31 seconds after Drop returns: at 29 the character and the
        // offer to resume both remain, and two seconds later both are gone.
        station.Seconds(29);
        Assert.Single(station.Server.Network.Spawned);
        Assert.True(client.Session.CanResume);
        station.Seconds(2);
        Assert.Empty(station.Server.Network.Spawned);
        Assert.False(client.Session.CanResume);
        Assert.Empty(station.Server.Session.RetainedSocialPlayers);
    }

    [Fact]
    public void WhoLeavesByHimselfDoesNotComeBack()
    {
        using var station = SocialMatch();
        var client = Player(station);
        client.App.Do(client.Session.Disconnect);
        station.Until(() => client.Heard.Contains("Disconnected from the room."));
        Assert.False(client.Session.CanResume);
        // A dropped player's character would still be there after 29 seconds, so the small limit
        // shows that a deliberate departure removes it without that wait.
        station.Until(() => station.Server.Network.Spawned.Count == 0, 1);
    }

    [Fact]
    public void NobodyWaitsForWhoeverClosesTheProgram()
    {
        using var station = SocialMatch();
        var client = Player(station);
        // Session.Disconnect isn't called by the test, so quitting the program has to be enough
        // for the server to let the character go.
        client.App.Quit();
        client.App.Dispose();
        station.Until(() => station.Server.Network.Spawned.Count == 0, 1);
    }

    [Theory]
    [InlineData(503, "", "Server is unavailable. Check your connection and try again.")]
    [InlineData(409, """{"error":{"code":"resume_busy","message":"A little patience, please."}}""", "A little patience, please.")]
    [InlineData(200, """{"port":7777}""", "Could not resume this match.")]
    [InlineData(200, "<html>", "The server returned an invalid response.")]
    [InlineData(200, """{"lobbyId":"MATCH","roomCode":"K7Q2MD","host":"127.0.0.1","port":7777,"gameMode":"SocialDeduction","joinTicket":"worn"}""", "Invalid or expired join ticket.")]
    public void FailedResumeLeavesTheLobbyFree(int status, string body, string told)
    {
        using var station = SocialMatch();
        var client = Player(station);
        // The offset is set before the drop, so CanResume has to survive both the failed answer
        // and a client clock that runs ahead.
        client.Machine.Ahead = 3_600_000;
        Drop(station, client);
        // Only the last case contains MATCH. Its lobby id becomes the real one, so that the worn
        // ticket is what makes the resume fail.
        station.Web.Answer = request => request.Path.EndsWith("/resume") ? (status, body.Replace("MATCH", Station.MatchId)) : (200, "");
        client.App.Do(client.Session.ResumeConnection);
        // Two messages are there already, the loss among them, so the third is the outcome of the
        // resume. A failure must leave the player free to try again.
        station.Until(() => client.Heard.Count == 3);
        Assert.Equal(told, client.Heard[2]);
        Assert.False(client.Session.IsResuming);
        Assert.True(client.Session.CanResume);
    }

    [Fact]
    public void ForgottenResumeEndsWithoutAWord()
    {
        using var station = SocialMatch();
        var client = Player(station);
        Drop(station, client);
        client.App.Do(client.Session.ResumeConnection);
        // The resume is given up while it is under way. The test then makes sure that the request
        // did go out and leaves three more seconds for its answer, which must neither connect the
        // client nor add a message.
        client.App.Do(client.Session.Disconnect);
        station.Seconds(1);
        station.Until(() => station.Web.To("/resume").Any());
        station.Seconds(3);
        Assert.Equal("Disconnected from the room.", client.Heard[^1]);
        Assert.False(client.Session.IsResuming || client.Network.IsListening);
    }

    [Fact]
    public void NobodyIsLedBackToAMatchThatHasEnded()
    {
        using var station = SocialMatch();
        var client = Player(station);
        // From here on every request fails, so the server ends the match itself. The client was
        // not dropped from a running match and must not be offered a way back.
        station.Web.Answer = _ => (503, "");
        station.Until(() => client.Heard.Contains("The match has ended: the lobby service no longer answers."));
        Assert.False(client.Session.CanResume);
    }

    [Fact]
    public void DecidedMatchEndsWithItsLastPlayer()
    {
        using var station = SocialMatch();
        var client = Player(station);
        ((Rules)station.Server.Session.SocialRules!).GameOver = true;
        // A decided match goes on while somebody is still in it; the server quits, with exit code
        // 0, only after the last player has left.
        station.Seconds(5);
        Assert.False(station.Server.App.Quitting);
        client.App.Do(client.Session.Disconnect);
        station.Until(() => station.Server.App.Quitting, 10);
        Assert.Equal(0, station.Server.App.ExitCode);
    }

    [Fact]
    public void SpectatorWatchesUntilItsSessionIsRevoked()
    {
        using var station = SocialMatch();
        var identity = new ObserverTicketClaims
        {
            audience = ObserverTicketCodec.Audience, lobbyId = Station.MatchId, broadcastSessionId = new('b', 32), observerId = new('c', 32),
            gameVersion = Station.Version, protocolVersion = Station.Protocol, expiresAt = station.Time.UtcMs / 1000 + 60, nonce = new('d', 32), connectionGeneration = 1,
        };
        var admission = station.Admission();
        // An ordinary admission supplies the rest, and only its ticket is exchanged for one signed
        // for an observer.
        admission.joinTicket = ObserverTicketCodec.Sign(TicketClaims.Write(identity), Station.Secret);
        var watcher = station.Client();
        watcher.App.Do(() => watcher.Session.ConnectObserver(admission, identity));
        station.Until(() => watcher.Heard.Contains("connected"));
        Assert.Contains("HOBRIN_OBSERVER_CONNECTED", station.Server.Log);
        Assert.Null(watcher.Own);
        Assert.True(station.Server.Session.IsObserver(1));

        // The server has to report the observer with all three values before the revocation is
        // sent, so that it revokes a session the service has heard of.
        station.Until(() => station.Web.To("/heartbeat").Any(request => request.Body.Contains($$"""{"broadcastSessionId":"{{identity.broadcastSessionId}}","observerId":"{{identity.observerId}}","connectionGeneration":1}""")));
        // The revocation names the broadcast session, not the observer, and reaches the server as
        // the answer to its next request.
        station.Web.Answer = _ => (200, $$"""{"revokedObserverSessions":["{{identity.broadcastSessionId}}"]}""");
        station.Until(() => watcher.Heard.Contains("Observer session ended."));
        Assert.Contains("HOBRIN_OBSERVER_DISCONNECTED", station.Server.Log);
        // An observer must leave no trace as a player in the log, neither on arrival nor on
        // departure.
        Assert.DoesNotContain("HOBRIN_PLAYER", station.Server.Log);
    }
}
