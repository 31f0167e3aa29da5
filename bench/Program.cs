using System.Globalization;
using Pelmora.Bench;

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

if (args is ["first-frame", var what]) return Picture.First(what);
if (args is ["play-once", var start]) return Play.Once(long.Parse(start, CultureInfo.InvariantCulture));
if (args is not [var name] || !suites.TryGetValue(name, out var run))
{
    Console.Error.WriteLine($"Name one suite: {string.Join(", ", suites.Keys)}");
    return 2;
}
run(new Report());
return 0;
