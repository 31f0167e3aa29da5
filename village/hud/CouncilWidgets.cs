/*
 * Lays out and draws the council's controls along the lower edge: the speech bar, the ballot cards
 * and the verdict. The rectangle methods work from the HUD size and the current council, so
 * drawing and pointer tests agree when both pass the same sizes. Drawing reads the Council and
 * changes nothing in it; words go to it through TryCouncilMessage, which SendCouncilDraft uses for
 * a typed line. A refused line sets councilWaitForVoice, and the bar shows another caption until
 * that moment has passed.
 */
using static Pelmora.Village.CouncilRules;

namespace Pelmora.Village;

/// Where the ballots lie. The last card, after those of the seats, is the white stone.
public readonly record struct BallotTray(Rect Area, int CouncilColumns)
{
    public const int CardPitch = 52;

    public Rect CouncilCard(int index)
    {
        // With an area 464 wide and 7 columns, floor(452 / 7) is 64 and the left margin is 8.
        // Index 8 then lies in column 1, row 1, at X + 72 and Y + 57, sized 62 by 50; the 2 left
        // over separate the cards.
        var width = MathF.Floor((Area.Width - 12) / CouncilColumns);
        return new(Area.X + MathF.Floor((Area.Width - width * CouncilColumns) / 2) + index % CouncilColumns * width, Area.Y + 5 + index / CouncilColumns * CardPitch, width - 2, CardPitch - 2);
    }
}

/// What one speaks, votes and learns with: speech bar, ballots, verdict. Drawing and input use the same rectangles.
public sealed class CouncilWidgets(QuarnVillage village, HudKit kit)
{
    /// Below fewer cards there would be no room for what is said of them.
    const int FewestCards = 5;

    /// So long the circle reads what it has come together for.
    const double PurposeSeconds = 6;

    /// <summary>
    /// The makers of these texts are static lambdas, so whatever varies in a text must come in
    /// through its key. To show one more value, widen the tuple.
    /// </summary>
    readonly KeptText<(int Cast, int Of)> cast = new();
    readonly KeptText<int> white = new();
    readonly KeptText<ValueTuple<string>> quote = new(), suspect = new(), exile = new();
    readonly KeptText<(int Votes, bool Tied)> votes = new();

    /// Until then the bar asks to wait.
    public double councilWaitForVoice;

    Council Council => village.Council;
    bool Waits => village.Clock.Unscaled < councilWaitForVoice;

    /// Fingers need larger places.
    bool Touch => kit.MobileTouchActive;

    public Rect CouncilBark(float w, float h)
    {
        var width = Math.Min(w - 18, 472);
        return new(MathF.Floor((w - width) / 2), h - (Touch ? 86 : 67), width, Touch ? 78 : 57);
    }

    /// What is said ends above the bar, and above the caption that it has for a while.
    public float CouncilSpeechBottom(float w, float h) => CouncilBark(w, h).Y - (Waits || Council.councilTime < PurposeSeconds ? 23 : 4);

    public Rect CouncilLine(Rect bar) => new(bar.X + 7, bar.Y + 5, bar.Width - 14, Touch ? 32 : 22);

    public Rect CouncilSendButton(Rect bar)
    {
        var (line, width) = (CouncilLine(bar), Touch ? 70 : 46);
        return new(line.EndX - width, line.Y, width, line.Height);
    }

    public Rect CouncilReply(int index, Rect bar)
    {
        // The 20 taken off are 7 at either end and two gaps of 3: a bar of 472 gives replies 150
        // wide. There is room for index 0 to 2.
        var width = MathF.Floor((bar.Width - 20) / 3);
        return new(bar.X + 7 + index * (width + 3), bar.Y + (Touch ? 41 : 30), width, Touch ? 32 : 20);
    }

    /// The ballots lie in one row when they can. Long names take wider cards and a second row.
    public BallotTray CouncilTray(float w, float h)
    {
        var (cards, widest, room) = (Council.CouncilSeats.Count + 1, 0f, w - 30);
        foreach (var seat in Council.CouncilSeats) widest = Math.Max(widest, kit.HudMeasure(seat.name));
        // A name may widen the cards only as far as half of them, rounded up, still fit in a row;
        // that keeps the tray to two rows while cards of 59 allow it. With room 450, 9 cards and a
        // widest name of 50 this is max(59, min(56, 90)) = 59.
        var narrowest = Math.Max(59, Math.Min(widest + 6, MathF.Floor(room / ((cards + 1) / 2))));
        var width = Math.Min(Math.Max(cards, FewestCards) * Math.Max(69, narrowest), room);
        // In that example width is min(9 * 69, 450) = 450, which gives 7 columns, and (9 + 6) / 7
        // makes 2 rows. At least one seat is needed, since Math.Clamp throws when cards is below
        // 2.
        var columns = Math.Clamp((int)(width / narrowest), 2, cards);
        // The 33 or 45 beyond the rows hold the margin above the cards and the footer where
        // CouncilCastButton lies, so change them together.
        var height = (cards + columns - 1) / columns * BallotTray.CardPitch + (Touch ? 45 : 33);
        return new(new(MathF.Floor((w - width - 14) / 2), h - 8 - height, width + 14, height), columns);
    }

    public Rect CouncilCastButton(Rect tray) => new(tray.EndX - 117, tray.EndY - (Touch ? 37 : 24), 111, Touch ? 32 : 19);

    /// Says a line; one that came too soon is kept, and the bar says why.
    public bool TryCouncilMessage(string words)
    {
        var heard = Council.CouncilSpeak(words);
        // A refusal holds the waiting caption for 1.3 on the unscaled clock, the same one that
        // Waits reads; a line that was heard ends it at once.
        councilWaitForVoice = heard ? 0 : village.Clock.Unscaled + 1.3;
        return heard;
    }

    public void SendCouncilDraft()
    {
        // A blank draft closes without being spoken. A refused one stays open with its words, so
        // it can be sent again.
        if (string.IsNullOrWhiteSpace(Council.councilDraft) || TryCouncilMessage(Council.councilDraft.Trim())) Council.CloseCouncilDraft();
    }

    public void DrawCouncilBark(VillageHud hud, CouncilSeat own, float w, float h)
    {
        var bar = CouncilBark(w, h);
        kit.HudPanel(bar);
        // The request to wait comes before the purpose and stays while the bar is pointed at; the
        // purpose gives way to the pointer.
        if (Waits) kit.FloatingCaption(w / 2, bar.Y - 20, "Дайте прозвучать своей реплике", HudGold, bar.Width);
        else if (Council.councilTime < PurposeSeconds && !hud.Points(bar)) kit.FloatingCaption(w / 2, bar.Y - 20, "Кого изгнать? Скоро голосование", HudPaper, bar.Width);
        DrawLine(hud, CouncilLine(bar), CouncilSendButton(bar));
        // ReplyWords, ReplyIcons, the labels and the replies run in parallel, so the others need
        // an entry for every index of ReplyWords.
        for (var i = 0; i < ReplyWords.Length; i++)
        {
            var reply = CouncilReply(i, bar);
            var pointed = hud.Points(reply);
            kit.HudFill(reply, pointed ? HudLeather : HudSocket);
            kit.DrawFitting(ReplyIcons[i], reply.X + 3, Touch ? reply.Center.Y - 10 : reply.Y);
            kit.HudText(reply.X + 25, Touch ? reply.Center.Y - 8 : reply.Y + 1, kit.FitInk(LabelsOf(own)[i], reply.Width - 26), HudPaper);
            if (pointed && !Waits && !Council.CouncilTyping) hud.Hover("Сказать", RepliesOf(own)[i]);
        }
    }

    void DrawLine(VillageHud hud, Rect line, Rect send)
    {
        kit.HudFill(line, HudSocket);
        kit.Bar(line.X + 1, line.Y + 1, line.Width - 2, 1, HudRim);
        kit.DrawCouncilStamp(4, line.X + 3, line.Y + 1);
        // An unsent draft counts as writing even when typing has stopped, so it stays in view
        // instead of the invitation.
        var (writing, room) = (Council.CouncilTyping || Council.councilDraft.Length > 0, send.X - line.X - 28);
        var text = writing ? kit.EndOf(Council.councilDraft, room - 4) : kit.FitInk("Написать у костра", room);
        kit.HudText(line.X + 26, Touch ? line.Center.Y - 8 : line.Y + 3, text, writing ? HudPaper : HudMuted);
        // The cursor shows in the first half of each second: at 3.2 the whole part of the product
        // is 6, even; at 3.7 it is 7, odd.
        if (writing && (int)(2 * village.Clock.Unscaled) % 2 == 0) kit.Bar(line.X + 27 + kit.HudMeasure(text), line.Y + 6, 1, 11, HudGold);
        if (Touch && Council.councilDraft.Length > 0) kit.HudCenter(send.Center.X, send.Center.Y - 8, "Сказать", HudGold);
        kit.KeyCap(send.Center.X, line.Y + 4, "Enter");
        if (!hud.Points(line)) return;
        if (writing) hud.Hover("Отправить реплику", "Enter   Отправить · Esc   Свернуть");
        else hud.Hover("Написать у костра", "Щелчок по жителю предложит его имя для схода");
    }

    /// `councilChoice` is a seat's index, -1 for the white stone, -2 for none.
    public void DrawCouncilBallots(VillageHud hud, CouncilSpeech faces, float w, float h, int councilChoice)
    {
        var (seats, own) = (Council.CouncilSeats, Council.CouncilLocalSeat);
        var tray = CouncilTray(w, h);
        // Without an own seat done is true as well, which shuts the vote for a spectator. The
        // choice then still comes from councilChoice, as there is no ballot to read.
        var done = own is not { ballot: Uncast };
        var choice = own is not null && done ? own.ballot : councilChoice;
        kit.HudPanel(tray.Area);
        var stones = 0;
        for (var i = 0; i <= seats.Count; i++)
        {
            var seat = i < seats.Count ? seats[i] : null;
            if (seat is { ballot: not Uncast }) stones++;
            // The card after the seats stands for Abstain, not for its index. The null test
            // matters for a spectator: null == null would mark the white card as one's own.
            DrawCard(hud, faces, tray.CouncilCard(i), seat, seat is not null && seat == own, choice == (seat is null ? Abstain : i), done);
        }
        DrawFooter(tray.Area, own, done, choice, stones);
    }

    void DrawCard(VillageHud hud, CouncilSpeech faces, Rect card, CouncilSeat? seat, bool mine, bool chosen, bool done)
    {
        var (x, y, width, height) = card;
        var (frame, pointed) = (chosen ? HudGold : HudLeather, hud.Points(card));
        kit.Bar(x + 1, y, width - 2, height, frame);
        kit.Bar(x, y + 2, width, height - 4, frame);
        kit.Bar(x + 2, y + 2, width - 4, height - 4, pointed && !done && !mine ? HudLeather : HudSocket);
        if (seat is null) kit.DrawCouncilStamp(6, x + width / 2 - 10, y + 7);
        else faces.DrawCouncilFace(seat, CouncilSpeech.CouncilPortraitAt(x + width / 2, y + 5));
        if (mine) kit.Diamond(x + 8, y + 8, HudJade);
        else kit.HudText(x + 4, y + 1, CouncilSpeech.Digits[seat?.number ?? 0], HudMuted);
        if (chosen)
        {
            kit.Diamond(x + width - 8, y + 8, HudGold);
            kit.Bar(x + width - 9, y + 7, 2, 1, HudInk);
        }
        DrawName(seat?.name ?? "Никто", x + width / 2, y + 32, width - 4, mine ? HudJade : HudPaper);
        if (!pointed) return;
        if (seat is null)
        {
            hud.Hover("Белый камень", "Если белых камней не меньше, чем у лидера, все остаются");
            return;
        }
        // What the person said comes first, whatever the state of the vote, and without asking
        // whether the time of the bubble is over.
        var note = !string.IsNullOrEmpty(seat.spoken) ? quote.Of(new(seat.spoken), static it => $"«{it.Item1}»")
            : mine ? "Это ваш портрет"
            : done ? ""
            : chosen ? "Ещё один щелчок — опустить камень"
            : "Выбрать для голосования";
        hud.Hover(faces.TitleOf(seat), note);
    }

    /// The widest names stand in two lines.
    void DrawName(string name, float middle, float y, float room, Color color)
    {
        if (kit.HudMeasure(name) <= room)
        {
            kit.HudCenter(middle, y, name, color);
            return;
        }
        var (cut, used) = (0, 0f);
        while (cut < name.Length && used + kit.Advance(name[cut]) <= room) used += kit.Advance(name[cut++]);
        // If "Anna-Ma" of "Anna-Maria" fits, the hyphen at 4 moves the cut to 5 and gives "Anna-"
        // and "Maria". Without a separator after the first letter, the name is cut where the room
        // ends.
        if (name.AsSpan(0, cut).LastIndexOfAny(" -_") is > 0 and var gap) cut = gap + 1;
        kit.HudCenter(middle, y - 6, name.AsSpan(0, cut), color);
        kit.HudCenter(middle, y + 4, name.AsSpan(cut), color);
    }

    void DrawFooter(Rect tray, CouncilSeat? own, bool done, int choice, int stones)
    {
        var button = CouncilCastButton(tray);
        kit.HudFill(button, done || choice == Uncast ? HudSocket : HudLeather);
        if (!done && choice != Uncast && Touch) kit.HudCenter(button.Center.X, button.Center.Y - 8, "Подать голос", HudGold);
        else if (!done && choice != Uncast)
        {
            kit.HudText(button.X + 4, button.Y + 1, "Подать", HudGold);
            kit.KeyCap(button.EndX - 26, button.Y + 2, "Enter");
        }
        else kit.HudCenter(button.Center.X, button.Y + 1, own is null ? "Наблюдение" : done ? "Подано" : "Выбрать", done && own is not null ? HudJade : HudMuted);
        kit.DrawCouncilStamp(5, tray.X + 6, button.Y - 1);
        var counted = cast.Of((stones, Council.CouncilSeats.Count), static it => $"{it.Cast} / {it.Of}");
        kit.HudText(tray.X + 30, button.Y + 1, counted, HudGold);
        var x = tray.X + 42 + kit.HudMeasure(counted);
        // The order matters: the values for no choice and for the white stone are not seat
        // indexes, so both must be sorted out before CouncilSeats[choice] is read.
        var status = done ? "Ждём остальных"
            : choice == Uncast ? "Кому отдать камень?"
            : choice == Abstain ? "Оставить всех"
            : suspect.Of(new(Council.CouncilSeats[choice].name), static it => "За изгнание · " + it.Item1);
        kit.HudText(x, button.Y + 1, kit.FitInk(status, button.X - x - 6), HudMuted);
    }

    public void DrawCouncilVerdict(CouncilSpeech faces, float w, float h)
    {
        var width = Math.Min(w - 20, 316);
        var card = new Rect(MathF.Floor((w - width) / 2), h - 63, width, 52);
        kit.HudPanel(card);
        string first, second;
        if (Council.CouncilCondemned is { } condemned)
        {
            faces.DrawCouncilFace(condemned, CouncilSpeech.CouncilPortraitAt(card.X + 25, card.Center.Y - 12));
            first = exile.Of(new(condemned.name), static it => "Изгнание · " + it.Item1);
            second = votes.Of((condemned.votes, Council.councilTied), static it => (it.Tied ? "Жребий · голосов " : "Голосов · ") + it.Votes);
        }
        else
        {
            // Seats whose ballot is still Uncast are not counted as white stones.
            var stones = 0;
            foreach (var seat in Council.CouncilSeats)
                if (seat.ballot == Abstain) stones++;
            kit.DrawCouncilStamp(6, card.X + 15, card.Y + 16);
            first = "Деревня оставляет всех";
            second = white.Of(stones, static count => $"Белых камней · {count}");
        }
        kit.HudText(card.X + 48, card.Y + 6, kit.FitInk(first, width - 53), HudPaper);
        kit.HudText(card.X + 48, card.Y + 28, kit.FitInk(second, width - 53), HudGold);
    }
}
