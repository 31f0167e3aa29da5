using System.Globalization;
using Pelmora.Engine;

namespace Pelmora;

/// The options that hold for every role. Each game checks its own.
static class Options
{
    public const int ExitCode = 2;

    public const string Usage = """
        pelmora [--scene NAME] [--data DIR] [--api-url URL] [-screen-width N] [-screen-height N] [-screen-fullscreen 0|1]
            plays: from the lobby, or from a scene such as QuarnFlatVillage, the village
        pelmora --dedicated-server --match-id ID --room-code CODE --port N --max-players N --game-version V --protocol-version V [--game-mode NAME]
            serves one match, without a display; a platform on this machine starts it
        local/pelmora-local --help
            tells of that platform, of spectators and of software agents to play with
        Preferences are kept in DIR.
        """;

    /// What a person can mend, as a sentence; none when all is well.
    public static string? Fault(Arguments arguments)
    {
        foreach (var name in (string[])["--scene", "--data"])
            if (arguments.Has(name) && string.IsNullOrWhiteSpace(arguments.Value(name))) return $"{name} needs a value.";
        if (arguments.Value("--data") is { } folder && File.Exists(folder)) return $"--data names a file, not a folder: {folder}";
        foreach (var name in (string[])["-screen-width", "-screen-height"])
            if (arguments.Has(name) && !IsNumber(arguments.Value(name), Window.SmallestSide, Window.LargestSide))
                return $"{name} needs a number of pixels from {Window.SmallestSide} to {Window.LargestSide}.";
        if (arguments.Has("-screen-fullscreen") && !IsNumber(arguments.Value("-screen-fullscreen"), 0, 1)) return "-screen-fullscreen needs 0 or 1.";
        if (arguments.Has("--api-url") && !(Uri.TryCreate(arguments.Value("--api-url"), UriKind.Absolute, out var service) && service.Scheme is "http" or "https"))
            return "--api-url needs an address that begins with http:// or https://.";
        return null;
    }

    static bool IsNumber(string? text, int least, int most) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out var number) && number >= least && number <= most;
}
