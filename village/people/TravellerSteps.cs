using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// How a traveller walks, works, gathers runes and changes its form.
public sealed class TravellerSteps(QuarnVillage village)
{
    public const float HumanSpeed = 78, BeastSpeed = 94;
    public const int MostRunes = 3;
    const double LongestStep = 0.1;
    const float BadgeSeconds = 1.15f;

    SpriteRenderer? travellerBadge;
    double showTravellerUntil;

    /// The companion walks in this frame, and when it did so last.
    public bool secondMoving;
    public double lastSecondStep = -10;

    Traveller Who => village.Cast.Acting;

    public float WalkSpeed => SpeedOf(Who);

    public float SpeedOf(Traveller who) => (who.wolfForm ? BeastSpeed : HumanSpeed) * village.Conditions.ResidentMovementScale(who.localResident);

    public Drawing CurrentBody => BodyOf(Who);

    /// The beast once the change is complete, else the drawing of the trade.
    public Drawing BodyOf(Traveller who) =>
        village.Library[who is { wolfForm: true, morph: >= 1 } ? village.Watch.MonsterDrawingName : Professions[who.profession]];

    /// One frame of the acting traveller, with the keys that are for it.
    public void MoveTraveller(double time, double dt, Keyboard? keys)
    {
        var who = Who;
        village.Altars.FindStones(who.feet);
        if (AdvanceMorph(who, time, dt)) return;
        if (keys is not null)
            Walk(who, village.Touch?.Input.Stick is { } stick && stick != default ? stick
                : Direction(keys, Keys.Left, Keys.Right, Keys.Up, Keys.Down) + Direction(keys, Key.Left, Key.Right, Key.Up, Key.Down), dt);
        ShowTraveller(who, time, dt);
    }

    /// The next trade; a watch holds everybody to his own.
    public void ChangeTrade()
    {
        var who = Who;
        if (who is not { morph: 0, wolfForm: false } || village.Watch.WatchRunning) return;
        who.action = null;
        who.profession = (who.profession + 1) % TradeNames.Length;
    }

    /// Takes the rune within reach, else does what the traveller always can.
    public void Interact(double time)
    {
        village.Altars.FindStones(Who.feet);
        if (!TakeRune(time)) Act(time);
    }

    /// The gesture of the trade; the beast lunges.
    public void Act(double time)
    {
        var who = Who;
        if (who.ChangingShape) return;
        Begin(who.wolfForm ? "Lunge" + who.heading : "Work", time);
        if (who.wolfForm) village.Conditions.WolfStrikeResident();
    }

    /// Bandages somebody within reach; false when nobody needs it or nothing is there to do it with.
    public bool Rescue(double time)
    {
        if (Who.ChangingShape || (!village.PlainView && !village.Conditions.TryRescueNearby())) return false;
        Begin(Who.wolfForm ? "Idle" + Who.heading : "Rescue", time);
        return true;
    }

    /// Shows a gesture of the acting traveller, if its drawing knows it.
    public void Begin(string gesture, double time) => (Who.action, Who.actionStart) = (CurrentBody.Find(gesture), time);

    /// Walks towards a side of the screen, y down, and looks there.
    public void Walk(Traveller who, Vector2 input, double dt)
    {
        if (input.LengthSquared() < 1e-10f) return;
        who.action = null;
        who.worldHeading = village.View.FromScreen(Vector2.Normalize(input));
        var step = Math.Min(input.Length(), 1) * SpeedOf(who) * (float)Math.Min(dt, LongestStep);
        who.feet = village.Ground.WalkOnPaths(who.feet, who.worldHeading * step);
    }

    /// The clip of what a traveller does, where it stands.
    void ShowTraveller(Traveller who, double time, double dt)
    {
        var body = BodyOf(who);
        who.heading = VillageView.FacingFire(village.View.ToScreen(who.worldHeading));
        if (who.action is not null && time - who.actionStart >= who.action.length) who.action = null;

        var moved = Vector2.Distance(who.previousFeet, who.feet);
        if (moved > 0.001f)
        {
            who.idleTime = 0;
            who.gaitTime += moved / (who.wolfForm ? BeastSpeed : HumanSpeed);
        }
        else
        {
            who.gaitTime = 0;
            who.idleTime += dt;
        }
        var sprite = who.action?.At(time - who.actionStart)
            ?? (moved > 0.001f ? body.Clip((who.wolfForm ? Gait.Run : Gait.Walk).Of(who.heading)).At(who.gaitTime) : body.Clip(Gait.Idle.Of(who.heading)).At(who.idleTime));
        var figure = who.localResident.figure;
        figure.FlipX = false;
        village.Figures.SetDrawing(figure, sprite);
        village.Figures.PoseFigure(figure, who.feet);
    }

    /// Puts out the torch within reach, or lights it; during a watch that costs a flask of oil.
    public void UseTorch(double time)
    {
        village.Fires.FindNearestTorch(Who.feet);
        if (village.Fires.nearestTorch is not { } torch) return;
        if (torch.lit) village.Fires.SetTorchLit(torch, false);
        else if (!village.Watch.WatchRunning || village.Satchels.TakeItem(QuarnItem.Oil, 1)) village.Fires.SetTorchLit(torch, true);
        else village.Messages.TellRunes("Для огня нужна склянка масла", time);
    }

    /// Shows somebody between two forms: `amount` runs from 0, the person, to 1, the beast.
    public void DrawMonsterMorph(Resident person, Drawing civilian, float amount, double time)
    {
        var body = amount >= 0.48f ? village.Library[village.Watch.MonsterDrawingName] : civilian;
        var swing = Math.Clamp(MathF.Sin(MathF.PI * amount), 0, 1);
        var shade = village.Watch.vampireNight ? new Vector3(0.57f, 0.71f, 0.54f) : new Vector3(0.39f, 0.62f, 0.61f);
        person.figure.FlipX = false;
        person.figure.Color = new(1 - shade.X * swing, 1 - shade.Y * swing, 1 - shade.Z * swing);
        village.Figures.SetDrawing(person.figure, (body.Find(Gait.Idle.Of(person.facing)) ?? body.Clip("IdleSouth")).At(time));
        village.Figures.PoseFigure(person.figure, person.at, 2 * MathF.Sin(MathF.PI * amount));
    }

    /// At dawn the runes are spent and the beast turns back, to the side that it faced.
    public void EndNight()
    {
        Who.runeCount = 0;
        if (Who.wolfForm) TurnSideways();
        Who.wolfForm = false;
        Who.action = null;
        if (village.Cast.secondTraveller is not { } other) return;
        other.runeCount = 0;
        other.wolfForm = false;
    }

    public void StepSecondTraveller(double time, double dt, Keyboard? keys)
    {
        secondMoving = false;
        if (village.Cast.secondTraveller is not { } second) return;
        second.previousFeet = second.feet;
        if (AdvanceMorph(second, time, dt)) return;
        var person = second.localResident;
        if (keys is not null && village.Conditions.ResidentCanAct(person)) Walk(second, Direction(keys, Keys.OtherLeft, Keys.OtherRight, Keys.OtherUp, Keys.OtherDown), dt);
        secondMoving = Vector2.DistanceSquared(second.feet, second.previousFeet) > 1e-4f;
        if (secondMoving) lastSecondStep = time;
        village.Life.Dress(person, BodyOf(second));
        ShowTraveller(second, time, dt);
        person.facing = second.heading;
    }

    /// F3 begins a watch, alone or together; with Shift one of two is the monster. F2 changes between two travellers.
    public void UpdateTablePlayers(Keyboard? keys)
    {
        if (keys is null || village.Benches.CraftOpen) return;
        var (watch, cast) = (village.Watch, village.Cast);
        if (keys.Pressed(Keys.Watch))
        {
            if (!watch.WatchRunning || village.Council.CouncilSpectating)
                watch.ReplayWatch(duel: cast.secondTraveller is not null && (keys.Modifiers.HasFlag(Modifiers.Shift) || watch.WatchFinished && cast.rivalTraveller is not null));
        }
        else if (keys.Pressed(Keys.Companion)) SwitchTraveller();
    }

    void SwitchTraveller()
    {
        var cast = village.Cast;
        if (Who.ChangingShape || village.Watch.WatchFinished) return;
        if (village.Council.CouncilSpectating)
        {
            village.Council.CycleCouncilObserver();
            return;
        }
        if (village.Conditions.ResidentFallen(cast.secondTraveller?.localResident)) return;
        if (cast.secondTraveller is null) cast.AddSecondTraveller();
        cast.ChangeTraveller();
        Who.previousFeet = Who.feet;
        village.Altars.FindStones(Who.feet);
        lastSecondStep = -10;
        village.View.StopCamera();
        village.Messages.Clear();
        showTravellerUntil = village.Clock.Now + BadgeSeconds;
    }

    /// A seal rises over whoever has just taken the lead.
    public void MarkActiveTraveller(double time)
    {
        var left = (float)(showTravellerUntil - time);
        if (left <= 0)
        {
            HideBadge();
            return;
        }
        travellerBadge ??= village.Figures.Place("Знак ведущего", village.ItemInks.waxSeal, Who.feet, 0);
        travellerBadge.Enabled = true;
        travellerBadge.Color = new(1, 0.91f, 0.74f, Math.Clamp(4 * left, 0, 1));
        village.Figures.PoseFigure(travellerBadge, Who.feet, 39 + 3 * (BadgeSeconds - left), 1);
    }

    public void HideBadge()
    {
        if (travellerBadge is not null) travellerBadge.Enabled = false;
    }

    /// Screen directions, y down.
    static Vector2 Direction(Keyboard keys, Key left, Key right, Key up, Key down) =>
        new((keys.Held(right) ? 1 : 0) - (keys.Held(left) ? 1 : 0), (keys.Held(down) ? 1 : 0) - (keys.Held(up) ? 1 : 0));

    /// Takes the rune of the altar within reach, or says why not; false when there is none for the acting traveller.
    bool TakeRune(double time)
    {
        var who = Who;
        if (!MayGatherRunes(who) || village.Altars.nearbyStone < 0) return false;
        if (who.runeCount == MostRunes)
        {
            village.Messages.TellRunes("Все три руны уже собраны", time);
            return true;
        }
        village.Altars.TakeRune(village.Altars.nearbyStone, time);
        who.runeCount++;
        village.Witnesses.RememberCouncilWitness(who.localResident, CouncilSight.Rune);
        village.Messages.TellRunes(
            who.runeCount < MostRunes ? "Руна снята с камня"
            : village.Clock.MoonIsUp ? KeyTexts.SealFull : "Печать полна · дождитесь ночи", time);
        village.Altars.FindStones(who.feet);
        return true;
    }

    static bool MayGatherRunes(Traveller who) => who is { carriesWolfMark: true, wolfForm: false, morph: <= 0 };

    /// Begins the change into the beast, or says what it still lacks.
    public void ChangeForm(double time)
    {
        var who = Who;
        if (!MayGatherRunes(who)) return;
        if (!village.Clock.MoonIsUp) village.Messages.TellRunes("Для превращения нужна ночь", time);
        else if (who.runeCount < MostRunes) village.Messages.TellRunes("Для превращения нужны три руны", time);
        else
        {
            village.Witnesses.RememberCouncilWitness(who.localResident, CouncilSight.Change);
            who.wolfForm = true;
            who.runeCount = 0;
            who.action = null;
            TurnSideways();
            village.Messages.Clear();
        }
    }

    void TurnSideways()
    {
        var left = village.View.ToScreen(Who.worldHeading).X < 0;
        Who.worldHeading = village.View.FromScreen(new(left ? -1 : 1, 0));
        Who.heading = left ? "West" : "East";
    }

    /// One step of a change of form; while it goes on there is no walking.
    bool AdvanceMorph(Traveller who, double time, double dt)
    {
        if (!who.ChangingShape) return false;
        var civilian = village.Library[Professions[who.profession]];
        who.morph = VillageView.Towards(who.morph, who.wolfForm ? 1 : 0, (float)(dt / civilian.Clip("Transform").length));
        who.localResident.facing = VillageView.FacingFire(village.View.ToScreen(who.worldHeading));
        DrawMonsterMorph(who.localResident, civilian, who.morph, time);
        who.gaitTime = who.idleTime = 0;
        return true;
    }
}
