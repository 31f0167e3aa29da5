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
run(new Report());
return 0;
