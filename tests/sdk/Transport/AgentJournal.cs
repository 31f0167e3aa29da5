using Hobrin.Protocol.Core.V1;
using Pelmora.Local;

namespace Hobrin;

/// Keeps all that a session hears, in order and with the time of arrival, and lets others wait for what they need.
sealed class AgentJournal
{
    readonly List<(DateTimeOffset At, GameToRuntime Message)> heard = [];
    TaskCompletionSource more = new(TaskCreationOptions.RunContinuationsAsynchronously);
    bool ended;

    public IReadOnlyList<(DateTimeOffset At, GameToRuntime Message)> Heard { get { lock (heard) return [.. heard]; } }

    /// Listens until the game has gone.
    public async Task Keep(AgentSession session)
    {
        while (await session.Hear() is { } message) Add(message);
        Add(null);
    }

    /// The first message, heard already or yet to come, that is wanted.
    public async Task<GameToRuntime> Find(Func<GameToRuntime, bool> wanted, TimeSpan? limit = null)
    {
        using var late = new CancellationTokenSource(limit ?? TimeSpan.FromSeconds(10));
        for (var next = 0; ;)
        {
            Task news;
            lock (heard)
            {
                for (; next < heard.Count; next++) if (wanted(heard[next].Message)) return heard[next].Message;
                if (ended) throw new InvalidOperationException("The game has gone without saying it.");
                news = more.Task;
            }
            await news.WaitAsync(late.Token);
        }
    }

    void Add(GameToRuntime? message)
    {
        TaskCompletionSource news;
        lock (heard)
        {
            if (message is null) ended = true;
            else heard.Add((DateTimeOffset.UtcNow, message));
            (news, more) = (more, new(TaskCreationOptions.RunContinuationsAsynchronously));
        }
        news.SetResult();
    }
}
