/*
 * Plays scenes to a Director and checks when and where it wants to turn the broadcast camera. Both
 * tests change one view and call Shown, which moves the view's clock until the director has a wish
 * or the time is up. A wish is carried out in the view, so each step begins with the camera, the
 * clock and the director's memory that the steps before it have left. The steps can't be
 * reordered.
 */
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Local;

public class DirectorTests
{
    const string Stays = "";

    readonly Director director = new();
    readonly BroadcastView view = new()
    {
        Scope = new() { ViewEpoch = 1 }, Camera = new() { AnchorId = "main-hall" }, ObservedAtUnixMs = 1,
        CameraTargets = { "Ada Bo Cy Dot".Split(' ').Select(each => new BroadcastCameraTarget { HobrinId = each }) },
    };

    [Fact]
    public void GoesWhereSomethingHappens()
    {
        view.Phase = SocialPhase.WaitingForPlayers;
        Shown("Ada Bo Cy Dot", 60, Stays);
        view.Phase = SocialPhase.Exploration;
        Shown("Bo Cy", 1, "Bo");
        Shown("Bo Cy", 60, Stays);
        // Two steps like these enclose the moment of a turn: nothing for 11 seconds, then a turn
        // within 2 more. So Bo alone is left after 11 to 13 seconds, though the 60 seconds in
        // company moved nothing.
        Shown("Bo", 11, Stays);
        Shown("Bo", 2, "Ada");

        Shown("Ada", 11, Stays);
        view.Bodies.Add(new BroadcastBody { VictimHobrinId = "Dot" });
        // With the body there, Ada is kept for 22 to 24 seconds in all, where Bo was left after 13
        // at the latest.
        Shown("Ada", 11, Stays);
        Shown("Ada", 2, "Cy");
        view.Bodies.Clear();

        (view.EmergencyActive, view.EmergencyRoomId) = (true, "engineering");
        Shown("Bo Cy", 7, Stays);
        Shown("Bo Cy", 2, "engineering");
        Shown("Bo", 60, Stays);             // he repairs
        Shown("", 1, "Ada");
        Shown("Ada Cy", 60, Stays);
        (view.EmergencyActive, view.EmergencyRoomId) = (false, "");

        (view.Phase, view.Meeting) = (SocialPhase.Discussion, new() { Participants = { new SocialMeetingParticipant { HobrinId = "Bo", Life = SocialLife.Dead } } });
        Shown("Ada", 11, Stays);
        Shown("Ada", 2, "Cy");
        // The claim carries the view's present time. It brings the camera to Ada after 7 to 9
        // seconds instead of 11 to 13.
        view.Facts.Add(new BroadcastEditorialFact { Predicate = "discussion-claim", HobrinId = "Ada", ObservedAtUnixMs = view.ObservedAtUnixMs });
        Shown("Cy", 7, Stays);
        Shown("Cy", 2, "Ada");
        Shown("Ada", 11, Stays);
        (view.Phase, view.Meeting) = (SocialPhase.Exploration, new());
        Shown("Ada", 13, "Cy");
        Shown("", 9, "Ada");                // Cy has left the match
        Shown("Ada", 60, Stays);
    }

    [Fact]
    public void LooksForNobodyOnceTheMatchIsOver()
    {
        (view.Phase, view.Terminal) = (SocialPhase.GameOver, true);
        Shown("", 60, Stays);
    }

    /// Whoever is in view stays there so many seconds, or until the camera turns.
    void Shown(string people, int seconds, string turnsTo)
    {
        view.Hobrins.Clear();
        view.Hobrins.Add(people.Split(' ', StringSplitOptions.RemoveEmptyEntries).Select(each => new BroadcastHobrin { HobrinId = each }));
        BroadcastSelectViewCommand? wish = null;
        // The director is asked every 100 milliseconds, so one second gives it ten chances to
        // turn.
        for (var end = view.ObservedAtUnixMs + seconds * 1000; wish is null && view.ObservedAtUnixMs < end; view.ObservedAtUnixMs += 100) wish = director.Turn(view);
        Assert.Equal(turnsTo, wish?.AnchorId + wish?.FocusHobrinId);
        if (wish is null) return;
        // Nothing else moves this camera, so the test does it, and counts the epoch up for the new
        // view.
        view.Scope.ViewEpoch++;
        view.Camera = new() { AnchorId = wish.AnchorId, FocusHobrinId = wish.FocusHobrinId };
    }
}
