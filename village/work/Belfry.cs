namespace Pelmora.Village;

/// The bell over the village: it calls to the fire, answers the ringer's work at his bench, and then points to whoever needs help.
public sealed class Belfry
{
    public const double RingsFor = 40;

    static readonly float[] ropes = [220, 277.18f, 329.63f];

    readonly QuarnVillage village;
    readonly SpriteRenderer? bellArt;
    readonly Motion ring, still;
    readonly Clip? councilToll;
    readonly Clip?[] tones = new Clip?[3];
    SoundSource? chimes;
    SpriteRenderer? patrolBellRinger;
    Resident? patrolRingingPerson;
    int councilStroke = -1;
    bool patrolRingerWasVisible;

    public Belfry(QuarnVillage village)
    {
        this.village = village;
        var drawing = village.Library["Belfry"];
        (ring, still) = (drawing.Clip("Ring"), drawing.Clip("Still"));
        councilToll = village.App.Resources.Load<Clip>("QuarnFlat/Hearth/CouncilToll");
        bellArt = village.Figures.renderedVillage.Child("Belfry")?.Get<SpriteRenderer>();
        if (bellArt is null) return;
        village.Scenery.moving.RemoveAll(piece => piece.renderer == bellArt);
        village.Figures.SetDrawing(bellArt, still.frames[0]);
    }

    /// After its work the bell rings for a while, in the time of the benches.
    public double bellUntil;

    /// Where it points for a guest, as the server told it: that one knows also whom he can't see.
    public (byte Clue, Vector2 Point) netBellClue;

    /// Where the ringing bell points: 1 to somebody wounded, 2 to a charged altar, 0 nowhere.
    public byte FindCraftBellClue(Vector2 origin, out Vector2 point)
    {
        point = default;
        if (bellUntil <= village.Benches.craftTime) return 0;
        if (village.Conditions.WoundedVillagerNear(origin, out point)) return 1;
        var altar = village.Altars.NearestCharged(origin);
        point = altar < 0 ? default : village.Altars.stones[altar].at;
        return altar < 0 ? (byte)0 : (byte)2;
    }

    /// The same for the compass, with its caption.
    public bool CraftBellSignal(out Vector2 point, out string? label)
    {
        var clue = netBellClue.Clue;
        if (village.Online.NetGuest) point = netBellClue.Point;
        else clue = FindCraftBellClue(village.Cast.Acting.feet, out point);
        label = clue switch { 1 => "Раненый", 2 => "Рунный камень", _ => null };
        return label is not null;
    }

    public void DrawBelfry(double time)
    {
        if (bellArt is null) return;
        var council = village.Council;
        DrawPatrolRinger(council.councilTime);
        var picture = still.frames[0];
        if (council.BellCutscene)
        {
            if (council is { councilPhase: CouncilPhase.Ringing, councilCaller: { } caller }) DrawCaller(caller, council.councilTime);
            Toll((int)Math.Floor((council.councilTime - ring.times[1]) / ring.length));
            picture = ring.At(council.councilTime);
        }
        else
        {
            councilStroke = -1;
            var since = time - (bellUntil - RingsFor);
            if (bellUntil > 0 && since < 3 * ring.length) picture = ring.At(since);
        }
        village.Figures.SetDrawing(bellArt, picture);
    }

    /// Once for each stroke of the bell.
    void Toll(int stroke)
    {
        if (stroke < 0 || stroke == councilStroke) return;
        councilStroke = stroke;
        if (councilToll is not null) BellAudio().PlayOnce(councilToll, 1.75f);
    }

    void DrawCaller(Resident caller, double age)
    {
        if (caller.role.Find("Work") is not { } work) return;
        village.Figures.SetDrawing(caller.figure, work.At(age));
        village.Figures.PoseFigure(caller.figure, caller.at);
        if (village.Satchels.Owner(caller).hand is { } hand) hand.Enabled = false;
    }

    /// Before a patrol night somebody rings in the belfry, wherever he was, and the view goes there.
    void DrawPatrolRinger(double age)
    {
        if (village.netHeadlessWorld) return;
        if (village.Council.councilPhase != CouncilPhase.PatrolRinging)
        {
            RestorePatrolRinger();
            return;
        }
        var (view, door) = (village.View, village.Benches.CouncilBellDoor);
        if (!float.IsFinite(door.X)) return;
        view.cameraFocus = door + view.FromScreen(new(0, 13));
        village.villageCamera.SceneObject.LocalPosition = view.World(view.cameraFocus) with { Z = -10 };
        if (village.Council.councilCaller is not { } person) return;
        if (person != patrolRingingPerson)
        {
            RestorePatrolRinger();
            patrolRingingPerson = person;
            patrolRingerWasVisible = person.figure.Enabled;
        }
        person.figure.Enabled = person.breath.Enabled = false;
        if (village.Satchels.Owner(person).hand is { } hand) hand.Enabled = false;
        var usual = village.Library["BellKeeper"].Clip("Work");
        patrolBellRinger ??= village.Figures.Place("Звонарь дружины", usual.frames[0], door, 0);
        patrolBellRinger.Enabled = true;
        village.Figures.SetDrawing(patrolBellRinger, (village.Library[Professions[village.Council.CouncilTrade(person)]].Find("Work") ?? usual).At(age));
        village.Figures.PoseFigure(patrolBellRinger, door + view.FromScreen(new(12, 0)));
    }

    /// Whoever rang is himself again; a guest sees him only if he is in sight.
    public void RestorePatrolRinger()
    {
        if (patrolRingingPerson is { } person) person.figure.Enabled = village.Online.NetGuest ? village.Online.InSight(person) : patrolRingerWasVisible;
        patrolRingingPerson = null;
        if (patrolBellRinger is not null) patrolBellRinger.Enabled = false;
    }

    /// One of the three ropes at the ringer's bench.
    public void PlayChime(int which) => BellAudio().PlayOnce(tones[which] ??= Tone(which));

    static Clip Tone(int which)
    {
        var samples = new float[Clip.UsualRate];
        for (var i = 0; i < samples.Length; i++)
        {
            var t = (float)i / Clip.UsualRate;
            var turn = MathF.Tau * ropes[which] * t;
            samples[i] = Math.Min(1, 160 * t) * (0.46f * MathF.Exp(-4.8f * t) * MathF.Sin(turn)
                + 0.2f * MathF.Exp(-7 * t) * MathF.Sin(2.41f * turn) + 0.08f * MathF.Exp(-12 * t) * MathF.Sin(4.06f * turn));
        }
        var clip = Clip.FromSamples(samples);
        clip.Name = $"Колокол {which + 1}";
        return clip;
    }

    SoundSource BellAudio() => chimes ??= village.SceneObject.Add<SoundSource>(source => source.Volume = 0.26f);

    public void MoveDeadlines(double began, double held)
    {
        if (bellUntil > began) bellUntil += held;
    }
}
