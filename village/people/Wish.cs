using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// What a guest can ask the room server for. The numbers travel on the wire.
public enum NetCommand : byte
{
    NetStart = 1, NetSelect = 2, NetMoveSlot = 3, NetDrop = 4, NetPickup = 5, NetUse = 6, NetInteract = 7, NetRescue = 8, NetTransform = 9,
    NetTorch = 10, NetRing = 11, NetSpeak = 12, NetVote = 13, NetTrade = 14, CraftCommand = 40, JobCommand = 49, NetMarketCommand = 50, NetBatFlight = 51,
}

/// Something that the acting traveller does, by a key or because a guest has asked for it. `Bytes` follow the command.
public sealed record Wish(NetCommand Command, Action<QuarnVillage, byte[]> Grant, Key Key = Key.None, int Bytes = 0)
{
    /// Benches, the council and the beginning of a watch are other matters: `NetCommands` hands them on.
    public static readonly Wish[] All =
    [
        new(NetTrade, static (village, _) => village.Steps.ChangeTrade(), Keys.ChangeTrade),
        new(NetPickup, static (village, _) => village.Satchels.PickUpItem(), Keys.PickUp),
        new(NetUse, static (village, _) => village.Items.UseActiveItem(), Keys.Use, Bytes: 2),
        new(NetRescue, static (village, _) => village.Steps.Rescue(village.Clock.Now), Keys.Rescue),
        new(NetInteract, static (village, _) => village.Steps.Interact(village.Clock.Now), Keys.Interact),
        new(NetTransform, static (village, _) => village.Steps.ChangeForm(village.Clock.Now), Keys.ChangeForm),
        new(NetTorch, static (village, _) => village.Steps.UseTorch(village.Clock.Now), Keys.Torch),
        new(NetRing, static (village, _) => village.Council.TryRingCouncil()),
        new(NetSelect, static (village, it) => village.Satchels.SelectItemSlot(it[0]), Bytes: 1),
        new(NetMoveSlot, static (village, it) => village.Satchels.MoveItemSlot(it[0], it[1]), Bytes: 2),
        new(NetDrop, static (village, it) => village.Satchels.DropItemSlot(it[0], it[1] != 0), Bytes: 2),
        new(JobCommand, static (village, it) => village.Jobs.NetVillageJobCommand(it), Bytes: 4),
        new(NetMarketCommand, static (village, it) => village.Market.ApplyMarket((MarketOperation)it[0], it[1]), Bytes: 2),
        new(NetBatFlight, static (village, it) => village.Bats.StartBatFlight(it[0]), Bytes: 1),
    ];
}
