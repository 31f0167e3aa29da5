using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// The interface that lies over every scene of a client: four layers for what is built in code, a toast, one modal, and
/// the rules of who has the keyboard. Where nobody looks there is none, and everything here can be called all the same.
public sealed partial class PelmoraUI : Component
{
    /// What belongs to the program and not to a scene. Listeners stay when there is no shell yet.
    sealed class Shared
    {
        public PelmoraUI? Instance;
        public event Action? SettingsChanged, EscapeRequested;
        public void TellSettings() => SettingsChanged?.Invoke();
        public void TellEscape() => EscapeRequested?.Invoke();
    }

    readonly Element shade = new("modal-shade") { Name = "modal-shade" };
    Element world = null!, hud = null!, screens = null!, modal = null!;
    UiPanel document = null!;
    (int Width, int Height, bool Full) scaledFor;

    static Shared Mine => App.Current.State<Shared>();

    /// None where the game runs without one. Unlike `Ensure` this never makes it.
    static PelmoraUI? instance => Mine.Instance;

    /// A setting was changed in the settings modal.
    public static event Action SettingsChanged { add => Mine.SettingsChanged += value; remove => Mine.SettingsChanged -= value; }

    /// Escape was pressed, and the shell itself had nothing to close.
    public static event Action EscapeRequested { add => Mine.EscapeRequested += value; remove => Mine.EscapeRequested -= value; }

    public static Element? WorldLayer => Ensure()?.world;
    public static Element? HudLayer => Ensure()?.hud;
    public static Element? ScreenLayer => Ensure()?.screens;

    /// Tells a program of the shell: it appears once the first scene is there.
    public static void Bootstrap(App app)
    {
        app.Resources.Register("UI/PelmoraPanelSettings", () => new PanelSettings());
        app.AfterFirstScene += () => Ensure();
    }

    /// The shell, made on first use; none in a program that draws nothing or only checks whether it can.
    public static PelmoraUI? Ensure()
    {
        if (instance is { } shell) return shell;
        var app = App.Current;
        if (app.Batch && !app.HasGraphics || UICompatibilityProbe.Argument() is not null) return null;
        return app.Scenes.Lasting.Create("HOBRIN Retained UI").Add<PelmoraUI>();
    }

    protected override void OnWake()
    {
        Mine.Instance = this;
        // Its letters are the App's usual ones; asking for a font by name here would hold up the first frame.
        document = SceneObject.Add<UiPanel>();
        document.Order = 100;
        document.StyleSheet = App.Resources.Load<StyleSheet>("UI/Pelmora");
        if (document.StyleSheet is null) App.Log.Error("The style sheet UI/Pelmora is missing. Build the program again.");

        var root = document.Root;
        (root.Name, root.Focusable, root.TabIndex) = ("pelmora-root", true, -1);
        world = Layer("world-layer");
        hud = Layer("hud-layer");
        screens = Layer("screen-layer");
        modal = Layer("modal-layer");
        notification = Text("", "toast", root);
        notification.Picking = false;
        Show(notification, false);
        root.On<KeyDownEvent>(HearKey, EventPhase.Down);
        foreach (var layer in (Element[])[hud, screens])
        {
            layer.On<ClickEvent>(GiveBackKeys);
            layer.On<PointerDownEvent>(GiveBackKeys);
        }
        ApplyPreferences();

        Element Layer(string name)
        {
            var layer = Element("layer", root);
            (layer.Name, layer.Picking) = (name, false);
            return layer;
        }
    }

    protected override void OnUpdate()
    {
        var window = (App.Window.Width, App.Window.Height, App.Window.FullScreen);
        if (scaledFor == window) return;
        scaledFor = window;
        ApplyScale();
        showWindow?.Invoke();
    }

    protected override void OnDestroy()
    {
        Stored.Save();
        if (instance == this) Mine.Instance = null;
    }
}
