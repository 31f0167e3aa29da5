namespace Pelmora.Village;

/// Spares a handheld work and sees to it that something is seen: a large picture is drawn at half its size, and a world that
/// stays blank is drawn in simpler ways.
public sealed class PhoneWorld
{
    const int LeastHeight = 720, SampleHeight = 32, ToleratedBlanks = 2;

    readonly QuarnVillage village;
    readonly Material? mobileDisplayInk;
    RenderTexture? mobileWorld;
    bool mobileResolutionEnabled;
    int mobileOutputWidth, mobileOutputHeight;

    public PhoneWorld(QuarnVillage village)
    {
        this.village = village;
        if (Load("MobileVillageDisplay") is { } display) mobileDisplayInk = new(display);
        if (App.Arguments.Has("-quarn-native-world"))
        {
            App.Log.Message("Quarn mobile world uses panel resolution.");
            return;
        }
        mobileResolutionEnabled = true;
        UpdateMobileResolution();
    }

    App App => village.App;

    /// In every frame: the target follows the screen's size.
    public void UpdateMobileResolution()
    {
        var (width, height) = (App.Window.Width, App.Window.Height);
        if (!mobileResolutionEnabled || (width, height) == (mobileOutputWidth, mobileOutputHeight)) return;
        (mobileOutputWidth, mobileOutputHeight) = (width, height);
        ReleaseMobileResolution();
        var camera = village.villageCamera;
        if (width < height || height < LeastHeight || camera.Target is not null || mobileDisplayInk is not { Supported: true }) return;
        var target = new RenderTexture((width + 1) / 2, (height + 1) / 2) { Name = "Quarn mobile world" };
        // A device says only when it draws that it cannot.
        try { App.Graphics.FullScreenPass(mobileDisplayInk, target); }
        catch (InvalidOperationException)
        {
            target.Dispose();
            return;
        }
        mobileDisplayInk.Texture = camera.Target = mobileWorld = target;
        camera.Aspect = (float)width / height;
        camera.Rendered += DrawMobileWorld;
        App.Log.Message($"Quarn mobile world {target.Width}x{target.Height} (RGBA8) on {width}x{height}.");
    }

    public void ReleaseMobileResolution()
    {
        if (mobileWorld is null) return;
        var camera = village.villageCamera;
        camera.Rendered -= DrawMobileWorld;
        if (camera.Target == mobileWorld)
        {
            camera.Target = null;
            camera.ResetAspect();
        }
        mobileWorld.Dispose();
        mobileWorld = null;
    }

    /// Runs until the world was seen once, or until nothing simpler is left. `read` gives a part of the finished picture.
    public IEnumerator<IWait> CheckMobileWorldRendering(Func<Rect, Picture> read)
    {
        var window = App.Window;
        var width = Math.Clamp(window.Width / 8, 64, 256);
        for (var emptyFrames = 0; emptyFrames < ToleratedBlanks;)
        {
            yield return Wait.Frame;
            if (!WorldShows || window.Width < width || window.Height < SampleHeight) continue;
            var veiled = village.Sky.VeilLifted;
            village.Sky.VeilLifted = true;
            try
            {
                yield return Wait.EndOfFrame;
                if (!WorldShows) continue;
                if (HasMobileWorldPixels(read(new((window.Width - width) / 2, (window.Height - SampleHeight) / 2, width, SampleHeight)))) yield break;
            }
            finally { village.Sky.VeilLifted = veiled; }
            if (++emptyFrames < ToleratedBlanks || mobileWorld is null) continue;
            mobileResolutionEnabled = false;
            ReleaseMobileResolution();
            App.Log.Warning("Quarn scaled world was blank. Retrying at panel resolution.");
            emptyFrames = 0;
        }
        ActivateMobileBackup();
    }

    /// One plain colour is no world, and a few stray pixels make none.
    public static bool HasMobileWorldPixels(Picture sample)
    {
        const int least = 12, apart = 13;
        var (pixels, others) = (sample.Pixels, 0);
        for (var i = 4; i < pixels.Length; i += 4)
            if (Math.Abs(pixels[i] - pixels[0]) + Math.Abs(pixels[i + 1] - pixels[1]) + Math.Abs(pixels[i + 2] - pixels[2]) >= apart && ++others == least) return true;
        return false;
    }

    /// Menus hide the world, and whoever looks at another window sees none.
    bool WorldShows => App.Focused && village.Touch?.TouchMode == TouchLayouts.World;

    void DrawMobileWorld(Camera camera) => App.Graphics.FullScreenPass(mobileDisplayInk!);

    void ActivateMobileBackup()
    {
        var device = $"{App.Graphics.DeviceName} ({App.Graphics.DeviceKind})";
        if (Load("MobileVillageInk") is not { Supported: true } mobileBackupShader)
        {
            App.Log.Error($"Quarn world was blank on {device}. The backup shader is unavailable.");
            return;
        }
        village.Figures.UseShader(mobileBackupShader);
        village.FlatView.UseMobileBackupForEdges(mobileBackupShader);
        App.Log.Warning($"Quarn world was blank on {device}. Switched to native sprite cels.");
    }

    Shader? Load(string name) => App.Resources.Load<Shader>("QuarnFlat/" + name);
}
