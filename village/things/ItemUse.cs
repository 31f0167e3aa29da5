namespace Pelmora.Village;

/// What an item in hand does, and to whom: the focus of the acting traveller.
public sealed class ItemUse(QuarnVillage village)
{
    public const double BreadSeconds = 22, SunSlowSeconds = 4.2, SaltSeconds = 27;
    const double DrawingSeconds = 1.5;
    const float TorchReach = 34, SnareApart = 14;

    readonly List<Resident> itemCandidates = [];
    SpriteRenderer? targetSeal;

    Traveller Who => village.Cast.Acting;
    PocketOwner Owner => village.Satchels.Owner(Who.localResident);
    bool MayHold => village.Satchels.satchelReady && village.Conditions.CanHold(Who.localResident);

    /// How far an item reaches; 0 when it needs nobody.
    public static float UseRadius(QuarnItem kind) => kind switch
    {
        QuarnItem.Bandage => 29,
        QuarnItem.Crossbow => 100,
        QuarnItem.WispSalt => 74,
        QuarnItem.SunPowder => 56,
        QuarnItem.AshSeal => 22,
        QuarnItem.MirrorCharm => 39,
        _ => 0,
    };

    public bool CanUseHeldItemNow => MayHold && Owner.bag.Equipped != QuarnItem.None && HeldItemProblem(out _, out _) is null;

    public bool CanCycleItemTarget
    {
        get
        {
            if (!MayHold || Owner.focus is not { } focus) return false;
            var kind = Owner.bag.Equipped;
            var radius = UseRadius(kind);
            if (radius == 0) return false;
            foreach (var person in village.Cast.residents)
                if (person != focus && IsValidFocus(person, radius, kind)) return true;
            return false;
        }
    }

    public bool IsValidFocus(Resident? person, float radius, QuarnItem kind)
    {
        var conditions = village.Conditions;
        if (person is null || person == Who.localResident || Vector2.DistanceSquared(person.at, Who.feet) > radius * radius) return false;
        if (conditions.ResidentFallen(person) || conditions.IsBatFlying(person)) return false;
        return (kind != QuarnItem.Bandage || conditions.IsWoundedResident(person)) && village.Ground.OpenSegment(Who.feet, person.at);
    }

    /// Keeps the target while it is valid, else takes the nearest one; `cycle` goes on to the next by distance.
    public void RefreshFocus(bool cycle)
    {
        var owner = Owner;
        var kind = owner.bag.Equipped;
        var radius = UseRadius(kind);
        if (radius == 0)
        {
            owner.focus = null;
            return;
        }
        if (!cycle && IsValidFocus(owner.focus, radius, kind)) return;
        itemCandidates.Clear();
        foreach (var person in village.Cast.residents)
            if (IsValidFocus(person, radius, kind)) itemCandidates.Add(person);
        if (itemCandidates.Count > 1)
        {
            var feet = Who.feet;
            itemCandidates.Sort((a, b) => Vector2.DistanceSquared(a.at, feet).CompareTo(Vector2.DistanceSquared(b.at, feet)));
        }
        owner.focus = itemCandidates.Count == 0 ? null : itemCandidates[cycle ? (itemCandidates.IndexOf(owner.focus!) + 1) % itemCandidates.Count : 0];
    }

    /// Why the item in hand cannot be used now, or none; with it the torch that it would light, the place for its snare.
    string? HeldItemProblem(out Fixture? torch, out Vector2 snareAt)
    {
        (torch, snareAt) = (null, default);
        var (owner, now) = (Owner, village.Clock.Now);
        var kind = owner.bag.Equipped;
        if (UseRadius(kind) is > 0 and var radius && !IsValidFocus(owner.focus, radius, kind))
            return kind != QuarnItem.Bandage ? "Нужна цель в пределах видимости" : owner.patrolBleeding ? null : "Рядом нет раненого";
        switch (kind)
        {
            case QuarnItem.Oil:
                torch = village.Fires.NearestUnlit(Who.feet, TorchReach);
                return torch is null ? "Подойдите к погасшему факелу" : null;
            case QuarnItem.Bread:
                return now < owner.fedEnd ? "Хлеб ещё греет" : null;
            case QuarnItem.Crossbow:
                if (now < owner.shotReady) return "Арбалет взводится";
                if (owner.bag.Total(QuarnItem.Bolt) == 0) return "Нужен хотя бы один болт";
                return village.Conditions.IsSnaredResident(owner.focus) || village.Conditions.IsWoundedResident(owner.focus) ? "Цель уже обездвижена" : null;
            case QuarnItem.Bolt:
                return "Выберите арбалет для выстрела";
            case QuarnItem.Snare:
                snareAt = village.Ground.DropSpot(Who.feet, Who.worldHeading, 17);
                foreach (var snare in village.Effects.watchSnares)
                    if (Vector2.DistanceSquared(snare.at, snareAt) < SnareApart * SnareApart) return "Рядом уже есть силок";
                return null;
            case QuarnItem.SunPowder:
                return now < village.Satchels.Owner(owner.focus!).dazzledUntil ? "Цель уже ослеплена" : null;
            case >= QuarnItem.Resin and <= QuarnItem.SilverDust:
                return "Сырьё для мастерской";
            default:
                return null;
        }
    }

    /// Uses the item in hand, or says why it cannot be used; what cannot be used is not used up.
    public void UseActiveItem()
    {
        if (!MayHold) return;
        RefreshFocus(false);
        if (HeldItemProblem(out var torch, out var snareAt) is { } problem)
        {
            village.Messages.TellRunes(problem);
            return;
        }
        var (owner, me, now) = (Owner, Who.localResident, village.Clock.Now);
        var kind = owner.bag.Equipped;
        var focus = owner.focus!;
        string said;
        switch (kind)
        {
            case QuarnItem.Oil:
                village.Fires.SetTorchLit(torch!, true);
                said = "Масло вспыхнуло в чаше";
                break;
            case QuarnItem.Bread:
                owner.fedEnd = now + BreadSeconds;
                said = "Сытный шаг · на время вы быстрее";
                break;
            case QuarnItem.Bandage:
                var patient = owner.focus ?? me;
                village.Conditions.ClearWound(patient);
                if (village.Steps.CurrentBody.Find("Rescue") is not null) village.Steps.Begin("Rescue", now);
                said = "Кровь остановлена · " + VillageCast.TradespersonName(patient);
                break;
            case QuarnItem.Flour:
                village.Effects.SprinkleFlour(village.Ground.DropSpot(Who.feet, Who.worldHeading, 13), me, now);
                said = "Мука покажет следы на дороге";
                break;
            case QuarnItem.Crossbow:
                Shoot(focus, now);
                return;
            case QuarnItem.Snare:
                village.Effects.LayWatchSnare(snareAt, me, now);
                said = "Силок поставлен";
                break;
            case QuarnItem.WispSalt:
                village.Effects.PlaceMark(focus, me, QuarnItem.WispSalt, now, SaltSeconds);
                said = "Соль взяла след · " + VillageCast.TradespersonName(focus);
                break;
            case QuarnItem.SunPowder:
                village.Satchels.Owner(focus).dazzledUntil = now + SunSlowSeconds;
                said = "Солнечный прах ослепил цель";
                break;
            case QuarnItem.AshSeal:
                village.Conditions.Fell(focus, now);
                village.Messages.TellRunes("Пепельная печать погасила жизнь");
                village.Watch.CheckWatchVictory();
                owner.bag.Take(QuarnItem.AshSeal, 1);
                RefreshFocus(false);
                return;
            case QuarnItem.MirrorCharm:
                said = !village.Conditions.IsMarkedMonster(focus) ? "Зеркало · человеческое отражение"
                    : village.Watch.vampireNight ? "Зеркало · след вампира"
                    : "Зеркало · след оборотня";
                break;
            default:
                return;
        }
        village.Messages.TellRunes(said);
        owner.bag.Take(kind, 1);
        RefreshFocus(false);
    }

    /// One bolt is gone, the crossbow stays in hand.
    void Shoot(Resident focus, double now)
    {
        var (owner, who) = (Owner, Who);
        owner.bag.Take(QuarnItem.Bolt, 1);
        owner.shotReady = now + DrawingSeconds;
        var way = focus.at - who.feet;
        if (way != Vector2.Zero)
        {
            who.worldHeading = Vector2.Normalize(way);
            who.heading = VillageView.FacingFire(village.View.ToScreen(who.worldHeading));
        }
        village.Effects.ShootBolt(who.localResident, focus, now);
        village.Messages.TellRunes("Болт выпущен · " + VillageCast.TradespersonName(focus));
    }

    public void DrawFocus(double time)
    {
        if (Owner.focus is not { } focus || !village.Conditions.CanHold(Who.localResident))
        {
            HideFocus();
            return;
        }
        targetSeal ??= village.Figures.Place("Выбранный житель", village.ItemInks.waxSeal, focus.at, 0);
        targetSeal.Enabled = true;
        targetSeal.Color = Color.White.WithAlpha(Math.Clamp(focus.figure.Color.Alpha, 0, 1));
        village.Figures.PoseFigure(targetSeal, focus.at, 38 + 1.1f * (float)Math.Sin(3.5 * time), 2);
    }

    public void HideFocus()
    {
        if (targetSeal is not null) targetSeal.Enabled = false;
    }
}
