using System.Text.Json;
using Pelmora.Engine;
using Pelmora.Match;

namespace Pelmora.Game;

/// The probe that tells whether a device draws the interface as it should.
[Collection("Screen")]
public sealed class CompatibilityTests : IDisposable
{
    readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("pelmora-compatibility-");

    public void Dispose() => folder.Delete(recursive: true);

    /// Runs it to its end; gives the exit code and the report.
    (int Code, JsonElement Report) Probe(params string[] options)
    {
        var time = new MovedTime();
        using var app = new App(new()
        {
            Arguments = ["--batch", "--api-url", "http://127.0.0.1:9", "--data", folder.FullName, "--ui-compat-probe", Path.Combine(folder.FullName, "new"), .. options],
            Environment = new Dictionary<string, string>(), Time = time, Output = TextWriter.Null,
        });
        StartScenes.Register(app);
        app.Start(StartScenes.Lobby);
        for (var frames = 0; !app.Quitting && frames < 300; frames++)
        {
            time.Move(1.0 / 60);
            app.Tick();
        }
        Assert.True(app.Quitting);
        return (app.ExitCode, JsonDocument.Parse(File.ReadAllText(Path.Combine(folder.FullName, "new", "compatibility.json"))).RootElement);
    }

    [Theory]
    [InlineData("800", "600")]
    [InlineData("1920", "1080")]
    public void GlassIsDrawn(string width, string height)
    {
        var (code, report) = Probe("-screen-width", width, "-screen-height", height);
        Assert.Equal(["passed", "native_backdrop_supported", "translucent_fallback_rendered"],
            report.EnumerateObject().Where(each => each.Value.ValueKind == JsonValueKind.True).Select(each => each.Name));
        Assert.Equal((0, 90, 90), (code, report.GetProperty("baseline_frames").GetInt32(), report.GetProperty("blur_frames").GetInt32()));
        Assert.Equal(3, Directory.GetFiles(Path.Combine(folder.FullName, "new")).Length);
    }

    [Fact]
    public void ADeviceIsNeeded()
    {
        var (code, report) = Probe("--no-graphics");
        Assert.Equal((1, "graphics_device_missing"), (code, report.GetProperty("failure").GetString()));
    }
}
