/*
 * Checks the lobby's HTTP interface: opening, listing, joining and resuming rooms, and the reports
 * of their match servers. Each test starts its own Platform, asks it as a game would, and lets the
 * FakeServer behind the room report what the test needs. A room's status and number of players
 * follow those reports, so a test sends a heartbeat first and then looks at the room. Tickets are
 * opened with the secret that the service gave to that very server.
 */
using System.Text.Json;
using Hobrin;

namespace Pelmora.Local;

public class LobbyTests
{
    /// <summary>
    /// Claims count in whole Unix seconds. The time is read once, so all tests here reckon from the
    /// same moment.
    /// </summary>
    static readonly long now = DateTimeOffset.UtcNow.ToUnixTimeSeconds();

    [Fact]
    public async Task RoomLivesAsLongAsItsServer()
    {
        // Holds the server back before its first report, so that the room can be seen while it is
        // Starting.
        var start = new TaskCompletionSource();
        await using var platform = Platform.With(async server =>
        {
            await start.Task;
            return await FakeServer.Serve(server);
        });
        // This is not awaited yet, because the answer comes only when the server is ready, and
        // that waits for the gate above. The spaces around the name must be gone in the list.
        var opening = platform.Post("/api/v1/lobbies", Platform.Wish(name: " Ночная смена "));
        JsonElement room;
        while (!(await List()).EnumerateArray().MoveNext()) await Task.Delay(10);
        // Text and Number below read this variable, so each new value changes what the later
        // checks look at.
        room = (await List())[0];
        var code = Text("roomCode");
        Assert.Equal(("Starting", "Ночная смена", "127.0.0.1", 0, 8), (Text("status"), Text("displayName"), Text("publicHost"), Number("currentPlayers"), Number("maxPlayers")));
        // Six characters, capitals or digits, without 0 and 1.
        Assert.Matches("^[A-Z2-9]{6}$", code);
        Assert.Equal("room_starting", Platform.Error((await platform.Post($"/api/v1/lobbies/{code}/join", Platform.Player())).Body));

        // Whoever opens a room hears of it when he can come in.
        start.SetResult();
        (var status, room) = await opening;
        Assert.Equal((200, code, "Ready"), (status, Text("roomCode"), Text("status")));
        var server = platform.Servers[0];
        // The whole command line is compared, order included. An option added or moved in the
        // service has to be changed here too.
        string[] options = ["--dedicated-server", "--batch", "--no-graphics", "--match-id", Text("lobbyId"), "--room-code", code, "--game-version", Platform.Version,
            "--protocol-version", Platform.Protocol, "--game-mode", "Sandbox", "--port", Number("gamePort").ToString(), "--max-players", "8"];
        Assert.Equal(options, server.Options);
        Assert.Equal((200, ""), await server.Beat(new string('1', 32)));
        room = (await List())[0];
        Assert.Equal((code, "Running", 1), (Text("roomCode"), Text("status"), Number("currentPlayers")));
        // A heartbeat without players brings the room back from Running to Ready. It stays open.
        await server.Beat();
        Assert.Equal("Ready", await platform.Status(code));

        Assert.Equal((200, ""), await server.Report("finished"));
        Assert.Equal("room_not_found", await platform.Status(code));
        // The match is forgotten together with its room, so a late heartbeat finds nothing.
        Assert.Equal(404, (await server.Beat()).Status);

        async Task<JsonElement> List() => (await platform.Get("/api/v1/lobbies")).Body.GetProperty("lobbies");
        string Text(string key) => room.GetProperty(key).GetString()!;
        int Number(string key) => room.GetProperty(key).GetInt32();
    }

    [Fact]
    public async Task TicketsOpenTheMatchTheyAreFor()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        var code = await platform.Open();
        var server = platform.Servers[0];
        // The code is sent in small letters and comes back in capitals, so its case doesn't matter
        // to whoever types it.
        var (status, admission) = await platform.Post($"/api/v1/lobbies/{code.ToLowerInvariant()}/join", Platform.Player("Анна-Мария Ёлкина"));
        var again = (await platform.Post($"/api/v1/lobbies/{code}/join", Platform.Player())).Body;
        Assert.Equal((200, code, "127.0.0.1", server.Option("--port"), "Sandbox", false), (status, admission.GetProperty("roomCode").GetString(), admission.GetProperty("host").GetString(),
            admission.GetProperty("port").GetInt32().ToString(), admission.GetProperty("gameMode").GetString(), admission.GetProperty("resume").GetBoolean()));

        var (first, second) = (Claims(admission, server), Claims(again, server));
        // The ticket holds only for this match, version and protocol, and is checked against the
        // time as well.
        Assert.True(JoinTicketCodec.ClaimsMatch(first, server.Option("--match-id"), Platform.Version, Platform.Protocol, now));
        Assert.Equal("Анна-Мария Ёлкина", first.playerName);
        // Each join makes a new player with a nonce of his own. Keeping one's id takes a resume,
        // as in the next test.
        Assert.NotEqual(first.hobrinId, second.hobrinId);
        Assert.NotEqual(first.nonce, second.nonce);
    }

    [Fact]
    public async Task PlayerComesBackOnceTheOldConnectionIsGone()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        var code = await platform.Open("SocialDeduction");
        var server = platform.Servers[0];
        var player = new string('a', 32);
        // This is what a match server would have given the player: signed with its secret, and
        // naming the match, the player and the generation.
        var credential = new ResumeCredentialClaims
        {
            matchId = server.Option("--match-id"), hobrinId = player, playerName = "Ada", gameVersion = Platform.Version, protocolVersion = Platform.Protocol,
            credentialId = new string('c', 32), generation = 7, expiresAt = now + 120,
        };

        await server.Beat(player);
        // The last heartbeat still names this player, so his old connection counts as alive. The
        // empty heartbeat below frees him.
        Assert.Equal("resume_busy", Platform.Error((await Resume(credential, server.Secret)).Body));
        await server.Beat();
        var (status, admission) = await Resume(credential, server.Secret);
        var claims = Claims(admission, server);
        Assert.Equal((200, true), (status, admission.GetProperty("resume").GetBoolean()));
        Assert.True(JoinTicketCodec.ClaimsMatch(claims, server.Option("--match-id"), Platform.Version, Platform.Protocol, now));
        // The ticket takes over the player and name of the credential, and also its generation and
        // id, by which the match server can tell which credential was used.
        Assert.Equal((player, "Ada", true, 7ul, credential.credentialId), (claims.hobrinId, claims.playerName, claims.resume, claims.resumeGeneration, claims.resumeCredentialId));

        Assert.Equal((403, "resume_refused"), Refusal(await Resume(credential, new byte[32])));
        // The signature is right here, but the credential is for another match.
        Assert.Equal((403, "resume_refused"), Refusal(await Resume(credential with { matchId = player }, server.Secret)));
        // Somebody has set the clock.
        Assert.Equal(200, (await Resume(credential with { expiresAt = now - 3600 }, server.Secret)).Item1);

        // Signs the claims anew at each call. A claim changed with "with" therefore has a valid
        // signature, and is judged by what it says.
        Task<(int, JsonElement Body)> Resume(ResumeCredentialClaims claims, byte[] secret) => platform.Post($"/api/v1/lobbies/{code}/resume",
            new { resumeCredential = ResumeCredentialCodec.Sign(TicketClaims.Write(claims), secret), gameVersion = Platform.Version, protocolVersion = Platform.Protocol });
    }

    /// <summary>
    /// The rows show the order of the checks: body, name, version, then places or mode. "{}" lacks
    /// a version too, but hears about the name first. A null name counts as a bad body, not as a
    /// bad name. Three places are too few for SocialDeduction, and 17 are too many in the default
    /// mode.
    /// </summary>
    [Theory]
    [InlineData("", 400, "invalid_request")]
    [InlineData("[]", 400, "invalid_request")]
    [InlineData("{\"displayName\":null}", 400, "invalid_request")]
    [InlineData("{}", 400, "invalid_room_name")]
    [InlineData("{\"displayName\":\"x\"}", 400, "invalid_version")]
    [InlineData("{\"displayName\":\"x\",\"gameVersion\":\"--data\",\"protocolVersion\":\"4\"}", 400, "invalid_version")]
    [InlineData("{\"displayName\":\"x\",\"gameVersion\":\"1\",\"protocolVersion\":\"4\",\"maxPlayers\":17}", 400, "invalid_max_players")]
    [InlineData("{\"displayName\":\"x\",\"gameVersion\":\"1\",\"protocolVersion\":\"4\",\"gameMode\":\"SocialDeduction\",\"maxPlayers\":3}", 400, "invalid_max_players")]
    [InlineData("{\"displayName\":\"x\",\"gameVersion\":\"1\",\"protocolVersion\":\"4\",\"gameMode\":\"Chess\"}", 400, "invalid_game_mode")]
    public async Task BadWishesOpenNoRoom(string wish, int status, string code)
    {
        await using var platform = Platform.With(FakeServer.Serve, new());
        Assert.Equal((status, code), Refusal(await platform.Post("/api/v1/lobbies", wish)));
        // A bad wish is refused before any server process is started.
        Assert.Empty(platform.Servers);
    }

    [Fact]
    public async Task TellsWhyNobodyCanJoin()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        var code = await platform.Open(places: 2);
        var join = $"/api/v1/lobbies/{code}/join";
        Assert.Equal((404, "room_not_found"), Refusal(await platform.Post("/api/v1/lobbies/AAAAAA/join", Platform.Player())));
        Assert.Equal((400, "invalid_player_name"), Refusal(await platform.Post(join, Platform.Player("a,b"))));
        var (_, other) = await platform.Post(join, Platform.Player(version: "0.9.0"));
        Assert.Equal($"This room plays version {Platform.Version} (protocol {Platform.Protocol}), your game is version 0.9.0 (protocol {Platform.Protocol}).", other.GetProperty("error").GetProperty("message").GetString());
        // Whether a room is full is seen from the heartbeat. Two connected players fill the two
        // places it was opened with.
        await platform.Servers[0].Beat(new string('1', 32), new string('2', 32));
        Assert.Equal((409, "room_full"), Refusal(await platform.Post(join, Platform.Player())));
        // 20,000 characters are more than the service reads, so the size is refused before anyone
        // asks whether this is JSON.
        Assert.Equal((413, "invalid_request"), Refusal(await platform.Post(join, new string('x', 20_000))));
        foreach (var charset in (string[])["unheard-of", "utf-7"])
            Assert.Equal((415, "invalid_request"), Refusal(await platform.Post(join, new StringContent("{}") { Headers = { ContentType = new("application/json", charset) } })));
        Assert.Equal((404, "unknown_request"), Refusal(await platform.Get("/elsewhere")));
    }

    [Fact]
    public async Task OnlyTheMatchsOwnServerReports()
    {
        await using var platform = Platform.With(FakeServer.Serve);
        var code = await platform.Open();
        // The second room is there for its secret, which is genuine but belongs to another match.
        await platform.Open();
        foreach (var secret in (string[])["", "x", Convert.ToBase64String(platform.Servers[1].Secret)])
            foreach (var operation in (string[])["ready", "heartbeat", "finished"])
                Assert.Equal(403, (await platform.Servers[0].Report(operation, secret: secret)).Status);
        // Three secrets with three operations gave nine refusals. Had one "finished" been
        // believed, the room would be gone.
        Assert.Equal("Ready", await platform.Status(code));
    }

    /// <summary>
    /// Checks the signature with this server's secret before reading the claims, so a ticket signed
    /// for another server fails here.
    /// </summary>
    static JoinTicketClaims Claims(JsonElement admission, FakeServer server)
    {
        Assert.True(JoinTicketCodec.TryVerify(admission.GetProperty("joinTicket").GetString(), server.Secret, out var payload));
        return TicketClaims.Read<JoinTicketClaims>(payload)!;
    }

    static (int, string) Refusal((int Status, JsonElement Body) answer) => (answer.Status, Platform.Error(answer.Body));
}
