using static Pelmora.Forge.Sounds.Instrument;

namespace Pelmora.Forge.Sounds;

/// The short sounds of the station game. What is good news rises, what is bad news falls; only an emergency is harsh.
sealed class Cues : Product
{
    public override IEnumerable<string> Inputs => ["forge/Village/Dice.cs"];

    public override void Make(Output output)
    {
        void Cue(string name, double level, Sketch sketch) => output.Sound($"Sounds/{name}.wav", sketch.At(level), Sketch.Rate);

        Cue("Hover", 0.025, new Sketch(0.07).Strike(Wood, 0, 28, length: 0.4));
        Cue("Click", 0.07, new Sketch(0.16).Strike(Wood, 0, 19).Strike(Wood, 0.004, 7, 0.7));
        Cue("Message", 0.1, new Sketch(0.7).Strike(Glass, 0, 14, 0.8, 0.6).Strike(Glass, 0.09, 19).UnderDome());
        Cue("TaskAccepted", 0.1, new Sketch(0.6).Strike(Wood, 0, 0).Strike(Glass, 0, 7, 0.8, 0.7).Strike(Glass, 0.11, 12, length: 0.7).UnderDome());
        Cue("TaskCompleted", 0.12, new Sketch(1.2).Strike(Glass, 0, 12, 0.8).Strike(Glass, 0.08, 16, 0.8).Strike(Glass, 0.16, 19, 0.9).Strike(Glass, 0.26, 24, 1, 1.3).UnderDome());
        Cue("Meeting", 0.16, new Sketch(1.5).Strike(Bell, 0, 5).Strike(Bell, 0.42, 5, 0.9).UnderDome());
        Cue("VoteSubmitted", 0.15, new Sketch(0.45).Rustle(0, 3500, 0.03, 0.5).Thud(0.07, 260, 130, 0.06).Strike(Wood, 0.07, 7, 0.8).UnderDome());
        Cue("Emergency", 0.16, new Sketch(1.5).Blow(0, 0.36, 14, 1, 5).Blow(0.36, 0.36, 8, 1, 5).Blow(0.72, 0.36, 14, 1, 5).Blow(1.08, 0.42, 8, 1, 5));
        Cue("Death", 0.14, new Sketch(1.5).Blow(0, 0.7, 3, 1, 0.8, -2).Blow(0.45, 1, -4, 1, 0.7, -1).Strike(Glass, 0, 15, 0.3).Strike(Glass, 0.45, 8, 0.3).UnderDome());
        Cue("KillImpact", 0.2, new Sketch(0.5).Thud(0, 340, 92, 0.1).Strike(Wood, 0, -3, 0.6).Rustle(0, 2200, 0.045, 0.9).UnderDome());
        Cue("GameOver", 0.15, new Sketch(1.5)
            .Strike(Glass, 0, 5, 0.7).Strike(Glass, 0.12, 9, 0.7).Strike(Glass, 0.24, 12, 0.7)
            .Strike(Glass, 0.44, 0, 0.6, 2).Strike(Glass, 0.44, 12).Strike(Glass, 0.44, 16, 0.8).Strike(Glass, 0.47, 19, 0.8, 1.4).Strike(Glass, 0.5, 24, 0.6, 1.4)
            .UnderDome());
    }
}
