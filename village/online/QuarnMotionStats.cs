/*
 * Carries counts, times and a position in bare public fields; being a struct, a copy changes
 * without touching its source.
 */
namespace Pelmora.Village;

/// What a guest's movement channel has measured.
public struct QuarnMotionStats
{
    public int received, sentBytes, receivedBytes, localResidentId, serverTick, acknowledged, peers, remoteHobrins, queuedInputs, unacknowledged;
    public float ackMilliseconds, lastErrorPixels, maxErrorPixels, lastArrivalMilliseconds, serverInputResidenceMs, remotePlayoutDelayMs;
    public Vector2 localGround;
}
