using Pelmora.Engine;
using Pelmora.Match;

namespace Pelmora.Game;

public class LobbyTests
{
    const string NoNetwork = "Server is unavailable. Check your connection and try again.";

    static (Side Client, LobbyMenuView View, LobbyMenuController Menu) Lobby(Station station, params string[] arguments)
    {
        var client = station.Client(arguments);
        return (client, client.App.Scenes.First<LobbyMenuView>()!, client.App.Scenes.First<LobbyMenuController>()!);
    }

    static string Room(string status, string code = "K7Q2MD") => Json.Write(new LobbyInfo { roomCode = code, status = status, displayName = "Expedition" });

    static Station Serving(Func<Station, WebStub.Request, (int, string)> answer)
    {
        var station = new Station();
        station.Web.Answer = request => request.Path.StartsWith("/internal") ? (200, "")
            : request is { Method: "GET", Path: "/api/v1/lobbies" } ? (200, "{\"lobbies\":[" + Room("Ready") + "]}")
            : answer(station, request);
        return station;
    }

    [Theory]
    [InlineData(404, """{"error":{"code":"room_unknown","message":"There is no room K7Q2MD."}}""", "room_unknown", "There is no room K7Q2MD.")]
    [InlineData(502, "<html>", "transport_unavailable", NoNetwork)]
    [InlineData(500, """{"error":{"code":"","message":""}}""", "transport_unavailable", NoNetwork)]
    [InlineData(302, "", "transport_unavailable", NoNetwork)]
    [InlineData(200, "null", "", "The server returned an invalid response.")]
    [InlineData(200, """{"roomCode":7}""", "", "The server returned an invalid response.")]
    public void TellsHowARequestFailed(int status, string body, string code, string message)
    {
        using var station = Serving((_, _) => (status, body));
        var (client, _, menu) = Lobby(station);
        var heard = new List<string>();
        client.App.Do(() => menu.StartRoutine(new LobbyApiClient(client.Session.ClientSettings).Create("Expedition", _ => heard.Add("success"), heard.Add, failureCode: heard.Add)));
        station.Until(() => heard.Count > 0);
        Assert.Equal(code.Length > 0 ? [code, message] : [message], heard);
    }

    [Fact]
    public void AsksAsTheServiceExpects()
    {
        using var station = Serving((_, _) => (200, "{}"));
        var (client, _, menu) = Lobby(station);
        client.Session.ClientSettings.apiBaseUrl += "//";
        var api = new LobbyApiClient(client.Session.ClientSettings);
        var answers = 0;
        void Ask(IEnumerator<IWait> call)
        {
            var before = answers;
            client.App.Do(() => menu.StartRoutine(call));
            station.Until(() => answers > before);
        }
        Ask(api.Get(" ab/12 d ", _ => answers++, _ => { }));
        Ask(api.Create("Night", _ => answers++, _ => { }, MatchSession.Social));
        Ask(api.Join("k7q2md", " Ada ", _ => answers++, _ => { }));
        Ask(api.Get("..", _ => { }, _ => answers++));
        Assert.Equal(
        [
            ("GET", "/api/v1/lobbies/AB%2F12%20D", "", null),
            ("POST", "/api/v1/lobbies", $$"""{"displayName":"Night","gameVersion":"{{Station.Version}}","protocolVersion":"{{Station.Protocol}}","gameMode":"SocialDeduction","maxPlayers":{{Rules.GameMode.Social.MostPlayers}}}""", "application/json"),
            ("POST", "/api/v1/lobbies/K7Q2MD/join", $$"""{"playerName":"Ada","gameVersion":"{{Station.Version}}","protocolVersion":"{{Station.Protocol}}"}""", "application/json"),
        ], station.Web.Requests.Where(request => !request.Path.StartsWith("/internal") && request.Path + request.Method != "/api/v1/lobbiesGET")
            .Select(request => (request.Method, request.Path, request.Body, request.ContentType)));
        Assert.Equal("ResumeLobbyBody [private]", $"{new ResumeLobbyBody { resumeCredential = "ar1.x" }}");
    }

    [Fact]
    public void CreatesARoomAndWalksIn()
    {
        using var station = Serving((station, request) => request.Path switch
        {
            "/api/v1/lobbies" => (200, Room("Starting")),
            "/api/v1/lobbies/K7Q2MD" => (200, Room(station.Web.To("/K7Q2MD").Count() < 3 ? "Starting" : "Ready")),
            _ => (200, Json.Write(station.Admission())),
        });
        var (client, view, menu) = Lobby(station);
        station.Until(() => view.Rooms.Length == 1);
        Assert.Equal("Choose an expedition or create one. Move with WASD or arrow keys in the game.", view.Status);
        client.App.Do(menu.Create);
        Assert.Equal((true, "Creating room…"), (view.Busy, view.Status));
        client.App.Do(menu.Create);
        station.Until(() => view.Status == "Room K7Q2MD is starting…");
        station.Until(() => client.Own is not null);
        Assert.Equal((false, false, "K7Q2MD", "K7Q2MD"), (view.Busy, view.Visible, view.ConnectedRoom, view.DirectRoomCode));
        Assert.Single(station.Web.Requests, request => request is { Method: "POST", Path: "/api/v1/lobbies" });

        client.App.Do(view.Leave);
        station.Until(() => view.Visible);
        station.Until(() => view.Rooms.Length == 1);
        Assert.Equal("Disconnected from the room.", view.Status);
    }

    [Fact]
    public void TheFirstMatchIsRehearsed() => Assert.True(Rehearsal.Play());

    [Theory]
    [InlineData("A", "K7Q2MD", "Use 2–24 letters, numbers, spaces, dots, underscores or hyphens for your name.")]
    [InlineData("Ada, M.", "K7Q2MD", "Use 2–24 letters, numbers, spaces, dots, underscores or hyphens for your name.")]
    [InlineData(" Ada ", "K7Q2M", "Enter a six-character room code.")]
    [InlineData("Ada", "K7Q2MDX", "Enter a six-character room code.")]
    [InlineData("Ada", " K7Q2MD ", "Connecting to  K7Q2MD …")]
    public void LooksAtNameAndCodeFirst(string name, string code, string status)
    {
        using var station = Serving((_, _) => (200, "{}"));
        var (client, view, menu) = Lobby(station);
        view.PlayerName = name;
        client.App.Do(() => menu.JoinRoom(code));
        Assert.Equal((status, status.StartsWith("Connecting")), (view.Status, view.Busy));
        Assert.Equal(name.Trim(), view.PlayerName);
    }

    /// A damaged reply, a refusal, a server that never starts: each time the player can try again.
    [Theory]
    [InlineData(200, """{"port":7777}""", "The request failed. Please try again.")]
    [InlineData(200, """{"joinTicket":"x.y","host":"127.0.0.1"}""", "The request failed. Please try again.")]
    [InlineData(403, """{"error":{"message":"This room plays version 0.9.0, and you have 0.10.0."}}""", "This room plays version 0.9.0, and you have 0.10.0.")]
    [InlineData(200, """{"joinTicket":"x.y","host":"127.0.0.1","port":7777}""", "Invalid or expired join ticket.")]
    public void NoWayOfFailingLocksTheMenu(int status, string body, string told)
    {
        using var station = Serving((_, _) => (status, body));
        var (client, view, menu) = Lobby(station);
        for (var i = 0; i < 2; i++)
        {
            client.App.Do(() => menu.JoinRoom("K7Q2MD"));
            Assert.True(view.Busy);
            station.Until(() => !view.Busy);
            Assert.Equal((told, told), (view.Status, view.Failure));
        }
    }

    /// Also to somebody who only waits for the list; and the word goes when the service is back.
    [Fact]
    public void TellsThatTheServiceIsAway()
    {
        using var station = new Station();
        var away = true;
        station.Web.Answer = request => request.Path.StartsWith("/internal") ? (200, "") : away ? (503, "") : (200, "{}");
        var (client, view, menu) = Lobby(station);
        station.Until(() => view.Status == NoNetwork);
        away = false;
        station.Until(() => view.Status.StartsWith("Choose an expedition"));
        away = true;
        client.App.Do(menu.Create);
        station.Until(() => view.Status == NoNetwork);
        away = false;
        station.Until(() => view.Status.StartsWith("Choose an expedition"));
    }

    [Fact]
    public void FreshRoundWaitsForAFreeServer()
    {
        using var station = Serving((station, request) => request.Path switch
        {
            "/api/v1/lobbies" when station.Web.Requests.Count(each => each is { Method: "POST", Path: "/api/v1/lobbies" }) < 3 =>
                (503, """{"error":{"code":"server_capacity_reached","message":"All servers are taken."}}"""),
            "/api/v1/lobbies" => (200, Room("Ready")),
            _ => (200, Json.Write(station.Admission())),
        });
        var (client, view, menu) = Lobby(station);
        client.App.Do(() => client.Session.Connect(station.Admission()));
        station.Until(() => client.Own is not null);
        var began = station.Time.UtcMs;
        client.App.Do(view.RequestFreshRound);
        Assert.Equal("Leaving the completed expedition…", view.Status);
        station.Until(() => view.Status == "Waiting for a server slot for the next expedition…");
        Assert.True(view.Busy);
        station.Until(() => client.Own is not null);
        Assert.InRange(station.Time.UtcMs - began, 16_000, 60_000);
        Assert.Equal((MatchSession.Social, "Next expedition", false), (view.GameMode, view.NewRoomName, view.Busy));
    }

    [Fact]
    public void FailedFreshRoundLeavesTheMenuFree()
    {
        using var station = Serving((_, request) => request.Path == "/api/v1/lobbies" ? (200, Room("Ready")) : (200, """{"port":7777}"""));
        var (client, view, menu) = Lobby(station);
        client.App.Do(menu.FreshRound);
        station.Until(() => view.Status == "The request failed. Please try again.");
        station.Tick();
        Assert.False(view.Busy);
        client.App.Do(menu.Create);
        Assert.True(view.Busy);
    }

    [Fact]
    public void ExplainsTheMatchToWhoeverPlaysItHimself()
    {
        using var station = new Station(MatchSession.Social, 6);
        var player = station.Join(station.Unseen("--control-mode", "hobrin"), "Ada");
        station.Tick(2);
        Assert.False(player.App.Do(() => PelmoraUI.InputCaptured));
        player.App.Do(() => player.App.Scenes.First<HobrinControlController>()!.SetMode(HobrinControlMode.Human));
        station.Tick(2);
        Assert.True(player.App.Do(() => PelmoraUI.InputCaptured));
    }

    [Theory]
    [InlineData("ftp://127.0.0.1")]
    [InlineData("http://user:word@127.0.0.1")]
    [InlineData("http://127.0.0.1?x=1")]
    [InlineData("127.0.0.1:5080")]
    public void BadAddressIsToldWhenSomebodyJoins(string url)
    {
        using var other = new App(new() { Arguments = ["--batch", "--no-graphics", "--api-url", url], Output = new StringWriter(), Environment = new Dictionary<string, string>() });
        StartScenes.Register(other);
        other.Start(StartScenes.Lobby);
        var session = other.Scenes.First<MatchSession>()!;
        Assert.Equal("A plain absolute HTTP(S) API base URL is required.",
            other.Do(() => Assert.Throws<InvalidOperationException>(() => session.Connect(new()))).Message);
    }
}
