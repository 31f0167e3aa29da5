/*
 * Runs a player's view of a social match frame by frame. OnUpdate builds the HUD once the layers
 * are there, packs the match state into a Moment, and makes vm and the texts anew only when that
 * Moment changes. Then FollowChanges reacts to a new phase, life or meeting, ShowFrame sets what
 * is visible, and the meeting, the report or the open sheet is drawn. Keys come last and set the
 * flags detailsOpen and chatOpen, which the next frame reads. OnDisable undoes what Build has set
 * up.
 */
using System.Globalization;
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// What a player sees of a social match around the room, and the ways to act in it. It shows what the player's own channel holds,
/// nothing else, and sends every action through it. While an agent drives the character it only shows.
public sealed partial class SocialClientUI : Component
{
    /// How long a new role stands large in the middle, and which share of that time it needs to go to its place.
    const double RoleMs = 3300;
    /// <summary>
    /// The last 0.12 of 3300 ms is 396 ms, so the words stand still until 2904 ms and then leave.
    /// </summary>
    const float RoleLeaves = 0.12f;

    /// How long the result of a ballot is up that has decided the match: the rules have no time for it.
    const long LastBallotMs = 2500;
    /// <summary>
    /// Zero until PhaseAt sees a ballot end the match; then the match time up to which its result
    /// is held.
    /// </summary>
    long lastBallotUntil;

    /// All that the texts depend on. It changes with the news and once a second, not in every frame.
    readonly record struct Moment(SocialPhase Phase, SocialMatchStateObservation State, SocialOwnStateObservation Own, SocialEmergencyStateObservation Emergency,
        SocialWaitingPlayersObservation Waiting, bool Human, long Left, long Cooldown, long Air);

    NetworkSocialMatch owner = null!;
    NetworkCooperation communication = null!;
    CapsuleCollider capsule = null!;

    /// <summary>
    /// The roots that Build puts into the shared layers. SetVisible hides and OnDisable removes by
    /// this list, so a new root must be entered here or it outlives the component.
    /// </summary>
    Element[] parts = [];
    Element? hud;
    Element toolbar = null!, taskTrack = null!, taskFill = null!, waiting = null!, actionSheet = null!, chatSheet = null!, meeting = null!, result = null!, death = null!, roleBand = null!;
    Label title = null!, assignment = null!, progress = null!, countdown = null!, cooldown = null!, inactiveHeading = null!, inactiveReason = null!, inactiveBody = null!, boardingHint = null!, role = null!, aim = null!;
    Button ready = null!, actionsButton = null!, messages = null!;
    CommunicationPanel chat = null!;
    /// <summary>
    /// Made anew only when Moment changes. Whatever its values depend on must therefore be part of
    /// Moment, or vm goes stale.
    /// </summary>
    SocialViewModel vm;
    Moment? shown;
    /// <summary>
    /// boarded means that the waiting phase was seen and the role display is still to come.
    /// readTasks means that the actions sheet was opened since the role or the last alarm came.
    /// alarmed holds the emergency flag of the frame before.
    /// </summary>
    bool detailsOpen, chatOpen, debriefing, boarded, readTasks, alarmed;
    int shownUnread;

    /// Whoever opens a sheet by key goes on by key: this part of it gets the focus as soon as it is there.
    Element? entered;
    SocialPhase shownPhase;
    SocialLife shownLife;
    string shownMeeting = "", feedbackSignature = "";
    SocialWaitingPlayersObservation? renderedWaiting;

    long Now => App.MatchTime;

    protected override void OnWake()
    {
        owner = SceneObject.Get<NetworkSocialMatch>()!;
        communication = SceneObject.Get<NetworkCooperation>()!;
        capsule = SceneObject.Get<CapsuleCollider>()!;
    }

    protected override void OnUpdate()
    {
        // Only the owning client draws, and only once its own state has arrived. The parts are
        // hidden and not removed, so that ShowFrame can bring them back later.
        if (!owner.IsSpawned || !owner.IsOwner || !owner.IsClient || !SocialVisibilitySystem.IsSocial(owner.Object.Network) || !owner.HasOwnState)
        {
            SetVisible(false);
            return;
        }
        // Build gives up while a UI layer is missing and leaves hud null, so the attempt is
        // repeated in the next frame.
        if (hud is null) Build();
        if (hud is null) return;

        var now = Now;
        var moment = MomentAt(now);
        // A record struct compares member by member, and its times are whole seconds. vm takes the
        // phase from Moment and not from owner.State, because PhaseAt may hold back the end of the
        // match.
        if (moment != shown)
        {
            shown = moment;
            vm = SocialViewModel.Of(owner, moment.Phase, now);
            WriteTexts(now);
        }
        // Comes before ShowFrame, so that sheets closed by a new phase or a death are gone in this
        // very frame.
        FollowChanges();
        ShowFrame();

        chat.Tick(vm.Meeting ? meetingChat : chatOpen, vm.Human, vm.Plays);
        if (vm.Meeting)
        {
            if (chat.Root.Parent != meetingMain) meetingMain.Add(chat.Root);
            RenderMeeting();
        }
        else if (chat.Root.Parent != chatSheet)
        {
            chatSheet.Add(chat.Root);
            // RenderMeeting hides the panel while the ballot is up, so it has to be shown again on
            // its return to the sheet.
            PelmoraUI.Show(chat.Root, true);
        }
        if (vm.Terminal) RenderSummary();
        if (detailsOpen && vm.Alive)
        {
            RenderActions(now);
            RenderWork(now);
        }
        ShowRoster(vm.Phase == SocialPhase.WaitingForPlayers);
        // Focus moves only after ShowFrame has shown the sheet. HearKeys sets entered at the end
        // of one frame, and this line uses it in the next.
        entered?.Tree?.MoveFocus(entered, back: false);
        entered = null;
        if (vm.Plays && !PelmoraUI.InputCaptured && App.Focused && App.Input.Keyboard is { } keyboard) HearKeys(keyboard);
    }

    /// <summary>
    /// With the handlers left on, a second Build would make each event run twice. Clearing hud lets
    /// OnUpdate build again after the component is enabled.
    /// </summary>
    protected override void OnDisable()
    {
        if (hud is null) return;
        PelmoraUI.EscapeRequested -= CloseSheets;
        owner.PermittedEvent -= OnEvent;
        chat.Dispose();
        foreach (var part in parts) part.Remove();
        (hud, parts) = (null, []);
    }

    void Build()
    {
        if (PelmoraUI.HudLayer is not { } layer || PelmoraUI.ScreenLayer is not { } screens) return;
        hud = PelmoraUI.Panel("", "hud social-hud", layer);
        hud.Clear();
        var head = PelmoraUI.Element("social-hud-row wrap", hud);
        title = PelmoraUI.Text("", "social-hud-phase", head);
        assignment = PelmoraUI.Text("", "social-hud-assignment", head);
        var metrics = PelmoraUI.Element("social-hud-row", hud);
        progress = PelmoraUI.Text("", "social-hud-metric", metrics);
        countdown = PelmoraUI.Text("", "social-hud-metric social-hud-clock", metrics);
        cooldown = PelmoraUI.Text("", "social-hud-metric social-hud-cooldown", metrics);
        taskTrack = PelmoraUI.Element("shift-progress", hud);
        taskFill = PelmoraUI.Element("shift-progress-fill", taskTrack);
        waiting = PelmoraUI.Element("social-hud-roster", hud);
        PelmoraUI.Show(waiting, false);
        boardingHint = PelmoraUI.Text("", "muted", hud);

        toolbar = PelmoraUI.Element("hud-actions", layer);
        ready = PelmoraUI.Button("Ready", () => owner.Submit(new SocialReadyCommand { Context = owner.Context(), Ready = !owner.Own.Ready }), "primary", toolbar);
        actionsButton = PelmoraUI.Button("E · Actions", () => (detailsOpen, chatOpen) = (!detailsOpen, false), "", toolbar);
        messages = PelmoraUI.Button("T · Chat", () => (detailsOpen, chatOpen) = (false, !chatOpen), "", toolbar);
        PelmoraUI.Button("Rules", ShowRules, "quiet", toolbar);

        roleBand = PelmoraUI.Element("social-role-band", layer);
        aim = PelmoraUI.Text("", "social-role-aim", roleBand);
        role = PelmoraUI.Text("", "social-role", layer);
        roleBand.Picking = aim.Picking = role.Picking = false;
        PelmoraUI.Show(roleBand, false);
        PelmoraUI.Show(role, false);

        BuildActions(screens);
        chatSheet = PelmoraUI.Panel("Communications", "action-sheet", screens);
        chat = new(communication, chatSheet, socialMode: true);
        BuildMeeting(screens);
        result = PelmoraUI.Panel("Expedition complete", "full-screen debrief", screens);

        death = PelmoraUI.Panel("", "death", screens);
        // Takes the heading that Panel puts first, even for an empty title. If Panel stopped
        // making a Label as its first child, this line would fail.
        inactiveHeading = (Label)death.Children[0];
        inactiveReason = PelmoraUI.Text("", "body", death);
        inactiveBody = PelmoraUI.Text("", "body", death);
        PelmoraUI.Button("Return to rooms", Leave, "quiet", death);

        // The caches are emptied along with the new list: after a disable and a second Build they
        // would still describe the removed elements, and the new ones would stay blank.
        parts = [hud, toolbar, roleBand, role, actionSheet, chatSheet, meeting, result, death];
        (shown, shownUnread, renderedWaiting, renderedMeeting, summarySignature, actionSignature) = (null, 0, null, null, "", null);
        owner.PermittedEvent += OnEvent;
        PelmoraUI.EscapeRequested += CloseSheets;
    }

    /// What begins or ends with a phase, a meeting or the own life.
    void FollowChanges()
    {
        // A client that first sees the match after boarding gets no role display. Clearing boarded
        // below makes it a single showing per boarding.
        boarded |= vm.Phase == SocialPhase.WaitingForPlayers;
        if (boarded && vm.Plays && owner.Own.Assigned)
        {
            boarded = readTasks = false;
            PelmoraUI.Toast("");
            ShowRole();
        }
        if (owner.Own.Life != shownLife)
        {
            shownLife = owner.Own.Life;
            if (!vm.Alive) PutAside();
        }
        if (vm.Phase != shownPhase)
        {
            // The phase being left must be read before the next line overwrites it.
            var voted = shownPhase == SocialPhase.VoteResolution;
            (shownPhase, actionSignature, renderedMeeting, meetingChat) = (vm.Phase, null, null, vm.Phase == SocialPhase.Discussion);
            if (vm.Meeting || vm.Terminal || !vm.Alive) PutAside();
            // The result of a ballot is up for a second only: too short to count the votes.
            else if (voted) PelmoraUI.Toast(Outcome(owner.Meeting) + Votes(owner.Meeting));
            // Not renewed during a meeting, since IsNews would then find no fresh death to name.
            if (!vm.Meeting) knownDead = [.. owner.Meeting.Participants.Where(each => each.Life == SocialLife.Dead).Select(each => each.HobrinId)];
            if (vm.Phase == SocialPhase.Discussion) chat.BeginTalk();
            if (!vm.Terminal) SettleIn(vm.Meeting ? meeting : hud!);
        }
        // A new meeting starts with no choice and no wait, so a selection from the last one cannot
        // be confirmed in this one.
        if (owner.Meeting.MeetingId != shownMeeting)
            (shownMeeting, selection, answerUntil, renderedMeeting) = (owner.Meeting.MeetingId, null, 0, null);

        void PutAside()
        {
            (detailsOpen, chatOpen) = (false, false);
            PelmoraUI.CloseModal();
            PelmoraUI.Toast("");
        }
    }

    /// Whoever has just got a role reads it where the eyes are, below the own figure. Then the words go to their place in the corner.
    void ShowRole()
    {
        var impostor = owner.Own.Alignment == SocialAlignment.Impostor;
        role.Text = vm.Assignment;
        aim.Text = impostor ? "Eliminate the crew, and let nobody see it." : "Do the station's tasks, or vote the Impostor out.";
        roleBand.Classes.Set("impostor", impostor);
        (role.Style.TranslateX, role.Style.TranslateY) = (0, 0);
        role.Animate(RoleMs, share =>
        {
            var seen = share < 1 && vm.Roams && !detailsOpen && !chatOpen;
            PelmoraUI.Show(roleBand, seen);
            PelmoraUI.Show(role, seen);
            if (PelmoraUI.ReducedMotion) return;
            // way stays 0 up to a share of 0.88 and then runs to 1. At 0.94 it is 1 - 0.06 / 0.12
            // = 0.5: the role has gone a quarter of the distance at opacity 0.75, and the band is
            // at 0.5. Both fade in over the first sixteenth, about 206 ms.
            var way = Math.Max(0, 1 - (1 - share) / RoleLeaves);
            (roleBand.Style.Opacity, role.Style.Opacity) = (Math.Min(share * 16, 1 - way), Math.Min(share * 16, 1 - way * way));
            // WorldRect already contains the shift of the frame before. Taking it off gives the
            // resting place; otherwise each shift would build on the last.
            var (from, to) = (role.WorldRect.Center - new Vector2(role.Style.TranslateX, role.Style.TranslateY), assignment.WorldRect.Center);
            (role.Style.TranslateX, role.Style.TranslateY) = ((to.X - from.X) * way * way, (to.Y - from.Y) * way * way);
        });
    }

    /// That of the rules; but first everybody reads which ballot has ended the match.
    SocialPhase PhaseAt(long now)
    {
        if (owner.State.Phase != SocialPhase.GameOver) return owner.State.Phase;
        // Set once, and only if the phase on screen was still one of the ballot and a resolution
        // is there. An end seen at 60000 shows the ballot until 62500. After a kill in play the
        // value stays 0, no time is below it, and GameOver shows at once.
        if (lastBallotUntil == 0 && shownPhase is SocialPhase.Voting or SocialPhase.VoteResolution && owner.Meeting.Resolution.Length > 0) lastBallotUntil = now + LastBallotMs;
        return now < lastBallotUntil ? SocialPhase.VoteResolution : SocialPhase.GameOver;
    }

    /// <summary>
    /// The countdown uses the end of the phase if there is one, otherwise the end of the match.
    /// Times go in as seconds, since raw milliseconds would make a new Moment in nearly each frame.
    /// </summary>
    Moment MomentAt(long now) => new(PhaseAt(now), owner.State, owner.Own, owner.Emergency, owner.Waiting, owner.Human,
        SocialViewModel.Seconds(owner.State.PhaseEndsAtUnixMs >= 1 ? owner.State.PhaseEndsAtUnixMs : owner.State.EndsAtUnixMs, now),
        SocialViewModel.Seconds(owner.Own.KillReadyAtUnixMs, now), SocialViewModel.Seconds(owner.Emergency.EndsAtUnixMs, now));

    /// <summary>
    /// Runs right after vm is made. A text that depends on something outside Moment would go stale
    /// here and belongs in ShowFrame.
    /// </summary>
    void WriteTexts(long now)
    {
        var (state, own, emergency) = (owner.State, owner.Own, owner.Emergency);
        var boarding = vm.Phase == SocialPhase.WaitingForPlayers;
        title.Text = boarding ? "Boarding" : own.Life == SocialLife.Spectator ? "Observing" : vm.Phase == SocialPhase.Exploration ? "Explore" : "Preparing";
        title.Tooltip = vm.Heading;
        assignment.Text = assignment.Tooltip = vm.Assignment;
        progress.Text = boarding ? SeatRange() + " crew" : $"Tasks {state.CrewTasksCompleted}/{state.TaskThreshold}";
        // The cast keeps the fraction: 3 of 8 gives 37.5 percent, where whole numbers would give
        // 0. More tasks than needed stop at 100, and a threshold of 0 is not divided by.
        if (state.TaskThreshold > 0) taskFill.Style.Width = Length.Percent(Math.Min(state.CrewTasksCompleted / (float)state.TaskThreshold, 1) * 100);
        countdown.Text = boarding ? $"{owner.Waiting.ReadyCount}/{owner.Waiting.Players.Count} ready" : vm.Countdown;
        cooldown.Text = cooldown.Tooltip = emergency.Active ? $"LIFE SUPPORT · {SocialViewModel.Seconds(emergency.EndsAtUnixMs, now)}s" : vm.Cooldown;
        boardingHint.Text = owner.Waiting.MinPlayers > owner.Waiting.Players.Count ? $"Waiting for {owner.Waiting.MinPlayers - owner.Waiting.Players.Count} more. They join with the room’s code."
            : own.Ready ? "The expedition begins when everybody is ready." : "Press Ready when you want to begin.";
        (ready.Text, ready.Tooltip) = own.Ready ? ("✓ Ready", "Undo readiness") : ("Ready", "Confirm that you are ready to begin");
        (inactiveHeading.Text, inactiveBody.Text) = own.Life == SocialLife.Spectator
            ? ("Expedition in progress", "The crew has already departed. Stay for the result or join another room.")
            : ("You are out of play", "Your shift has ended. You can stay for the crew’s debrief.");
        inactiveReason.Text = own.Life switch
        {
            SocialLife.Dead => "The Impostor eliminated you.",
            SocialLife.Ejected => "The crew voted you out.",
            // Whose own line is lost is in the lobby; who reads this had an agent.
            SocialLife.Disconnected => "Your agent stopped answering.",
            _ => "",
        };
        // Whose body is found at once reads only here what has happened to him.
        var silence = vm.Phase == SocialPhase.VoteResolution ? "" : "\nOnly the living hear each other and vote.";
        onlooker.Text = $"{inactiveReason.Text}\n{inactiveBody.Text}{silence}".TrimStart();
    }

    /// <summary>
    /// Runs in each frame because it depends on what Moment does not hold: open sheets, unread
    /// messages and what is within reach.
    /// </summary>
    void ShowFrame()
    {
        var (state, own, emergency) = (owner.State, owner.Own, owner.Emergency);
        var (boarding, exploring) = (vm.Phase == SocialPhase.WaitingForPlayers, vm.Phase == SocialPhase.Exploration);
        var impostor = own.Alignment == SocialAlignment.Impostor && vm.Human;

        PelmoraUI.Show(hud, !vm.Terminal && !vm.Meeting);
        hud!.Classes.Set("alarm", emergency.Active);
        hud.Classes.Set("impostor", impostor);
        PelmoraUI.Show(assignment, !boarding && own.Life != SocialLife.Spectator);
        PelmoraUI.Show(cooldown, emergency.Active || impostor);
        PelmoraUI.Show(boardingHint, boarding && vm.Roams);
        PelmoraUI.Show(taskTrack, exploring && state.TaskThreshold > 0);

        PelmoraUI.Show(toolbar, vm.Roams);
        PelmoraUI.Show(ready, boarding);
        ready.Classes.Set("primary", !own.Ready);
        PelmoraUI.Show(actionsButton, exploring);
        actionsButton.Classes.Set("selected", detailsOpen);
        // The brass button is the thing to do next: to read what there is to do, and then whatever is within reach.
        readTasks = detailsOpen || readTasks && (alarmed || !emergency.Active);
        // Must follow the line above, which needs the last frame's value. When an alarm begins,
        // alarmed is still false and readTasks drops unless the sheet is open, so the button calls
        // again. Once the sheet has been opened, readTasks holds until the next alarm.
        alarmed = emergency.Active;
        actionsButton.Classes.Set("primary", exploring && !detailsOpen && (!readTasks || SomethingInReach()));
        PelmoraUI.Show(messages, CanTalk);
        messages.Classes.Set("selected", chatOpen);
        if (chat.Unread != shownUnread) messages.Text = (shownUnread = chat.Unread) > 0 ? $"T · Chat ({shownUnread})" : "T · Chat";

        PelmoraUI.Show(actionSheet, vm.Roams && exploring && detailsOpen);
        PelmoraUI.Show(chatSheet, vm.Roams && chatOpen && CanTalk);
        // Must come before the meeting is hidden: ShowResult asks meeting.Displayed to learn
        // whether a ballot was up until now.
        ShowResult();
        PelmoraUI.Show(meeting, vm.Meeting);
        PelmoraUI.Show(death, vm is { Alive: false, Meeting: false, Terminal: false } && own.Life != SocialLife.Unspecified);
        PelmoraUI.Show(inactiveReason, inactiveReason.Text.Length > 0);

        if (owner.LastAction == feedbackSignature) return;
        // The code is noted before Concerns is asked. An answer that comes too late is thus
        // dropped and not toasted in a later phase.
        feedbackSignature = owner.LastAction;
        // Who can do nothing more has a panel in that place.
        if (vm is { Plays: true, Terminal: false } && feedbackSignature.Length > 0 && Concerns(feedbackSignature)) PelmoraUI.Toast(SocialReasons.Feedback(feedbackSignature));
    }

    /// An answer that comes when the match has gone on says nothing any more.
    bool Concerns(string answer) => answer switch
    {
        "ready_updated" => vm.Phase == SocialPhase.WaitingForPlayers,
        "meeting_started" or "vote_recorded" => vm.Meeting,
        _ => !vm.Meeting,
    };

    /// Whose fall decided the match is seen falling; then the result covers the room slowly. A ballot has been read by then and makes way at once.
    void ShowResult()
    {
        var over = vm.Terminal && !SocialKillPresentation.Playing;
        PelmoraUI.Show(result, over);
        // Only a change starts an animation; without this the entrance would begin anew in each
        // frame.
        if (over == debriefing) return;
        debriefing = over;
        if (meeting.Displayed) SettleIn(result);
        else result.Animate(450, share => result.Style.Opacity = PelmoraUI.ReducedMotion ? 1 : share);
    }

    void ShowRoster(bool boarding)
    {
        var seen = boarding ? owner.Waiting : null;
        if (seen == renderedWaiting) return;
        renderedWaiting = seen;
        PelmoraUI.Show(waiting, seen is not null);
        waiting.Clear();
        if (seen is null) return;
        foreach (var player in seen.Players.Take(Rules.GameMode.Social.MostPlayers))
        {
            var line = PelmoraUI.Text((player.Ready ? "✓ " : "○ ") + player.DisplayName, "social-hud-player", waiting);
            line.Tooltip = player.DisplayName + (!player.Connected ? " · reconnecting" : player.Ready ? " · ready" : " · not ready");
            line.Classes.Set("waits", !player.Ready);
        }
    }

    /// Nobody talks before the match.
    bool CanTalk => communication.Peers.AllowedChannels.Count > 0;

    void HearKeys(Keyboard keyboard)
    {
        if (keyboard.Pressed(Key.T) && CanTalk && !vm.Meeting)
        {
            (detailsOpen, chatOpen) = (false, !chatOpen);
            entered = chatOpen ? chat.Composer : null;
        }
        if (keyboard.Pressed(Key.E) && vm.Phase == SocialPhase.Exploration)
        {
            (detailsOpen, chatOpen) = (!detailsOpen, false);
            // Whoever is at work must not stop it by the next key.
            entered = !detailsOpen ? null : owner.ActiveWorkId.Length > 0 ? work : actionSheet;
        }
        if (keyboard.Pressed(Key.Escape) && !PelmoraUI.EscapeTaken) (detailsOpen, chatOpen) = (false, false);
    }

    void CloseSheets()
    {
        (detailsOpen, chatOpen) = (false, false);
        // In the vote Escape leads from the messages back to the ballot. In a discussion there is
        // no ballot to go back to, so the chat stays.
        if (owner.State.Phase == SocialPhase.Voting) meetingChat = false;
    }

    void SetVisible(bool shown)
    {
        foreach (var part in parts) PelmoraUI.Show(part, shown);
    }

    /// A panel that takes the lead slides up into its place. Of one that covers the room only what is on it does: no strip of the room stays.
    static void SettleIn(Element panel) => panel.Animate(180, share =>
    {
        var below = PelmoraUI.ReducedMotion ? 0 : (1 - share) * 7;
        if (!panel.Classes.Has("full-screen")) panel.Style.TranslateY = below;
        else
            foreach (var part in panel.Children) part.Style.TranslateY = below;
    });

    /// <summary>
    /// Takes the numbers received if they fit together: 4 and 8 give 4–8. With no minimum, or a
    /// maximum below it, the text from the game's own rules stands in.
    /// </summary>
    string SeatRange() => owner.Waiting is { MinPlayers: > 0 and var least, MaxPlayers: var most } && most >= least ? $"{least}–{most}" : Rules.GameMode.Social.Places;

    void ShowRules()
    {
        if (PelmoraUI.OpenModal("Expedition rules") is not { } card) return;
        PelmoraUI.Text(SeatRange() + " players confirm readiness before assignments are made. Your alignment is private.", "body", card);
        PelmoraUI.Text($"Crew win by completing {owner.State.TaskThreshold} station tasks or ejecting all Impostors. An Impostor wins by living parity or unrepaired life support.", "body", card);
        // The decimal divisor keeps parts of a second, so 12500 becomes 12.5 and 12000 just 12.
        // The invariant culture fixes the decimal point.
        PelmoraUI.Text(string.Create(CultureInfo.InvariantCulture, $"Eliminate cooldown: {owner.State.KillCooldownMs / 1000m:0.###}s. Physical range and line of sight are checked by the server."), "body", card);
        PelmoraUI.Text("Messages are player claims. Discuss what you observed, then confirm one final ballot or Skip.", "body", card);
        PelmoraUI.Button("How to play", PelmoraUI.Tutorial, "quiet", card);
    }

    void Leave() => App.Scenes.First<LobbyMenuView>()?.Leave();
}
