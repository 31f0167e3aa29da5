/*
 * Drives the lobby view through its controls, with real focus, keys and clicks, and reads back
 * what the view shows or raises. Lobby starts a ShellApp in the lobby scene and hands out the view
 * with it; each test disposes the program itself. Changes to the view's properties are followed by
 * a Tick before the controls are examined.
 */
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.Match;

namespace Pelmora.Shell;

public class LobbyScreenTests
{
    /// <summary>
    /// The caller owns the returned program and has to dispose it, which also deletes its data
    /// folder.
    /// </summary>
    static (ShellApp, LobbyMenuView) Lobby(string preferences = "{}")
    {
        var test = ShellApp.Started(preferences, StartScenes.Lobby);
        return (test, test.App.Scenes.First<LobbyMenuView>()!);
    }

    static LobbyInfo Room(string code, string status, int players = 1) =>
        new() { roomCode = code, status = status, displayName = "Ночной дозор", gameMode = "Sandbox", currentPlayers = players, maxPlayers = 8 };

    [Fact]
    public void ACodeIsTypedInAnyCase()
    {
        var (test, view) = Lobby();
        using var _ = test;
        var (field, join) = (test.Find<TextField>("Room code"), test.Find<Button>("Join by code"));
        field.Focus();
        test.App.Input.Keyboard!.Write("ab12c");
        test.Tick();
        test.Tick();
        // Five characters are already in capitals but don't make a code, so joining stays
        // disabled. Of the three letters typed next only the D fits: the code is full at six and
        // the caret stands behind it.
        Assert.Equal(("AB12C", false), (field.Value, join.Enabled));
        test.App.Input.Keyboard.Write("def");
        test.Tick();
        test.Tick();
        Assert.Equal(("AB12CD", "AB12CD", 6, true), (view.DirectRoomCode, field.Value, field.Caret, join.Enabled));
    }

    [Fact]
    public void RoomsShowWhetherTheyCanBeJoined()
    {
        var (test, view) = Lobby();
        using var _ = test;
        var asked = "";
        view.JoinRequested += code => asked += code;
        view.Rooms = [Room("AAAAAA", "Starting"), Room("BBBBBB", "Ready")];
        test.Tick();
        var joins = ShellApp.All<Button>(test.Panel.Root).Where(button => button.Text == "Join").ToArray();
        // The buttons come in the order of Rooms: a room that is Starting can't be joined, one
        // that is Ready can.
        Assert.Equal([false, true], joins.Select(join => join.Enabled));
        Assert.NotNull(test.Find<Label>("BBBBBB · Sandbox · 1/8 · Ready"));

        // Somebody else comes in, a room goes: the keyboard stays where it is.
        joins[1].Focus();
        view.Rooms = [Room("BBBBBB", "Ready", 2)];
        test.Tick();
        // The row was built anew, so the old button is gone and the focus must have moved to the
        // Join button that replaced it.
        Assert.False(joins[1].Attached);
        Assert.Equal("Join", Assert.IsType<Button>(test.Panel.Focused).Text);

        // Turning the view off and on must bring back the rooms it had, although nobody sets Rooms
        // again.
        view.Enabled = false;
        view.Enabled = true;
        test.Tick();
        Assert.NotNull(test.Find<Label>("BBBBBB · Sandbox · 2/8 · Ready"));
    }

    [Fact]
    public void TheKeyboardIsBackAfterARequest()
    {
        var (test, view) = Lobby();
        using var _ = test;
        var create = test.Find<Button>("Create room");
        create.Focus();
        // The focused button is disabled while the request runs, and the focus has to return to
        // the very same button afterwards.
        view.Busy = true;
        test.Tick();
        Assert.False(create.Enabled);
        view.Busy = false;
        test.Tick();
        Assert.Same(create, test.Panel.Focused);
    }

    [Theory]
    [InlineData("{}", false, true)]
    [InlineData("{}", true, false)]
    [InlineData("""{"Pelmora.TutorialSeen":1}""", false, false)]
    public void ANewPlayerIsShownHowToPlayOnce(string preferences, bool observer, bool offered)
    {
        var (test, view) = Lobby(preferences);
        using var _ = test;
        test.App.Scenes.First<MatchSession>()!.IsBroadcastObserver = observer;
        (view.Visible, view.ConnectedRoom, view.PlayerName) = (false, "K7Q2MD", "Ада");
        test.Tick();
        // Captured input is the sign that the tutorial is open. It opens for a player who hasn't
        // seen it, but not for an observer.
        Assert.Equal(offered, test.App.Do(() => PelmoraUI.InputCaptured));
        Assert.Equal(!observer, test.Find<Button>("Menu").Displayed);
        if (!observer) Assert.NotNull(test.Find<Label>("ROOM K7Q2MD  ·  Ада"));
        test.Press(Key.Escape);
        Assert.False(test.App.Do(() => PelmoraUI.InputCaptured));
    }

    [Fact]
    public void TheMenuClosesBeforeTheRoomIsLeft()
    {
        var (test, view) = Lobby("""{"Pelmora.TutorialSeen":1}""");
        using var _ = test;
        // Stays null if the event isn't raised, and Assert.False fails on null as well, so the
        // test can't pass without a departure.
        bool? captured = null;
        view.DisconnectRequested += () => captured = PelmoraUI.InputCaptured;
        view.Visible = false;
        test.Tick();
        test.Click(test.Find<Button>("Menu"));
        test.Tick();
        test.Click(test.Find<Button>("Leave room"));
        Assert.False(captured);
    }
}
