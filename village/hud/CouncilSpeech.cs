/*
 * Draws what people at the council fire say, as paper bubbles near their heads, and supplies seat
 * hit tests, titles and portraits to the council HUD. DrawCouncilSpeech drives a frame:
 * ProtectFacesAndFire measures what should stay visible and drops outdated bubbles, then
 * DrawBubble wraps the words, finds a place if none is held, and paints. What lasts between frames
 * sits in one CouncilLetter per seat number. SpeechPosition reads the measured faces, the flame
 * and the held bubbles, so the measuring has to come first.
 */
namespace Pelmora.Village;

/// The speech bubbles over the heads at the fire, and whose head is where.
public sealed class CouncilSpeech(QuarnVillage village, HudKit kit)
{
    const int CouncilPortraitSize = 24;

    /// Numbers of seats; there are never more people than snapshots can name.
    public static readonly string[] Digits = [.. Enumerable.Range(0, 49).Select(number => number.ToString(System.Globalization.CultureInfo.InvariantCulture))];

    readonly List<Rect> councilFaces = [];
    /// <summary>
    /// Grown by LetterOf. The letter of seat number n stands at index n - 1, so numbers start at 1,
    /// and a letter follows the number, not the CouncilSeat object.
    /// </summary>
    readonly List<CouncilLetter> councilLetters = [];
    Rect councilFlameBounds;
    readonly KeptText<(string Name, int Trade)> title = new();
    Texture? councilPortraits;

    List<CouncilSeat> Seats => village.Council.CouncilSeats;

    /// Where the figure of a seat has its head and its feet, in HUD units.
    public bool CouncilHead(CouncilSeat seat, out Vector2 head, out Vector2 sole)
    {
        (head, sole) = (default, default);
        if (village.Clearing.CouncilPortraitFigure(seat.person) is not { } figure) return false;
        var at = figure.SceneObject.Position;
        // The head is taken 0.94 world units from the feet, along Y turned by the view's upright
        // rotation rather than along plain Y.
        head = OnHud(at + 0.94f * Vector3.Transform(Vector3.UnitY, village.View.upright));
        sole = OnHud(at);
        return true;
    }

    Vector2 OnHud(Vector3 place)
    {
        var (share, window) = (village.villageCamera.ToViewport(place), village.App.Window);
        var surface = kit.HudSurface(window);
        return HudKit.HudPointOn(surface, new(share.X * window.Width, share.Y * window.Height), kit.ScaleOn(surface));
    }

    public CouncilSeat? CouncilSeatAt(Vector2 pointer)
    {
        foreach (var seat in Seats)
        {
            if (!CouncilHead(seat, out var head, out var sole)) continue;
            var tall = sole.Y - head.Y;
            // A figure 30 high gives a strip 20.1 wide around the head; a tiny one still gets 14
            // by 10. Where strips overlap, the seat earlier in the list takes the pointer.
            var width = Math.Max(14, 0.67f * tall);
            if (new Rect(head.X - width / 2, head.Y, width, Math.Max(10, tall)).Contains(pointer)) return seat;
        }
        return null;
    }

    public void DrawCouncilSpeech(VillageHud hud, float w, float bottom)
    {
        if (village.Council.councilPhase != CouncilPhase.Discussion) return;
        ProtectFacesAndFire();
        var (hovered, own, limit) = (CouncilSeatAt(hud.Pointer), village.Council.CouncilLocalSeat, Math.Min(0.3f * w, 137));
        foreach (var seat in Seats)
        {
            if (!CouncilHead(seat, out var head, out _) || head.X < -10 || head.X > w + 10 || head.Y > bottom + 15) continue;
            if (Speaks(seat)) DrawBubble(seat, head, limit, w, bottom);
            else if (seat == hovered) hud.Hover(TitleOf(seat), seat == own ? "" : "Щёлкните, чтобы назвать подозреваемого");
        }
    }

    bool Speaks(CouncilSeat seat) => !string.IsNullOrEmpty(seat.spoken) && seat.speechUntil > village.Clock.Now;

    void DrawBubble(CouncilSeat seat, Vector2 head, float limit, float w, float bottom)
    {
        // Wrapping comes before the place is checked, because changed words or width clear
        // letter.bubble and so call for a new place.
        var letter = WrapCouncilSpeech(seat, limit);
        var (width, height) = (Math.Max(kit.HudMeasure(seat.name) + 15, letter.widest) + 12, 14 * letter.lines.Count + 19);
        // It stays where it is read, whoever begins or ends to speak meanwhile.
        if (letter.bubble == default || letter.bubble.EndY > bottom)
        {
            // Hides counts the bubbles of the seats, this one too, so the old place must be gone
            // before the search or the new one would be charged for overlapping it.
            letter.bubble = default;
            letter.bubble = SpeechPosition(head, width, height, w, bottom);
        }
        var (x, y) = (letter.bubble.X, letter.bubble.Y);
        DrawBarkTail(letter.bubble, head);
        kit.Bar(x + 2, y, width - 4, height, HudInk);
        kit.Bar(x, y + 2, width, height - 4, HudInk);
        kit.Bar(x + 1, y + 2, width - 2, height - 4, FolioPaper);
        kit.Bar(x + 3, y + 1, width - 6, 1, HudPaper);
        kit.Bar(x + 2, y + height - 2, width - 4, 1, FolioRule);
        VoiceSeal(seat.number, x + 8, y + 8);
        VoiceSeal(seat.number, head.X, head.Y - 5);
        kit.HudText(x + 15, y + 1, seat.name, FolioRust);
        for (var i = 0; i < letter.lines.Count; i++) kit.HudText(x + 6, y + 15 + 14 * i, letter.lines[i], FolioInk);
    }

    public string TitleOf(CouncilSeat seat) => title.Of((seat.name, seat.trade), static it => $"{it.Name} · {TradeNames[it.Trade]}");

    /// Breaks at spaces, and within a word only when it is wider than a line. Kept until words or width change.
    public CouncilLetter WrapCouncilSpeech(CouncilSeat seat, float width)
    {
        var (letter, text) = (LetterOf(seat), seat.spoken ?? "");
        if (letter.words == text && letter.limit == width) return letter;
        (letter.words, letter.limit, letter.widest, letter.bubble) = (text, width, 0, default);
        letter.lines.Clear();
        for (var start = 0; start < text.Length;)
        {
            var (cut, space, used) = (start, -1, 0f);
            // Stops at the first letter that overflows, but not at the first letter of a line, so
            // each round takes at least one letter and the outer loop ends.
            for (; cut < text.Length; cut++)
            {
                used += kit.Advance(text[cut]);
                if (cut > start && used > width) break;
                if (text[cut] == ' ') space = cut;
            }
            // With letters 1 wide and a limit of 6, "aa bb cc" stops at cut 6 with space 5: the
            // line is "aa bb" and the next starts at 6. Without a space after start the word
            // itself is cut; when the text has run out, the rest is taken whole.
            var end = cut < text.Length && space > start ? space : cut;
            var line = text[start..end].TrimEnd(' ');
            letter.lines.Add(line);
            letter.widest = Math.Max(letter.widest, kit.HudMeasure(line));
            for (start = end; start < text.Length && text[start] == ' ';) start++;
        }
        return letter;
    }

    CouncilLetter LetterOf(CouncilSeat seat)
    {
        while (councilLetters.Count < seat.number) councilLetters.Add(new());
        return councilLetters[seat.number - 1];
    }

    /// The cheapest place near the head. When many speak at once and it would hide a face, the fire or another bubble, any place may be it.
    public Rect SpeechPosition(Vector2 head, float width, float height, float w, float bottom)
    {
        const float Step = 12;
        var (best, cheapest) = (default(Rect), float.PositiveInfinity);
        for (var i = -2; i <= 2; i++)
            for (var j = -3; j <= 3; j++) Try(head.X - width / 2 + j * (0.52f * width + 4), head.Y - height - 5 + i * (0.55f * height + 3));
        // The 35 places around the head are enough if the best of them hides nothing. Otherwise
        // the grid competes with that best on the same cost.
        if (Hides(best) == 0) return best;
        for (var y = 43f; y <= bottom - height; y += Step)
            for (var x = 4f; x <= w - width - 4; x += Step) Try(x, y);
        return best;

        // The inner Math.Max keeps the limits in order when the bubble is larger than the room;
        // Math.Clamp would throw otherwise.
        void Try(float x, float y)
        {
            (x, y) = (MathF.Round(Math.Clamp(x, 4, Math.Max(4, w - width - 4))), MathF.Round(Math.Clamp(y, 43, Math.Max(43, bottom - height))));
            var place = new Rect(x, y, width, height);
            var nearest = Vector2.Clamp(head, new(x, y), new(place.EndX, place.EndY));
            // A bubble 100 by 61 straight above the head has its centre 35.5 away: 0.05 * 1260.25
            // is 63, and the gap of 5 adds 25, so about 88. Covering one square unit of a face
            // costs 90.
            var cost = 0.05f * Vector2.DistanceSquared(place.Center, head) + Vector2.DistanceSquared(nearest, head) + (place.Center.Y > head.Y ? 45 : 0);
            // Hides walks the faces and seats, so it is asked only when the distance alone could
            // still win. With equal costs the earlier place stays.
            if (cost < cheapest && (cost += Hides(place)) < cheapest) (best, cheapest) = (place, cost);
        }
    }

    /// What a bubble there would cost for all that lies under it.
    float Hides(Rect place)
    {
        var cost = 90 * IntersectionArea(place, councilFlameBounds);
        foreach (var face in councilFaces) cost += 90 * IntersectionArea(place, face);
        foreach (var seat in Seats) cost += 120 * IntersectionArea(place, LetterOf(seat).bubble);
        return cost;
    }

    static float IntersectionArea(Rect a, Rect b)
    {
        var both = a.And(b);
        return both.Width * both.Height;
    }

    void ProtectFacesAndFire()
    {
        councilFaces.Clear();
        foreach (var seat in Seats)
        {
            if (!CouncilHead(seat, out var head, out var sole)) continue;
            var letter = LetterOf(seat);
            // A head that moved on the HUD by any amount frees its bubble to be placed anew; a
            // silent seat gives up its place to others.
            if (letter.head != head || !Speaks(seat)) (letter.head, letter.bubble) = (head, default);
            var tall = Math.Max(10, sole.Y - head.Y);
            councilFaces.Add(new(head.X - 0.37f * tall - 2, head.Y - 3, 0.74f * tall + 4, 0.85f * tall + 4));
        }
        var fire = OnHud(village.View.World(councilFireAt));
        // This is 1.4 world units in HUD units, taking Size as half the height in view. Window
        // height 1080, Size 9 and scale 3 give 1080 * 1.4 / (2 * 9 * 3) = 28.
        var high = village.App.Window.Height * 1.4f / (2 * village.villageCamera.Size * kit.ScaleOn(kit.HudSurface(village.App.Window)));
        councilFlameBounds = new(fire.X - 0.62f * high, fire.Y - high, 1.24f * high, high + 6);
    }

    void DrawBarkTail(Rect bubble, Vector2 head)
    {
        var root = Vector2.Clamp(head, new(bubble.X + 1, bubble.Y + 1), new(bubble.EndX - 1, bubble.EndY - 1));
        var length = Vector2.Distance(head, root);
        // A length of zero would divide by zero below; beyond 18 no tail is drawn and the two
        // seals alone join head and bubble.
        if (length is 0 or > 18) return;
        var way = (head - root) / length;
        for (var n = (int)MathF.Ceiling(length); n >= 1; n--)
        {
            var (x, y) = (MathF.Round(root.X + n * way.X), MathF.Round(root.Y + n * way.Y));
            kit.Bar(x - 1, y - 1, 3, 3, HudInk);
            kit.Bar(x, y, 1, 1, HudGold);
        }
    }

    /// Colour and marks tell whose voice it is.
    void VoiceSeal(int number, float x, float y)
    {
        // Numbers start at 1, and the colours repeat after the last. The bits of the index choose
        // the marks: 3 has both strokes, 4 the ink dot alone, 0 none.
        var seal = (number - 1) % CouncilSeals.Length;
        (x, y) = (MathF.Round(x), MathF.Round(y));
        kit.Bar(x - 3, y - 2, 7, 5, HudInk);
        kit.Bar(x - 2, y - 3, 5, 7, HudInk);
        kit.Bar(x - 2, y - 1, 5, 3, CouncilSeals[seal]);
        kit.Bar(x - 1, y - 2, 3, 5, CouncilSeals[seal]);
        if ((seal & 1) != 0) kit.Bar(x, y - 1, 1, 3, HudLeather);
        if ((seal & 2) != 0) kit.Bar(x - 1, y, 3, 1, HudLeather);
        if ((seal & 4) != 0) kit.Bar(x - 1, y - 1, 1, 1, HudInk);
    }

    /// Six trades beside each other, three faces of each, the first at the top.
    public void DrawCouncilFace(CouncilSeat seat, Rect area)
    {
        const string Sheet = "QuarnFlat/Hearth/CouncilPortraits";
        councilPortraits ??= village.App.Resources.Load<Texture>(Sheet) ?? throw new InvalidOperationException($"The council cannot be drawn without {Sheet}.");
        // Trade picks the column and likeness the row, both clamped so that a value out of range
        // still draws a face.
        kit.DrawCell(councilPortraits, Math.Clamp(seat.trade, 0, TradeNames.Length - 1), Math.Clamp(seat.likeness, 0, 2), TradeNames.Length, 3, area);
    }

    public static Rect CouncilPortraitAt(float centerX, float top) => new(MathF.Round(centerX - CouncilPortraitSize / 2), MathF.Round(top), CouncilPortraitSize, CouncilPortraitSize);
}
