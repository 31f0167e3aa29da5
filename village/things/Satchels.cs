namespace Pelmora.Village;

/// Who carries what, and what lies on the ground. Items come with the watch; until then pockets stay empty.
public sealed class Satchels(QuarnVillage village)
{
    static readonly string[] Names =
    [
        "", "Лампадное масло", "Ржаной хлеб", "Льняная повязка", "Мельничная мука", "Арбалет", "Тупой болт", "Верёвочный силок", "Соль блуждающих огней",
        "Еловая смола", "Льняной лоскут", "Медная проволока", "Стекольный осколок", "Серебряная пыль", "Светосфера", "Пепельная печать", "Стекло личины",
    ];

    public readonly Dictionary<Resident, PocketOwner> pocketOwners = [];

    /// What lies on the ground.
    public readonly List<LooseItem> looseItems = [];

    /// Set once items can be given, taken and laid down.
    public bool satchelReady;

    public QuarnSatchel Bag => Owner(village.Cast.Acting.localResident).bag;

    /// The record is made at the first question, and the resident's present place becomes its home.
    public PocketOwner Owner(Resident person)
    {
        if (pocketOwners.TryGetValue(person, out var known)) return known;
        return pocketOwners[person] = new()
        {
            home = person.at, destination = person.at, lastStep = person.at,
            nextErrand = village.Clock.Now + 2 + 1.7 * person.offset,
        };
    }

    public QuarnItem ItemAt(int pocket) => satchelReady ? Bag.Item(pocket) : QuarnItem.None;
    public int CountAt(int pocket) => satchelReady ? Bag.Count(pocket) : 0;

    /// Builds what items need, and begins with the first round.
    public void PrepareSatchel() { }

    /// A new watch: new records, new things on the ground.
    public void ResetSatchelRound() { }

    /// What everybody sets out with, once a watch.
    public void SeedTravellerBag(Resident person) { }

    public static string ItemName(QuarnItem item) => item is >= 0 and <= QuarnItem.MirrorCharm ? Names[(int)item] : "";

    public int ItemCount(QuarnItem kind) => satchelReady ? Bag.Total(kind) : 0;

    /// All or nothing.
    public bool TakeItem(QuarnItem kind, int count) => satchelReady && Bag.Take(kind, count);

    /// Gives the acting traveller items; what does not fit lies before its feet.
    public void AwardItem(QuarnItem kind, int count)
    {
        if (!satchelReady || kind == QuarnItem.None || count <= 0) return;
        var rest = count - Bag.Add(kind, count);
        var who = village.Cast.Acting;
        if (rest > 0) SpawnItem(kind, rest, village.Ground.DropSpot(who.feet, who.worldHeading, 14));
    }

    public LooseItem? NearestLooseItem() => null;
    public bool CanPocketNearest(LooseItem? item) => false;
    public bool PickUpItem() => false;

    /// A guest asks the server instead.
    public void SelectItemSlot(int slot) { }
    public void MoveItemSlot(int from, int to) { }
    public void DropItemSlot(int from, bool wholeStack) { }

    /// Puts a stack on the ground.
    public void SpawnItem(QuarnItem kind, int count, Vector2 at) { }

    /// To the acting traveller.
    public void AwardCoins(int coins) { }

    /// What somebody has equipped shows in the hand.
    public void DrawItemInHand(Resident person) { }

    /// People go on their errands; nothing else happens to them yet.
    public void UpdateSatchel(double time, double dt, bool allowInput)
    {
        foreach (var person in village.Cast.residents)
            if (village.Cast.TravellerOf(person) is null && person != village.Cast.watchHunter) village.Life.WalkVillageErrand(person, time, dt);
    }

    /// After a council deadlines that lay ahead when it began move on by its length.
    public void MoveDeadlines(double began, double held) { }
}
