namespace Pelmora.Forge.Village;

/// The creatures that roam and the strangers who trade; the game adds them to the village's own drawings.
sealed class CreatureDrawings : Product
{
    static readonly Art scenery = new("scenery.txt");

    public override IEnumerable<string> Inputs => ["assets/village/*.txt"];

    public override void Make(Output output) => VillageDrawings.Write(output, "QuarnFlat/Creatures/",
    [
        SceneDrawings.Wolf("Werewolf"),
        new CelSheet("Vampire")
            .Round("Idle", 0.6, facing => People.Draw(People.Vampire, facing, Stance.Idle))
            .Round("Run", 0.1, facing => People.Draw(People.Vampire, facing, Stance.Walk))
            .Round("Lunge", 0.28, facing => People.Draw(People.Vampire, facing, Stance.Warm))
            .Round("Warm", 0.5, facing => People.Draw(People.Vampire, facing, Stance.Warm))
            .Round("Cold", 0.12, facing => People.Draw(People.Vampire, facing, Stance.Cold))
            .Clip("Wounded", 1, People.Lying(People.Vampire)),
        new CelSheet("WatchGuard")
            .Round("Idle", 0.6, facing => People.Draw(People.WatchGuard, facing, Stance.Idle))
            .Round("Walk", 0.14, facing => People.Draw(People.WatchGuard, facing, Stance.Walk))
            .Round("Aim", 0.3, facing => People.Draw(People.WatchGuard, facing, Stance.Aim))
            .Round("Fire", 0.2, facing => People.Draw(People.WatchGuard, facing, Stance.Fire))
            .Round("Reload", 0.4, facing => People.Draw(People.WatchGuard, facing, Stance.Reload)),
        Trader(People.Witch), Trader(People.Engineer),
        new CelSheet("BatFlight").Clip("Flight", 0.08, ((string[])["Bat0", "Bat1", "Bat2", "Bat1"]).Select(name => scenery.Cel(name))),
        new CelSheet("BatSwoop").Clip("Flight", 0.1, scenery.Cel("Swoop0"), scenery.Cel("Swoop1")),
        new CelSheet("WitchStall").Still(Things.Stall().Seen(0)),
        new CelSheet("ClosedNotice").Still(scenery.Cel("ClosedNotice")),
    ]);

    static CelSheet Trader(Costume costume) => new CelSheet(costume.Name)
        .Clip("IdleSouth", 0.6, People.Draw(costume, Facing.South, Stance.Idle))
        .Round("Walk", 0.14, facing => People.Draw(costume, facing, Stance.Walk));
}
