/*
 * Joins the room named on the command line, runs the movement checks of its role and writes what
 * it saw as JSON. `OnStart` starts the `Run` routine only when the arguments allow it; `Run`
 * joins, waits for the characters, hands over to `CheckPrediction` or `CheckPair` and writes the
 * last report. Meanwhile `OnUpdate` takes samples and rewrites the same report, so a run that is
 * cut short still leaves its latest state on disk. The routine, the updates and the log handler
 * share the lists, `report` and `own`.
 */
using System.Globalization;
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;

namespace Pelmora.Game;

/// Joins a match like a player, drives the own character by a script, and checks that what it sees is right.
/// Role "P" tests one client's prediction; "A" and "B" are two clients that test each other.
public sealed partial class MultiplayerProbe : Component
{
    const double JoinSeconds = 65, SampleSeconds = 0.25, PollSeconds = 0.2;
    const string Predicting = "P", Pushing = "A", Unused = "O";

    readonly List<ProbeCheck> checks = [];
    readonly List<string> errors = [], warnings = [];
    readonly List<MotionSample> trajectory = [];
    readonly Commands commands = new();
    readonly ProbeReport report = new();

    /// <summary>
    /// Stays null when `OnStart` turns the arguments down, and `OnUpdate` then does nothing.
    /// </summary>
    ProbeConfig? config;
    MatchSession session = null!;
    NetworkCharacter? own;
    string stage = "";
    double nextSample;

    sealed record ProbeConfig(string RoomCode, string PlayerName, string Role, string OutputPath, int RelayPort);

    sealed class Commands : IMovementInputSource
    {
        public Vector2 Value;
        public Vector2 ReadMovement() => Value;
    }

    protected override void OnStart()
    {
        var role = App.Arguments.Value("--probe-role") ?? "B";
        // A development build takes any role but "O". Other builds take only "P", and only in
        // batch mode, since && binds tighter than ||.
        if (!(App.Facts.DevelopmentBuild || App.Batch && role == Predicting) || role == Unused) return;
        if (App.Arguments.Value("--auto-room") is not { } room || App.Arguments.Value("--probe-output") is not { } output) return;
        // A missing or unreadable port leaves 0, which `Run` takes as "no relay".
        _ = int.TryParse(App.Arguments.Value("--probe-relay-port"), CultureInfo.InvariantCulture, out var relay);
        config = new(room, App.Arguments.Value("--player-name") ?? "Probe Player", role, output, relay);
        session = SceneObject.Get<MatchSession>()!;
        (report.role, report.playerName) = (config.Role, config.PlayerName);
        // Comes after the early returns, so an idle probe collects no log entries. Unsubscribing
        // in `OnDestroy` does no harm if this was never reached.
        App.Log.Written += Note;
        StartRoutine(Run(config));
    }

    protected override void OnUpdate()
    {
        if (config is null || App.Clock.RealTime < nextSample) return;
        // Counts from now and not from the time that was due, so a long frame isn't followed by a
        // burst of samples.
        nextSample = App.Clock.RealTime + SampleSeconds;
        // `own` is null until `Joined` has found the character, so the trajectory begins there and
        // ends once the report is completed.
        if (config.Role == Predicting && !report.completed && own is not null)
            trajectory.Add(new()
            {
                time = App.Clock.RealTime,
                stage = stage,
                root = new(own.SceneObject.Position),
                visual = new(own.PresentationPosition),
                velocity = new(own.Velocity),
            });
        Sample();
        WriteReport(config.OutputPath);
    }

    protected override void OnDestroy() => App.Log.Written -= Note;

    void Note(LogEntry entry)
    {
        // Each kind that is neither a plain message nor a warning counts as an error.
        if (entry.Kind == LogKind.Warning) warnings.Add(entry.Text);
        else if (entry.Kind != LogKind.Message) errors.Add(entry.Text);
    }

    IEnumerator<IWait> Run(ProbeConfig test)
    {
        var view = SceneObject.Get<LobbyMenuView>()!;
        (view.PlayerName, view.DirectRoomCode) = (test.PlayerName, test.RoomCode);
        yield return Wait.Seconds(0.5);
        // With a relay the probe asks for admission itself and swaps in the loopback address and
        // the relay's port before it connects. This is done once: the loop below calls `JoinRoom`
        // only without a relay.
        if (test.RelayPort > 0) yield return StartRoutine(new LobbyApiClient(session.ClientSettings).Join(test.RoomCode, test.PlayerName, admission =>
        {
            (admission.host, admission.port) = ("127.0.0.1", test.RelayPort);
            session.Connect(admission);
        }, errors.Add));

        // The time starts after the wait and the relay admission above, so they don't use up the
        // 65 seconds.
        var deadline = App.Clock.RealTime + JoinSeconds;
        while (!Joined(test))
        {
            if (App.Clock.RealTime >= deadline)
            {
                Check("Two clients spawned", false, "Connection timed out.");
                // "Completed" means that the run has ended, not that it went well; the failed
                // check above tells the result.
                report.completed = true;
                WriteReport(test.OutputPath);
                yield break;
            }
            // At first the game may still be looking for its own service. Whom a match has turned away doesn't try again.
            if (test.RelayPort < 1 && session.RoomCode.Length == 0) SceneObject.Get<LobbyMenuController>()!.JoinRoom(test.RoomCode);
            yield return Wait.Seconds(PollSeconds);
        }
        yield return Wait.Seconds(1);
        // Each role but "P" runs the pair check, and only "A" passes true for the pushing side.
        yield return StartRoutine(test.Role == Predicting ? CheckPrediction(own!, test.RelayPort > 0) : CheckPair(own!, test.Role == Pushing));

        // Gives the character back to the player's own input source once the checks are done.
        own!.SetLocalInputSource(own.SceneObject.Get<PlayerInputSource>());
        // Must come before the last write, or the file would still say that the run is going on.
        // It also stops `OnUpdate` from adding to the trajectory.
        report.completed = true;
        Sample();
        WriteReport(test.OutputPath);
        // The picture comes after the report, so the results are on disk even if reading the
        // screen fails. The log line below comes last, when both files have had their turn.
        if (App.HasGraphics && (test.Role != Predicting || !App.Batch)) yield return StartRoutine(TakePicture(Path.ChangeExtension(test.OutputPath, ".png")));
        App.Log.Message($"HOBRIN_PROBE_COMPLETE role={test.Role} checks={checks.Count}");
    }

    bool Joined(ProbeConfig test)
    {
        var characters = Characters();
        // Looked up anew at each poll. "P" needs only its own character, the other roles need two
        // spawned ones with their own among them.
        own = characters.LastOrDefault(each => each.IsOwner);
        return own is not null && (test.Role == Predicting || characters.Count >= 2);
    }

    List<NetworkCharacter> Characters()
    {
        var found = App.Scenes.All<NetworkCharacter>();
        found.RemoveAll(each => !each.IsSpawned);
        return found;
    }

    void Check(string name, bool passed, string detail = "") => checks.Add(new() { name = name, passed = passed, detail = detail });

    /// <summary>
    /// Both signs are needed: the motor is disabled and the body is kinematic. If either component
    /// is missing, the answer is false.
    /// </summary>
    bool ServerMovesIt(NetworkCharacter character) =>
        character.SceneObject.Get<CharacterMotor2D>() is { Enabled: false } && character.SceneObject.Get<Body>() is { Kind: BodyKind.Kinematic };

    /// <summary>
    /// Replaces the peers with how they are now, while `maxSpeed` only grows: after speeds of 3 and
    /// then 2 it stays 3.
    /// </summary>
    void Sample()
    {
        var characters = Characters();
        report.peers = [.. characters.Select(each => new ProbePeer
        {
            hobrinId = each.SceneObject.Get<HobrinCharacter>()!.CaptureState().HobrinId,
            playerName = each.PlayerName,
            facing = each.Facing.ToString(),
            clientId = each.OwnerClientId,
            owner = each.IsOwner,
            position = new(Plane(each.SceneObject.Position)),
            velocity = new(each.Velocity),
            presentationPosition = new(each.PresentationPosition),
        })];
        foreach (var each in characters)
            if (each.IsOwner) report.maxSpeed = Math.Max(report.maxSpeed, each.Velocity.Length());
    }

    void WriteReport(string path)
    {
        report.connected = session.IsConnected;
        report.checks = [.. checks];
        report.errors = [.. errors];
        report.warnings = [.. warnings];
        report.trajectory = [.. trajectory];
        // The full path gives even a bare file name a folder; only a root has none.
        if (Path.GetDirectoryName(Path.GetFullPath(path)) is { } folder) Directory.CreateDirectory(folder);
        File.WriteAllText(path, Json.Write(report, indented: true));
    }

    IEnumerator<IWait> TakePicture(string path)
    {
        // The screen is read after the frame is drawn, so that the picture isn't half finished.
        yield return Wait.EndOfFrame;
        File.WriteAllBytes(path, App.Graphics.ReadScreen().ToPng());
    }

    static Vector2 Plane(Vector3 point) => new(point.X, point.Y);
    /// <summary>
    /// The invariant culture keeps the decimal point on every machine: 1.5 with 2 decimals is
    /// "1.50".
    /// </summary>
    static string Number(double value, int decimals) => value.ToString("F" + decimals, CultureInfo.InvariantCulture);
    static string Text(Vector3 point) => $"({Number(point.X, 2)}, {Number(point.Y, 2)}, {Number(point.Z, 2)})";
}
