namespace Pelmora.Village;

/// The six puzzles. They know only the bench that they work on.
public static class BenchPuzzles
{
}
