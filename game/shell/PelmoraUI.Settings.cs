using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

// The player's preferences: kept on this device, applied at once, changed in a dialog.
public partial class PelmoraUI
{
    const string Master = "Pelmora.Master", Music = "Pelmora.Music", Effects = "Pelmora.Effects", Scaling = "Pelmora.UIScale";
    const string Blurring = "Pelmora.Blur", LessMotion = "Pelmora.ReducedMotion";
    const string Windowed = "Pelmora.Windowed", Width = "Pelmora.Width", Height = "Pelmora.Height";

    /// Beyond these an interface could not be used to set it right again.
    const float LeastScale = 0.5f, MostScale = 4;

    static readonly (int Width, int Height)[] sizes = [(800, 600), (1280, 720), (1920, 1080), (2560, 1080)];

    public static float MasterVolume => Stored.Float(Master, 0.8f);
    public static float MusicVolume => Stored.Float(Music, 0.35f);
    public static float EffectsVolume => Stored.Float(Effects, 0.65f);
    public static float UIScale => Stored.Float(Scaling, 1);
    public static bool Blur => Stored.Int(Blurring, 1) != 0;
    public static bool ReducedMotion => Stored.Int(LessMotion) != 0;

    static Preferences Stored => App.Current.Preferences;

    public static void Settings()
    {
        if (OpenModal("Settings") is not { } card) return;
        var window = App.Current.Window;
        var list = In(card, new ScrollView());
        Slide("Master volume", Master, MasterVolume, 0, 1);
        Slide("Music", Music, MusicVolume, 0, 1);
        Slide("Effects", Effects, EffectsVolume, 0, 1);
        Slide("Interface scale", Scaling, UIScale, 0.85f, 1.25f);
        Switch("Background blur", Blur, on => Change(Blurring, on));
        Switch("Reduced motion", ReducedMotion, on => Change(LessMotion, on));
        Switch("Windowed", !window.FullScreen, on =>
        {
            window.FullScreen = !on;
            Stored.Set(Windowed, on ? 1 : 0);
            Stored.Save();
        });
        var names = Array.ConvertAll(sizes, size => NameOf(size.Width, size.Height));
        var resolution = In(list, new DropDown("Resolution", names, names[Math.Max(0, Array.IndexOf(names, NameOf(window.Width, window.Height)))]));
        resolution.Changed += _ =>
        {
            var (width, height) = sizes[resolution.Index];
            window.Resize(width, height);
            Stored.Set(Width, width);
            Stored.Set(Height, height);
            Stored.Save();
        };
        Text("Settings are local. The multiplayer match continues while this menu is open.", "muted", list);

        void Slide(string label, string key, float value, float low, float high) => In(list, new Slider(label, low, high, value)).Changed += now =>
        {
            Stored.Set(key, now);
            FollowChange();
        };
        void Switch(string label, bool value, Action<bool> changed) => In(list, new Toggle(label, value)).Changed += changed;
    }

    static string NameOf(int width, int height) => $"{width} × {height}";

    static void Change(string key, bool on)
    {
        Stored.Set(key, on ? 1 : 0);
        FollowChange();
    }

    static void FollowChange()
    {
        Stored.Save();
        App.Current.Audio.Volume = MasterVolume;
        if (instance is { } shell)
        {
            shell.ApplyScale();
            SetGlass(shell.panel.Root, Blur);
        }
        State.ChangeSettings();
    }

    static void SetGlass(Element element, bool on)
    {
        if (element.Classes.Has("panel")) element.Classes.Set("glass", on);
        foreach (var child in element.Children) SetGlass(child, on);
    }

    /// A window that the command line describes stays as it says.
    void ApplyPreferences()
    {
        App.Audio.Volume = MasterVolume;
        ApplyScale();
        if (Stored.Has(Windowed) && !App.Arguments.Has("-screen-fullscreen")) App.Window.FullScreen = Stored.Int(Windowed, 1) == 0;
        if (!Stored.Has(Width) || App.Arguments.Has("-screen-width") || App.Arguments.Has("-screen-height")) return;
        var (width, height) = (Stored.Int(Width, 800), Stored.Int(Height, 600));
        if (CanBe(width) && CanBe(height)) App.Window.Resize(width, height);

        static bool CanBe(int side) => side is >= Window.SmallestSide and <= Window.LargestSide;
    }

    void ApplyScale()
    {
        if (UIScale is >= LeastScale and <= MostScale and var scale) panel.Scale = scale;
    }
}
