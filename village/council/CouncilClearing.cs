namespace Pelmora.Village;

/// The clearing where the council sits: a fire in a ring of stones and the platforms of the exiled. While people are
/// gathered, figures stand round the fire for them, and the camera is theirs.
public sealed class CouncilClearing
{
    const float FireReach = 63, CouncilBayPitch = 44, CouncilRowPitch = 43, PostSide = 15;
    /// <summary>
    /// A full turn of the view is cut into 128 bearings. The lever has stages 0 to 6, so its sheet
    /// must hold 7 * 128 = 896 cels.
    /// </summary>
    const int CouncilBearings = 128, FlameFrames = 12, LeverStages = 6;
    /// <summary>
    /// The keeper arrives at 1.65 and works until 2.3 seconds; the lever itself turns from 1.7 to
    /// 2.12, inside that span. Change these together with the numbers in UpdateCouncilGround and
    /// PoseMemory.
    /// </summary>
    const double WalkSeconds = 1.65, WorkEnds = 2.3;

    /// <summary>
    /// Both count from a platform's own position: the keeper stops at `leverSide`, 11 south of the
    /// lever he faces.
    /// </summary>
    public static readonly Vector2 leverSide = new(11, 16), lever = new(11, 5);

    readonly QuarnVillage village;
    readonly CouncilSheet ringSheet, fireSheet, deckSheet, postSheet, beamSheet, leverSheet, memorySheet;
    readonly SpriteRenderer councilRing, councilFlame;
    readonly List<Vector2> councilApproach = [];
    /// <summary>
    /// The length of councilApproach, valid only for the way planned last, and the camera size from
    /// before the gathering.
    /// </summary>
    float councilWalkLength, councilSavedZoom;

    public CouncilClearing(QuarnVillage village)
    {
        this.village = village;
        var resources = village.App.Resources;
        // CouncilSheet throws when a painting is missing or its size does not fit these cels, so a
        // wrong number here stops the constructor. The last two numbers are the point of a cel
        // that rests on the ground.
        ringSheet = new(resources, "EmberRing", 62, 60, 16, 31, 32);
        fireSheet = new(resources, "Fire", 60, 66, 6, 30, 55);
        deckSheet = new(resources, "Planks", 48, 48, 16, 24, 28);
        postSheet = new(resources, "Upright", 20, 66, 16, 10, 59);
        beamSheet = new(resources, "Lintel", 52, 80, 16, 26, 75);
        leverSheet = new(resources, "Latch", 26, 32, 16, 13, 25);
        memorySheet = new(resources, "Remembered", 36, 44, 8, 18, 39);
        // The check reads councilBays at the moment it is asked, so it is handed over once, before
        // there is any platform.
        village.Ground.Block(CouncilWorldBlocks);
        councilRing = CouncilInk("Круг из речного камня", ringSheet, councilFireAt);
        councilFlame = CouncilInk("Огонь лесного схода", fireSheet, councilFireAt);
        village.Figures.LetBurn(fireSheet.texture);
        village.Fires.LightCouncilHearth();
        // Needs the village's cast, satchels and ground to exist already, and comes before the
        // first pose below so that this platform is posed too.
        AddCouncilBay();
        UpdateCouncilGround(village.Clock.Now);
    }

    public readonly List<CouncilHobrin> councilHobrins = [];
    /// <summary>
    /// The index decides the place, so platforms are only appended or cleared together. A free one
    /// is looked for only at the end of the list.
    /// </summary>
    public readonly List<CouncilBay> councilBays = [];

    /// The platform of the verdict that is being carried out, and who works its lever.
    public CouncilBay? enactedBay;
    /// <summary>
    /// Null when nobody works the lever; it turns all the same, since its stage depends on time
    /// alone.
    /// </summary>
    public Resident? leverHobrin;

    /// People are gathered at the fire.
    public bool CouncilClearingOccupied => councilHobrins.Count > 0;

    /// Nothing may rise where people will gather.
    public static bool CouncilReservedForGathering(Vector2 at) =>
        Vector2.DistanceSquared(at, councilFireAt) < FireReach * FireReach
        || Math.Abs(at.X - CouncilFrontBay.X) < 74 && at.Y >= CouncilFrontBay.Y - 102 && at.Y <= CouncilFrontBay.Y + 20;

    /// Nobody walks through the fire or a platform.
    public bool CouncilWorldBlocks(Vector2 at)
    {
        if (CouncilFireBlocks(at)) return true;
        foreach (var bay in councilBays)
            if (CouncilBayBlocks(at, bay.at)) return true;
        return false;
    }

    /// The fire lights what is in view.
    public bool CouncilFireInView() => CouncilClearingOccupied || !village.View.OutsideView(councilFireAt, 150);

    /// Who stands for a resident while the council sits.
    public SpriteRenderer? CouncilPortraitFigure(Resident? person) => Standing(person)?.ink ?? person?.figure;

    /// <summary>
    /// The seat while he stands at the fire, else where he is in the village, else the fire itself
    /// for nobody.
    /// </summary>
    public Vector2 CouncilSeatPosition(Resident? person) => Standing(person)?.seat ?? person?.at ?? councilFireAt;

    /// Before the lever of the platform that the next exile will use.
    public Vector2 CouncilLeverApproach => CouncilBayAt(councilBays is [.., { exile: null }] ? councilBays.Count - 1 : councilBays.Count) + leverSide;

    /// Rows of three, each further one behind the last.
    public static Vector2 CouncilBayAt(int index) =>
        CouncilFrontBay + new Vector2(CouncilBayPitch * (index % 3 == 2 ? 1 : -(index % 3)), -CouncilRowPitch * (index / 3));

    /// A new platform. Whoever and whatever was left lying where it stands now is laid beside it.
    public CouncilBay AddCouncilBay()
    {
        // The count is the next index. Index 4, for example, is the middle one of its three: 44
        // west of the front platform's line and 43 behind it.
        var at = CouncilBayAt(councilBays.Count);
        var bay = new CouncilBay(at,
            CouncilInk("Помост · настил", deckSheet, at), CouncilInk("Помост · западный столб", postSheet, at), CouncilInk("Помост · восточный столб", postSheet, at),
            CouncilInk("Помост · перевязь", beamSheet, at), CouncilInk("Помост · рукоять", leverSheet, at), CouncilInk("Помост · изгнанник", memorySheet, at));
        // Hidden until PoseMemory shows it, which happens once the platform has an exile.
        bay.memory.Enabled = false;
        // Must come before the loop: CouncilWorldBlocks knows only platforms in the list, and
        // people standing on the new one would not be found.
        councilBays.Add(bay);
        foreach (var person in village.Cast.residents)
        {
            if (!CouncilWorldBlocks(person.at)) continue;
            person.at = NightPatrols.PatrolReleaseGround(village.Ground, person.at);
            // The previous position moves along, or the shift would look like a step taken from
            // the old place.
            if (village.Cast.TravellerOf(person) is { } traveller) traveller.previousFeet = person.at;
        }
        village.Satchels.LayAside();
        return bay;
    }

    /// A new watch online begins with one free platform.
    public void NetClearMemorials()
    {
        // The list holds the only hold on these six figures, so they are destroyed before it is
        // cleared. The exiles are forgotten with it and may be exiled anew.
        foreach (var bay in councilBays)
            foreach (var ink in (SpriteRenderer[])[bay.floor, bay.west, bay.east, bay.beam, bay.lever, bay.memory]) ink.SceneObject.Destroy();
        councilBays.Clear();
        enactedBay = null;
        AddCouncilBay();
    }

    /// Gathers people round the fire, the first one south of it.
    public void BeginCouncilClearing(IReadOnlyList<Resident> participants)
    {
        // Ends an earlier gathering first. Otherwise the figures it hid would be noted below as
        // unseen, and its camera size would be saved as the village's.
        FinishCouncilClearing();
        councilSavedZoom = village.villageCamera.Size;
        for (var i = 0; i < participants.Count; i++)
        {
            var person = participants[i];
            // An even spread on an oval of 55 by 45. The quarter turn puts index 0 at (0, 45); of
            // four people the next stand at (-55, 0), (0, -45) and (55, 0).
            var (sine, cosine) = MathF.SinCos(MathF.Tau * i / participants.Count + MathF.PI / 2);
            var (seat, costume) = (councilFireAt + new Vector2(55 * cosine, 45 * sine), CostumeOf(person));
            var ink = village.Figures.Place("У совещательного огня · " + costume.name, costume.Clip("IdleSouth").frames[0], seat, 0);
            var hand = village.Satchels.Owner(person).hand;
            // What was visible is noted before the next lines hide it, since FinishCouncilClearing
            // restores from these two flags.
            councilHobrins.Add(new(person, costume, ink, seat) { figureWasVisible = person.figure.Enabled, handWasVisible = hand is { Enabled: true } });
            person.figure.Enabled = person.breath.Enabled = false;
            if (hand is not null) hand.Enabled = false;
        }
        village.Items.HideFocus();
        village.Steps.HideBadge();
        village.View.cameraFocus = councilFireAt;
        // Poses everybody at once, because the figures were placed with a mere first picture
        // facing south.
        UpdateCouncilWorld(village.Clock.Now);
    }

    /// The beast comes as the one it is among people.
    Drawing CostumeOf(Resident person) =>
        village.Online.Shared || VillageWatch.IsMonsterDrawing(person.role) ? village.Library[Professions[village.Council.CouncilTrade(person)]] : person.role;

    /// Everybody is again where he was, seen or unseen as before.
    public void FinishCouncilClearing()
    {
        // Makes a second call harmless, and lets BeginCouncilClearing call this without asking.
        if (!CouncilClearingOccupied) return;
        foreach (var standing in councilHobrins)
        {
            standing.person.figure.Enabled = standing.figureWasVisible;
            if (village.Satchels.Owner(standing.person).hand is { } hand) hand.Enabled = standing.handWasVisible;
            standing.ink.SceneObject.Destroy();
        }
        councilHobrins.Clear();
        // Only the staging ends. The platform keeps its exile and start time, so lever and straw
        // man go on from there.
        enactedBay = null;
        leverHobrin = null;
        village.villageCamera.Size = councilSavedZoom;
        village.View.StopCamera();
        village.View.cameraFocus = village.Cast.Acting.feet;
        village.View.UpdateCamera(0, village.View.cameraFocus, Vector2.Zero, 0);
    }

    /// The condemned goes; the keeper walks to the lever of his platform.
    public void StageCouncilExile(Resident? exile, Resident? keeper, int day)
    {
        // A repeated call for the same exile changes nothing, so the scene does not start over.
        if (exile is null || councilBays.Exists(bay => bay.exile == exile)) return;
        var bay = enactedBay = councilBays is [.., { exile: null } free] ? free : AddCouncilBay();
        (bay.exile, bay.day, bay.started, bay.bones) = (exile, day, village.Clock.Now, false);
        if (Standing(exile) is { } standing) bay.job = Math.Clamp(Array.IndexOf(Professions, standing.costume.name), 0, TradeNames.Length - 1);
        leverHobrin = keeper == exile ? null : keeper;
        if (leverHobrin is not null) PlanCouncilApproach(CouncilSeatPosition(leverHobrin), bay.at + leverSide);
    }

    /// The straight way, or round fire and platforms by at most two corners.
    public void PlanCouncilApproach(Vector2 start, Vector2 end)
    {
        councilApproach.Clear();
        councilApproach.Add(start);
        var ground = village.Ground;
        // If neither this line nor any way by corners is open, the straight one is kept, so the
        // keeper still arrives on time.
        if (!ground.OpenSegment(start, end))
        {
            // Possible corners: eight on an oval of 64 by 52, outside the ring of seats, and two
            // beside each row of platforms, 24 beyond the outer ones.
            var corners = new List<Vector2>();
            for (var i = 0; i < 8; i++)
            {
                var (sine, cosine) = MathF.SinCos(i * MathF.PI / 4);
                corners.Add(councilFireAt + new Vector2(64 * cosine, 52 * sine));
            }
            // The row after the last full one is included: three platforms give rows 0 and 1, thus
            // four corners.
            for (var row = 0; row <= councilBays.Count / 3; row++)
                for (var side = -68; side <= 68; side += 136) corners.Add(CouncilFrontBay + new Vector2(side, 16 - CouncilRowPitch * row));
            var (shortest, first, second) = (float.PositiveInfinity, end, end);
            foreach (var a in corners)
            {
                if (!ground.OpenSegment(start, a)) continue;
                // `b` may be the same corner as `a`. The middle part is then 0 long, and the way
                // has a single corner.
                foreach (var b in corners)
                {
                    var way = Vector2.Distance(start, a) + Vector2.Distance(a, b) + Vector2.Distance(b, end);
                    // Length is compared first, so the ground is asked only about ways that would
                    // be an improvement.
                    if (way < shortest && ground.OpenSegment(b, end) && ground.OpenSegment(a, b)) (shortest, first, second) = (way, a, b);
                }
            }
            if (shortest < float.PositiveInfinity)
            {
                councilApproach.Add(first);
                if (second != first) councilApproach.Add(second);
            }
        }
        councilApproach.Add(end);
        // The whole length lets WalkToCouncilLever keep one pace over legs of unequal length.
        councilWalkLength = 0;
        for (var i = 1; i < councilApproach.Count; i++) councilWalkLength += Vector2.Distance(councilApproach[i - 1], councilApproach[i]);
    }

    /// Moves fire, platforms, people and camera.
    public void UpdateCouncilWorld(double time)
    {
        if (CouncilClearingOccupied) ShowGathering(time);
        if (CouncilFireInView()) UpdateCouncilGround(time);
    }

    void ShowGathering(double time)
    {
        var (view, camera) = (village.View, village.villageCamera);
        // Seconds since the verdict began to be carried out, 0 while people only talk.
        var since = enactedBay is { } bay ? Math.Max(0, time - bay.started) : 0;
        var glide = VillageView.Ramp(0, 1.1f, (float)since);
        var target = enactedBay?.at ?? councilFireAt;
        view.cameraFocus = Vector2.Lerp(councilFireAt, target, glide) + view.FromScreen(new(0, 14 - 13 * glide));
        // Never closer than before the gathering. A narrow picture needs more height to keep the
        // ring's width: an aspect of 0.5 asks for 5.7, and below 0.4 it grows no further.
        camera.Size = Math.Max(Math.Max(councilSavedZoom, 3.55f), 2.85f / Math.Max(camera.Aspect, 0.4f));
        camera.SceneObject.LocalPosition = view.World(view.cameraFocus) with { Z = -10 };
        var progress = VillageView.Ramp(0, (float)WalkSeconds, (float)since);
        foreach (var standing in councilHobrins)
        {
            var person = standing.person;
            standing.ink.Enabled = enactedBay is null || enactedBay.exile != person;
            if (!standing.ink.Enabled) continue;
            var (ground, aim, keeps) = (standing.seat, target, enactedBay is not null && person == leverHobrin);
            if (keeps) ground = WalkToCouncilLever(out aim, progress);
            var facing = VillageView.FacingFire(view.ToScreen(aim - ground));
            // Each person's own offset keeps the figures from moving in step.
            var (motion, clock) = (standing.costume.Clip((keeps && progress < 1 ? Gait.Walk : Gait.Idle).Of(facing)), person.offset + time);
            // Counted from the arrival, so the work begins with its first picture. A costume
            // without it just stands.
            if (keeps && since is >= WalkSeconds and < WorkEnds && standing.costume.Find("Work") is { } work) (motion, clock) = (work, since - WalkSeconds);
            village.Figures.SetDrawing(standing.ink, motion.At(clock));
            village.Figures.PoseFigure(standing.ink, ground);
        }
    }

    /// <summary>
    /// Finds the point that lies `progress` of the way along the planned legs. With legs of 30 and
    /// 50 and a progress of 0.5 he has gone 40: the first leg is used up, and he is 10/50 along the
    /// second.
    /// </summary>
    Vector2 WalkToCouncilLever(out Vector2 aim, float progress)
    {
        var distance = councilWalkLength * progress;
        for (var i = 1; i < councilApproach.Count; i++)
        {
            var (from, to) = (councilApproach[i - 1], councilApproach[i]);
            var length = Vector2.Distance(from, to);
            aim = to;
            // A leg of length 0 is never entered, so nothing is divided by 0.
            if (distance < length) return Vector2.Lerp(from, to, distance / length);
            distance -= length;
        }
        // Reached at the end of the way, when he turns from the path to the lever. Only
        // ShowGathering calls this, and only with a platform and a planned way.
        aim = enactedBay!.at + lever;
        return councilApproach[^1];
    }

    void UpdateCouncilGround(double time)
    {
        var view = village.View;
        // Rounds to the nearest bearing and wraps both ways: -90 degrees gives -32 and so 96,
        // while 359 rounds to 128 and so 0.
        var bearing = ((int)MathF.Round(view.viewAngle * CouncilBearings / 360) % CouncilBearings + CouncilBearings) % CouncilBearings;
        PoseCouncilInk(councilRing, ringSheet, bearing, councilFireAt, bias: -3);
        // Ten cels a second, so the twelve repeat after 1.2 seconds.
        PoseCouncilInk(councilFlame, fireSheet, (int)(time * 10 % FlameFrames), councilFireAt, bias: 1);
        foreach (var bay in councilBays)
        {
            // A free platform stays at age 0, with its lever at rest.
            var age = bay.exile is null ? 0 : (float)Math.Max(0, time - bay.started);
            var stage = (int)MathF.Round(LeverStages * VillageView.Ramp(1.7f, 2.12f, age));
            var posts = bay.at + new Vector2(0, -3);
            PoseCouncilInk(bay.floor, deckSheet, bearing, bay.at, bias: -22);
            PoseCouncilInk(bay.west, postSheet, bearing, posts - new Vector2(PostSide, 0));
            PoseCouncilInk(bay.east, postSheet, bearing, posts + new Vector2(PostSide, 0));
            PoseCouncilInk(bay.beam, beamSheet, bearing, posts, bias: 2);
            // The sheet holds all bearings of one stage after another: stage 6 at bearing 0 is cel
            // 768.
            PoseCouncilInk(bay.lever, leverSheet, stage * CouncilBearings + bearing, bay.at + lever, bias: 1);
            if (bay.exile is not null) PoseMemory(bay, age);
        }
    }

    /// The straw man drops a little and sways.
    void PoseMemory(CouncilBay bay, float age)
    {
        var view = village.View;
        // From 1.98 to 2.27 seconds his height goes from 15 to 12.5.
        var settled = Math.Clamp((age - 1.98f) / 0.29f, 0, 1);
        // Starts when the lever is down. At 3.15 the swing has faded below a hundredth, so cutting
        // it off there does not show.
        var sway = age is > 2.12f and < 3.15f ? MathF.Sin((age - 2.12f) * 10) * MathF.Exp((age - 2.12f) * -4.6f) : 0;
        // He faces south in the world; as the view turns, another of his four sides is seen.
        var facing = VillageView.FacingFire(view.ToScreen(Vector2.UnitY)) switch { "East" => 1, "North" => 2, "West" => 3, _ => 0 };
        // From the side a post stands before the straw man: he is drawn over it, or nobody would see him.
        var bias = 1 + (int)MathF.Round(PostSide * Math.Abs(view.ToScreen(Vector2.UnitX).Y));
        bay.memory.Enabled = true;
        // Four sides for each trade, first all trades in straw, then all in bones. Trade 2 seen
        // from the east side is cel 9, and its bones lie 4 * TradeNames.Length further.
        PoseCouncilInk(bay.memory, memorySheet, facing + 4 * (bay.job + (bay.bones ? TradeNames.Length : 0)),
            bay.at + new Vector2(0, -2) + view.FromScreen(new(0.85f * sway, 0)), 15 - 2.5f * settled, bias);
        bay.memory.SceneObject.LocalRotation = view.upright * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, 2.2f * sway * MathF.PI / 180);
    }

    void PoseCouncilInk(SpriteRenderer ink, CouncilSheet sheet, int cel, Vector2 at, float lift = 0, int bias = 0)
    {
        var frame = sheet.Frame(cel);
        // A cel is cut once and kept by its sheet, so comparing references is enough to skip
        // setting the same one again.
        if (ink.Sprite != frame) village.Figures.SetDrawing(ink, frame);
        village.Figures.PoseFigure(ink, at, lift, bias);
    }

    SpriteRenderer CouncilInk(string title, CouncilSheet sheet, Vector2 at) => village.Figures.Place(title, sheet.Frame(0), at, 0);

    /// From the next dawn on only bones are left.
    public void AgeCouncilEffigies(int day)
    {
        // Strictly earlier: an exile of day 3 stays as he is through day 3 and is bones when this
        // is called with 4.
        foreach (var bay in councilBays)
            if (bay.exile is not null && bay.day < day) bay.bones = true;
    }

    /// <summary>
    /// Null for whoever is not at the fire, which lets callers fall back to the resident's own
    /// figure or place.
    /// </summary>
    CouncilHobrin? Standing(Resident? person)
    {
        if (person is null) return null;
        foreach (var standing in councilHobrins)
            if (standing.person == person) return standing;
        return null;
    }
}
