using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora;

/// Shows the style sheets of `assets/ui` as they are saved: whoever changes one sees it at once.
sealed class LiveStyles
{
    DateTime seen = Newest();
    StyleSheet? changed;

    /// In every frame: each page brings its own interface with the sheet that was built.
    public void Follow(App app)
    {
        if (Newest() is var now && now != seen)
        {
            seen = now;
            try { changed = Controls.Compile(); }
            // Half a rule, or a file that is just being written: the next save mends it.
            catch (Exception fault) when (fault is FormatException or IOException) { Console.Error.WriteLine(fault.Message); }
        }
        if (changed is null) return;
        foreach (var panel in app.Scenes.All<UiPanel>()) panel.StyleSheet = changed;
    }

    static DateTime Newest() => Directory.EnumerateFiles(Controls.Folder(), "*.css", SearchOption.AllDirectories).Max(File.GetLastWriteTimeUtc);
}
