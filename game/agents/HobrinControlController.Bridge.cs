/*
 * Makes, pumps and closes the bridge between the character and the agent runtime. The controller's
 * update calls KeepBridge while the mode is Runtime and the character is spawned; it begins a
 * bridge once the match has introduced itself, then pumps it and acts on its state. An error
 * schedules a retry with a growing wait, and a connection resets that count. CloseBridge undoes
 * everything and may be called when nothing was made.
 */
using Hobrin;

namespace Pelmora.Game;

// The connection to the agent runtime: made when there is something to see, kept up while the agent has the character.
partial class HobrinControlController
{
    /// What an agent is offered is settled when the client is made, so the match has to have introduced itself.
    bool Introduced => owner is { HasAuthoritativeSnapshot: true, AuthoritativeHobrinId.Length: > 0 }
        && (IsSocial ? Social?.HasOwnState : Investigation?.HasOwnState) == true;

    void KeepBridge()
    {
        if (bridge is null && endpoint is not null && configurationError is null && Introduced) BeginBridge(endpoint);
        if (bridge is null) return;
        var now = App.Clock.RealTime;
        // Read before the pump so that a change during it can be seen: set before and clear after
        // means that the loss was dealt with in this pump, and it is logged once.
        var held = adapter!.LossCounts;
        bridge.Pump(now);
        if (held && !adapter.LossCounts) App.Log.Message($"HOBRIN_CONTROL runtime_lost code={bridge.LastErrorCode}");
        switch (bridge.State)
        {
            case HobrinConnectionState.Error:
                agent?.Clear();
                // Without a window nobody sees the switch.
                if (bridge.LastErrorMessage != toldError) App.Log.Message(toldError = bridge.LastErrorMessage);
                if (bridge.CanRetry && !retryScheduled && !SocialEnded)
                {
                    retryScheduled = true;
                    // The waits are 1, 2 and then 4 seconds for each further attempt, as the shift
                    // stops at 2.
                    reconnectAt = now + Math.Min(LongestRetryWait, 1 << Math.Min(reconnectAttempt, 2));
                    reconnectAttempt++;
                }
                if (!retryScheduled || now < reconnectAt) break;
                retryScheduled = false;
                bridge.Abort();
                _ = bridge.StartAsync(endpoint!);
                break;
            case HobrinConnectionState.Connected:
                (reconnectAttempt, retryScheduled) = (0, false);
                // Set only once a connection stands, so a runtime that was never reached does not
                // count as lost.
                adapter.LossCounts = true;
                NoteCounters(bridge);
                break;
        }
    }

    void BeginBridge(BridgeEndpoint runtime)
    {
        try
        {
            adapter = new(owner!, agent!, App.Facts.Version, () => Mode == HobrinControlMode.Runtime && owner is { IsSpawned: true });
            bridge = new(adapter, () => Transport(), new() { ObservationRateHz = observationRate });
            bridge.GameFailed += App.Log.Exception;
            _ = bridge.StartAsync(runtime);
        }
        catch (Exception error)
        {
            CloseBridge();
            // Also keeps KeepBridge from trying again on the next frame, since it begins a bridge
            // only while this is null.
            configurationError = $"Could not initialise the HOBRIN bridge ({error.GetType().Name}).";
            App.Log.Exception(error);
        }
    }

    void CloseBridge()
    {
        if (bridge is not null)
        {
            bridge.Abort();
            bridge.Dispose();
            bridge = null;
        }
        adapter?.Dispose();
        adapter = null;
        agent?.Clear();
    }
}
