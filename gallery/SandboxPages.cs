/*
 * Plays sandbox matches with three clients on one station up to the moment that a page shows. The
 * pages' steps move characters on the server but do everything else by keys and buttons, and wait
 * until the match has answered before they go on. Seat 0 is the one that is looked at, so a page
 * picks its view by the duty that seat 0 gets. Most helpers build on Go, Use and Step of
 * SandboxStage.
 */
using System.Numerics;
using Hobrin;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine.Input;
using Pelmora.Game;
using Pelmora.Match;

namespace Pelmora;

/// A sandbox match: the calibration for two, and an incident with its duties. The rules are the real ones.
static class SandboxPages
{
    /// <summary>
    /// Points where the middle of a character's capsule is put, not the position of its object; Go
    /// takes off the offset.
    /// </summary>
    static readonly Vector2 security = new(-1, -0.65f), diagnostic = new(1, -0.65f), cooling = new(-0.25f, -6.54f), calibration = new(0.25f, -6.54f), signal = new(0.3f, 1.9f);

    public static readonly Page[] All =
    [
        Sandbox("station", _ => { }),
        Sandbox("station-nearby", stage => stage.Go(0, diagnostic).Press(Key.E)),
        Sandbox("station-chat", stage => stage.Seats[0].Press(Key.T)),
        Sandbox("calibration-begin", stage => stage.Use(0, diagnostic, "Diagnostic Terminal")),
        Sandbox("calibration-code", stage => BeginCalibration(stage, 0)),
        Sandbox("calibration-send", stage => { BeginCalibration(stage, 0); stage.Seats[0].Click("Prepare private message"); }),
        Sandbox("calibration-technician", stage => { BeginCalibration(stage, 1); stage.Use(0, calibration, "Calibration Console"); }),
        Sandbox("signal", stage => { stage.Use(0, signal, "Signal Console"); stage.Seats[0].Click("Urgent recall"); }),
        Sandbox("incident", stage => Alarm(stage, "Crew", "Engineer", "Sheriff")),
        Sandbox("incident-engineer", stage => { Alarm(stage, "Engineer", "Sheriff"); Inspect(stage, 0); }),
        Sandbox("incident-sheriff", stage => { Alarm(stage, "Sheriff", "Engineer"); Inspect(stage, 0); }),
        Sandbox("incident-report", stage => Report(stage)),
    ];

    static Page Sandbox(string name, Action<SandboxStage> play) => new(name, look =>
    {
        var stage = new SandboxStage(look);
        play(stage);
        stage.Wait(0.5);
        return stage;
    });

    /// The coordinator is one of the two.
    static void BeginCalibration(SandboxStage stage, int coordinator)
    {
        // Of seats 0 and 1 the other one is 1 - coordinator. That one is put at the calibration
        // console before the coordinator starts.
        stage.Go(1 - coordinator, calibration);
        var seat = stage.Use(coordinator, diagnostic, "Diagnostic Terminal");
        stage.Step(seat, "Start with " + SandboxStage.Names[1 - coordinator]);
        stage.Step(seat, "Inspect private diagnostic");
        // The button appears only after the inspection has been answered, so its presence tells
        // that the diagnostic is there.
        stage.Until(() => seat.Find<Engine.Ui.Button>("Prepare private message") is not null);
        // When seat 0 coordinates, the page ends at its diagnostic. Otherwise seat 1 also sends
        // the message, so that seat 0 has something to read as the technician.
        if (coordinator == 0) return;
        stage.Step(seat, "Prepare private message");
        stage.Step(seat, "Send");
    }

    static void Alarm(SandboxStage stage, params string[] duties)
    {
        // The first duty goes to seat 0, the second to seat 1. With two duties seat 2 presses
        // nothing.
        for (var i = 0; i < duties.Length; i++) stage.Step(stage.Seats[i], duties[i]);
        stage.Wait(15);
        // Fifteen seconds have passed, but only the status that seat 0 sees tells that the
        // incident runs; the duties' terminals are used after that.
        stage.Until(() => stage.Duty(0).Cooling.IncidentStatus == HobrinProtocol.V1.IncidentStatus.Active);
    }

    static void Inspect(SandboxStage stage, int who)
    {
        // The role is read from the match, so one method serves both duties: an engineer goes to
        // the cooling, anybody else to the security records.
        var engineer = stage.Duty(who).Role.Role == HobrinProtocol.V1.CrewRole.Engineer;
        var seat = stage.Use(who, engineer ? cooling : security, engineer ? "Cooling Control / Maintenance" : "Security Records");
        stage.Step(seat, engineer ? "Inspect private cooling diagnostic" : "Inspect private security records");
        stage.Until(() => stage.Duty(who).HasEvidence);
    }

    static void Report(SandboxStage stage)
    {
        // Seat 1 as engineer must find and send its evidence before seat 0 as sheriff can take it
        // from the message. Seat 0 inspects its own records in between.
        Alarm(stage, "Sheriff", "Engineer");
        Inspect(stage, 1);
        stage.Step(stage.Seats[1], "Prepare private findings for Sheriff");
        stage.Step(stage.Seats[1], "Send");
        Inspect(stage, 0);
        stage.Step(stage.Seats[0], "Take it from the message");
    }
}

/// Three people in a sandbox match; one looks at the first one's program. They do everything by what is on their screens.
sealed class SandboxStage : Hands, IStage
{
    public static readonly string[] Names = ["Ada", "Maximiliana Hohenzollern", "Серафима"];

    readonly Station station = new();

    public SandboxStage(Look look)
    {
        // Only seat 0 gets the page's look; the others run with the default one, which draws
        // nothing.
        Seats = [.. Names.Select((name, i) => new Seat(station, Sit(name, i == 0 ? look : new())))];
        // Steps may begin only when seat 0 has its own state and knows of all three people.
        station.Until(() => Duty(0).HasOwnState && Part<NetworkCooperation>(0).Peers.Peers.Count == Names.Length);

        Side Sit(string name, Look look)
        {
            var side = station.Client(look);
            // Set before joining, so that the preference is there when the match starts.
            side.App.Preferences.Set("Pelmora.TutorialSeen", 1);
            return station.Join(side, name);
        }
    }

    public Seat[] Seats { get; }
    public override Side Player => Seats[0].Player;
    public NetworkInvestigation Duty(int who) => Part<NetworkInvestigation>(who);
    T Part<T>(int who) where T : Engine.Component => Seats[who].Player.Own!.SceneObject.Get<T>()!;

    public Seat Go(int who, Vector2 middle)
    {
        var character = station.Server.Character(Seats[who].Player.Network.LocalClientId)!;
        // The character is moved on the server, in the server's program, and not walked there. The
        // half second that follows lets the clients see it.
        station.Server.App.Do(() => character.SceneObject.Position = new(middle - HobrinCharacter.CapsuleOffset, 0));
        Wait(0.5);
        return Seats[who];
    }

    /// Goes to a terminal and opens it.
    public Seat Use(int who, Vector2 middle, string terminal)
    {
        var seat = Go(who, middle);
        seat.Press(Key.E);
        Step(seat, terminal);
        return seat;
    }

    /// Presses a button as soon as it is there.
    public void Step(Seat seat, string text)
    {
        // A button that is there but still disabled is waited for too.
        station.Until(() => seat.Find<Engine.Ui.Button>(text) is { Enabled: true }, 10);
        seat.Click(text);
    }

    public void Until(Func<bool> test) => station.Until(test);
    public void Tick(double seconds) => station.Tick(1, seconds);
    public override void Wait(double seconds) => station.Seconds(seconds);
    public void Dispose() => station.Dispose();
}
