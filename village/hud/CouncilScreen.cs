/*
 * Draws the council and the patrol briefing, and turns input into speech, votes and the ringing of
 * the bell. UpdateCouncilHudInput is the entrance for input: it clears what was chosen or typed
 * when the phase or the seat changes, then leads to TryBell, Speak or Vote. DrawCouncilHud picks
 * the matching view for the phase and leaves speech and ballots to CouncilSpeech and
 * CouncilWidgets. The rules and the draft live in Council; the screen itself keeps the ballot
 * chosen but not yet cast, and the phase and owner it was prepared for.
 */
using Pelmora.Engine.Input;
using static Pelmora.Village.CouncilRules;

namespace Pelmora.Village;

/// The council, and the briefing before a patrol night.
public sealed class CouncilScreen(QuarnVillage village, HudKit kit)
{
    readonly CouncilSpeech speech = new(village, kit);
    readonly CouncilWidgets widgets = new(village, kit);
    readonly KeptText<int> seconds = new();
    /// <summary>
    /// The phase and seat of the last Prepare; a difference from the present ones means that the
    /// choice and draft are out of date.
    /// </summary>
    CouncilPhase councilHudPhase;
    CouncilSeat? councilHudOwner;

    /// The chosen ballot: a seat's index, `Abstain` for the white stone, `Uncast` for none.
    int councilChoice = Uncast;

    Council Council => village.Council;

    public BallotTray CouncilTray(float w, float h) => widgets.CouncilTray(w, h);

    /// The card of whoever speaks here: as wide as its name asks.
    Rect CouncilIdentity(float w)
    {
        // The 39 units beside the name hold the portrait and the margins; DrawIdentity takes off
        // the same number when it shortens a long name. A name 100 wide gives a card of 139.
        var width = Council.CouncilLocalSeat is { } own ? Math.Clamp(kit.HudMeasure(own.name) + 39, 113, 190) : 113;
        return new(MathF.Floor(w) - 7 - width, 7, width, 36);
    }

    public void DrawCouncilHud(VillageHud hud, float w, float h)
    {
        var (phase, own, two) = (Council.councilPhase, Council.CouncilLocalSeat, village.Cast.secondTraveller is not null);
        // The card is also needed without a seat when there are two travellers, because a click on
        // it switches between them.
        var identity = phase != CouncilPhase.Ringing && (own is not null || two);
        DrawBanner(w, phase, identity);
        if (phase == CouncilPhase.Ringing)
        {
            kit.FloatingCaption(w / 2, h - 40, "Деревня собирается у лесного костра", HudPaper, w - 20);
            return;
        }
        if (identity) DrawIdentity(hud, CouncilIdentity(w), own, two);
        // Without a seat there is nothing to say, so the talk goes to the last branch and may
        // reach down almost to the lower edge.
        if (phase == CouncilPhase.Discussion && own is not null)
        {
            speech.DrawCouncilSpeech(hud, w, widgets.CouncilSpeechBottom(w, h));
            widgets.DrawCouncilBark(hud, own, w, h);
        }
        else if (phase == CouncilPhase.Voting) widgets.DrawCouncilBallots(hud, speech, w, h, councilChoice);
        else
        {
            speech.DrawCouncilSpeech(hud, w, h - 14);
            if (phase == CouncilPhase.Verdict) widgets.DrawCouncilVerdict(speech, w, h);
        }
    }

    void DrawBanner(float w, CouncilPhase phase, bool identity)
    {
        var card = CouncilIdentity(w).X;
        // The banner gives way to the card on its right. With w = 400 and a card 113 wide, the
        // card starts at 280; the centred banner would start at 102 and is moved to 79, ending 5
        // units before the card.
        var width = identity ? Math.Min(196, card - 9) : 196;
        var x = MathF.Round((w - width) / 2);
        if (identity) x = Math.Max(4, Math.Min(x, card - width - 5));
        kit.HudPanel(new(x, 7, width, 31));
        kit.DrawCouncilStamp(phase switch { CouncilPhase.Ringing => Swing, CouncilPhase.Discussion => 4, _ => 5 }, x + 6, 11);
        kit.HudText(x + 30, 12, phase switch
        {
            CouncilPhase.Ringing => "Вечерний звон",
            CouncilPhase.Discussion => "Круг у огня",
            CouncilPhase.Voting => "Чаша голосов",
            _ => "Слово схода",
        }, HudPaper);
        var (length, time) = (Council.CouncilPhaseLength, Council.councilTime);
        // Time may run past the length of the phase; what is left then stays at 0.
        var left = Math.Max(0, length - time);
        kit.HudText(x + width - 31, 12, seconds.Of((int)Math.Ceiling(left), static it => it + "с"), HudGold);
        kit.Bar(x + 10, 32, width - 20, 1, HudLeather);
        // The larger of length and time, and at least 0.01, is the divisor, so a phase of no
        // length shows an empty bar instead of dividing by zero.
        kit.Bar(x + 10, 32, MathF.Round((width - 20) * (float)Math.Clamp(left / Math.Max(Math.Max(length, time), 0.01), 0, 1)), 1, HudGold);
    }

    /// The stamps of the bell swing with it.
    int Swing => (int)Math.Round(Math.Sin(9 * village.Clock.Now)) + 1;

    void DrawIdentity(VillageHud hud, Rect card, CouncilSeat? own, bool two)
    {
        kit.HudPanel(card);
        if (own is not null)
        {
            speech.DrawCouncilFace(own, CouncilSpeech.CouncilPortraitAt(card.X + 18, card.Center.Y - 12));
            // With two travellers the name moves up to make room for the key cap beneath it; alone
            // it sits in the middle.
            kit.HudText(card.X + 35, two ? 9 : 17, kit.FitInk(own.name, card.Width - 39), HudPaper);
        }
        if (!two) return;
        kit.KeyCap(card.X + 45, 26, Keys.Cap(Keys.Companion));
        if (hud.Points(card)) hud.Hover("Сменить путника", KeyTexts.OwnVoice);
    }

    public void DrawPatrolBriefing(VillageHud hud, float w, float h)
    {
        // Ringing has its own small banner; in any other phase the briefing is drawn, so the
        // caller decides when this method applies.
        if (Council.councilPhase == CouncilPhase.PatrolRinging)
        {
            var left = MathF.Floor(w / 2 - 87);
            kit.HudPanel(new(left, 10, 174, 29));
            kit.DrawCouncilStamp(Swing, left + 8, 15);
            kit.HudText(left + 30, 15, "К лесному костру", HudGold);
            return;
        }
        var width = Math.Min(424, w - 22);
        var (x, y) = (MathF.Round((w - width) / 2), h - 69);
        kit.HudPanel(new(x, y, width, 57));
        // The caller's stamp floats over his head when the head can be found, and is held inside
        // the screen and above the panel.
        if (Council.SeatFor(Council.councilCaller) is { } caller && speech.CouncilHead(caller, out var head, out _))
            kit.DrawCouncilStamp(1, Math.Clamp(MathF.Round(head.X - 10), 4, w - 24), Math.Clamp(MathF.Round(head.Y - 17), 4, y - 21));
        kit.HudCenter(x + width / 2, y + 4, "Ночная дружина", HudGold);
        kit.DrawWrapped(x + 11, y + 18, Council.councilTime < 4
            ? "У кварна видели чудовище. До рассвета дороги обходит дружина."
            : "Не попадайтесь в свет дозорных. Ищите укрытие и держите повязку под рукой.", width - 22, HudPaper);
        // The bar starts full and is used up when the briefing's time is over.
        kit.Bar(x + 6, y + 53, (width - 12) * (1 - (float)Math.Clamp(Council.councilTime / NightPatrols.PatrolBriefingSeconds, 0, 1)), 1, HudRim);
    }

    /// True when the input was for the council.
    public bool UpdateCouncilHudInput(VillageHud hud, Keyboard? keys, Mouse? mouse, float w, float h)
    {
        var (phase, own, click) = (Council.councilPhase, Council.CouncilLocalSeat, mouse is { Pressed: true });
        if (phase == CouncilPhase.None)
        {
            // The council has just ended: the draft and the choice are cleared once, before the
            // bell can be rung again.
            if (councilHudPhase != CouncilPhase.None) Prepare(phase, null);
            return TryBell(hud, keys, click, w);
        }
        // A change of seat counts as well, so a ballot chosen for one traveller cannot be cast by
        // the other.
        if (phase != councilHudPhase || own != councilHudOwner) Prepare(phase, own);
        // The phone's line comes before everything else: while the poll reports true, no click or
        // key reaches the council beneath, and a finished line is sent at once.
        if (Council.PollPhoneLine(out var finished))
        {
            if (finished) widgets.SendCouncilDraft();
            return true;
        }
        if (village.Cast.secondTraveller is not null && (keys?.Pressed(Keys.Companion) == true || click && hud.Points(CouncilIdentity(w))))
        {
            // Closed before the switch, while the traveller who was writing still holds the seat.
            Council.CloseCouncilDraft();
            Council.CouncilSwitchTraveller();
            return true;
        }
        // Someone without a seat can do nothing here, but the input still counts as used, so it
        // does not act on the village during a council.
        if (own is null) return true;
        var enter = keys is not null && (keys.Pressed(Key.Enter) || keys.Pressed(Key.KeypadEnter));
        if (phase == CouncilPhase.Discussion) Speak(hud, keys, enter, click, widgets.CouncilBark(w, h), own);
        else if (phase == CouncilPhase.Voting && own.ballot == Uncast) Vote(hud, keys, enter, click, CouncilTray(w, h), own);
        return true;
    }

    /// <summary>
    /// Clears everything that belongs to the former phase or seat, then remembers the new pair so
    /// that this happens once for each change.
    /// </summary>
    void Prepare(CouncilPhase phase, CouncilSeat? own)
    {
        Council.CloseCouncilDraft();
        councilChoice = Uncast;
        widgets.councilWaitForVoice = 0;
        (councilHudPhase, councilHudOwner) = (phase, own);
    }

    bool TryBell(VillageHud hud, Keyboard? keys, bool click, float w)
    {
        // The bell needs a running watch, and neither an open bench nor the help page may be in
        // the way; false leaves the input to others.
        if (!village.Watch.WatchRunning || village.Benches.CraftOpen || hud.hudHelp) return false;
        if (keys?.Pressed(Keys.Council) != true && !(click && hud.Points(DutyCard.BellDial(w)))) return false;
        if (!Council.TryRingCouncil())
        {
            // Who wants to ring learns what it waits for.
            village.Messages.TellRunes(Council.CouncilBellHint);
            return false;
        }
        hud.hudClosedOn = village.Clock.Frame;
        return true;
    }

    void Speak(VillageHud hud, Keyboard? keys, bool enter, bool click, Rect bar, CouncilSeat own)
    {
        var onLine = click && hud.Points(widgets.CouncilLine(bar));
        if (Council.CouncilTyping)
        {
            // Escape is looked at before sending, so when both come in the same frame the line is
            // given up.
            if (keys?.Pressed(Key.Escape) == true)
            {
                Council.CloseCouncilDraft();
                return;
            }
            if (enter || click && hud.Points(widgets.CouncilSendButton(bar)))
            {
                widgets.SendCouncilDraft();
                return;
            }
            if (keys?.Pressed(Key.Backspace) == true) Council.EraseCouncilCharacter();
            // This does not return: the click that closes the draft can still pick a reply or a
            // seat further down.
            if (click && !onLine) Council.CloseCouncilDraft();
        }
        // A line of the phone that came too soon still waits.
        else if (Council.councilDraft.Length > 0 && click && hud.Points(widgets.CouncilSendButton(bar)))
        {
            widgets.SendCouncilDraft();
            return;
        }
        else if (enter || onLine) Council.BeginCouncilDraft(keys, Council.councilDraft);
        // Enter alone, or a click on the line, is finished here; the rest is for clicks elsewhere.
        if (!click || onLine) return;
        for (var i = 0; i < ReplyWords.Length; i++)
            if (hud.Points(widgets.CouncilReply(i, bar)))
            {
                // Replies are found by the position of their button, so RepliesOf must give at
                // least as many entries as ReplyWords, in the same order.
                widgets.TryCouncilMessage(RepliesOf(own)[i]);
                return;
            }
        // A click on another's seat writes an accusation into the draft and leaves it to be
        // changed or sent. The bar is excluded, since a seat may lie behind it.
        if (!hud.Points(bar) && speech.CouncilSeatAt(hud.Pointer) is { } seat && seat != own) Council.BeginCouncilDraft(keys, CouncilAccusationText(seat));
    }

    /// The first click chooses a card, the second one casts the stone; Enter casts what is chosen.
    void Vote(VillageHud hud, Keyboard? keys, bool enter, bool click, BallotTray tray, CouncilSeat own)
    {
        var seats = Council.CouncilSeats.Count;
        if (keys is not null)
        {
            for (var i = 0; i < Math.Min(9, seats); i++)
                if (keys.Pressed(Key.Digit1 + i) && i != own.number - 1) councilChoice = i;
            if (keys.Pressed(Key.Digit0)) councilChoice = Abstain;
        }
        // One card more than there are seats: with 6 seats, cards 0 to 5 are people and card 6 is
        // the white stone.
        for (var i = 0; click && i <= seats; i++)
        {
            if (!hud.Points(tray.CouncilCard(i))) continue;
            var value = i == seats ? Abstain : i;
            // The voter's own card takes the click but changes nothing, so an earlier choice
            // stays.
            if (value == own.number - 1) return;
            if (value == councilChoice) Council.CouncilVote(value);
            else councilChoice = value;
            return;
        }
        // A click on a card has returned by now, so what remains is Enter or the cast button, and
        // either needs a choice. A number key and Enter in the same frame choose and cast
        // together.
        if (councilChoice != Uncast && (enter || click && hud.Points(widgets.CouncilCastButton(tray.Area)))) Council.CouncilVote(councilChoice);
    }
}
