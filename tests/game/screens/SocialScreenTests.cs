using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

/// What a player of a social match sees, and what his keys and clicks do there.
[Collection("Screen")]
public sealed class SocialScreenTests : IDisposable
{
    readonly SocialStage stage = new();

    public void Dispose() => stage.Dispose();

    [Fact]
    public void TheBarNamesThePlayerAsOthersSeeHim()
    {
        stage.Wait(0.1);
        Assert.NotNull(stage.Find<Label>("ROOM K7Q2MD  ·  Ada"));
    }

    [Fact]
    public void WhatIsWrittenGoesToNobodyWhomTheWriterDidNotChoose()
    {
        stage.Peers.AllowedChannels.Add("direct");
        Begin(SocialPhase.Exploration);
        stage.Press(Key.T);
        var (channel, recipient, send) = (stage.Find<DropDown>("Channel")!, Lists("To"), stage.Find<Button>("Send")!);
        // Whoever opened the chat by key writes at once.
        stage.Write("You");
        stage.Player.App.Do(() => channel.Value = "direct");
        stage.Player.App.Do(() => recipient.Index = 0);
        var chosen = recipient.Value;
        stage.Write(" did it.");
        Assert.Equal("You did it.", stage.Find<TextField>("")!.Value);
        Assert.True(send.Enabled);

        // Somebody else leaves: the choice stays. The chosen one leaves: nobody takes the place.
        stage.Peers = stage.Peers.Clone();
        stage.Peers.Peers.RemoveAt(3);
        stage.Tell();
        Assert.Equal((chosen, true), (recipient.Value, send.Enabled));
        stage.Peers = stage.Peers.Clone();
        stage.Peers.Peers.RemoveAt(1);
        stage.Tell();
        Assert.Equal(("", false), (recipient.Value, send.Enabled));

        // He is back, and gone once more before the first letter of the next message.
        var (there, gone) = (stage.Peers.Clone(), stage.Peers);
        there.Peers.Add(new CommunicationPeer { HobrinId = stage.Id(1), DisplayName = SocialStage.Name(1) });
        stage.Peers = there;
        stage.Tell();
        Assert.Equal((chosen, true), (recipient.Value, send.Enabled));
        stage.Player.App.Do(() => stage.Find<TextField>("")!.Value = "");
        stage.Peers = gone;
        stage.Tell();
        stage.Write("I saw it.");
        Assert.Equal(("", false), (recipient.Value, send.Enabled));

        // A meeting, in which there is only the talk that everybody hears.
        stage.Peers = stage.Peers.Clone();
        stage.Peers.AllowedChannels.Remove("direct");
        stage.Tell();
        Assert.Equal(("", false), (channel.Value, send.Enabled));

        // Who wipes out what he had written for somebody else can speak there like everybody. No undo brings it back before them.
        Chord(Key.A);
        stage.Press(Key.Backspace);
        Chord(Key.Z);
        Assert.Equal(("discussion", ""), (channel.Value, stage.Find<TextField>("")!.Value));
        stage.Write("It was him.");
        Assert.True(send.Enabled);

        void Chord(Key key)
        {
            var keys = stage.App.Input.Keyboard!;
            keys.Press(Key.LeftControl);
            stage.Press(key);
            keys.Release(Key.LeftControl);
        }
    }

    DropDown Lists(string label) => stage.Player.App.Do(() => All(stage.Tree.Root).OfType<DropDown>().Single(list => ((Label)list.Children[0]).Text == label));
    static IEnumerable<Element> All(Element element) => element.Children.SelectMany(All).Prepend(element);

    [Fact]
    public void TheSheetKeepsTheFocusWhileTheWorldChanges()
    {
        Add("one", "Juno", 0.1f);
        Add("two", "Tomas", 0.2f);
        Begin(SocialPhase.Exploration);
        stage.Press(Key.E, Key.Tab);
        Assert.Equal("Report body · Tomas", Focused());
        Add("three", "Ines", 0.3f);
        stage.World.Bodies.RemoveAt(0);
        stage.Wait(0.3);
        Assert.True(stage.Shows("Report body · Ines"));
        Assert.Equal("Report body · Tomas", Focused());

        // A click does what it does and leaves the keys to the game.
        stage.Click("Report body · Ines");
        Assert.Same(stage.Tree.Root, stage.Tree.Focused);
        stage.Press(Key.Escape);
        Assert.False(stage.Shows("Tasks & nearby actions"));

        void Add(string id, string name, float x) => stage.World.Bodies.Add(new SocialVisibleBody { BodyId = id, VictimDisplayName = name, X = x + stage.Player.Own!.PresentationPosition.X, Y = stage.Player.Own.PresentationPosition.Y });
        string Focused() => (stage.Tree.Focused as Button)?.Text ?? "";
    }

    [Fact]
    public void ABallotIsChosenByKeysAndItsRefusalIsRead()
    {
        var seen = new SocialMeetingObservation { MatchId = Station.MatchId, MeetingId = "meeting" };
        for (var i = 0; i < 3; i++) seen.Participants.Add(new SocialMeetingParticipant { HobrinId = stage.Id(i), DisplayName = SocialStage.Name(i), Life = i == 1 ? SocialLife.Dead : SocialLife.Alive });
        Begin(SocialPhase.Voting);
        stage.Tell(seen);
        Assert.True(stage.Shows("Select a participant or Skip."));
        for (var i = 0; i < 8 && stage.Tree.Focused?.Name != stage.Id(2); i++) stage.Press(Key.Tab);
        stage.Press(Key.Enter);
        Assert.True(stage.Shows("Selected: Ines"));
        Assert.False(stage.Find<Button>(stage.Id(1))!.Enabled);

        // Nobody answers, so the player can try again.
        stage.Click("Confirm ballot");
        Assert.True(stage.Shows("Submitting ballot…"));
        stage.Wait(3);
        Assert.True(stage.Find<Button>("Confirm ballot")!.Enabled);

        stage.Tell(new SocialActionResultEvent { MatchId = Station.MatchId, Action = SocialAction.CastVote, ReasonCode = "phase_over" });
        Assert.True(stage.Shows("Ballot rejected: phase_over"));
        seen = seen.Clone();
        (seen.OwnBallotSubmitted, seen.OwnSkip) = (true, true);
        stage.Tell(seen);
        Assert.True(stage.Shows("Your ballot is final."));
    }

    [Fact]
    public void FourBallotsMakeASquare()
    {
        var seen = new SocialMeetingObservation { MatchId = Station.MatchId, MeetingId = "meeting" };
        for (var i = 0; i < 4; i++) seen.Participants.Add(new SocialMeetingParticipant { HobrinId = stage.Id(i), DisplayName = SocialStage.Name(i), Life = SocialLife.Alive });
        Begin(SocialPhase.Voting);
        stage.Tell(seen);
        var places = Enumerable.Range(0, 4).Select(i => stage.Find<Button>(stage.Id(i))!.WorldRect).ToList();
        Assert.All(places, place => Assert.Equal(places[0].Width, place.Width, 1f));
        Assert.Equal([places[0].Y, places[0].Y, places[2].Y, places[2].Y], places.Select(place => place.Y));
        Assert.True(places[2].Y > places[0].Y);
    }

    [Fact]
    public void TabLeadsToNothingThatTheMeetingCovers()
    {
        Begin(SocialPhase.Voting);
        for (var i = 0; i < 6; i++)
        {
            stage.Press(Key.Tab);
            Assert.Contains(((Button)stage.Tree.Focused!).Text, (string[])["Messages", "Menu", "Skip", "Human ▾"]);
        }
    }

    [Fact]
    public void WhoeverLetsAnAgentPlayOnlyWatches()
    {
        Begin(SocialPhase.Exploration);
        Assert.True(stage.Shows("Explore") && stage.Shows("E · Actions"));
        stage.Player.App.Do(() => stage.Player.Own!.SceneObject.Get<PlayerInputSource>()!.Enabled = false);
        stage.Wait(0.1);
        stage.Press(Key.E);
        Assert.True(stage.Shows("Explore") && stage.Shows("HOBRIN Runtime · Alive"));
        Assert.False(stage.Shows("E · Actions") || stage.Shows("Tasks & nearby actions"));
    }

    [Theory, InlineData(800, 600), InlineData(1280, 720), InlineData(1920, 1080)]
    public void WhoPlaysIsReadInFull(int width, int height)
    {
        using var window = new SocialStage(arguments: ["-screen-width", $"{width}", "-screen-height", $"{height}"]);
        window.Player.App.Do(() => window.Player.Own!.SceneObject.Get<PlayerInputSource>()!.Enabled = false);
        window.State = new() { MatchId = Station.MatchId, Phase = SocialPhase.Exploration, PhaseEndsAtUnixMs = window.Now + 60_000, TaskThreshold = 8 };
        window.Own.Life = SocialLife.Disconnected;
        window.Tell();
        var badge = window.Find<Label>("HOBRIN Runtime · Disconnected")!;
        Assert.False(window.Player.App.Do(() => badge.Shortened));
    }

    [Fact]
    public void TheHeadOfABallotHasRoomForAnAgentsState()
    {
        using var window = new SocialStage(arguments: ["-screen-width", "800", "-screen-height", "600", "--control-mode", "hobrin"]);
        window.State = new() { MatchId = Station.MatchId, Phase = SocialPhase.Voting, PhaseEndsAtUnixMs = window.Now + 60_000, TaskThreshold = 8 };
        window.Tell(new SocialMeetingObservation { MatchId = Station.MatchId, MeetingId = "meeting" });
        window.Click("Messages");
        window.Wait(0.2);
        foreach (var text in (string[])["Choose your ballot", "Back to ballot", "HOBRIN Runtime ▾", "Connection unavailable"])
        {
            var label = window.Find<Label>(text)!;
            Assert.Equal((text, false, 1), (text, window.Player.App.Do(() => label.Shortened), (int)(label.ContentRect.Height / label.Measure().Y + 0.1f)));
        }
    }

    [Fact]
    public void MessagesAreCountedUntilTheyAreRead()
    {
        Begin(SocialPhase.Exploration);
        stage.Say(1, "Where are you?");
        stage.Say(2, "In storage.");
        Assert.True(stage.Shows("T · Chat (2)"));
        stage.Press(Key.T);
        Assert.True(stage.Shows("T · Chat") && stage.Shows("In storage."));
        Assert.True(stage.Shows("Mori · discussion · player claim"));
    }

    [Fact]
    public void ALongMessagePushesNoOtherAway()
    {
        Begin(SocialPhase.Discussion);
        stage.Say(1, "It was Ines.", 20);
        stage.Say(2, new string('\n', 500) + "No!", 10);
        Assert.True(stage.Find<Label>("It was Ines.")!.WorldRect.Y >= All(stage.Tree.Root).Single(each => each.Classes.Has("chat-log")).WorldRect.Y);
        // Whoever reads on stays there when the others go on talking.
        stage.Player.App.Do(() => Long().Value = Long().HighValue);
        stage.Say(1, "Yes!");
        Assert.True(Long().Value > 1000);

        ScrollView Long() => (ScrollView)stage.Find<Label>(new string('\n', 500) + "No!")!.Parent!.Parent!;
    }

    [Fact]
    public void NobodyTalksBeforeTheMatch()
    {
        stage.Peers.AllowedChannels.Clear();
        Begin(SocialPhase.WaitingForPlayers);
        stage.Press(Key.T);
        Assert.True(stage.Shows("Ready"));
        Assert.False(stage.Shows("T · Chat") || stage.Shows("Communications"));
    }

    /// They follow the meeting and are asked for nothing.
    [Fact]
    public void TheDeadNeitherSpeakNorVote()
    {
        var seen = new SocialMeetingObservation { MatchId = Station.MatchId, MeetingId = "meeting" };
        for (var i = 0; i < 2; i++) seen.Participants.Add(new SocialMeetingParticipant { HobrinId = stage.Id(i), DisplayName = SocialStage.Name(i), Life = i == 0 ? SocialLife.Dead : SocialLife.Alive });
        stage.Own.Life = SocialLife.Dead;
        Begin(SocialPhase.Exploration);
        Assert.True(stage.Shows("The Impostor eliminated you."));
        Begin(SocialPhase.Discussion);
        stage.Tell(seen);
        Assert.True(stage.Shows("No messages yet.") && stage.Shows("The Impostor eliminated you.\nYour shift has ended. You can stay for the crew’s debrief.\nOnly the living hear each other and vote."));
        Assert.False(stage.Shows("Send"));
        Begin(SocialPhase.Voting);
        Assert.True(stage.Shows("Choose your ballot"));
        Assert.False(stage.Shows("Select a participant or Skip.") || stage.Shows("Skip") || stage.Shows("Confirm ballot"));
    }

    [Fact]
    public void TheDeadReadWhatTheyHaveSaid()
    {
        Begin(SocialPhase.Exploration);
        stage.Press(Key.T);
        stage.Write("I am in storage.");
        stage.Click("Send");
        stage.Own.Life = SocialLife.Dead;
        Begin(SocialPhase.Discussion);
        Assert.True(stage.Shows("I am in storage."));
        Assert.False(stage.Shows("Send"));
    }

    [Fact]
    public void WhatABallotBroughtIsReadAfterIt()
    {
        Begin(SocialPhase.VoteResolution);
        stage.Tell(new SocialMeetingObservation { MatchId = Station.MatchId, MeetingId = "meeting", Resolution = "ejected", EjectedHobrinId = stage.Id(2), Result = { new SocialVoteTally { CandidateHobrinId = stage.Id(2), Votes = 2 }, new SocialVoteTally { Votes = 1 } } });
        Begin(SocialPhase.Exploration);
        // Above the buttons, where every notice stands in the room.
        Assert.True(stage.Find<Label>("Ines was ejected.\nInes\u00A02\u00A0· Skip\u00A01")!.WorldRect.Y > stage.Tree.Root.WorldRect.Center.Y);
    }

    /// In no window, however wide it is and however large the letters are. The sheets are as high as they can be.
    [Theory, InlineData(SocialPhase.Exploration, Key.E), InlineData(SocialPhase.Exploration, Key.T), InlineData(SocialPhase.Discussion, Key.None), InlineData(SocialPhase.Voting, Key.None)]
    public void NoticesSheetsAndButtonsLieBesideEachOther(SocialPhase phase, Key opens)
    {
        for (var i = 0; i < 20; i++) stage.World.Bodies.Add(new SocialVisibleBody { BodyId = i.ToString("x32"), VictimDisplayName = SocialStage.Name(4) });
        for (var i = 0; i < 9; i++) stage.Say(1, "I was in Engineering the whole time, ask Halvard.");
        Begin(phase);
        if (opens != Key.None) stage.Press(opens);
        stage.Player.App.Do(() => PelmoraUI.Toast("ШШШШШШШ-ШШШШШШШШ ШШШШШШШ was ejected.\nШШШШШШШ-ШШШШШШШШ\u00A0ШШШШШШШ\u00A03\u00A0· Maximiliana\u00A0Hohenzollern\u00A01\u00A0· Skip\u00A02"));
        var around = stage.Player.Own!.SceneObject.Get<SocialClientUI>()!.MeetingHead ?? All(stage.Tree.Root).Single(layer => layer.Name == "hud-layer");
        var faults = new List<string>();
        foreach (var scale in (float[])[1, 1.25f])
            foreach (var height in (int[])[600, 1080])
                for (var width = 800; width <= 1920; width += width < 1300 ? 20 : 100)
                {
                    stage.Player.App.Preferences.Set("Pelmora.UIScale", scale);
                    stage.Player.App.Window.Resize(width, height);
                    for (var i = 0; i < 3; i++) stage.Tick(0.001);
                    var parts = All(stage.Tree.Root).Where(part => part.Displayed && (part.Parent == around || part.Classes.Has("action-sheet") || part.Classes.Has("toast"))).Select(part => (Name: string.Join('.', part.Classes), Area: part.WorldRect)).ToList();
                    Assert.Contains(parts, part => part.Name.StartsWith("toast"));
                    for (var i = 0; i < parts.Count; i++)
                    {
                        if (stage.Tree.Root.WorldRect.And(parts[i].Area) is var seen && (seen.Width < parts[i].Area.Width - 1 || seen.Height < parts[i].Area.Height - 1)) Tell($"{parts[i]} lies outside");
                        for (var j = 0; j < i; j++)
                            if (parts[i].Area.And(parts[j].Area) is { Width: > 1, Height: > 1 }) Tell($"{parts[i]} lies over {parts[j]}");
                    }

                    void Tell(string fault) => faults.Add($"{width} x {height}, scale {scale}: {fault}");
                }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    /// The rules answer the third wrong choice twice: the work ends, and the choice was wrong.
    [Fact]
    public void WhoChoseWronglyTooOftenReadsThatTheWorkHasStopped()
    {
        SocialActionResultEvent Answer(string reason, SocialAction action = SocialAction.TaskStep) => new() { MatchId = Station.MatchId, Action = action, WorkId = "work", ReasonCode = reason };
        Begin(SocialPhase.Exploration);
        stage.Tell(new SocialActionResultEvent { MatchId = Station.MatchId, Action = SocialAction.WorkTask, WorkId = "work", Accepted = true, ReasonCode = "work_started" });
        stage.Tell(Answer("incorrect_task_step"));
        Assert.True(stage.Shows("Wrong choice. The third in a row stops the work."));
        stage.Tell(Answer("task_attempts_exhausted", SocialAction.WorkTask), Answer("incorrect_task_step"));
        Assert.True(stage.Shows("The work stopped: three wrong choices. Start it again."));
    }

    [Fact]
    public void WhatHasToWaitSaysForHowLong()
    {
        var here = stage.Player.Own!.PresentationPosition;
        stage.World.Interactables.Add(new SocialVisibleInteractable { EntityId = "table", Kind = "meeting", X = here.X, Y = here.Y, Radius = 2 });
        (stage.Own.RemainingMeetings, stage.Own.EmergencyReadyAtUnixMs) = (1, stage.Now + 2_500);
        Begin(SocialPhase.Exploration);
        stage.Press(Key.E);
        Assert.False(stage.Find<Button>("Call meeting · console · 3s")!.Enabled);
        stage.Wait(3);
        Assert.True(stage.Find<Button>("Call meeting · console")!.Enabled);
        (stage.Own.RemainingMeetings, stage.Own.ServerRevision) = (0, 1);
        stage.Tell();
        Assert.True(stage.Shows("You have called your meeting already."));
        Assert.False(stage.Find<Button>("Call meeting · console")!.Enabled);
    }

    /// "Return to rooms" comes where "Confirm ballot" was.
    [Fact]
    public void AClickThatCameTooLateLeadsNobodyOut()
    {
        Begin(SocialPhase.GameOver);
        stage.Tell(new SocialPostgameObservation { MatchId = Station.MatchId, Summary = new() { MatchId = Station.MatchId, WinningSide = SocialAlignment.Crew, WinReason = "impostor_eliminated" } });
        Assert.False(stage.Find<Button>("Return to rooms")!.EnabledInTree);
        stage.Wait(1);
        Assert.True(stage.Find<Button>("Return to rooms")!.EnabledInTree);
    }

    [Fact]
    public void AMeetingSaysWhyItIsHeld()
    {
        Begin(SocialPhase.Exploration);
        stage.Own.Life = SocialLife.Alive;
        foreach (var (fallen, words) in ((int, string)[])[(1, "The crew has been called together."), (2, "Mori is dead."), (2, "The crew has been called together."), (4, "Ines and Halvard are dead.")])
        {
            var seen = new SocialMeetingObservation { MatchId = Station.MatchId, MeetingId = Guid.NewGuid().ToString("N") };
            for (var i = 0; i < 4; i++) seen.Participants.Add(new SocialMeetingParticipant { HobrinId = stage.Id(i), DisplayName = SocialStage.Name(i), Life = i > 0 && i < fallen ? SocialLife.Dead : SocialLife.Alive });
            stage.State.Phase = SocialPhase.Discussion;
            stage.Tell(seen);
            Assert.True(stage.Shows(words), words);
            Begin(SocialPhase.Exploration);
        }
    }

    /// Half of its words would lie behind one.
    [Fact]
    public void ANewRoleMakesWayForASheet()
    {
        const string aim = "Do the station's tasks, or vote the Impostor out.";
        stage.Own.Assigned = true;
        Begin(SocialPhase.Exploration);
        stage.Wait(0.5);
        Assert.True(stage.Shows(aim));
        stage.Press(Key.E);
        Assert.False(stage.Shows(aim));
    }

    /// It opens the chat in the room, and a meeting has its own.
    [Fact]
    public void InAMeetingTDoesNothing()
    {
        Begin(SocialPhase.Discussion);
        stage.Press(Key.T);
        stage.Write("I saw it.");
        Assert.Equal("", stage.Find<TextField>("")!.Value);
        Begin(SocialPhase.Exploration);
        Assert.False(stage.Shows("Communications"));
        stage.Press(Key.T);
        Assert.True(stage.Shows("Communications"));
    }

    /// Long before the server has answered.
    [Fact]
    public void TheOwnFigureWalksAtOnce()
    {
        using var window = new SocialStage(drawn: true);
        window.Tell();
        window.Wait(0.5);
        var (own, before) = (window.Player.Own!, window.Player.Own!.PresentationPosition.X);
        own.SetLocalInputSource(new Steering { Value = new(1, 0) });
        window.Wait(0.1);
        Assert.True(own.PresentationPosition.X > before + 0.05f, $"It stands at {own.PresentationPosition.X} instead of {before}.");
    }

    [Fact]
    public void TheLastFallIsSeenBeforeTheResult()
    {
        using var window = new SocialStage(drawn: true);
        window.State = new() { MatchId = Station.MatchId, Phase = SocialPhase.GameOver, VisibilityRadius = 3.5f };
        window.Own.Life = SocialLife.Dead;
        window.Tell(new SocialKillPresentationEvent
        {
            MatchId = Station.MatchId, RecipientHobrinId = window.Id(0), VictimHobrinId = window.Id(0),
            PresentationId = new('b', 32), BodyId = new('c', 32), ServerUnixMs = window.Now,
        });
        Assert.False(window.Shows("Expedition complete"));
        window.Wait(0.5);
        Assert.True(window.Shows("Expedition complete"));
    }

    /// Beyond the sight, behind a wall and in the next room.
    [Fact]
    public void NobodyInTheDarkChangesThePicture()
    {
        using var window = new SocialStage(new(Drawn: true), guests: 3, SocialPhase.Exploration);
        window.Player.App.Preferences.Set("Pelmora.ReducedMotion", 1);
        window.Player.App.Graphics.Paused = false;
        window.Place(0, 0, -1.5f);
        window.Tell();
        window.Wait(2);     // until the fog has opened
        var empty = With((50, 0), (50, 0), (50, 0));
        Assert.Equal(empty, With((-3, 1.5f), (5, 0.8f), (3.8f, -3)));
        Assert.NotEqual(empty, With((50, 0), (50, 0), (1, -1.5f)));

        byte[] With(params (float X, float Y)[] places)
        {
            for (var i = 0; i < places.Length; i++) window.Place(i + 1, places[i].X, places[i].Y);
            window.Tell();
            window.Wait(0.5);
            return window.Picture().Pixels;
        }
    }

    [Fact]
    public void TheDarkIsTheLobbysNightWithTheLinesOfAnEyepiece()
    {
        using var window = new SocialStage(new(Drawn: true), guests: 0, SocialPhase.Exploration);
        window.Player.App.Graphics.Paused = false;
        window.Place(0, 0, -1.5f);
        window.Tell();
        window.Wait(1);
        var picture = window.Picture();
        Assert.Equal(new Color32(4, 27, 24), picture.At(60, 320));
        // A planet on one of its circles.
        Assert.InRange(picture.At(218, 85).Red, 30, 80);
    }

    void Begin(SocialPhase phase)
    {
        stage.State = new() { MatchId = Station.MatchId, Phase = phase, PhaseEndsAtUnixMs = stage.Now + 60_000, TaskThreshold = 8, BodyReportDistance = 2, KillDistance = 1, VisibilityRadius = 3.5f };
        stage.Tell();
    }
}
