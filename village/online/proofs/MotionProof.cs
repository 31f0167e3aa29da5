/*
 * Carries one guest's motion measurements as public fields, ready to be written out as a JSON
 * receipt; when ProofEntry ends a guest that had no village it fills in only status, so passed
 * stays false and the numbers zero.
 */
namespace Pelmora.Village;

/// What a guest has measured while it walked to and fro.
public sealed class MotionProof
{
    public bool passed;
    public string status = "";
    public int peer, localResident, roomPeers, frames, inputAcks, snapshots, steps, otherMovingPlayers;
    public double seconds;
    public float travelledPixels, inputToFirstMotionMs, displayFrameP50Ms, displayFrameP95Ms, displayFrameP99Ms, inputAckP50Ms, inputAckP95Ms, inputAckP99Ms,
        snapshotGapP50Ms, snapshotGapP95Ms, snapshotGapP99Ms, correctionP50Px, correctionP95Px, correctionP99Px, correctionMaxPx, inputBytesPerSec, snapshotBytesPerSec,
        transportRttP50Ms, transportRttP95Ms, serverInputResidenceP50Ms, serverInputResidenceP95Ms, serverQueueP50Ticks, serverQueueP95Ticks,
        clientUnacknowledgedP50Ticks, remotePlayoutP50Ms, remotePlayoutP95Ms;
}
