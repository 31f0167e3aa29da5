using static Pelmora.Forge.Sounds.Tune;

namespace Pelmora.Forge.Sounds;

/// What the interface answers with, and what is witnessed in a match. Wood for the hand, glass for good news, bronze for the whole
/// station, reeds for danger; everything friendly keeps to one scale, D F# A B E, so that sounds may meet.
sealed class Cues : Product
{
    // Half tones from the middle A.
    const int D4 = -7, F4 = -4, FSharp4 = -3, A4 = 0, B4 = 2, D5 = 5, E5 = 7, FSharp5 = 9, A5 = 12, B5 = 14, D6 = 17;

    public override void Make(Output output)
    {
        Save("Hover", new Tune(0.07).Strike(Wood, 0, B5, 0.6).In(0, -29));
        Save("Click", new Tune(0.14).Strike(Wood, 0, D5).Strike(Wood, 0, A5, 0.4).In(0.05, -21));
        Save("Message", new Tune(0.6).Strike(Glass, 0, A5, 0.8).Strike(Glass, 0.09, D6).In(0.12, -19));
        Save("TaskAccepted", new Tune(0.55).Strike(Wood, 0, A4).Strike(Wood, 0.1, D5).Strike(Glass, 0.1, D5, 0.5).In(0.12, -17));
        Save("TaskCompleted", new Tune(1.1).Strike(Glass, 0, D5, 0.7).Strike(Glass, 0.08, FSharp5, 0.75).Strike(Glass, 0.16, A5, 0.8).Strike(Glass, 0.26, D6).In(0.15, -17));
        Save("VoteSubmitted", new Tune(0.5).Thud(0, 240, 120, 0.05, 0.25).Strike(Wood, 0.01, D4).Strike(Glass, 0.13, E5, 0.45).In(0.1, -15));
        Save("Meeting", new Tune(1.5).Strike(Bronze, 0, D4).Strike(Bronze, 0.42, A4, 0.85).In(0.2, -12));
        Save("Emergency", Alarm());
        Save("Death", new Tune(1.5).Blow(0, 0.5, A4, 0.8, 0.06).Blow(0.36, 0.5, F4, 0.9, 0.06).Blow(0.72, 0.7, D4, 1, 0.08).Strike(Bronze, 0.72, D4 - 12, 0.5).In(0.25, -14));
        Save("KillImpact", new Tune(0.45).Thud(0, 320, 84, 0.11, 0.9).Strike(Wood, 0, D4 - 5, 0.7).Thud(0.06, 180, 70, 0.09, 0.3).In(0.08, -10));
        Save("GameOver", new Tune(1.5).Strike(Bronze, 0, D4, 0.8).Blow(0, 1.4, D4, 0.2, 0.2, 4).Blow(0, 1.4, FSharp4, 0.2, 0.3, 4).Blow(0, 1.4, A4, 0.2, 0.4, 4)
            .Strike(Glass, 0.12, A4, 0.5).Strike(Glass, 0.24, D5, 0.5).Strike(Glass, 0.36, FSharp5, 0.5).Strike(Glass, 0.5, A5, 0.6).Strike(Glass, 0.5, B4, 0.2).In(0.25, -13));

        void Save(string name, float[] samples) => output.Sound($"Art/Cues/{name}.wav", samples, Rate);
    }

    /// The interval that belongs to no scale, three times.
    static float[] Alarm()
    {
        var tune = new Tune(1.25);
        for (var i = 0; i < 3; i++) tune.Blow(i * 0.38, 0.2, A4 + 1, 1, 0.012, 9).Blow(i * 0.38 + 0.18, 0.2, A4 + 7, 1, 0.012, 9);
        return tune.In(0.1, -13);
    }
}
