/*
 * Shows interface pages and then drawings in one panel, turned by the arrow keys. With Folder set,
 * a routine saves each page as a PNG and then quits. OnWake fills the list and reads Folder, so
 * Folder must be set before that.
 */
using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora;

/// Shows one page at a time.
sealed class PageTurner : Component
{
    const int Height = 720;

    readonly List<(string Name, Action<Element> Build)> pages = [];
    UiPanel panel = null!;
    int page = -1;

    /// Where every page is saved, one a frame; none when somebody looks at them.
    public string? Folder;

    protected override void OnWake()
    {
        panel = SceneObject.Add<UiPanel>();
        (panel.StyleSheet, panel.Root.Name) = (Gallery.Sheet, "pelmora-root");
        foreach (var (name, build) in Gallery.Pages) pages.Add(("interface-" + name, build));
        pages.AddRange(Drawings.Pages(Path.GetDirectoryName(App.Resources.Find("made", ".txt"))!));
        Turn(1);
        if (Folder is not null) StartRoutine(SaveAll());
    }

    protected override void OnUpdate()
    {
        panel.Scale = App.Window.Height / (float)Height;
        if (App.Input.Keyboard is not { } keyboard) return;
        if (keyboard.Pressed(Key.Right)) Turn(1);
        if (keyboard.Pressed(Key.Left)) Turn(-1);
        if (keyboard.Pressed(Key.Escape)) App.Quit();
    }

    void Turn(int by)
    {
        // The count is added so that a left turn stays positive: of 10 pages, 0 - 1 gives 9. From
        // the initial -1 the first turn gives 0.
        page = (page + by + pages.Count) % pages.Count;
        panel.Root.Clear();
        pages[page].Build(panel.Root);
    }

    /// <summary>
    /// Names and pictures agree only because OnWake has turned to page 0 and each page is turned
    /// after it is saved.
    /// </summary>
    IEnumerator<IWait> SaveAll()
    {
        foreach (var (name, _) in pages)
        {
            yield return Wait.Seconds(0.1);
            yield return Wait.EndOfFrame;
            File.WriteAllBytes(Path.Combine(Folder!, name + ".png"), App.Graphics.ReadScreen().ToPng());
            Turn(1);
        }
        App.Quit();
    }
}
