/*
 * Runs the server side of a room: opens the port, checks tickets with the room service, seats
 * guests and reports to the service in beats. A ticket goes from Approve to Redeem, which stores
 * the Member; Link gives it the seat once the connection stands, and Unlink takes it back. members
 * is keyed by connection and links by seat, and a client counts as seated only when both agree.
 * Beat brings back expired seats, which Expire frees and the next beat acknowledges. RebuildPeers
 * has to run before BroadcastRoster when seats change, since the roster carries the owner chosen
 * there.
 */
using System.Globalization;
using System.Net;
using System.Text;
using Pelmora.Net;

namespace Pelmora.Village;

/// The room server's half: who may come in, who sits where, and the reports to the room service.
public sealed partial class QuarnNetSession
{
    const int ShortestTicket = 32, LongestTicket = 128, MostPending = 12;
    const int MostCommands = 80, MostMovements = 120;
    const double BeatEvery = 2, AloneFor = 300;

    readonly Dictionary<ulong, Member> members = [];
    readonly Dictionary<int, ulong> links = [];
    /// <summary>
    /// A seat enters formerlyAdmitted in Link and leaves it in Expire, not in Unlink, so a guest
    /// who drops out after the start can still come back.
    /// </summary>
    readonly HashSet<int> formerlyAdmitted = [], complained = [];
    readonly List<Receipt> expiredAcks = [];
    string workerKey = "", callbackUrl = "";
    int capacity, pendingAdmissions;
    double nextBeat, lastNeeded;
    bool scheduledBeat, creatorReleased, unheard;

    double RealTime => App.Clock.RealTime;

    public void SetRoundStarted(bool started)
    {
        if (!IsAuthority || RoundStarted == started) return;
        RoundStarted = started;
        BroadcastRoster();
        // Makes a report due at once; if a beat is still out, the next follows as soon as that one
        // has returned.
        nextBeat = 0;
    }

    public void SendState(int peer, ReadOnlySpan<byte> data)
    {
        // Send gives false only above 32,768 bytes, and complained.Add is true only the first
        // time, so a seat is logged once however often its state is too long.
        if (links.TryGetValue(peer, out var client) && !Send(StateTag, client, data, reliable: true) && complained.Add(peer))
            App.Log.Error($"The village is too large for seat {peer}: its state takes {data.Length} bytes.");
    }

    public void SendMoveState(int peer, ReadOnlySpan<byte> data)
    {
        if (links.TryGetValue(peer, out var client)) Send(MotionTag, client, data, reliable: false);
    }

    /// Cuts a guest off, for a proof that it finds its way back.
    public void DropProofConnection(int peer)
    {
        if (Arg("--quarn-scenario") == "village" && links.TryGetValue(peer, out var client)) manager.Disconnect(client);
    }

    /// <summary>
    /// An exception on the way, be it a missing lease, a number that does not parse or a port that
    /// cannot be bound, ends the program with code 4.
    /// </summary>
    void StartAuthority()
    {
        try
        {
            (workerKey, callbackUrl) = (App.Environment.Take("QUARN_WORKER_KEY") ?? "", App.Environment.Read("QUARN_CALLBACK") ?? "");
            if (workerKey.Length == 0 || callbackUrl.Length == 0) throw new InvalidOperationException("Missing room lease");
            RoomCode = Arg("--quarn-code");
            capacity = int.Parse(Arg("--quarn-capacity"), NumberStyles.Integer, CultureInfo.InvariantCulture);
            var port = ushort.Parse(Arg("--quarn-port"), NumberStyles.None, CultureInfo.InvariantCulture);
            var (certificate, key) = (App.Environment.Read("QUARN_DTLS_CERT") ?? "", App.Environment.Read("QUARN_DTLS_KEY") ?? "");
            if (certificate.Length + key.Length > 0)
                manager.Settings.Server = new() { CertificatePem = File.ReadAllText(certificate), KeyPem = File.ReadAllText(key) };
            // Has to be set before StartServer, or a client could arrive with nobody to check its
            // ticket.
            manager.Approve = Approve;
            if (!manager.StartServer(IPAddress.Any, port)) throw new InvalidOperationException("Could not bind Quarn UDP port");
            IsAuthority = true;
            RegisterMessages();
            lastNeeded = RealTime;
            App.Frame.TargetRate = 60;
            App.Log.Message($"QUARN_AUTHORITY code={RoomCode} port={port} dtls={manager.Settings.Server is not null}");
        }
        catch (Exception error)
        {
            App.Log.Error("Quarn server bootstrap failed: " + error.Message);
            App.Quit(4);
        }
    }

    /// <summary>
    /// A ticket outside 32 to 128 bytes is refused without a call to the service. Otherwise Pending
    /// holds the client until Redeem has decided.
    /// </summary>
    void Approve(byte[] ticket, ulong client, ApprovalResponse response)
    {
        if (ticket.Length is < ShortestTicket or > LongestTicket)
        {
            response.Reason = "Недействительный билет";
            return;
        }
        response.Pending = true;
        StartRoutine(Redeem(client, Encoding.ASCII.GetString(ticket), response));
    }

    IEnumerator<IWait> Redeem(ulong client, string ticket, ApprovalResponse response)
    {
        // Whoever comes with a good ticket among many made-up ones waits for his turn, and isn't turned away.
        while (pendingAdmissions >= MostPending) yield return Wait.Frame;
        // The client may have gone while it waited. No yield lies between the end of the wait and
        // the count below, so at most 12 calls are out at once.
        if (!manager.IsPending(client)) yield break;
        pendingAdmissions++;
        var call = new RoomCall(App, callbackUrl + "/redeem", new Request { ticket = ticket }, workerKey);
        yield return call;
        // Given back before the exits below: if vanished clients kept their places, twelve of them
        // would block everyone after.
        pendingAdmissions--;
        if (!manager.IsListening || !manager.IsPending(client)) yield break;
        // A null from Read means no error. The seat must lie in 1 to capacity, and after the start
        // it must have been held before.
        if (call.Read<Member>(out var member) is null && member.peer >= 1 && member.peer <= capacity && (!RoundStarted || formerlyAdmitted.Contains(member.peer)))
        {
            // The newer connection takes the seat.
            if (links.Remove(member.peer, out var old) && old != client)
            {
                // Removed before the disconnect, so that Unlink finds no member for the old
                // connection and raises no PeerLeft for a seat that stays taken.
                members.Remove(old);
                manager.Disconnect(old);
            }
            // Until Link enters this client in links, ClientMessage ignores what it sends.
            members[client] = member;
            response.Approved = true;
        }
        else response.Reason = "Вход в эту деревню закрыт";
        response.Pending = false;
    }

    void Link(ulong client)
    {
        if (!members.TryGetValue(client, out var member)) return;
        links[member.peer] = client;
        formerlyAdmitted.Add(member.peer);
        names[member.peer] = member.name;
        RebuildPeers();
        // The roster goes before PeerJoined: a guest ignores state until a roster names its seat,
        // and a handler may send some.
        BroadcastRoster();
        PeerJoined?.Invoke(member.peer, member.name);
        nextBeat = 0;
    }

    void Unlink(ulong client)
    {
        // A member approved but never linked, or one whose seat belongs to another connection by
        // now, is forgotten without touching the seat.
        if (!members.Remove(client, out var member) || links.GetValueOrDefault(member.peer) != client) return;
        links.Remove(member.peer);
        names.Remove(member.peer);
        RebuildPeers();
        PeerLeft?.Invoke(member.peer);
        BroadcastRoster();
        nextBeat = 0;
    }

    /// <summary>
    /// Relies on each client in links having a member, or the lookup throws; whoever removes a
    /// member must drop its link too.
    /// </summary>
    Member[] Linked() => [.. links.Values.Select(client => members[client])];

    void BroadcastRoster()
    {
        var roster = Encoding.UTF8.GetBytes(Json.Write(new Roster { started = RoundStarted, seats = Linked(), owner = OwnerPeer }));
        foreach (var client in links.Values) Send(RosterTag, client, roster, reliable: true);
    }

    void ClientMessage(ulong sender, ReadOnlySpan<byte> data, bool motion)
    {
        if (!IsAuthority || !members.TryGetValue(sender, out var member) || links.GetValueOrDefault(member.peer) != sender) return;
        // Counts start over with the first message a second or more after since. Until then the
        // 80th command passes and the 81st is dropped; moves have their own limit of 120.
        if (RealTime - member.since >= 1) (member.since, member.movements, member.commands) = (RealTime, 0, 0);
        if (motion ? ++member.movements > MostMovements : ++member.commands > MostCommands) return;
        if (data.Length is 0 or > LargestReliable) return;
        (motion ? MoveInput : Command)?.Invoke(member.peer, data);
    }

    /// A room server whose service is gone ends as soon as nobody plays.
    void KeepBeating()
    {
        // Seated guests and answered beats both renew lastNeeded, so the end comes after more than
        // 300 seconds with neither.
        if (links.Count > 0) lastNeeded = RealTime;
        if (RealTime - lastNeeded > AloneFor) App.Quit();
        // Nobody sees whether an empty village moves smoothly.
        App.Frame.TargetRate = links.Count > 0 || pendingAdmissions > 0 ? 60 : 20;
        if (scheduledBeat || RealTime < nextBeat) return;
        scheduledBeat = true;
        nextBeat = RealTime + BeatEvery;
        StartRoutine(Beat());
    }

    IEnumerator<IWait> Beat()
    {
        // Only what this copy held is struck off after a good answer; after a failure it goes out
        // again with the next beat.
        Receipt[] told = [.. expiredAcks];
        var call = new RoomCall(App, callbackUrl + "/beat", new Heartbeat { started = RoundStarted, seats = Linked(), ack = told }, workerKey);
        yield return call;
        scheduledBeat = false;
        var fault = call.Read<BeatResult>(out var result);
        // Nobody comes in meanwhile. Once is enough for whoever has to mend it.
        if (fault is not null && !unheard) App.Log.Warning($"The room service at {callbackUrl} takes no reports: {fault} (status {call.Status})");
        unheard = fault is not null;
        if (unheard) yield break;
        lastNeeded = RealTime;
        expiredAcks.RemoveAll(each => Array.IndexOf(told, each) >= 0);
        foreach (var receipt in result.expired) Expire(receipt);
    }

    void Expire(Receipt receipt)
    {
        expiredAcks.Add(receipt);
        if (links.TryGetValue(receipt.peer, out var client))
        {
            // The seat has a new holder already.
            if (members[client].generation != receipt.generation) return;
            manager.Disconnect(client);
        }
        // Without this, RebuildPeers would take a seat 1 missing from formerlyAdmitted for a
        // creator still to come, and make it owner again.
        if (receipt.peer == 1) creatorReleased = true;
        if (formerlyAdmitted.Remove(receipt.peer)) PeerExpired?.Invoke(receipt.peer);
        // Only the owner's seat calls for a new choice here; while its link still stands, Unlink
        // makes that choice when the connection ends.
        if (receipt.peer != OwnerPeer || links.ContainsKey(receipt.peer)) return;
        RebuildPeers();
        BroadcastRoster();
    }
}
