namespace Pelmora.Forge.Village;

/// The creatures that roam and the strangers who trade; the game adds them to the village's own drawings.
sealed class CreatureDrawings : Product
{
    static readonly Art scenery = new("scenery.txt");

    public override IEnumerable<string> Inputs => ["assets/village/*.txt"];

    public override void Make(Output output) => VillageDrawings.Write(output, "QuarnFlat/Creatures/",
    [
        SceneDrawings.Wolf("Werewolf"),
        new Drawing("Vampire")
            .Round("Idle", 0.6, facing => People.Draw(People.Vampire, facing, Gait.Idle))
            .Round("Run", 0.1, facing => People.Draw(People.Vampire, facing, Gait.Walk))
            .Round("Lunge", 0.28, facing => People.Draw(People.Vampire, facing, Gait.Warm))
            .Round("Warm", 0.5, facing => People.Draw(People.Vampire, facing, Gait.Warm))
            .Round("Cold", 0.12, facing => People.Draw(People.Vampire, facing, Gait.Cold))
            .Clip("Wounded", 1, People.Lying(People.Vampire)),
        new Drawing("WatchGuard")
            .Round("Idle", 0.6, facing => People.Draw(People.WatchGuard, facing, Gait.Idle))
            .Round("Walk", 0.14, facing => People.Draw(People.WatchGuard, facing, Gait.Walk))
            .Round("Aim", 0.3, facing => People.Draw(People.WatchGuard, facing, Gait.Aim))
            .Round("Fire", 0.2, facing => People.Draw(People.WatchGuard, facing, Gait.Fire))
            .Round("Reload", 0.4, facing => People.Draw(People.WatchGuard, facing, Gait.Reload)),
        Trader(People.Witch), Trader(People.Engineer),
        new Drawing("BatFlight").Clip("Flight", 0.08, ((string[])["Bat0", "Bat1", "Bat2", "Bat1"]).Select(name => scenery.Cel(name))),
        new Drawing("BatSwoop").Clip("Flight", 0.1, scenery.Cel("Swoop0"), scenery.Cel("Swoop1")),
        new Drawing("WitchStall").Still(Things.Stall().Seen(0)),
        new Drawing("ClosedNotice").Still(scenery.Cel("ClosedNotice")),
    ]);

    static Drawing Trader(Trade trade) => new Drawing(trade.Name)
        .Clip("IdleSouth", 0.6, People.Draw(trade, Facing.South, Gait.Idle))
        .Round("Walk", 0.14, facing => People.Draw(trade, facing, Gait.Walk));
}
