namespace Pelmora.Village;

/// Everybody in the village, and whose rules run at the moment.
public sealed class VillageCast(QuarnVillage village)
{
    Motion? exhaleClip;
    bool inside;

    /// In order of creation. Fallen and exiled people stay.
    public readonly List<Resident> residents = [];

    /// The traveller whose feet, trade and satchel the rules mean.
    public Traveller Acting { get; private set; } = null!;

    /// The other traveller of two who share a keyboard.
    public Traveller? secondTraveller;

    /// The monster of the watch: one that plays itself, or a traveller.
    public Resident? watchHunter, rivalTraveller;

    /// The cloud of a breath in the cold.
    public Motion exhale => exhaleClip ??= village.Library["WinterBreath"].Clip("Exhale");

    public Resident AddResident(Drawing role, SpriteRenderer figure, Motion? usual, Vector2 at)
    {
        var breath = village.Figures.Place("Breath", exhale.frames[0], at, figure.Order + 1);
        breath.Enabled = false;
        var person = new Resident(role, village.Library[role.name + "Winter"], figure, breath, usual, at) { offset = 5 * village.Dice.weather.NextSingle() };
        residents.Add(person);
        return person;
    }

    /// Puts a player's state beside a resident; the first one acts.
    public Traveller AddTraveller(Resident person)
    {
        person.traveller = new(person);
        Acting ??= person.traveller;
        return person.traveller;
    }

    /// Nobody plays this resident any longer.
    public void RemoveTraveller(Resident person) => person.traveller = null;

    /// Takes away whoever was added after the first `count`.
    public void KeepOnly(int count)
    {
        for (var i = residents.Count - 1; i >= count; i--)
        {
            var person = residents[i];
            residents.RemoveAt(i);
            person.traveller = null;
            person.figure.SceneObject.Destroy();
            person.breath.SceneObject.Destroy();
            person.pockets?.RemoveDrawings();
        }
        if (residents.Count > 0 && TravellerOf(Acting.localResident) is null) Acting = TravellerOf(residents[0]) ?? AddTraveller(residents[0]);
    }

    /// The companion of the acting traveller, beside it, with the next trade.
    public void AddSecondTraveller()
    {
        var trade = (Acting.profession + 1) % TradeNames.Length;
        var (role, at) = (village.Library[Professions[trade]], PlaceBeside(Acting.feet));
        var idle = role.Clip("IdleSouth");
        var figure = village.Figures.Place("Спутник", idle.frames[0], at, (int)at.Y);
        secondTraveller = AddTraveller(AddResident(role, figure, idle, at));
        secondTraveller.profession = trade;
        village.Satchels.SeedTravellerBag(secondTraveller.localResident);
        village.Figures.PoseFigure(figure, at);
    }

    Vector2 PlaceBeside(Vector2 feet)
    {
        for (var i = 0; i < 16; i++)
        {
            var (sine, cosine) = MathF.SinCos(i * MathF.PI / 8);
            var spot = feet + 18 * new Vector2(cosine, sine);
            if (village.Ground.CanStand(spot) && Vector2.Distance(village.Ground.WalkOnPaths(feet, spot - feet), spot) < 0.1f) return spot;
        }
        return feet;
    }

    /// The trade that somebody has among people, whatever form it has taken.
    public int TradeOf(Resident person)
    {
        if (TravellerOf(person) is { } who) return who.profession;
        var role = person == watchHunter && village.Hunter.hunterCivilian is { } civilian ? civilian : person.role;
        return Math.Clamp(Array.IndexOf(Professions, role.name), 0, TradeNames.Length - 1);
    }

    /// How a resident is called: by what can be seen of it.
    public static string TradespersonName(Resident? person) => person?.role.name switch
    {
        "Wolf" or "Werewolf" => "Оборотень",
        "Vampire" => "Вампир",
        { } role when Array.IndexOf(Professions, role) is >= 0 and var trade => TradeNames[trade],
        _ => "Житель",
    };

    /// The player's state of a resident, or none.
    public Traveller? TravellerOf(Resident? person) => person?.traveller;

    /// Runs a rule as somebody else. What the rule changes is that traveller's.
    public void As(Traveller who, Action rule)
    {
        if (inside) throw new InvalidOperationException("A traveller already acts.");
        var before = Acting;
        Acting = who;
        inside = true;
        try { rule(); }
        finally
        {
            Acting = before;
            inside = false;
        }
    }

    /// Whose rules run from now on.
    public void Lead(Traveller who) => Acting = who;

    /// The second traveller takes the lead, the first one follows.
    public void ChangeTraveller()
    {
        if (secondTraveller is null) return;
        (Acting, secondTraveller) = (secondTraveller, Acting);
    }
}
