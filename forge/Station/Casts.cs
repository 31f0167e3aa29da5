using System.Collections.Concurrent;
using SkiaSharp;

namespace Pelmora.Forge.Station;

/// Everything that is modelled, made once: three pixels for two of a 720-line screen, so that a 1080-line one is sharp.
static class Casts
{
    public const float Grain = 1080 / 6.8f;

    static readonly ConcurrentDictionary<object, Cast> made = new();

    /// Walking comes round after `Crew.Steps`; standing has two breaths.
    public static Cast Of(Facing facing, bool walks, int phase) =>
        made.GetOrAdd((facing, walks, phase), _ => Kiln.Fire(new Figure(facing, walks, phase), Figure.Frame, Grain, spot: .30f));

    public static Cast Of(Piece piece) => made.GetOrAdd(piece, _ => Kiln.Fire(new Furniture(piece), Furniture.Frame, Grain));
    public static Cast Of(Filling filling, float half) => made.GetOrAdd((filling, half), _ => Kiln.Fire(new Bay(filling, half), Bay.Frame(half), Grain));

    /// 0 sinks, 1 is half down, 2 lies.
    public static Cast Falls(int stage) => made.GetOrAdd(stage, _ => Kiln.Fire(new Fold(stage), Fold.Frame, Grain, Fold.Feet));
}
