using Hobrin.Presentation;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Plays the puzzle of an open bench with the keys of the keyboard, as somebody would who sees the board.
sealed class BenchPlayer(QuarnVillage village, Action tick, Action<Key, bool>? hold = null)
{
    static readonly Key[] keys = [Key.Space, Key.A, Key.D, Key.W, Key.S];

    /// By the keyboard, unless somebody has other hands.
    readonly Action<Key, bool> press = hold ?? ((key, down) =>
    {
        if (down) village.App.Input.Keyboard!.Press(key);
        else village.App.Input.Keyboard!.Release(key);
    });

    /// Opens the bench at which the traveller stands.
    public bool Open()
    {
        Tap(Key.G);
        return village.Benches.CraftOpen;
    }

    /// Works until the piece is done; says how many frames it took.
    public int Finish(int most = 3000)
    {
        var frames = 0;
        while (village.Benches.CraftOpen && frames++ < most) Step();
        foreach (var key in keys) press(key, false);
        tick();
        return frames;
    }

    /// One frame, or two when a key is pressed and let go.
    public void Step()
    {
        var work = village.Benches.work;
        switch (work.bench!.trade)
        {
            case 0: Hold(Key.Space, work.measure < work.oilMark); break;
            case 1:
                Tap((work.pattern[work.cutCount] - work.cut[work.cutCount - 1]) switch { 1 => Key.D, -1 => Key.A, 3 => Key.S, _ => Key.W });
                break;
            case 2: Tap(work.herbIn[work.choice] < work.herbWanted[work.choice] ? Key.Space : Key.D); break;
            case 3:
                var apart = BenchPuzzles.MillStream(work) - work.millGate;
                press(apart > 0 ? Key.A : Key.D, false);
                Hold(apart > 0 ? Key.D : Key.A, Math.Abs(apart) > 0.03f);
                break;
            case 4 when BenchPuzzles.Listening(work): tick(); break;
            case 4: Tap(work.pattern[work.stage] switch { 0 => Key.A, 1 => Key.S, _ => Key.D }); break;
            default: Tap(work.choice == work.pattern[work.stage] ? Key.Space : Key.D); break;
        }
    }

    void Hold(Key key, bool down)
    {
        press(key, down);
        tick();
    }

    void Tap(Key key)
    {
        press(key, true);
        tick();
        press(key, false);
        tick();
    }
}
