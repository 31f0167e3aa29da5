using System.Buffers.Binary;
using Pelmora.Net;

namespace Pelmora.Match;

/// The server tells everybody what time it is in the match.
partial class MatchSession
{
    const string TimeMessage = "hobrin.match.time.v1";
    const double TimeSeconds = 1;

    /// At once when somebody comes.
    double nextTime;

    /// When the server told it the last time.
    long heardAtUnixMs;

    void TellTime()
    {
        if (App.Clock.RealTime < nextTime) return;
        nextTime = App.Clock.RealTime + TimeSeconds;
        var now = App.MatchTime;
        // From the first time on it runs evenly here, too.
        App.HearMatchTime(now);
        Span<byte> word = stackalloc byte[sizeof(long)];
        BinaryPrimitives.WriteInt64LittleEndian(word, now);
        foreach (var client in network.ConnectedClientIds) network.Messages.Send(TimeMessage, client, word, Delivery.Reliable);
    }

    void HearTime(ulong sender, ReadOnlySpan<byte> word)
    {
        if (network.IsServer || word.Length != sizeof(long)) return;
        App.HearMatchTime(BinaryPrimitives.ReadInt64LittleEndian(word));
        heardAtUnixMs = App.MatchTime;
    }
}
