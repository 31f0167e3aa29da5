using Pelmora.Bench;

var suites = new Dictionary<string, Action<Report>>
{
    ["rules"] = Rules.Run,
    ["village"] = Village.Run,
};

if (args is not [var name] || !suites.TryGetValue(name, out var run))
{
    Console.Error.WriteLine($"Name one suite: {string.Join(", ", suites.Keys)}");
    return 2;
}
run(new Report());
return 0;
