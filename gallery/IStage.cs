using Pelmora.Engine;

namespace Pelmora;

/// A game in a moment that somebody made up. Its clock stands until it is moved.
interface IStage : IDisposable
{
    /// The program that one looks at; others may run beside it.
    App App { get; }

    /// One frame.
    void Tick(double seconds);
}

/// How a stage is looked at: only measured, in pictures, or in a window. While it is built nothing is drawn.
sealed record Look(int Width = 1280, int Height = 720, float Scale = 1, bool Drawn = false, bool InWindow = false)
{
    /// For the program that one looks at.
    public string[] Arguments => ["-screen-width", $"{Width}", "-screen-height", $"{Height}", .. Drawn ? (string[])[] : ["--no-graphics"]];
}
