/*
 * Keeps the player's preferences in the App's store and carries them to the audio, the window and
 * the interface's scale. The properties read the store at each call, so a handler writes its value
 * first and then lets the shared step read it back. The settings modal's sliders and its blur and
 * motion switches end in `Changed`, which applies, tells listeners and saves late; its two window
 * controls act on the window and save at once. `ApplyPreferences` does the same work from the
 * store when the shell wakes. `OnUpdate` notices a window of another size or mode, scales again
 * and calls `showWindow`.
 */
using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

// What the player prefers, kept from run to run, and the two modals for it.
public sealed partial class PelmoraUI
{
    /// <summary>
    /// These keys are the names in the store: under a changed key, a value saved earlier is no
    /// longer found and the default counts again.
    /// </summary>
    const string Master = "Pelmora.Master", Music = "Pelmora.Music", Effects = "Pelmora.Effects", InterfaceScale = "Pelmora.UIScale";
    const string BlurKey = "Pelmora.Blur", ReducedMotionKey = "Pelmora.ReducedMotion";
    const string Windowed = "Pelmora.Windowed", Width = "Pelmora.Width", Height = "Pelmora.Height";
    const string TutorialSeen = "Pelmora.TutorialSeen";

    /// <summary>
    /// Must stand above `sizeNames`: static initialisers run in textual order, and the names are
    /// made from this array. Both share one index.
    /// </summary>
    static readonly (int Width, int Height)[] sizes = [(800, 600), (1280, 720), (1920, 1080), (2560, 1080)];
    static readonly string[] sizeNames = [.. sizes.Select(size => NameOf(size.Width, size.Height))];

    /// Brings the open settings in line with a window that has another size now.
    Action? showWindow;

    /// So many times something was changed.
    int changes;

    static Preferences Stored => App.Current.Preferences;

    public static float MasterVolume => Stored.Float(Master, 0.8f);
    public static float MusicVolume => Stored.Float(Music, 0.35f);
    public static float EffectsVolume => Stored.Float(Effects, 0.65f);
    public static float UIScale => Stored.Float(InterfaceScale, 1);
    public static bool Blur => Stored.Int(BlurKey, 1) != 0;
    public static bool ReducedMotion => Stored.Int(ReducedMotionKey) != 0;

    /// The player has read how to play.
    public static bool TutorialWasSeen => Stored.Int(TutorialSeen) != 0;

    public static void Settings()
    {
        if (OpenModal("Settings") is not { } card) return;
        var list = Into(card, new ScrollView());
        Volume("Master volume", Master, MasterVolume, 0, 1);
        Volume("Music", Music, MusicVolume, 0, 1);
        Volume("Effects", Effects, EffectsVolume, 0, 1);
        Volume("Interface scale", InterfaceScale, UIScale, 0.85f, 1.25f);
        Switch("Background blur", Blur, on => Change(BlurKey, on));
        Switch("Reduced motion", ReducedMotion, on => Change(ReducedMotionKey, on));

        var window = App.Current.Window;
        var windowed = Into(list, new Toggle("Windowed", !window.FullScreen));
        // Doesn't go through `Changed`, so settings listeners hear nothing; `OnUpdate` sees the
        // new mode and scales.
        windowed.Changed += on =>
        {
            window.FullScreen = !on;
            Stored.Set(Windowed, on ? 1 : 0);
            Stored.Save();
        };
        var resolution = Into(list, new DropDown("Resolution", sizeNames));
        resolution.Changed += name =>
        {
            var chosen = Array.IndexOf(sizeNames, name);
            // The extra entry for a dragged window, say 1000 × 700, is not in `sizeNames`:
            // choosing it gives -1 and leaves window and store alone.
            if (chosen < 0) return;
            var (width, height) = sizes[chosen];
            window.Resize(width, height);
            Stored.Set(Width, width);
            Stored.Set(Height, height);
            Stored.Save();
        };
        instance!.showWindow = ShowWindow;
        // Fills both controls now, since `OnUpdate` calls it only after the window has changed.
        ShowWindow();
        Text("Settings are local. The multiplayer match continues while this menu is open.", "muted", list);

        void Volume(string label, string key, float value, float low, float high) =>
            Into(list, new Slider(label, low, high, value)).Changed += next =>
            {
                Stored.Set(key, next);
                Changed();
            };

        void Switch(string label, bool value, Action<bool> changed) => Into(list, new Toggle(label, value)).Changed += changed;

        // A window that was dragged has a size of its own, and none of the others is chosen yet. In full screen there is no choice.
        void ShowWindow()
        {
            var current = NameOf(window.Width, window.Height);
            // At 1000 × 700 the list has five entries with that size first; at 1280 × 720 it has
            // the usual four. The choices are set before the selection, which has to be one of
            // them, and the selection is silent so that showing a size doesn't resize and save.
            resolution.Choices = sizeNames.Contains(current) ? sizeNames : [current, .. sizeNames];
            resolution.SetSilently(current);
            resolution.Enabled = !window.FullScreen;
            windowed.SetSilently(!window.FullScreen);
        }

        static void Change(string key, bool on)
        {
            Stored.Set(key, on ? 1 : 0);
            Changed();
        }
    }

    public static void Tutorial()
    {
        if (OpenModal("Welcome to Pelmora") is not { } card) return;
        var pages = Into(card, new ScrollView());
        Text("Move with WASD or arrow keys. E opens nearby tasks and actions; T opens messages. Text entry captures the keyboard.", "body", pages);
        Text($"Ready up with {Rules.GameMode.Social.Places} players. Your assignment is private. Crew complete physical work and investigate; an Impostor blends in, sabotages and eliminates nearby targets.", "body", pages);
        Text("Only what you can currently see is available. A player message is a claim, not proof. Report a visible body or use the meeting console. Discuss, select a candidate or Skip, then confirm one final ballot.", "body", pages);
        Text("After death you can wait for the result. GameOver reveals the authorised team summary; a new round starts in a fresh room.", "body", pages);
        Text("Human play needs only this application. HOBRIN Runtime is an optional local agent connection.", "muted", pages);
        // The flag is written by this button and not on opening, so merely having seen the modal
        // doesn't count as read.
        Button("Got it", () =>
        {
            Stored.Set(TutorialSeen, 1);
            Stored.Save();
            CloseModal();
        }, "primary", pages);
    }

    /// <summary>
    /// Call it after the new value is in the store, because everything here is read from there.
    /// Without a shell, the volume is still set and listeners are still told.
    /// </summary>
    static void Changed()
    {
        App.Current.Audio.Volume = MasterVolume;
        if (instance is { } shell)
        {
            // A slider tells every step of a drag; the disk hears of it when it rests.
            var change = ++shell.changes;
            // Each timer saves only if no later change has raised the counter. Steps at 0, 100 and
            // 200 ms count 1, 2, 3: the timers at 300 and 400 ms find 3 and do nothing, the one at
            // 500 ms saves. `OnDestroy` saves what is still waiting.
            shell.document.Root.After(300, () => { if (change == shell.changes) Stored.Save(); });
            shell.ApplyScale();
            Glaze(shell.document.Root, Blur);
        }
        Mine.TellSettings();

        static void Glaze(Element element, bool blur)
        {
            // `Panel` reads the blur setting only when it builds, so panels already standing are
            // switched here, nested ones too.
            if (element.Classes.Has("panel")) element.Classes.Set("glass", blur);
            foreach (var child in element.Children) Glaze(child, blur);
        }
    }

    /// A window on the command line wins over the stored one. A size or scale that no window can have is a damaged file's.
    void ApplyPreferences()
    {
        App.Audio.Volume = MasterVolume;
        ApplyScale();
        if (!App.Arguments.Has("-screen-fullscreen") && Stored.Has(Windowed)) App.Window.FullScreen = Stored.Int(Windowed, 1) == 0;
        // One size argument is enough to set aside both stored sides.
        if (App.Arguments.Has("-screen-width") || App.Arguments.Has("-screen-height") || !Stored.Has(Width)) return;
        var (width, height) = (Stored.Int(Width, 800), Stored.Int(Height, 600));
        // Comparing the smaller side with the lower limit and the larger with the upper one keeps
        // both sides within both limits.
        if (Math.Min(width, height) >= Window.SmallestSide && Math.Max(width, height) <= Window.LargestSide) App.Window.Resize(width, height);
    }

    void ApplyScale()
    {
        var usual = App.Resources.Need<PanelSettings>("UI/PelmoraPanelSettings").Scale;
        // The stored scale counts from 0.5 to 4, wider than the slider's 0.85 to 1.25; anything
        // else, NaN included, falls back to the panel settings' scale. Growth follows the tighter
        // side and never shrinks: 2560 × 1080 gives min(1.67, 1.25) = 1.25, and 1280 × 720 gives
        // 1.
        document.Scale = (UIScale is >= 0.5f and <= 4 ? UIScale : usual) * Growth(App.Window.Width, App.Window.Height);
    }

    /// In a large window all of it grows along: by a quarter in full HD.
    static float Growth(int width, int height) => Math.Max(1, Math.Min(width / 1536f, height / 864f));

    /// <summary>
    /// Serves as label and as lookup key: a chosen resolution is found again by this exact text.
    /// </summary>
    static string NameOf(int width, int height) => $"{width} × {height}";
}
