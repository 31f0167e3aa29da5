using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Who carries what, and what lies on the ground.
public sealed class Satchels(QuarnVillage village)
{
    const float Reach = 25, MergeReach = 8, DropDistance = 14, Lying = 0.77f;
    public const int MostCoins = 999;

    /// So many stacks of a kind lie about at most: guests are told of all that they see, and a message has an end.
    const int MostStacks = 50;

    readonly Dictionary<QuarnItem, Sprite> pocketIcons = [];

    /// What lies on the ground.
    public readonly List<LooseItem> looseItems = [];

    /// Set once items can be given, taken and laid down.
    public bool satchelReady;

    Resident Local => village.Cast.Acting.localResident;

    public QuarnSatchel Bag => Owner(Local).bag;

    /// The record is made at the first question, and the resident's present place becomes its home.
    public PocketOwner Owner(Resident person) => person.pockets ??= new()
    {
        home = person.at, destination = person.at, lastStep = person.at,
        nextErrand = village.Clock.Now + 2 + 1.7 * person.offset,
    };

    public QuarnItem ItemAt(int pocket) => satchelReady ? Bag.Item(pocket) : QuarnItem.None;
    public int CountAt(int pocket) => satchelReady ? Bag.Count(pocket) : 0;
    public static string ItemName(QuarnItem item) => ItemFacts.Of(item).Name;
    public static string ItemVerb(QuarnItem item) => ItemFacts.Of(item).Verb;
    public Sprite PocketIcon(QuarnItem item) => pocketIcons[item];
    public int ItemCount(QuarnItem kind) => satchelReady ? Bag.Total(kind) : 0;

    /// Loads the pictures of all items and begins with the first round.
    public void PrepareSatchel()
    {
        foreach (var item in ItemFacts.All)
            pocketIcons[item.Kind] = village.App.Resources.Load<Sprite>(HudKit.HearthArt + item.Picture) ?? throw new InvalidOperationException($"Missing Quarn pocket drawing: {item.Picture}");
        satchelReady = true;
        ResetSatchelRound();
    }

    /// A new watch: new records, clean ground, and the watch's equipment round the place where it begins.
    public void ResetSatchelRound()
    {
        if (!satchelReady) return;
        foreach (var item in looseItems) item.ink.SceneObject.Destroy();
        looseItems.Clear();
        village.Effects.ClearHearthEffects();
        foreach (var person in village.Cast.residents)
        {
            person.pockets?.RemoveDrawings();
            person.pockets = null;
        }
        foreach (var person in village.Cast.residents)
        {
            person.figure.Enabled = true;
            if (village.Cast.TravellerOf(person) is not null) SeedTravellerBag(person);
            else Owner(person);
        }
        Lay(QuarnItem.WispSalt, 2, new(-1, -0.8f), 26);
        Lay(QuarnItem.Crossbow, 1, new(0.5f, -1), 30);
        Lay(QuarnItem.Bolt, 4, new(1, -0.15f), 33);
        Lay(QuarnItem.Snare, 2, new(0.9f, 0.8f), 27);
        village.Items.HideFocus();

        void Lay(QuarnItem kind, int count, Vector2 direction, float distance) =>
            SpawnItem(kind, count, village.Ground.DropSpot(village.StartAt, direction, distance));
    }

    /// What every traveller sets out with, once a watch.
    public void SeedTravellerBag(Resident? person)
    {
        if (person is null || !satchelReady || Owner(person) is { seeded: true } owner) return;
        owner = Owner(person);
        owner.seeded = true;
        owner.bag.Add(QuarnItem.Oil, 1);
        owner.bag.Add(QuarnItem.Bread, 1);
        owner.bag.Add(QuarnItem.Bandage, 1);
    }

    /// All or nothing.
    public bool TakeItem(QuarnItem kind, int count) => satchelReady && Bag.Take(kind, count);

    /// Gives the acting traveller items; what does not fit lies before its feet.
    public void AwardItem(QuarnItem kind, int count)
    {
        if (!satchelReady || kind == QuarnItem.None || count <= 0) return;
        var rest = count - Bag.Add(kind, count);
        if (rest > 0) SpawnItem(kind, rest, BeforeFeet());
    }

    /// To the acting traveller.
    public void AwardCoins(int coins)
    {
        if (coins <= 0) return;
        var owner = Owner(Local);
        owner.coins = Math.Min(owner.coins + coins, MostCoins);
    }

    /// Puts a stack on the ground, or on a stack of the same kind that lies there; on the nearest one when too many lie about.
    public void SpawnItem(QuarnItem kind, int count, Vector2 at)
    {
        if (!satchelReady || kind == QuarnItem.None || count <= 0) return;
        var spot = FreeGround(at);
        foreach (var item in looseItems)
            if (item.kind == kind && Vector2.DistanceSquared(item.at, spot) < MergeReach * MergeReach && village.Ground.OpenSegment(spot, item.at))
            {
                item.count += count;
                return;
            }
        var alike = looseItems.Where(item => item.kind == kind);
        if (alike.Count() < MostStacks) looseItems.Add(LayOut(kind, count, spot));
        else alike.MinBy(item => Vector2.DistanceSquared(item.at, spot))!.count += count;
    }

    /// A stack with its figure, wherever the point is.
    public LooseItem LayOut(QuarnItem kind, int count, Vector2 at)
    {
        var ink = village.Figures.Place(ItemName(kind), pocketIcons[kind], at, 0);
        ink.SceneObject.LocalScale = new(Lying, Lying, 1);
        village.Figures.PoseFigure(ink, at, 4);
        return new(kind, count, at, ink);
    }

    /// Something has risen: what lay where it stands now is laid beside it.
    public void LayAside()
    {
        foreach (var item in looseItems) item.at = FreeGround(item.at);
    }

    public LooseItem? NearestLooseItem()
    {
        LooseItem? nearest = null;
        var (closest, feet) = (Reach * Reach, village.Cast.Acting.feet);
        foreach (var item in looseItems)
        {
            var distance = Vector2.DistanceSquared(item.at, feet);
            if (distance >= closest || !village.Ground.OpenSegment(feet, item.at)) continue;
            (nearest, closest) = (item, distance);
        }
        return nearest;
    }

    public bool CanPocketNearest(LooseItem? item) => item is not null && satchelReady && village.Conditions.CanHold(Local) && Bag.CanAdd(item.kind);

    public bool PickUpItem()
    {
        if (!satchelReady || !village.Conditions.CanHold(Local) || NearestLooseItem() is not { } item) return false;
        var taken = Bag.Add(item.kind, item.count);
        if (taken == 0)
        {
            village.Messages.TellRunes("В сумке нет места");
            return false;
        }
        village.Messages.TellRunes($"Подобрано · {ItemName(item.kind)} ×{taken}");
        item.count -= taken;
        if (item.count > 0) return true;
        looseItems.Remove(item);
        item.ink.SceneObject.Destroy();
        return true;
    }

    /// Takes a pocket's item in hand, or puts it away. These three ask the server when the village is a guest's.
    public void SelectItemSlot(int slot)
    {
        if (village.Online.NetGuest) village.Online.NetSendCommand(NetSelect, [(byte)slot]);
        else if (satchelReady && village.Conditions.CanHold(Local))
        {
            Bag.Select(slot);
            village.Items.RefreshFocus(false);
        }
    }

    public void MoveItemSlot(int from, int to)
    {
        if (village.Online.NetGuest) village.Online.NetSendCommand(NetMoveSlot, [(byte)from, (byte)to]);
        else if (satchelReady)
        {
            Bag.Move(from, to);
            village.Items.RefreshFocus(false);
        }
    }

    public void DropItemSlot(int from, bool wholeStack)
    {
        if (village.Online.NetGuest)
        {
            village.Online.NetSendCommand(NetDrop, [(byte)from, wholeStack ? (byte)1 : (byte)0]);
            return;
        }
        if (!satchelReady || !village.Conditions.ResidentCanAct(Local)) return;
        var kind = Bag.Item(from);
        var dropped = Bag.RemoveAt(from, wholeStack ? Bag.Count(from) : 1);
        if (dropped == 0) return;
        SpawnItem(kind, dropped, BeforeFeet());
        village.Items.RefreshFocus(false);
    }

    /// One frame of everything that people carry, and of what lies about.
    public void UpdateSatchel(double time, double dt, bool allowInput)
    {
        if (!satchelReady) return;
        foreach (var person in village.Cast.residents)
        {
            if (village.Cast.TravellerOf(person) is null && person != village.Cast.watchHunter) village.Life.WalkVillageErrand(person, time, dt);
            village.Life.ShowCondition(person, time);
        }
        village.Items.RefreshFocus(false);
        if (allowInput && village.App.Input.Keyboard is { } keys) PollSecondPockets(keys);
        foreach (var person in village.Cast.residents) DrawItemInHand(person);
        PoseLooseItems(time);
        village.Effects.UpdateItemEffects(time);
        village.Items.DrawFocus(time);
    }

    /// What lies on the ground bobs a little, so that it is seen.
    public void PoseLooseItems(double time)
    {
        foreach (var item in looseItems) village.Figures.PoseFigure(item.ink, item.at, 4 + 0.5f * (float)Math.Sin(2 * time + item.at.X * 0.1f));
    }

    /// What the hand does without using anything up.
    public void PollPockets(Keyboard keys)
    {
        if (keys.Pressed(Keys.Aim) && !village.Bats.VampireForm) village.Items.RefreshFocus(true);
        if (keys.Pressed(Keys.Drop) && Bag.Active is >= 0 and var pocket) DropItemSlot(pocket, false);
    }

    /// The same for the companion, with keys at the other end of the keyboard.
    void PollSecondPockets(Keyboard keys)
    {
        if (village.Cast.secondTraveller is not { } second) return;
        var pocket = -1;
        for (var i = 0; i < QuarnSatchel.Size && pocket < 0; i++)
            if (keys.Pressed(Key.Keypad1 + i)) pocket = i;
        if (pocket >= 0 || keys.Pressed(Keys.NextPocket) || keys.Pressed(Keys.OtherPickUp) || keys.Pressed(Keys.OtherAim) || keys.Pressed(Keys.OtherUse) || keys.Pressed(Keys.OtherDrop))
            UseSecondPockets(second, pocket, keys);
    }

    void UseSecondPockets(Traveller second, int pocket, Keyboard keys) =>
        village.Cast.As(second, () =>
        {
            if (pocket >= 0) SelectItemSlot(pocket);
            if (keys.Pressed(Keys.NextPocket) && village.Conditions.CanHold(Local)) Bag.SelectNext();
            if (keys.Pressed(Keys.OtherPickUp)) PickUpItem();
            if (keys.Pressed(Keys.OtherAim)) village.Items.RefreshFocus(true);
            if (keys.Pressed(Keys.OtherUse)) village.Items.UseActiveItem();
            if (keys.Pressed(Keys.OtherDrop)) DropItemSlot(Bag.Active, false);
        });

    /// What somebody holds shows in the hand, behind the body of who looks away.
    public void DrawItemInHand(Resident person)
    {
        var owner = Owner(person);
        var kind = owner.bag.Equipped;
        if (kind == QuarnItem.None || !person.figure.Enabled)
        {
            if (owner.hand is not null) owner.hand.Enabled = false;
            return;
        }
        var hand = owner.hand ??= village.Figures.Place("В руке", pocketIcons[kind], person.at, 0);
        hand.Enabled = true;
        village.Figures.SetDrawing(hand, pocketIcons[kind]);
        var who = village.Cast.Acting;
        var local = person == who.localResident;
        var facing = local ? who.heading : person.facing;
        hand.FlipX = facing is "West" or "North";
        var side = hand.FlipX ? -1 : 1;
        var bob = local && Vector2.DistanceSquared(who.feet, who.previousFeet) > 0.01f ? 0.65f * (float)Math.Sin(18 * who.gaitTime) : 0;
        var crossbow = kind == QuarnItem.Crossbow;
        var recoil = crossbow ? (float)Math.Clamp((owner.shotReady - village.Clock.Now - 1.3) / 0.2, 0, 1) : 0;
        var view = village.View;
        var depth = view.ViewDepth(person.at, facing == "North" ? -1 : 2);
        hand.Color = person.figure.Color;
        hand.Order = depth;
        hand.SceneObject.LocalScale = crossbow ? new(0.85f, 0.85f, 1) : new(0.64f, 0.64f, 1);
        hand.SceneObject.LocalPosition = view.World(person.at + view.FromScreen(new(side * (7 - 2 * recoil), -(11 + bob + recoil)))) + VillageView.DepthOffset(depth);
        hand.SceneObject.LocalRotation = view.upright * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, side * recoil * 12 * MathF.PI / 180);
    }

    /// After a council deadlines that lay ahead when it began move on by its length.
    public void MoveDeadlines(double began, double held)
    {
        foreach (var person in village.Cast.residents)
        {
            if (person.pockets is not { } owner) continue;
            Delay(ref owner.nextErrand);
            Delay(ref owner.markEnd);
            Delay(ref owner.snareEnd);
            Delay(ref owner.fedEnd);
            Delay(ref owner.shotReady);
            Delay(ref owner.lungeReady);
            if (owner.wounded) owner.hurtAt += held;
        }

        void Delay(ref double deadline)
        {
            if (deadline > began) deadline += held;
        }
    }

    Vector2 BeforeFeet() => village.Ground.DropSpot(village.Cast.Acting.feet, village.Cast.Acting.worldHeading, DropDistance);

    /// The point itself or the nearest ring round it on which one can stand.
    Vector2 FreeGround(Vector2 at)
    {
        if (village.Ground.CanStand(at)) return at;
        for (var radius = 4; radius <= 80; radius += 4)
            for (var turn = 0; turn < 12; turn++)
            {
                var (sine, cosine) = MathF.SinCos(turn * MathF.PI / 6);
                var spot = at + radius * new Vector2(cosine, sine);
                if (village.Ground.CanStand(spot)) return spot;
            }
        return village.Cast.Acting.feet;
    }
}
