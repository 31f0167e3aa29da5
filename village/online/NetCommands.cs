using Pelmora.Net;

namespace Pelmora.Village;

/// A guest's wishes, and how the room server grants them: with the very rules that hold offline.
public sealed class NetCommands(QuarnVillage village, VillageOnline online)
{
    public const byte NetStart = 1, NetSelect = 2, NetMoveSlot = 3, NetDrop = 4, NetPickup = 5, NetUse = 6, NetInteract = 7, NetRescue = 8, NetTransform = 9,
        NetTorch = 10, NetRing = 11, NetSpeak = 12, NetVote = 13, NetTrade = 14, CraftCommand = 40, JobCommand = 49, NetMarketCommand = 50, NetBatFlight = 51;
    const int Header = 9, Longest = 1024, MostEachSecond = 90;

    readonly NetWriter netWriter = new(256);
    readonly Dictionary<int, int> netLastCommand = [];
    readonly Dictionary<int, (double Since, int Count)> netPacketBudget = [];
    int netLocalSequence;

    public void NetSendCommand(byte op, ReadOnlySpan<byte> payload)
    {
        if (!online.NetGuest || online.net is not { IsClientReady: true } session) return;
        netWriter.Clear().Byte(op).UInt32((uint)online.netRound).UInt32((uint)++netLocalSequence).Raw(payload);
        session.SendCommand(netWriter.Written);
    }

    public void Forget(int peer)
    {
        netLastCommand.Remove(peer);
        netPacketBudget.Remove(peer);
    }

    /// What is not allowed is dropped without an answer: the guest's next picture shows that nothing has changed.
    public void NetReceiveCommand(int peer, ReadOnlySpan<byte> data)
    {
        if (!online.NetAuthority || !online.Seats.netSeats.ContainsKey(peer) || data.Length is < Header or > Longest || !Afford(peer)) return;
        var reader = new NetReader(data);
        reader.Byte(out var op);
        reader.UInt32(out var round);
        reader.UInt32(out var number);
        if ((int)round != online.netRound || netLastCommand.TryGetValue(peer, out var last) && (int)number <= last) return;
        netLastCommand[peer] = (int)number;
        if (Apply(peer, op, reader.Rest())) online.Hurry(peer);
    }

    bool Afford(int peer)
    {
        var now = village.App.Clock.RealTime;
        if (!netPacketBudget.TryGetValue(peer, out var budget) || now - budget.Since >= 1) budget = (now, 0);
        netPacketBudget[peer] = (budget.Since, budget.Count + 1);
        return budget.Count < MostEachSecond;
    }

    /// False when the payload ends too early.
    bool Apply(int peer, byte op, ReadOnlySpan<byte> payload)
    {
        if (op == NetStart && peer == online.OwnerPeer) online.NetStartWatch();
        if (op == CraftCommand) village.Benches.NetCraftCommand(peer, payload);
        if (village.Council.councilPhase != CouncilPhase.None) return ApplyAtCouncil(peer, op, new(payload));
        if (op is NetStart or CraftCommand || !online.NetMayAct(peer) || village.Benches.NetCrafting(peer)) return true;
        if (op == JobCommand)
        {
            var card = payload.ToArray();
            online.WithNetPeer(peer, () => village.Jobs.NetVillageJobCommand(card));
            return true;
        }
        var values = new NetReader(payload);
        var (one, two) = ((byte)0, (byte)0);
        if (op is NetSelect or NetMoveSlot or NetDrop or NetUse or NetMarketCommand or NetBatFlight && !values.Byte(out one)) return false;
        if (op is NetMoveSlot or NetDrop or NetUse or NetMarketCommand && !values.Byte(out two)) return false;
        online.WithNetPeer(peer, () => NetAction(op, one, two));
        return true;
    }

    /// At the fire people only speak and vote.
    bool ApplyAtCouncil(int peer, byte op, NetReader values)
    {
        if (op == NetVote)
        {
            if (!values.Byte(out var seat)) return false;
            online.WithNetPeer(peer, () => village.Council.CouncilVote((sbyte)seat));
        }
        else if (op == NetSpeak)
        {
            if (!values.Text(out var line)) return false;
            online.WithNetPeer(peer, () => village.Council.CouncilSpeak(line));
        }
        return true;
    }

    public int LastOf(int peer) => netLastCommand.GetValueOrDefault(peer);

    void NetAction(byte op, byte one, byte two)
    {
        var (steps, satchels, time) = (village.Steps, village.Satchels, village.Clock.Now);
        switch (op)
        {
            case NetSelect: satchels.SelectItemSlot(one); break;
            case NetMoveSlot: satchels.MoveItemSlot(one, two); break;
            case NetDrop: satchels.DropItemSlot(one, two != 0); break;
            case NetPickup: satchels.PickUpItem(); break;
            case NetUse: UseOn(online.Seats.NetResident(one | two << 8)); break;
            case NetInteract:
                village.Altars.FindStones(village.Cast.Acting.feet);
                if (!steps.TakeRune(time)) steps.Act(time);
                break;
            case NetRescue: steps.Rescue(time); break;
            case NetTransform: steps.ChangeForm(time); break;
            case NetTorch:
                village.Fires.FindNearestTorch(village.Cast.Acting.feet);
                steps.UseTorch(time);
                break;
            case NetRing: village.Council.TryRingCouncil(); break;
            case NetTrade: steps.ChangeTrade(); break;
            case NetMarketCommand: village.Market.ApplyMarket((MarketOperation)one, two); break;
            case NetBatFlight: village.Bats.StartBatFlight(one); break;
        }
    }

    void UseOn(Resident? target)
    {
        var owner = village.Satchels.Owner(village.Cast.Acting.localResident);
        var kind = owner.bag.Equipped;
        if (village.Items.IsValidFocus(target, ItemUse.UseRadius(kind), kind)) owner.focus = target;
        village.Items.UseActiveItem();
    }
}
