namespace Pelmora.Engine;

static class Steady
{
    /// The runtime makes what runs often anew in the background; until it has done so, a call may cost memory that later ones don't.
    public static void AllocatesNothing(Action work)
    {
        var allocated = 1L;
        for (var round = 0; round < 50 && allocated > 0; round++)
        {
            if (round > 0) Thread.Sleep(10);
            for (var i = 0; i < 20; i++) work();
            var before = GC.GetAllocatedBytesForCurrentThread();
            for (var i = 0; i < 20; i++) work();
            allocated = GC.GetAllocatedBytesForCurrentThread() - before;
        }
        Assert.Equal(0, allocated);
    }
}
