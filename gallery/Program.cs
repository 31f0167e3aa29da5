/*
 * Reads the options and then lists the pages, saves them as pictures or shows them in a window.
 * Both Save and Show open a page's stage, unveil it and dispose of it before the next one is
 * opened, so one stage of theirs lives at a time. Bad numbers and unknown page names end the
 * program with 2 before any stage is built.
 */
using System.Diagnostics;
using System.Globalization;
using Pelmora;
using Pelmora.Engine;
using Pelmora.Engine.Input;
using SDL;

const string Usage = """
    gallery [FOLDER] [--page NAME] [-screen-width N] [-screen-height N] [--scale N]
        shows every screen of the games in made-up moments, then the bare controls and all drawings
        The arrow keys turn the pages; all else is for the game. A style sheet that is saved meanwhile is seen at once.
        With FOLDER it saves pictures there instead, and needs no display.
        --page NAME    begins there, or saves only the pages whose names begin so
        --scale N      the interface's scale, from 0.85 to 1.25
    gallery --list
        names the pages
    """;
const double LongestFrame = 0.1;

var options = new Arguments(args);
if (options.Has("--help"))
{
    Console.WriteLine(Usage);
    return 0;
}
if (options.Has("--list"))
{
    foreach (var page in Page.All) Console.WriteLine(page.Name);
    return 0;
}
if (!Number("-screen-width", 1280, Window.SmallestSide, Window.LargestSide, out var width) || !Number("-screen-height", 720, Window.SmallestSide, Window.LargestSide, out var height)
    || !Number("--scale", 1, 0.85f, 1.25f, out var scale)) return 2;
// Turning pages shall not rattle.
SDL3.SDL_SetHint(SDL3.SDL_HINT_AUDIO_DRIVER, "dummy"u8);
var look = new Look((int)width, (int)height, scale, Drawn: true);
var begins = options.Value("--page") ?? "";
// A beginning is enough, in any case of letters: "Calibration" starts at calibration-begin.
var first = Page.All.FindIndex(page => page.Name.StartsWith(begins, StringComparison.OrdinalIgnoreCase));
if (first < 0)
{
    Console.Error.WriteLine($"No page begins with \"{begins}\". --list names them.");
    return 2;
}
// The folder counts only as the very first argument; after an option it is not seen and the pages
// are shown.
if (args is [var folder, ..] && !folder.StartsWith('-')) Save();
else Show();
return 0;

void Save()
{
    Directory.CreateDirectory(folder);
    foreach (var page in Page.All.Where(page => page.Name.StartsWith(begins, StringComparison.OrdinalIgnoreCase)))
    {
        Console.WriteLine(page.Name);
        using var stage = page.Open(look);
        Unveil(stage);
        File.WriteAllBytes(Path.Combine(folder, page.Name + ".png"), stage.App.Do(stage.App.Graphics.ReadScreen).ToPng());
    }
}

void Show()
{
    var styles = new LiveStyles();
    // The turn starts at 1 only to enter the loop. After a page it is 1 or -1 for the next, or
    // still 0 when the program was quit, which ends the loop. Adding the count lets -1 wrap from
    // the first page to the last.
    for (var (at, turn) = (first, 1); turn != 0; at = (at + turn + Page.All.Count) % Page.All.Count)
    {
        using var stage = Page.All[at].Open(look with { InWindow = true });
        Unveil(stage);
        stage.App.Window.Title = $"{Page.All[at].Name} · Pelmora";
        // A phone's page has a size of its own, and the next one the window's again.
        var usual = (stage.App.Window.Width, stage.App.Window.Height) == (look.Width, look.Height);
        var shown = Stopwatch.GetTimestamp();
        for (turn = 0; turn == 0 && !stage.App.Quitting;)
        {
            var now = Stopwatch.GetTimestamp();
            // A frame that took long, as when the window was held, moves the game by at most 0.1
            // seconds.
            stage.Tick(Math.Min(Stopwatch.GetElapsedTime(shown, now).TotalSeconds, LongestFrame));
            shown = now;
            styles.Follow(stage.App);
            if (stage.App.Input.Keyboard is { } keyboard) turn = keyboard.Pressed(Key.Right) ? 1 : keyboard.Pressed(Key.Left) ? -1 : 0;
        }
        // A window that was resized hands its size to the next page. It is read here while the
        // stage still lives.
        if (usual) look = look with { Width = stage.App.Window.Width, Height = stage.App.Window.Height };
    }
}

/// What shows itself by and by is there when somebody looks.
static void Unveil(IStage stage)
{
    // Drawing begins only now, and five frames of 0.1 seconds give the interface half a second to
    // appear.
    stage.App.Graphics.Paused = false;
    for (var i = 0; i < 5; i++) stage.Tick(LongestFrame);
}

bool Number(string name, float usual, float least, float most, out float value)
{
    value = usual;
    // An option that is absent keeps its usual value. One that is given must parse and lie within
    // the bounds, both included; signs, spaces and exponents are refused, so 1.25 passes and 1e0
    // does not.
    if (!options.Has(name) || float.TryParse(options.Value(name), NumberStyles.AllowDecimalPoint, CultureInfo.InvariantCulture, out value) && value >= least && value <= most) return true;
    Console.Error.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{name} needs a number from {least} to {most}."));
    return false;
}
