/*
 * Decides whether a signal request is accepted and builds the event for one that is.
 * NetworkStationSignals calls Validate with what the server knows, and only after None does the
 * SignalConsole call Create, which takes its text from Message. Nothing is stored here: callers
 * keep the ready times and the revision.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Match;

/// Who may send a notice from the signal console, when, and what it says.
public static class StationSignalRules
{
    public const double PlayerCooldownSeconds = 2;
    public const double StationCooldownSeconds = 0.75;
    public const double InteractionRadius = 1.6;
    public const string MainHall = RoomId.MainHall;

    const int LongestSource = 64;

    /// <summary>
    /// The value crosses the network as a byte and is cast back by the owner, so both ends need the
    /// same numbering.
    /// </summary>
    public enum Rejection : byte { None, Unavailable, NotAuthorized, TooFar, Cooldown, InvalidAction }

    /// <summary>
    /// The first failing check names the reason, so a distant player during a cooldown is told
    /// TooFar. The distance is squared: the limit is 1.6 * 1.6 = 2.56, and the negated range also
    /// refuses NaN. The later ready time counts: with 12.0 and 10.75, a request at 11.0 is refused
    /// and one at exactly 12.0 passes.
    /// </summary>
    public static Rejection Validate(bool consoleAvailable, bool approvedOwner, bool inMainHall, double squaredDistance,
        double now, double ownerReadyAt, double stationReadyAt, byte requestedKind) =>
        !consoleAvailable ? Rejection.Unavailable
        : !approvedOwner || !inMainHall ? Rejection.NotAuthorized
        : requestedKind is not ((byte)StationSignalKind.RoutineNotice or (byte)StationSignalKind.UrgentRecall) ? Rejection.InvalidAction
        : !(squaredDistance is >= 0 and <= InteractionRadius * InteractionRadius) ? Rejection.TooFar
        : !Finite(now) || !Finite(ownerReadyAt) || !Finite(stationReadyAt) || now < Math.Max(ownerReadyAt, stationReadyAt) ? Rejection.Cooldown
        : Rejection.None;

    public static bool Finite(double value) => double.IsFinite(value);

    public static string Message(StationSignalKind kind) => kind switch
    {
        StationSignalKind.RoutineNotice => "Routine station status update.",
        StationSignalKind.UrgentRecall => "All available personnel must return to Main Hall immediately.",
        _ => throw new ArgumentOutOfRangeException(nameof(kind)),
    };

    public static StationSignalEvent Create(StationSignalKind kind, string sourceHobrin, long serverUnixMs, ulong revision)
    {
        // The console increments its revision before calling, so its first signal carries 1 and 0
        // never stands for a real one.
        if (string.IsNullOrWhiteSpace(sourceHobrin) || sourceHobrin.Length > LongestSource || serverUnixMs <= 0 || revision == 0)
            throw new ArgumentException("A station signal requires authoritative identity, time and revision.");
        // Clients drop any audience but StationWide in ReceiveAuthoritativeSignal, so another
        // value here would go unseen.
        return new()
        {
            SignalId = Ids.New(), SignalKind = kind, SourceHobrinId = sourceHobrin, TargetRoomId = MainHall, Message = Message(kind),
            ServerUnixMs = serverUnixMs, Audience = StationSignalAudience.StationWide, ServerRevision = revision,
        };
    }
}
