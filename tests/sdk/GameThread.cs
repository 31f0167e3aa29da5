using System.Collections.Concurrent;

namespace Hobrin;

/// A thread with a message loop, as a game has one: whatever a test awaits comes back to it.
sealed class GameThread : SynchronizationContext
{
    readonly BlockingCollection<(SendOrPostCallback Call, object? With)> posted = [];

    public static Task Run(Func<Task> play)
    {
        var done = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        var thread = new Thread(() =>
        {
            var loop = new GameThread();
            SetSynchronizationContext(loop);
            var playing = play();
            playing.ContinueWith(_ => loop.posted.CompleteAdding(), TaskScheduler.Default);
            foreach (var (call, with) in loop.posted.GetConsumingEnumerable()) call(with);
            if (playing.IsFaulted) done.SetException(playing.Exception!.InnerExceptions);
            else done.SetResult();
        }) { IsBackground = true };
        thread.Start();
        return done.Task.WaitAsync(TimeSpan.FromSeconds(60));
    }

    public override void Post(SendOrPostCallback call, object? with)
    {
        try { posted.Add((call, with)); }
        catch (InvalidOperationException) { }       // the test is over
    }
}
