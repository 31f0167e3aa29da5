/*
 * Draws the meeting screen, takes the player's ballot and shows the report of a finished match.
 * BuildMeeting makes the elements; after that RenderMeeting runs in each frame of a meeting and
 * RenderSummary in each frame of the terminal phase, and both compare what they read with what
 * they last drew. A ballot goes from a click that sets selection through ConfirmVote to OnEvent,
 * which ends the wait, and the recorded vote comes back in owner.Meeting. FollowChanges shares
 * this state: it resets selection, answerUntil and renderedMeeting for a new meeting.
 */
using Google.Protobuf;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

// The meeting: who is there, what they say, the ballot and what came of it. And the report at the end of a match.
public sealed partial class SocialClientUI
{
    /// <summary>
    /// Filled by ListParticipants only while voting, and empty in the other phases. It lets a new
    /// selection restyle the buttons that stand there instead of making them anew.
    /// </summary>
    readonly Dictionary<string, (Button Button, Label Mark)> ballotChoices = new(StringComparer.Ordinal);
    Element meetingHead = null!, meetingMain = null!, ballot = null!, candidateGrid = null!, ballotFooter = null!;
    ScrollView rosterScroll = null!;
    Label meetingTitle = null!, meetingTime = null!, voteStatus = null!, occasion = null!, onlooker = null!;
    Button meetingMessages = null!, skip = null!, confirm = null!;
    /// <summary>
    /// meetingChat puts roster and chat in the place of the ballot. FollowChanges sets it with each
    /// new phase, true for a discussion and false otherwise; in the vote the player flips it.
    /// </summary>
    bool meetingChat, renderedCanVote;

    /// Until then a ballot waits for its answer. Whoever has sent too much at once gets none, and can confirm again.
    long answerUntil;
    const long AnswerMs = 3000;

    /// The ballot in the making: a participant, the empty text to skip, or nothing yet.
    string? selection, renderedSelection;
    /// <summary>
    /// What RenderMeeting last drew. FollowChanges and Build set it to null to force a full redraw
    /// even where the observation has stayed the same.
    /// </summary>
    SocialMeetingObservation? renderedMeeting;
    (bool Chat, int Unread)? shownNews;
    (SocialMeetingObservation, bool, string?)? shownBallot;
    string summarySignature = "";

    /// Whose death an earlier meeting has heard of.
    HashSet<string> knownDead = [];

    /// The first line of a meeting, which covers all else.
    public Element? MeetingHead => hud is not null && vm.Meeting ? meetingHead : null;

    void BuildMeeting(Element screens)
    {
        meeting = PelmoraUI.Element("panel full-screen meeting-screen", screens);
        meeting.Paint = StarChart.Paint;
        meetingHead = PelmoraUI.Element("row spaced", meeting);
        meetingTitle = PelmoraUI.Text("", "heading grow", meetingHead);
        meetingTime = PelmoraUI.Text("", "eyebrow", meetingHead);
        meetingMessages = PelmoraUI.Button("Messages", () => meetingChat = !meetingChat, "quiet", meetingHead);
        PelmoraUI.Button("Menu", () => App.Scenes.First<LobbyMenuView>()?.OpenMenu(), "quiet", meetingHead);
        var columns = PelmoraUI.Element("meeting-columns", meeting);
        columns.Add(rosterScroll = new("meeting-roster"));
        meetingMain = PelmoraUI.Element("meeting-main", columns);
        occasion = PelmoraUI.Text("", "muted onlooker", meetingMain);
        onlooker = PelmoraUI.Text("", "muted onlooker", meetingMain);
        ballot = PelmoraUI.Element("grow", meetingMain);
        var candidates = new ScrollView("grow");
        ballot.Add(candidates);
        candidateGrid = PelmoraUI.Element("candidate-grid", candidates);
        ballotFooter = PelmoraUI.Element("ballot-footer row", ballot);
        voteStatus = PelmoraUI.Text("Select a participant or Skip.", "muted grow", ballotFooter);
        skip = PelmoraUI.Button("Skip", () => selection = "", "quiet gap", ballotFooter);
        confirm = PelmoraUI.Button("Confirm ballot", ConfirmVote, "primary", ballotFooter);
    }

    void RenderMeeting()
    {
        var (seen, voting) = (owner.Meeting, vm.Phase == SocialPhase.Voting);
        meetingTitle.Text = vm.Heading;
        // When PhaseAt holds the resolution on screen after the end of the match, owner.State
        // already says GameOver and the countdown is left blank.
        meetingTime.Text = owner.State.Phase == SocialPhase.GameOver ? "" : vm.Countdown;
        PelmoraUI.Show(meetingMessages, voting);
        if ((meetingChat, chat.Unread) is var news && news != shownNews)
        {
            shownNews = news;
            meetingMessages.Text = meetingChat ? "Back to ballot" : chat.Unread > 0 ? $"Messages ({chat.Unread})" : "Messages";
        }
        PelmoraUI.Show(rosterScroll, meetingChat);
        PelmoraUI.Show(chat.Root, meetingChat);
        // The recorded ballot replaces the local selection, so the mark shows what counts even if
        // another participant was picked after the wait ran out. Setting answerUntil to 0 ends the
        // wait even though no answer has come.
        if (seen.OwnBallotSubmitted) (selection, answerUntil) = (seen.OwnSkip ? "" : seen.OwnCandidateHobrinId, 0);
        PelmoraUI.Show(ballot, voting && !meetingChat || vm.Phase == SocialPhase.VoteResolution);

        // With a ballot sent at 10000 the wait lasts while Now is below 13000. From then on the
        // player can choose again, unless the ballot has been recorded.
        var votePending = Now < answerUntil;
        var canVote = vm.Plays && !seen.OwnBallotSubmitted && !votePending;
        // The wait is part of canVote, so its start and its end cause a redraw that sets the
        // buttons' Enabled anew. "?" differs from null and from the empty text, so the next block
        // runs and marks the new buttons.
        if (seen != renderedMeeting || canVote != renderedCanVote)
        {
            (renderedMeeting, renderedCanVote, renderedSelection) = (seen, canVote, "?");
            occasion.Text = Occasion(seen);
            candidateGrid.Classes.Set("four", voting && seen.Participants.Count == 4);
            candidateGrid.Refill(() =>
            {
                ListParticipants(seen, voting, canVote);
                if (seen.Resolution.Length > 0) ShowTally(seen);
            });
        }
        if (selection != renderedSelection)
        {
            renderedSelection = selection;
            foreach (var (id, choice) in ballotChoices)
            {
                choice.Button.Classes.Set("selected", id == selection);
                choice.Mark.Text = id == selection ? "●" : "○";
            }
        }
        // While an agent plays, its watcher gets the footer only once the ballot is in, and then
        // reads that it is final.
        PelmoraUI.Show(ballotFooter, voting && vm.Alive && (vm.Human || seen.OwnBallotSubmitted));
        PelmoraUI.Show(occasion, vm is { Alive: true, Phase: SocialPhase.Discussion });
        PelmoraUI.Show(onlooker, !vm.Alive);
        var canPick = voting && canVote;
        skip.Enabled = canPick;
        skip.Classes.Set("selected", selection == "");
        confirm.Enabled = canPick && selection is not null;
        // Leaves when neither the observation, the wait nor the selection has changed. Whatever
        // must run in each frame belongs above this line.
        if ((seen, votePending, selection) is var ballotNow && ballotNow == shownBallot) return;
        shownBallot = ballotNow;
        voteStatus.Text = seen.OwnBallotSubmitted ? "Your ballot is final."
            : votePending ? "Submitting ballot…"
            : selection is null ? "Select a participant or Skip."
            : "Selected: " + (selection == "" ? "Skip" : Name(selection));
    }

    void ListParticipants(SocialMeetingObservation seen, bool voting, bool canVote)
    {
        rosterScroll.Clear();
        ballotChoices.Clear();
        foreach (var participant in seen.Participants)
        {
            var (id, name, living) = (participant.HobrinId, participant.DisplayName, participant.Life == SocialLife.Alive);
            Color? rim = id == owner.Own.HobrinId ? CrewPortrait.Self : null;
            var row = PelmoraUI.Element("participant row", rosterScroll);
            row.Classes.Set("gone", !living);
            CrewPortrait.Show(row, id, participant.Life, rim);
            AddCrewMark(row, id);
            var lines = PelmoraUI.Element("grow", row);
            PelmoraUI.Text(name, "body", lines).Tooltip = name;
            PelmoraUI.Text(participant.Life.ToString(), "muted", lines).Classes.Set("news", IsNews(participant));
            if (!voting) continue;

            // id is declared inside the loop, so each button keeps its own participant. Whoever is
            // not alive gets a button too, but a disabled one.
            var button = PelmoraUI.Button("", () => selection = id, "candidate", candidateGrid);
            (button.Name, button.Tooltip, button.Enabled) = (id, name, canVote && living);
            CrewPortrait.Show(button, id, participant.Life, rim);
            AddCrewMark(button, id);
            lines = PelmoraUI.Element("grow", button);
            PelmoraUI.Text(name, "ballot-name", lines).Picking = false;
            PelmoraUI.Text(participant.Life.ToString(), "ballot-life", lines).Picking = false;
            var mark = PelmoraUI.Text("", "ballot-mark", button);
            lines.Picking = mark.Picking = false;
            ballotChoices[id] = (button, mark);
        }
    }

    void ShowTally(SocialMeetingObservation seen)
    {
        var sheet = PelmoraUI.Element("tally-sheet", candidateGrid);
        sheet.Classes.Set("ejection", seen.Resolution == "ejected");
        PelmoraUI.Text(Outcome(seen), "heading", sheet);
        if (seen.Resolution == "ejected") CrewPortrait.Show(PelmoraUI.Element("ejected", sheet), seen.EjectedHobrinId, SocialLife.Alive);
        foreach (var entry in seen.Result)
        {
            var row = PelmoraUI.Element("row tally-row", sheet);
            PelmoraUI.Text(Candidate(entry), "grow ballot-name", row);
            PelmoraUI.Text(entry.Votes + (entry.Votes == 1 ? " vote" : " votes"), "tally-count", row);
        }
    }

    /// Why everybody stands here all of a sudden.
    string Occasion(SocialMeetingObservation seen) => seen.Participants.Where(IsNews).Select(each => each.DisplayName).ToArray() switch
    {
        [] => "The crew has been called together.",
        [var fallen] => fallen + " is dead.",
        [.. var others, var last] => $"{string.Join(", ", others)} and {last} are dead.",
    };

    /// <summary>
    /// Only Dead counts, not ejected. FollowChanges renews knownDead when a phase outside a meeting
    /// begins, so a death stays news through discussion, vote and resolution. If A died before the
    /// first meeting and B before the second, the second names B alone.
    /// </summary>
    bool IsNews(SocialMeetingParticipant participant) => participant.Life == SocialLife.Dead && !knownDead.Contains(participant.HobrinId);

    string Outcome(SocialMeetingObservation seen) => seen.Resolution == "ejected" ? Name(seen.EjectedHobrinId) + " was ejected." : "No one was ejected.";

    /// No line ends within a name, nor before its votes.
    string Votes(SocialMeetingObservation seen) => seen.Result.Count == 0 ? "" : "\n" + string.Join("\u00A0· ", seen.Result.Select(entry => $"{Candidate(entry)} {entry.Votes}".Replace(' ', '\u00A0')));

    string Candidate(SocialVoteTally entry) => entry.CandidateHobrinId.Length == 0 ? "Skip" : Name(entry.CandidateHobrinId);

    void ConfirmVote()
    {
        // Asked again against the live state, since the button's Enabled dates from the last
        // RenderMeeting and the vote may have closed since.
        if (selection is null || Now < answerUntil || owner.Meeting.OwnBallotSubmitted || owner.State.Phase != SocialPhase.Voting) return;
        // The wait starts only if Submit returns true; after false the player can confirm again at
        // once. Skip is derived from the empty selection, so the two fields of the command cannot
        // contradict each other.
        if (owner.Submit(new SocialCastVoteCommand { Context = owner.Context(), MeetingId = owner.Meeting.MeetingId, CandidateHobrinId = selection, Skip = selection.Length == 0 })) answerUntil = Now + AnswerMs;
    }

    void OnEvent(IMessage message)
    {
        if (message is not SocialActionResultEvent answer) return;
        // The last wrong choice has two answers. What it did to the work is the one to read.
        var exhausted = answer.ReasonCode == "task_attempts_exhausted";
        if (exhausted && vm.Human) PelmoraUI.Toast(SocialReasons.Feedback(answer.ReasonCode));
        // && binds before ||. ShowFrame compares feedbackSignature with owner.LastAction, so a
        // code that is already noted here raises no second toast there.
        if (exhausted || answer.ReasonCode == "incorrect_task_step" && !Works) feedbackSignature = answer.ReasonCode;
        if (answer.Action != SocialAction.CastVote) return;
        // An answer of either kind ends the wait. An accepted one needs nothing more, because the
        // final ballot is read from owner.Meeting; after a rejection the selection stays and can
        // be confirmed again.
        answerUntil = 0;
        if (answer.Accepted) return;
        PelmoraUI.Toast("Ballot rejected: " + answer.ReasonCode);
        // That was the reason; the plain one must not take its place.
        feedbackSignature = answer.ReasonCode;
    }

    /// <summary>
    /// The meeting's own list comes first. A participant who is absent there or has an empty name
    /// is looked up in communication.
    /// </summary>
    string Name(string id)
    {
        foreach (var participant in owner.Meeting.Participants)
            if (participant.HobrinId == id && participant.DisplayName.Length > 0) return participant.DisplayName;
        return communication.DisplayName(id);
    }

    /// The mark that somebody wears on the chest, in the colour of the cloth.
    static void AddCrewMark(Element parent, string id)
    {
        // No mark is drawn without the art catalogue, without a cosmetic for the id, or when its
        // index lies beyond the marks.
        if (AtmosphericArtCatalog.Load() is not { } art || !SocialAvatarArt.TryCosmetic(id, out var index) || index >= art.identityMarks.Length) return;
        var stitch = PelmoraUI.Element("crew-stitch", parent);
        (stitch.Picking, stitch.Style.BackgroundImage, stitch.Style.BackgroundTint) = (false, art.identityMarks[index], SocialAvatarArt.Fabric(index));
    }

    void RenderSummary()
    {
        // A summary that is not there yet is looked for again in the next frame. Once drawn, the
        // same MatchId is left alone: a rebuild in each frame would lock the buttons at the bottom
        // over and over.
        if (owner.Postgame.Summary is not { } summary || summary.MatchId == summarySignature) return;
        summarySignature = summary.MatchId;
        result.Clear();
        result.Paint = StarChart.Paint;
        var decided = summary.WinningSide != SocialAlignment.Unspecified;
        PelmoraUI.Text(decided ? summary.WinningSide + " victory" : "Expedition ended · no winner", "title", result);
        PelmoraUI.Text($"{SocialReasons.Feedback(summary.WinReason)} · {summary.DurationMs / 1000}s", "muted", result);
        var winners = PelmoraUI.Element("winners", result);
        foreach (var player in summary.Players)
            if (player.TeamWon) CrewPortrait.Show(PelmoraUI.Element("winner", winners), player.HobrinId, SocialLife.Alive, player.Alignment == SocialAlignment.Impostor ? CrewPortrait.Ember : null);
        PelmoraUI.Show(winners, winners.Children.Count > 0);
        var players = new ScrollView("grow");
        result.Add(players);
        foreach (var player in summary.Players)
        {
            var row = PelmoraUI.Element("row tally-row", players);
            row.Classes.Set("impostor", player.Alignment == SocialAlignment.Impostor);
            row.Classes.Set("self", player.HobrinId == owner.Own.HobrinId);
            // The portrait has two looks here: Dead stays dead, while ejected and disconnected
            // players are drawn as alive. The outcome text tells them apart, unless they count as
            // survived.
            CrewPortrait.Show(row, player.HobrinId, player.Life == SocialLife.Dead ? SocialLife.Dead : SocialLife.Alive);
            var who = PelmoraUI.Element("grow", row);
            PelmoraUI.Text(player.DisplayName, "ballot-name", who).Tooltip = player.DisplayName;
            PelmoraUI.Text(SocialViewModel.AssignmentLabel(player.Alignment, player.Duty), "ballot-life", who);
            var outcome = PelmoraUI.Element("crew-outcome", row);
            PelmoraUI.Text(!decided ? "No team result" : player.TeamWon ? "Team won" : "Team lost", "tally-count", outcome);
            PelmoraUI.Text(player.Survived ? "Survived" : player.Life.ToString(), "ballot-life", outcome);
        }
        PelmoraUI.Text($"{summary.Kills} eliminations · {summary.BodyReports} reports · {summary.Meetings} meetings · {summary.Votes} ballots", "muted", result);
        var ways = PelmoraUI.Element("row", result);
        PelmoraUI.Button("New expedition", () => App.Scenes.First<LobbyMenuView>()?.RequestFreshRound(), "primary grow gap", ways);
        PelmoraUI.Button("Return to rooms", Leave, "grow", ways);
        // Where "Confirm ballot" was a moment ago: a click that was meant for it must lead nobody out.
        ways.Enabled = false;
        ways.After(HandsOffMs, () => ways.Enabled = true);
    }
}
