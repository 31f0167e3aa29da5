/*
 * Shows the how-to-play modal and remembers in the preferences that the player has confirmed it.
 * `Tutorial` builds the pages, and its button writes the flag that `TutorialSeen` reads back.
 */
using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

public partial class PelmoraUI
{
    /// <summary>
    /// Any stored number but 0 counts as seen.
    /// </summary>
    const string Seen = "Pelmora.TutorialSeen";

    /// The player has read how to play, and said so.
    public static bool TutorialSeen => Stored.Int(Seen) != 0;

    public static void Tutorial()
    {
        // Without a card from `OpenModal` there is nothing to fill, and the flag stays as it was.
        if (OpenModal("Welcome to Pelmora") is not { } card) return;
        var list = In(card, new ScrollView());
        Text("Move with WASD or arrow keys. E opens nearby tasks and actions; T opens messages. Text entry captures the keyboard.", "body", list);
        Text("Ready up with 4–6 players. Your assignment is private. Crew complete physical work and investigate; an Impostor blends in, sabotages and eliminates nearby targets.", "body", list);
        Text("Only what you can currently see is available. A player message is a claim, not proof. Report a visible body or use the meeting console. Discuss, select a candidate or Skip, then confirm one final ballot.", "body", list);
        Text("After death you can wait for the result. GameOver reveals the authorised team summary; a new round starts in a fresh room.", "body", list);
        Text("Human play needs only this application. HOBRIN Runtime is an optional local agent connection.", "muted", list);
        Button("Got it", static () =>
        {
            // Stored and saved before the modal closes, so the confirmation doesn't wait for a
            // later save.
            Stored.Set(Seen, 1);
            Stored.Save();
            CloseModal();
        }, "primary", list);
    }
}
