/*
 * Starts the match server and keeps the platform informed until the match ends.
 * StartDedicatedServer reads the configuration, opens the port, loads the gameplay scene, reports
 * ready and then runs SendHeartbeats. Each step needs the one before it, and a failed one ends the
 * process through Fail with its own exit code. Configure fills the fields that ticket checks,
 * callbacks and resume credentials use later, so it must run first.
 */
using System.Globalization;
using System.Net;
using Pelmora.Engine;

namespace Pelmora.Match;

/// The match server's start and its reports to the platform. Supervisors read the exit code and a few fixed lines.
partial class MatchSession
{
    const double SceneSeconds = 20;
    const double HeartbeatSeconds = 2;
    /// <summary>
    /// Holds for the tries to report ready and for the heartbeats that may fail in a row.
    /// </summary>
    const int Attempts = 3;

    /// Frames a second: an empty server only listens for whoever knocks.
    const int ServingRate = 60, EmptyRate = 20;
    const int SecretBytes = 32;

    /// Why a match server ends by itself.
    internal enum Exit { Finished = 0, BadConfiguration = 2, NoPort = 3, NoScene = 4, SceneTooSlow = 5, NotReady = 6, PlatformGone = 7, BadRules = 8 }

    string gameVersion = "", protocolVersion = "", internalApi = "";
    /// <summary>
    /// Verifies join and observer tickets, signs resume credentials and identifies the match to the
    /// platform. Empty until TryReadSecret succeeds.
    /// </summary>
    byte[] secret = [];
    int maxPlayers;
    /// <summary>
    /// Stays 0 in modes without a return. Deserted waits for it plus 30 seconds, but at least 60: a
    /// grace of 120000 ms makes 150 seconds.
    /// </summary>
    long graceMs;
    ushort port;
    /// <summary>
    /// Approve refuses everyone until this is true, though the port is already open.
    /// </summary>
    bool gameplayLoaded;

    /// Runs for as long as the process serves its match.
    public IEnumerator<IWait> StartDedicatedServer()
    {
        if (Configure() is { } fault)
        {
            Fail(Exit.BadConfiguration, "HOBRIN: invalid dedicated server configuration.");
            App.Log.Error(fault);
            yield break;
        }
        // Find can't give null here, because Configure has already refused unknown modes. The
        // registry must exist before the first client knocks.
        if (Rules.GameMode.Find(GameMode)!.Returns && !PrepareResume()) { Fail(Exit.BadConfiguration, "HOBRIN: invalid resume configuration."); yield break; }
        App.Frame.TargetRate = ServingRate;

        // Set before the server starts, so no connection can arrive without being checked.
        network.Approve = Approve;
        var started = network.StartServer(IPAddress.Any, port);
        Diagnostic("server-start", $"started={started} port={port}");
        if (!started) { Fail(Exit.NoPort, "HOBRIN: could not bind the game server transport."); yield break; }
        if (!LoadGameplay()) { Fail(Exit.NoScene, "HOBRIN: could not load the gameplay scene."); yield break; }

        var deadline = App.Clock.RealTime + SceneSeconds;
        while (!gameplayLoaded)
        {
            if (App.Clock.RealTime >= deadline) { Fail(Exit.SceneTooSlow, $"HOBRIN: the gameplay scene did not load within {SceneSeconds} s."); yield break; }
            yield return Wait.Frame;
        }

        // Each try can take 5 seconds and is followed by a pause of one after a failure, so giving
        // up takes up to about 18 seconds.
        var ready = false;
        for (var attempt = 0; attempt < Attempts && !ready; attempt++)
        {
            yield return StartRoutine(Callback("ready", "{}", succeeded => ready = succeeded));
            if (!ready) yield return Wait.Seconds(1);
        }
        if (!ready) { Fail(Exit.NotReady, $"HOBRIN: the platform at {internalApi} did not take the match."); yield break; }
        App.Log.Message($"HOBRIN_READY match={MatchId} room={RoomCode} port={port}");
        // Kept in a field because FinishMatch waits for this routine before it reports the end.
        yield return heartbeats = StartRoutine(SendHeartbeats());
    }

    /// A scene that can't be built is as good as none: without one nobody could ever join.
    bool LoadGameplay()
    {
        try { return network.LoadScene(GameplayScene); }
        catch (Exception error)
        {
            App.Log.Exception(error);
            return false;
        }
    }

    IEnumerator<IWait> SendHeartbeats()
    {
        var failures = 0;
        // Deserted measures from here how long nobody has come.
        readyAt = App.Clock.RealTime;
        SetPace();
        while (network.IsServer && !finishing)
        {
            yield return Wait.Seconds(HeartbeatSeconds);
            // The match may have been finished during the wait, and FinishMatch is then waiting
            // for this routine to end.
            if (finishing) yield break;
            if (Deserted())
            {
                // Started but not waited for: FinishMatch waits for this loop, so waiting here
                // would leave both stuck.
                StartRoutine(FinishMatch());
                yield break;
            }
            string? reply = null;
            yield return StartRoutine(Callback("heartbeat", Json.Write(BuildHeartbeat()), _ => { }, body => reply = body));
            // One good heartbeat clears the count; only three failures in a row end the match. A
            // missing reply and one that can't be applied weigh the same.
            if (reply is not null && ApplyObserverRevocations(reply)) failures = 0;
            else if (++failures == Attempts)
            {
                // Players are told before the process quits. FinishMatch is not used, as it would
                // call the platform once more.
                SendEverybodyHome("The match has ended: the lobby service no longer answers.");
                Fail(Exit.PlatformGone, $"HOBRIN: the platform at {internalApi} no longer answers.");
                yield break;
            }
        }
    }

    /// <summary>
    /// Goes by connections, so an observer alone also brings the full rate.
    /// </summary>
    void SetPace() => App.Frame.TargetRate = network.ConnectedClientIds.Count > 0 ? ServingRate : EmptyRate;

    /// <summary>
    /// Only logs and asks the program to quit; the calling routine has to end itself afterwards.
    /// </summary>
    internal void Fail(Exit code, string message)
    {
        App.Log.Error(message);
        App.Quit((int)code);
    }

    /// Reads the options and variables. Where they describe no match that can be served, says what to mend.
    string? Configure()
    {
        var options = App.Arguments;
        MatchId = options.Value("--match-id") ?? "";
        RoomCode = options.Value("--room-code") ?? "";
        gameVersion = options.Value("--game-version") ?? "";
        protocolVersion = options.Value("--protocol-version") ?? "";
        GameMode = options.Value("--game-mode") ?? Sandbox;
        // Callback puts its own slash after the address, so one at the end would be doubled.
        internalApi = (App.Environment.Read("HOBRIN_INTERNAL_API_URL") ?? "").TrimEnd('/');
        if (!Ids.Valid(MatchId)) return "--match-id needs 32 hexadecimal digits.";
        // NumberStyles.None takes digits only: "+7777" or " 7777" is refused.
        if (!ushort.TryParse(options.Value("--port"), NumberStyles.None, CultureInfo.InvariantCulture, out port) || port < 1024) return "--port needs a number from 1024 to 65535.";
        if (gameVersion.Length == 0 || protocolVersion.Length == 0) return "--game-version and --protocol-version need a value each.";
        // Must precede the check of --max-players, whose limits come from the mode.
        if (Rules.GameMode.Find(GameMode) is not { } mode) return $"--game-mode can be {string.Join(" or ", Rules.GameMode.All.Select(each => each.Name))}.";
        if (!int.TryParse(options.Value("--max-players"), NumberStyles.None, CultureInfo.InvariantCulture, out maxPlayers) || maxPlayers < mode.LeastPlayers || maxPlayers > mode.MostPlayers)
            return $"--max-players needs a number from {mode.LeastPlayers} to {mode.MostPlayers} for {mode.Name}.";
        // `&&` binds tighter than `||`, so the last part means neither http nor https. Callback
        // sends the secret with each call, and the loopback test keeps that on this machine.
        if (!Uri.TryCreate(internalApi, UriKind.Absolute, out var api) || !api.IsLoopback || api.Scheme != Uri.UriSchemeHttp && api.Scheme != Uri.UriSchemeHttps)
            return "The variable HOBRIN_INTERNAL_API_URL needs the platform's http address on this machine.";
        return TryReadSecret(App.Environment.Read("HOBRIN_MATCH_SECRET")) ? null : $"The variable HOBRIN_MATCH_SECRET needs {SecretBytes} bytes as base64.";
    }

    bool TryReadSecret(string? text)
    {
        // Three spare bytes: a secret of 33 to 35 bytes still decodes and then fails on its
        // length, a longer one fails in the conversion.
        var bytes = new byte[SecretBytes + 3];
        if (string.IsNullOrEmpty(text) || !Convert.TryFromBase64String(text, bytes, out var length) || length != SecretBytes) return false;
        secret = bytes[..length];
        return true;
    }

    /// <summary>
    /// Needs maxPlayers from Configure. Unreadable text and values that the registry rejects with
    /// an ArgumentException both give false, which stops the start.
    /// </summary>
    bool PrepareResume()
    {
        var text = App.Environment.Read("HOBRIN_SOCIAL_CONFIG");
        if (!Json.TryRead<ResumeConfiguration>(string.IsNullOrEmpty(text) ? "{}" : text, out var configuration)) return false;
        graceMs = configuration.ReconnectGraceMs;
        try { resumeRegistry = new(maxPlayers, graceMs); }
        catch (ArgumentException) { return false; }
        return true;
    }
}
