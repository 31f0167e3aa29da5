/*
 * Carries single commands from a guest to the room server and applies them there. On the guest,
 * Ask and NetSendCommand pack command, round, a rising number and a payload into one packet. On
 * the server, NetReceiveCommand sifts by seat, size, rate, round and number, and NetAction then
 * hands the command to the benches, the council or the matching Wish, the latter two under
 * WithNetPeer. The two dictionaries hold what is remembered of each peer until Forget.
 */
using Pelmora.Net;

namespace Pelmora.Village;

/// A guest's wishes, and how the room server grants them: with the very rules that hold offline.
public sealed class NetCommands(QuarnVillage village, VillageOnline online)
{
    /// <summary>
    /// Nine bytes come before the payload: one for the command, four for the round, four for the
    /// number.
    /// </summary>
    const int Header = 9, Longest = 1024, MostEachSecond = 90;

    readonly NetWriter netWriter = new(256);
    readonly Dictionary<int, int> netLastCommand = [];
    readonly Dictionary<int, (double Since, int Count)> netPacketBudget = [];
    /// <summary>
    /// Runs on over rounds, just as the server's netLastCommand does; starting it again alone would
    /// make the server drop commands as old.
    /// </summary>
    int netLocalSequence;

    public void NetSendCommand(NetCommand command, ReadOnlySpan<byte> payload)
    {
        if (!online.NetGuest || online.net is not { IsClientReady: true } session) return;
        netWriter.Clear().Byte((byte)command).UInt32((uint)online.netRound).UInt32((uint)++netLocalSequence).Raw(payload);
        session.SendCommand(netWriter.Written);
    }

    /// A key was pressed. With an item goes whom it is meant for.
    public void Ask(NetCommand command)
    {
        var target = command == NetUse ? online.Seats.NetResidentId(village.Items.Owner.focus) : 0;
        NetSendCommand(command, command == NetUse ? [(byte)target, (byte)(target >> 8)] : []);
    }

    /// <summary>
    /// A peer number that is used again must start clean, or its first command, number 1, would
    /// count as already seen.
    /// </summary>
    public void Forget(int peer)
    {
        netLastCommand.Remove(peer);
        netPacketBudget.Remove(peer);
    }

    /// What is not allowed is dropped without an answer: the guest's next picture shows that nothing has changed.
    public void NetReceiveCommand(int peer, ReadOnlySpan<byte> data)
    {
        // Afford stands last because it counts the packet: what fails an earlier test costs the
        // peer nothing.
        if (!online.NetAuthority || !online.Seats.netSeats.ContainsKey(peer) || data.Length is < Header or > Longest || !Afford(peer)) return;
        var reader = new NetReader(data);
        reader.Byte(out var op);
        reader.UInt32(out var round);
        reader.UInt32(out var number);
        if ((int)round != online.netRound || netLastCommand.TryGetValue(peer, out var last) && (int)number <= last) return;
        // Noted before the command is carried out, so a refused one can't be tried again under its
        // number.
        netLastCommand[peer] = (int)number;
        if (NetAction(peer, (NetCommand)op, reader.Rest())) online.Hurry(peer);
    }

    /// <summary>
    /// Counts in windows of a second that open with a packet. If one opens at 10.0, the 91st packet
    /// before 11.0 finds a count of 90 and is refused; refused ones count too but don't prolong the
    /// window.
    /// </summary>
    bool Afford(int peer)
    {
        var now = village.App.Clock.RealTime;
        if (!netPacketBudget.TryGetValue(peer, out var budget) || now - budget.Since >= 1) budget = (now, 0);
        netPacketBudget[peer] = (budget.Since, budget.Count + 1);
        return budget.Count < MostEachSecond;
    }

    /// False when the payload ends too early.
    bool NetAction(int peer, NetCommand command, ReadOnlySpan<byte> payload)
    {
        if (command == NetStart && peer == online.OwnerPeer) online.NetStartWatch();
        if (command == CraftCommand) village.Benches.NetCraftCommand(peer, payload);
        if (village.Council.CouncilActive) return ApplyAtCouncil(peer, command, new(payload));
        if (!online.NetMayAct(peer) || village.Benches.NetCrafting(peer) || Array.Find(Wish.All, wish => wish.Command == command) is not { } wish) return true;
        if (payload.Length < wish.Bytes) return false;
        // A lambda can't capture a span, hence the copy.
        var carried = payload.ToArray();
        online.WithNetPeer(peer, () =>
        {
            // Reads two bytes, so the Wish for NetUse must ask for at least two in Bytes. The aim
            // has to be set before Grant runs.
            if (command == NetUse) AimAt(online.Seats.NetResident(carried[0] | carried[1] << 8));
            wish.Grant(village, carried);
        });
        return true;
    }

    /// At the fire people only speak and vote.
    bool ApplyAtCouncil(int peer, NetCommand command, NetReader values)
    {
        if (command == NetVote)
        {
            if (!values.Byte(out var seat)) return false;
            online.WithNetPeer(peer, () => village.Council.CouncilVote((sbyte)seat));
        }
        else if (command == NetSpeak)
        {
            if (!values.Text(out var line)) return false;
            online.WithNetPeer(peer, () => village.Council.CouncilSpeak(line));
        }
        return true;
    }

    /// <summary>
    /// Zero if nothing was accepted yet, since the guest's numbers begin at 1.
    /// </summary>
    public int LastOf(int peer) => netLastCommand.GetValueOrDefault(peer);

    /// Whom the guest means, if it can.
    void AimAt(Resident? target)
    {
        var owner = village.Items.Owner;
        var kind = owner.bag.Equipped;
        if (village.Items.IsValidFocus(target, ItemUse.UseRadius(kind), kind)) owner.focus = target;
    }
}
