/*
 * Drives a scripted watch over a network session and writes a receipt of the steps that were seen.
 * AttachGameProof hooks the session's events, and RunGameProof then has to be called again and
 * again until the proof is done. The server broadcasts the current stage; a guest takes it over in
 * GameProofNotice, acts once, checks, and answers until a later stage arrives. The server goes on
 * when two guests have acknowledged and its own check holds, or fails the whole run on a timeout.
 * Both sides keep their place in stage, changed and nextWire.
 */
using System.Text;

namespace Pelmora.Village;

/// <summary>
/// The order is the script: the server goes on with stage + 1, ranges of steps are compared, and
/// guests accept only a higher value. Done must follow the last step, and Failed must stay last,
/// since notices above it are refused.
/// </summary>
public enum ProofStage : byte
{
    Waiting, StartWatch, PrivateRole, SelectPocket, MovePocket, DropOne, ShareItem, LightTorch, EatBread, ShootBolt, CastTrackingSalt, LayTrap, TriggerTrap,
    CollectOne, CollectTwo, CollectThree, ResumePrivateSeat, DayTransformDenied, NightTransform, HiddenWolf, Wound, Rescue, NightBellDenied, EarlyBellDenied,
    Ring, Speak, SealBallot, Verdict, DawnMemorial, SecondBell, ExileWolf, VillageVictory, Done, Failed,
}

/// What a proof has seen, as a file.
public sealed class GameProofReceipt
{
    public bool passed;
    public string status = "";
    public int peer, steps;
    public string[] observed = [];
}

/// A whole watch that plays itself: a room server and two guests go through it step by step with the real wishes and
/// states, and each step must be seen by all three.
public sealed partial class GameProof
{
    const byte ProofWire = 242, ReplyEnd = 43;
    const string Passed = "Two clients and the dedicated authority observed every scenario";

    readonly QuarnVillage village;
    readonly VillageOnline online;
    readonly bool authority, quit;
    readonly string? path;
    /// <summary>
    /// Sets, because guests repeat their replies and each may count only once.
    /// </summary>
    readonly HashSet<int> ready = [], acknowledged = [];
    readonly List<string> observed = [];
    /// <summary>
    /// Room for 11 bytes of header, up to 160 of error text and a closing 0.
    /// </summary>
    readonly byte[] notice = new byte[12 + 160];
    QuarnNetSession? session;
    ProofStage stage;
    bool done, sent, recorded, dropRequested, disconnected, resumed;
    double began, changed, nextWire;
    int hobrin, subject, index, other, commandBase, victim, resumeResident;
    string error = "";

    GameProof(QuarnVillage village, VillageOnline online, bool authority, string? path)
    {
        (this.village, this.online, this.authority, this.path) = (village, online, authority, path);
        quit = !authority && village.App.Arguments.Has("--quarn-proof-quit");
        began = Now;
    }

    double Now => village.App.Clock.RealTime;

    /// None unless the command line asks for it.
    public static GameProof? For(QuarnVillage village, VillageOnline online, QuarnNetSession session)
    {
        // The server takes part without a receipt path too and then writes no file; a guest needs
        // a path that is not empty.
        var arguments = village.App.Arguments;
        if (session.IsAuthority) return arguments.Value("--quarn-scenario") == "village" ? new(village, online, true, arguments.Value("--quarn-game-server-proof")) : null;
        return arguments.Value("--quarn-game-proof") is { Length: > 0 } path ? new(village, online, false, path) : null;
    }

    /// <summary>
    /// Only the latest session is remembered, so detach from the old one before attaching to
    /// another.
    /// </summary>
    public void AttachGameProof(QuarnNetSession to)
    {
        session = to;
        if (authority)
        {
            to.Command += GameProofReply;
            to.PeerLeft += GameProofDisconnected;
            to.PeerJoined += GameProofResumed;
        }
        else to.State += GameProofNotice;
    }

    public void DetachGameProof()
    {
        if (session is not { } from) return;
        // Takes off the handlers of both roles; removing one that was never added does nothing.
        from.Command -= GameProofReply;
        from.PeerLeft -= GameProofDisconnected;
        from.PeerJoined -= GameProofResumed;
        from.State -= GameProofNotice;
        session = null;
    }

    public void RunGameProof()
    {
        if (done || session is null) return;
        if (authority) RunAuthority(session);
        else RunGuest(session);
    }

    void RunGuest(QuarnNetSession session)
    {
        var now = Now;
        switch (stage)
        {
            case ProofStage.Waiting:
                // A reply about stage 0 tells the server that this guest is ready, repeated every
                // 0.6 until the first notice.
                if (now >= nextWire) SendGameProofReply(session, 0, now + 0.6);
                if (now - began > 100) CompleteGameProof(false, "No dedicated scenario worker and second tester");
                return;
            case ProofStage.Done or ProofStage.Failed:
                CompleteGameProof(stage == ProofStage.Done, error);
                return;
        }
        var phase = village.Council.councilPhase;
        // A wish goes out only once for each step, so one sent before the council reaches the
        // right phase would be wasted.
        var mayAct = stage switch
        {
            ProofStage.Speak => phase == CouncilPhase.Discussion,
            ProofStage.SealBallot or ProofStage.ExileWolf => phase == CouncilPhase.Voting,
            _ => true,
        };
        if (mayAct && !sent && now - changed > 0.23)
        {
            IssueGameProofCommand(session);
            sent = true;
        }
        // Checking starts only after the wish has gone, so a condition that was true beforehand is
        // not taken for its result. The reply is repeated every 0.5, while recorded keeps the step
        // single in the receipt.
        if (sent && now - changed > 0.38 && now >= nextWire && GameStageVerified(session))
        {
            if (!recorded) observed.Add(stage.ToString());
            recorded = true;
            SendGameProofReply(session, stage, now + 0.5);
        }
        // Longer than the server's 22 seconds, so its Failed notice, which carries the reason,
        // normally comes first.
        if (now - changed > 35) CompleteGameProof(false, $"No authoritative transition after {stage}");
    }

    void RunAuthority(QuarnNetSession session)
    {
        var now = Now;
        if (stage == ProofStage.Waiting)
        {
            // Ready replies alone are not enough: BeginGameStage needs two connected peers, and
            // the steps need both seated.
            if (ready.Count > 1 && session.Peers.Count == 2 && online.Seats.netSeats.Count == 2) BeginGameStage(session, ProofStage.StartWatch);
            return;
        }
        if (now >= nextWire) BroadcastGameStage(session);
        if (stage is ProofStage.Done or ProofStage.Failed)
        {
            // Once both have gone, the service soon ends this program.
            if (now - changed > 2 || session.Peers.Count == 0) CompleteGameProof(stage == ProofStage.Done, error);
            return;
        }
        var council = village.Council;
        // After the council the clock is put just short of 0.25 in each call until watchDay has
        // passed 1; the day itself is not written here.
        if (stage == ProofStage.DawnMemorial && !council.CouncilActive && village.Watch.watchDay <= 1) village.Clock.timeOfDay = 0.24999;
        // Holds the vote open until everybody has checked the sealed ballots.
        if (stage is ProofStage.SealBallot or ProofStage.ExileWolf && council.councilPhase == CouncilPhase.Voting) council.councilTime = Math.Min(council.councilTime, 1);
        // The pause leaves time for the notice to go out, and the flag keeps the guest from being
        // dropped again after his return.
        if (stage == ProofStage.ResumePrivateSeat && !dropRequested && now - changed > 0.65)
        {
            dropRequested = true;
            session.DropProofConnection(hobrin);
        }
        // Acknowledgements may be older than a lost connection, so the peers are counted again.
        if (acknowledged.Count == 2 && session.Peers.Count == 2 && GameStageVerified(session))
        {
            observed.Add(stage.ToString());
            BeginGameStage(session, stage + 1);
        }
        else if (now - changed > 22)
        {
            error = $"Stage {stage} timed out; observer receipts {string.Join(',', acknowledged)}";
            BeginGameStage(session, ProofStage.Failed);
        }
    }

    void GameProofDisconnected(int peer) => disconnected |= stage == ProofStage.ResumePrivateSeat && peer == hobrin;
    /// <summary>
    /// A join counts only after the leave was seen, and only for the guest who was dropped.
    /// </summary>
    void GameProofResumed(int peer, string name) => resumed |= disconnected && stage == ProofStage.ResumePrivateSeat && peer == hobrin;

    void GameProofReply(int peer, ReadOnlySpan<byte> data)
    {
        // Ordinary commands come through the same event, so everything but the exact ten bytes of
        // SendGameProofReply is passed over.
        if (data.Length != 10 || data[0] != ProofWire || QuarnMotion.GetInt(data, 1) != -1 || data[9] != ReplyEnd) return;
        // Stage 0 means ready. A late reply about an earlier step matches neither test and is
        // dropped.
        if (data[5] == 0) ready.Add(peer);
        else if (data[5] == (byte)stage) acknowledged.Add(peer);
    }

    void SendGameProofReply(QuarnNetSession session, ProofStage about, double next)
    {
        nextWire = next;
        // No watch has the number -1: for the ordinary handler it is an old wish.
        session.SendCommand([ProofWire, 255, 255, 255, 255, (byte)about, 0, 0, 0, ReplyEnd]);
    }

    void BroadcastGameStage(QuarnNetSession session)
    {
        nextWire = Now + 0.35;
        var text = Encoding.UTF8.GetBytes(error);
        // The length must fit one byte and the buffer: an error of 40 bytes makes a notice of 52,
        // which is 11 + 40 + 1, and no error makes one of 12.
        var length = Math.Min(160, text.Length);
        (notice[0], notice[1], notice[2], notice[3], notice[4]) = (ProofWire, 1, (byte)stage, (byte)hobrin, (byte)subject);
        QuarnMotion.PutInt(notice, 5, index);
        (notice[9], notice[10]) = ((byte)other, (byte)length);
        text.AsSpan(0, length).CopyTo(notice.AsSpan(11));
        notice[11 + length] = 0;
        foreach (var peer in session.Peers) session.SendState(peer, notice.AsSpan(0, 12 + length));
    }

    void GameProofNotice(ReadOnlySpan<byte> data)
    {
        // Notices are repeated every 0.35; refusing a stage that is not higher keeps a repeat from
        // clearing sent and giving the wish again.
        if (data.Length < 12 || data[0] != ProofWire || data[1] != 1 || data[2] > (byte)ProofStage.Failed || data[2] <= (byte)stage || data.Length < 11 + data[10]) return;
        (stage, hobrin, subject, index, other) = ((ProofStage)data[2], data[3], data[4], QuarnMotion.GetInt(data, 5), data[9]);
        error = Encoding.UTF8.GetString(data.Slice(11, data[10]));
        (sent, recorded, changed, nextWire) = (false, false, Now, 0);
    }

    void CompleteGameProof(bool success, string text)
    {
        // Final: RunGameProof returns at once from now on, so there is one receipt and one log
        // line.
        done = true;
        // A failure without a text still gets a status of its own.
        var status = success ? Passed : text.Length > 0 ? text : "Scenario failed";
        if (!string.IsNullOrEmpty(path))
        {
            var receipt = new GameProofReceipt { passed = success, status = status, peer = authority ? 0 : online.NetLocalPeer, steps = observed.Count, observed = [.. observed] };
            Files.Replace(Path.GetFullPath(path), Encoding.UTF8.GetBytes(Json.Write(receipt, indented: true)));
        }
        village.App.Log.Message("[Quarn scenario] " + status);
        if (quit) village.App.Quit(success ? 0 : 1);
    }
}
