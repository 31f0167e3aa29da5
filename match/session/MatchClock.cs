using Pelmora.Engine;

namespace Pelmora.Match;

/// What time it is in the match, in milliseconds since 1970. All its deadlines are meant by that time. It is the server's, and runs evenly:
/// a machine's own clock may be wrong, or be set while people play. Only tickets go by that one, and what the lobby service reads of a credential.
public static class MatchClock
{
    sealed class Known
    {
        /// The match's time when this program began.
        public long? Start;
    }

    extension(App app)
    {
        public long MatchTime => app.State<Known>().Start is { } start ? start + app.Running : app.Clock.UtcMs;

        /// The server says that it is `now`. Its words take a while to come: the quickest one is the truest.
        internal void HearMatchTime(long now)
        {
            var known = app.State<Known>();
            known.Start = Math.Max(known.Start ?? long.MinValue, now - app.Running);
        }

        /// Another match has another server.
        internal void ForgetMatchTime() => app.State<Known>().Start = null;

        long Running => (long)(app.Clock.RealTime * 1000);
    }
}
