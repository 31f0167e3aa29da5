using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;
using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

/// The interface that lies over every scene of a client: layers for labels, displays and screens, one message, one dialog.
/// Where there is no shell, builders give elements that nobody shows, and whoever uses them goes on unchanged.
public sealed partial class PelmoraUI : Component
{
    sealed class Shell
    {
        public PelmoraUI? Instance;
        public event Action? SettingsChanged, EscapeRequested;
        public void ChangeSettings() => SettingsChanged?.Invoke();
        public void RequestEscape() => EscapeRequested?.Invoke();
    }

    static Shell State => App.Current.State<Shell>();

    /// The one shell of this App.
    public static PelmoraUI? instance => State.Instance;

    /// The player changed something in the settings that others follow.
    public static event Action? SettingsChanged
    {
        add => State.SettingsChanged += value;
        remove => State.SettingsChanged -= value;
    }

    /// Escape was pressed, and no dialog was there to be closed by it.
    public static event Action? EscapeRequested
    {
        add => State.EscapeRequested += value;
        remove => State.EscapeRequested -= value;
    }

    public static Element? WorldLayer => Ensure()?.world;
    public static Element? HudLayer => Ensure()?.hud;
    public static Element? ScreenLayer => Ensure()?.screens;

    readonly Element world = Layer("world-layer"), hud = Layer("hud-layer"), screens = Layer("screen-layer"), modal = Layer("modal-layer");
    readonly Element shade = new("modal-shade") { Name = "modal-shade" };
    readonly Label notification = new(classes: "toast") { Picking = false };
    UiPanel panel = null!;

    /// Runs once after the first scene has been loaded.
    public static void Bootstrap() => Ensure();

    /// The shell, made when it is first needed; none where nobody could see it.
    public static PelmoraUI? Ensure()
    {
        var app = App.Current;
        if (app.State<Shell>().Instance is { } there) return there;
        if (app.Quitting || app.Batch && !app.HasGraphics || !string.IsNullOrEmpty(UICompatibilityProbe.Argument())) return null;
        return app.Scenes.Lasting.Create("HOBRIN Retained UI").Add<PelmoraUI>();
    }

    protected override void OnWake()
    {
        App.State<Shell>().Instance = this;
        panel = SceneObject.Add<UiPanel>(panel => panel.Order = 100);
        panel.StyleSheet = App.Resources.Load<StyleSheet>("UI/Pelmora")
            ?? throw new FileNotFoundException("The style sheet UI/Pelmora is missing. Build the program again.");
        panel.Font = App.Resources.Load<Font>("UI/Fonts/NotoSans-Regular");

        var root = panel.Root;
        (root.Name, root.Focusable, root.TabIndex) = ("pelmora-root", true, -1);
        foreach (var layer in (Element[])[world, hud, screens, modal, notification]) root.Add(layer);
        Show(notification, false);
        root.On<KeyDownEvent>(OnKey, EventPhase.Down);
        ApplyPreferences();
    }

    protected override void OnDestroy()
    {
        if (instance == this) App.State<Shell>().Instance = null;
    }

    static Element Layer(string name) => new("layer") { Name = name, Picking = false };
}
