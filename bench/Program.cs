using System.Globalization;
using Pelmora.Bench;
using static SDL.SDL3;

var suites = new Dictionary<string, Action<Report>>
{
    ["bridge"] = Bridge.Run,
    ["core"] = Core.Run,
    ["hamlet"] = Hamlet.Run,
    ["match"] = Match.Run,
    ["net"] = Net.Run,
    ["picture"] = Picture.Run,
    ["play"] = Play.Run,
    ["rules"] = Rules.Run,
    ["server"] = Server.Run,
    ["village"] = Village.Run,
};

// No suite needs a display; SDL_VIDEO_DRIVER chooses another way.
SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen"u8);
if (args is ["first-frame", var what]) return Picture.First(what);
if (args is ["play-once", var start]) return Play.Once(long.Parse(start, CultureInfo.InvariantCulture));
if (args is not [var name] || !suites.TryGetValue(name, out var run))
{
    Console.Error.WriteLine($"Name one suite: {string.Join(", ", suites.Keys)}");
    return 2;
}

// Whoever has waited so long waits for ever. Woken by an exception a suite still ends what it has started.
var suite = Thread.CurrentThread;
using var late = new Timer(_ =>
{
    suite.Interrupt();
    Thread.Sleep(TimeSpan.FromSeconds(10));
    Environment.Exit(1);
}, null, TimeSpan.FromMinutes(15), Timeout.InfiniteTimeSpan);
try
{
    run(new Report());
    return 0;
}
catch (Exception error)
{
    Console.Error.WriteLine(error);
    return 1;
}
