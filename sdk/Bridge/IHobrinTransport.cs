using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// Carries the messages of one bridge session. Failures are HobrinTransportExceptions or cancellations.
public interface IHobrinTransport : IDisposable
{
    /// Opens the stream; may complete before the runtime has answered.
    Task ConnectAsync(BridgeEndpoint endpoint, CancellationToken cancellation);

    /// Writes one message; callers never have two sends outstanding.
    Task SendAsync(GameToRuntime message, CancellationToken cancellation);

    /// The runtime's next message, or null once it has ended its stream; callers never have two receives outstanding.
    Task<RuntimeToGame?> ReceiveAsync(CancellationToken cancellation);

    /// Closes the stream; completes promptly after an Abort too.
    Task DisconnectAsync(CancellationToken cancellation);

    /// Stops everything at once, from any thread, as often as anybody likes. A waiting send or receive is cancelled.
    void Abort();
}
