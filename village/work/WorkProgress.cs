namespace Pelmora.Village;

/// The keys pressed at a bench in one frame. The numbers travel on the wire.
[Flags]
public enum CraftButtons : byte { None = 0, Left = 1, Right = 2, Up = 4, Down = 8, Press = 16, Undo = 32, Turn = 64 }

/// The keys held down at a bench.
[Flags]
public enum CraftHeld : byte { None = 0, Left = 1, Right = 2, Pour = 4 }

/// The state of one open bench. Times are seconds of work unless they say otherwise.
public sealed class WorkProgress
{
    /// None while it is closed.
    public Worksite? bench;

    /// The instruction sheet is open, and the work rests.
    public bool workHelp;
    public double workAge;

    /// What the last piece brought, shown until then; in the time of all benches.
    public string? workNotice;
    public double noticeUntil;

    public string? workHint;
    public double hintUntil;

    /// Oil marks, bell notes or joints that are done.
    public int stage;

    /// The herb or the place of the comb that is chosen.
    public int choice;

    /// Oil: how full the measure is, how full it should be, and whether the tap is open.
    public float measure, oilMark;
    public bool pouring;

    /// Loaf cells to cut, bell notes to repeat, or the places where the comb fits; `cutLength` of them count.
    public readonly int[] pattern = new int[6];
    public int cutLength;

    /// Loaf cells cut so far, the first one included.
    public readonly int[] cut = new int[6];
    public int cutCount;

    public readonly int[] herbWanted = new int[3], herbIn = new int[3];

    /// Mill: the gate, the lever that moves it, and how much is ground. It runs in steps of its own.
    public float millGate, millHandle, millSeed, grist;
    public int millTick;

    /// Bell: when the peal began, the note of it that sounded last, and the last stroke of the worker.
    public double replayFrom, struckAt;
    public int sounded, lastBell;

    /// Carpentry: how deep the four mortises are, and whether a crossbow is being made.
    public readonly int[] mortise = new int[4];
    public bool timberBow;
}
