/*
 * Applies the held item of whichever traveller is acting now, and chooses the resident it is aimed
 * at. Who and Owner are looked up afresh on each read, so one object serves another traveller as
 * soon as the acting one is swapped. RefreshFocus stores the target in the PocketOwner, and
 * IsValidFocus decides who qualifies. UseActiveItem refreshes, checks HeldItemProblem, runs the
 * item's action and only then spends. DrawFocus shows the stored target and does not choose one.
 */
namespace Pelmora.Village;

/// What an item in hand does, and to whom: the focus of the acting traveller.
public sealed class ItemUse(QuarnVillage village)
{
    public const double BreadSeconds = 22, SunSlowSeconds = 4.2, SaltSeconds = 27;
    /// <summary>
    /// DrawItemInHand counts on this 1.5: its recoil is (time left - 1.3) / 0.2, so 1 at the shot
    /// and 0 after 0.2 seconds. Change both together.
    /// </summary>
    const double DrawingSeconds = 1.5;
    const float TorchReach = 34;

    readonly List<Resident> itemCandidates = [];
    SpriteRenderer? targetSeal;

    public QuarnVillage Village => village;
    public double Now => village.Clock.Now;
    public Traveller Who => village.Cast.Acting;
    public PocketOwner Owner => village.Satchels.Owner(Who.localResident);

    /// For items that reach somebody: who that is.
    public Resident Target => Owner.focus!;
    public Fixture? UnlitTorch => village.Fires.NearestUnlit(Who.feet, TorchReach);
    public Vector2 snareAt => Before(17);

    /// A place on the ground before the traveller.
    public Vector2 Before(float distance) => village.Ground.DropSpot(Who.feet, Who.worldHeading, distance);

    bool MayHold => village.Satchels.satchelReady && village.Conditions.CanHold(Who.localResident);

    public static float UseRadius(QuarnItem kind) => ItemFacts.Of(kind).Radius;

    /// <summary>
    /// Judges the stored focus without refreshing it, whereas UseActiveItem refreshes first.
    /// </summary>
    public bool CanUseHeldItemNow => MayHold && Owner.bag.Equipped != QuarnItem.None && HeldItemProblem is null;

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
        if (conditions.ResidentFallen(person) || conditions.IsBatFlying(person) || !village.Online.InSight(person)) return false;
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
        // Staying with a valid target keeps the seal from jumping when somebody else comes nearer.
        if (!cycle && IsValidFocus(owner.focus, radius, kind)) return;
        itemCandidates.Clear();
        foreach (var person in village.Cast.residents)
            if (IsValidFocus(person, radius, kind)) itemCandidates.Add(person);
        if (itemCandidates.Count > 1)
        {
            var feet = Who.feet;
            itemCandidates.Sort((a, b) => Vector2.DistanceSquared(a.at, feet).CompareTo(Vector2.DistanceSquared(b.at, feet)));
        }
        // With three candidates and the focus at index 2, cycling gives (2 + 1) % 3 = 0, the
        // nearest again. A focus that is null or no longer listed has index -1, which also leads
        // to 0. The empty list is handled first, as the remainder would divide by zero.
        owner.focus = itemCandidates.Count == 0 ? null : itemCandidates[cycle ? (itemCandidates.IndexOf(owner.focus!) + 1) % itemCandidates.Count : 0];
    }

    /// Why the item in hand cannot be used now, or none.
    string? HeldItemProblem
    {
        get
        {
            var (owner, item) = (Owner, ItemFacts.Of(Owner.bag.Equipped));
            // A bandage with nobody to treat is still allowed when its owner bleeds: null is
            // returned before item.Problem is asked, and the action then runs without a valid
            // focus.
            if (item.Radius > 0 && !IsValidFocus(owner.focus, item.Radius, item.Kind))
                return item.Kind != QuarnItem.Bandage ? "Нужна цель в пределах видимости" : owner.patrolBleeding ? null : "Рядом нет раненого";
            return item.Problem?.Invoke(this) ?? (item.Use is null ? "Сырьё для мастерской" : null);
        }
    }

    /// Uses the item in hand, or says why it cannot be used; what cannot be used is not used up.
    public void UseActiveItem()
    {
        if (!MayHold) return;
        RefreshFocus(false);
        var item = ItemFacts.Of(Owner.bag.Equipped);
        if (item.Kind == QuarnItem.None) return;
        if (HeldItemProblem is { } problem)
        {
            village.Messages.TellRunes(problem);
            return;
        }
        if (item.Use!(this) is { } said) village.Messages.TellRunes(said);
        // Take does nothing for None, so an item that spends nothing stays. Taking the last one in
        // hand empties the hand, which is why the focus is refreshed once more.
        Owner.bag.Take(item.Spends, 1);
        RefreshFocus(false);
    }

    /// Turns to the target; the bolt flies, and the crossbow has to be drawn again.
    public void Shoot()
    {
        Owner.shotReady = Now + DrawingSeconds;
        var way = Target.at - Who.feet;
        // Normalizing a zero vector gives NaN, so a target on the same spot leaves both headings
        // as they were.
        if (way != Vector2.Zero)
        {
            Who.worldHeading = Vector2.Normalize(way);
            Who.heading = VillageView.FacingFire(village.View.ToScreen(Who.worldHeading));
        }
        village.Effects.ShootBolt(Who.localResident, Target, Now);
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

    /// <summary>
    /// Hides the figure only; the owner's focus stays. A round reset can call this before DrawFocus
    /// has made a seal, hence the null check.
    /// </summary>
    public void HideFocus()
    {
        if (targetSeal is not null) targetSeal.Enabled = false;
    }
}
