using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.Match;

namespace Pelmora.Game;

public sealed class LobbyViewTests : IDisposable
{
    readonly Screen screen = new();
    readonly LobbyMenuView view;
    readonly List<string> asked = [];

    public LobbyViewTests()
    {
        view = screen.App.Do(() => screen.App.Scenes.Active!.Create("Network").Add<LobbyMenuView>());
        view.CreateRequested += () => asked.Add("create");
        view.JoinRequested += code => asked.Add("join " + code);
        view.DisconnectRequested += () => asked.Add(screen.Captured ? "leave behind a modal" : "leave");
        screen.Tick();
    }

    public void Dispose() => screen.Dispose();

    [Fact]
    public void RoomCodeIsWrittenLargeAndHasSixLettersInEveryLayout()
    {
        var (field, join) = (screen.Find<TextField>("Room code"), screen.Find<Button>("Join by code"));
        screen.App.Do(field.Focus);
        foreach (var letter in " фb12св7")
        {
            Assert.Equal(view.DirectRoomCode.Length == 6, join.Enabled);
            screen.App.Input.Keyboard!.Write($"{letter}");
            screen.Tick();
        }
        Assert.Equal(("AB12CD", "AB12CD", 6), (view.DirectRoomCode, field.Value, field.Caret));
        screen.Press(Key.Tab);
        screen.Press(Key.Enter);
        Assert.Equal(["join AB12CD"], asked);
    }

    [Fact]
    public void ListsRoomsAnewOnlyWhenTheyLookDifferent()
    {
        LobbyInfo Room(string code, string status, int players = 1, int places = 8) =>
            new() { roomCode = code, displayName = "Вахта <b>" + code, status = status, currentPlayers = players, maxPlayers = places, gameMode = MatchSession.Sandbox };

        Button Join(string code) => (Button)screen.Find<Label>("Вахта <b>" + code).Parent!.Parent!.Children[1];

        Assert.True(screen.Find<Label>("No open expeditions.").Displayed);
        view.Rooms = [Room("AAAAAA", "Starting"), Room("BBBBBB", "Running")];
        screen.Tick();
        var shown = Join("BBBBBB");
        Assert.Equal((false, true), (Join("AAAAAA").Enabled, shown.Enabled));
        screen.App.Do(shown.Focus);
        view.Rooms = [Room("AAAAAA", "Starting"), Room("BBBBBB", "Running", places: 6)];
        screen.Tick();
        Assert.Same(shown, Join("BBBBBB"));

        view.Rooms = [Room("BBBBBB", "Running", players: 2)];
        screen.Tick();
        Assert.NotSame(shown, Join("BBBBBB"));
        screen.Press(Key.Enter);
        Assert.Equal(["join BBBBBB"], asked);

        // The view can go and come back.
        view.Enabled = false;
        screen.Tick();
        Assert.Empty(screen.App.Do(() => PelmoraUI.ScreenLayer)!.Children);
        view.Enabled = true;
        screen.Tick();
        Assert.True(Join("BBBBBB").Displayed);
    }

    [Fact]
    public void NothingCanBeStartedTwice()
    {
        (view.Busy, view.DirectRoomCode, view.ResumeAvailable, view.ResumeCredentialSeconds) = (true, "AAAAAA", true, 17);
        screen.Tick();
        Assert.All(new[] { "Refresh", "Join by code", "Create room", "Try reconnect · credential 17s" }, text => Assert.False(screen.Find<Button>(text).Enabled));
        Assert.All(new[] { "Player name", "Room name", "Room code" }, text => Assert.False(screen.Find<TextField>(text).Enabled));
        view.Busy = false;
        screen.Tick();
        Assert.All(new[] { "Refresh", "Join by code", "Create room", "Try reconnect · credential 17s" }, text => Assert.True(screen.Find<Button>(text).Enabled));
    }

    [Theory]
    [InlineData("Create room")]
    [InlineData("Join")]
    public void AfterARequestTheKeyboardIsWhereItWas(string text)
    {
        view.Rooms = [new() { roomCode = "AAAAAA", status = "Ready" }];
        screen.Tick();
        screen.App.Do(screen.Find<Button>(text).Focus);
        foreach (var busy in (bool[])[true, false])
        {
            view.Busy = busy;
            screen.Tick();
            Assert.Equal(!busy, screen.Find<Button>(text).HasFocus);
        }
    }

    [Fact]
    public void TheMatchHasABarAndBeginsWithTheTutorial()
    {
        (view.Visible, view.ConnectedRoom, view.PlayerName) = (false, "AAAAAA", "Ада");
        screen.Tick();
        Assert.True(screen.Find<Label>("ROOM AAAAAA  ·  Ада").Displayed);
        Assert.True(screen.Find<Label>("Welcome to Pelmora").Displayed);
        screen.Press(Key.Escape);
        screen.Tick();
        Assert.False(screen.Captured);

        screen.App.Do(() => Click("Menu"));
        Assert.True(screen.Captured);
        screen.App.Do(() => Click("Leave room"));
        Assert.Equal(["leave"], asked);

        void Click(string text)
        {
            screen.Tick();
            screen.Find<Button>(text).Focus();
            screen.Press(Key.Enter);
        }
    }
}
