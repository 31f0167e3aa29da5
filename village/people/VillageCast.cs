namespace Pelmora.Village;

/// Everybody in the village, and whose rules run at the moment.
public sealed class VillageCast(VillageLibrary library, VillageScenery scenery, VillageDice dice)
{
    readonly Dictionary<Resident, Traveller> travellers = [];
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
    public Motion exhale => exhaleClip ??= library["WinterBreath"].Clip("Exhale");

    public Resident AddResident(Drawing role, SpriteRenderer figure, Motion? usual, Vector2 at)
    {
        var breath = scenery.Place("Breath", exhale.frames[0], at, figure.Order + 1);
        breath.Enabled = false;
        var person = new Resident(role, library[role.name + "Winter"], figure, breath, usual, at) { offset = 5 * dice.weather.NextSingle() };
        residents.Add(person);
        return person;
    }

    /// Puts a player's state beside a resident; the first one acts.
    public Traveller AddTraveller(Resident person)
    {
        var traveller = new Traveller(person);
        travellers.Add(person, traveller);
        return Acting ??= traveller;
    }

    /// The player's state of a resident, or none.
    public Traveller? TravellerOf(Resident? person) => person is null ? null : travellers.GetValueOrDefault(person);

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

    /// The second traveller takes the lead, the first one follows.
    public void ChangeTraveller()
    {
        if (secondTraveller is null) return;
        (Acting, secondTraveller) = (secondTraveller, Acting);
    }
}
