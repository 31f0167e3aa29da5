using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Village;

namespace Hobrin.Presentation;

/// The village in its scene. It builds the village, keeps the order of its frame and holds its parts; the rules are theirs.
public sealed partial class QuarnVillage : Component
{
    /// Where the village's files come from, and the camera that looks at it. The scene sets both.
    public Func<Resources, VillageAssets> Assets = VillageAssets.Load;
    public Camera villageCamera = null!;

    /// The village stands. Before, and after a failed building, there is no frame.
    public bool Built { get; private set; }

    /// Why it could not be built; stays on the screen.
    string? failure;

    /// This process runs the village for others: rules and world, and nothing to see.
    public bool netHeadlessWorld { get; private set; }

    public VillageClock Clock { get; } = new();
    public VillageDice Dice { get; } = new();
    public IVillageOnline Online { get; set; } = new Offline();

    /// None in the plain view.
    public QuarnFlatVillage FlatView { get; private set; } = null!;

    /// One traveller's journey: no watch, no council, four bearings.
    public bool PlainView { get; private set; }

    /// Where the traveller begins.
    public Vector2 StartAt { get; private set; }
    public VillageLibrary Library { get; private set; } = null!;
    public VillageGround Ground { get; private set; } = null!;
    public VillageView View { get; private set; } = null!;
    public VillageFigures Figures { get; private set; } = null!;
    public VillageScenery Scenery { get; private set; } = null!;
    public VillageFires Fires { get; private set; } = null!;
    public VillageSky Sky { get; private set; } = null!;

    public VillageCast Cast { get; private set; } = null!;
    public TravellerSteps Steps { get; private set; } = null!;
    public Wishes Wishes { get; private set; } = null!;
    public ResidentLife Life { get; private set; } = null!;
    public Conditions Conditions { get; private set; } = null!;

    public VillageWatch Watch { get; private set; } = null!;
    public WitnessMemory Witnesses { get; private set; } = null!;
    public MessageLine Messages { get; private set; } = null!;
    public RuneAltars Altars { get; private set; } = null!;
    public Hunter Hunter { get; private set; } = null!;
    public NightPatrols Patrols { get; private set; } = null!;
    public WatchInk WatchInk { get; private set; } = null!;

    public Satchels Satchels { get; private set; } = null!;
    public ItemInks ItemInks { get; private set; } = null!;
    public ItemUse Items { get; private set; } = null!;
    public GroundEffects Effects { get; private set; } = null!;

    public Council Council { get; private set; } = null!;
    public CouncilClearing Clearing { get; private set; } = null!;
    public Benches Benches { get; private set; } = null!;
    public Belfry Belfry { get; private set; } = null!;
    public VillageJobs Jobs { get; private set; } = null!;
    public VillageMarket Market { get; private set; } = null!;
    public BatFlights Bats { get; private set; } = null!;
    public Wildlife Wildlife { get; private set; } = null!;

    public VillageHud Hud { get; private set; } = null!;
    public JourneyScreen? Journey { get; private set; }

    /// Only on handhelds.
    public TouchLayouts? Touch { get; private set; }
    public TouchDrawing? TouchDrawing { get; private set; }
    public PhoneWorld? Phone { get; private set; }

    protected override void OnStart()
    {
        try
        {
            CreateVillage();
            if (App.Handheld && !netHeadlessWorld && !PlainView)
            {
                Touch = new(this);
                TouchDrawing = new(Touch, Hud.Kit);
                Phone = new(this);
                if (App.HasGraphics) StartRoutine(Phone.CheckMobileWorldRendering(App.Graphics.ReadScreen));
            }
            Built = true;
        }
        catch (Exception error)
        {
            failure = error.Message;
            App.Log.Exception(error);
            SceneObject.Child("Village drawings")?.Destroy();
            if (netHeadlessWorld) App.Quit(4);
            return;
        }
        Online.EnsureFor(Scene);
    }

    protected override void OnDisable()
    {
        if (!Built) return;
        Council.CloseCouncilDraft();
        Online.CloseMenu();
    }

    /// Whoever looks at another window drags and writes nothing here.
    protected override void OnFocus(bool has)
    {
        if (!Built || has) return;
        Touch?.Input.Clear();
        Hud.ForgetHudPress();
        // The phone's own keyboard takes the focus, too.
        if (!Hud.Writing.Opened) Council.CloseCouncilDraft();
    }

    protected override void OnDestroy()
    {
        if (Touch is not null)
        {
            Touch.Input.Clear();
            Hud.Kit.MobileTouchActive = false;
            Phone?.ReleaseMobileResolution();
        }
        Online.NetForget();
        if (Built) WatchInk.ReleaseWatchGraphics();
    }
}
