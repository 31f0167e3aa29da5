namespace Pelmora.Village;

public enum NightWeather { Rain, Fog, Blizzard, Thunderstorm }

/// The colours of the day, the weather of the night, and what glows in it.
public sealed class VillageSky
{
    const double FlashSeconds = 0.85;

    readonly VillageClock clock;
    readonly VillageDice dice;
    readonly VillageView view;
    readonly ShaderValues globals;
    readonly Vector4[] wildLights = new Vector4[16];
    readonly Material? skyMaterial;
    readonly ViewPicture? airPicture;
    readonly SpriteRenderer? weatherVeil;
    readonly SoundSource? thunder;
    readonly float airSeed;
    int wildCount;
    double nextStrike;

    /// Without assets there is a night with weather, but nobody sees or hears it.
    public VillageSky(VillageClock clock, VillageDice dice, VillageView view, VillageFigures figures, Layout map, VillageAssets? assets)
    {
        (this.clock, this.dice, this.view) = (clock, dice, view);
        var scene = figures.renderedVillage.Scene;
        globals = scene.App.Graphics.Globals;
        if (assets is null) return;
        airSeed = 800 * dice.weather.NextSingle();
        airPicture = new(view, assets.weatherShader, "_QuarnAirPicture");
        skyMaterial = airPicture.Material;
        skyMaterial.Values.Set("_OrbitWeather", 1);
        skyMaterial.Values.Set("_Lamplight", assets.lanternLight.Texture);
        skyMaterial.SetKeyword("QUARN_FLAT_WEATHER", true);
        var air = scene.Create("Night air", figures.renderedVillage);
        air.LocalPosition = view.World(new Vector2(map.width, map.height) / 2);
        // At a slant the picture reaches over the map's corners.
        air.LocalScale = new(2, 2, 1);
        weatherVeil = air.Add<SpriteRenderer>(veil =>
        {
            veil.Sprite = assets.ground;
            veil.Order = Layers.Air;
            veil.Material = new(assets.airShader);
            veil.Material.Values.Set("_PixelsPerUnit", map.pixelsPerUnit);
        });
        ExpectWeather(scene.App, assets);
        thunder = air.Add<SoundSource>(source =>
        {
            source.Clip = assets.thunderClip;
            source.Volume = 0.42f;
        });
    }

    /// Nobody shall wait for a shader when the first night falls, nor when he chooses the next weather while the last one still fades.
    void ExpectWeather(App app, VillageAssets assets)
    {
        var kept = app.State<CarryOver>();
        if (kept.expectsWeather) return;
        kept.expectsWeather = true;
        app.Graphics.Expect(weatherVeil!.Material!);
        foreach (var weights in (Vector4[])[Vector4.UnitX, Vector4.UnitY, Vector4.UnitZ, Vector4.UnitW, new(1, 1, 0, 0), new(0, 0, 1, 1)])
        {
            var sky = new Material(assets.weatherShader);
            ComputeOnly(weights, sky);
            app.Graphics.Expect(sky);
        }
    }

    public NightWeather nightWeather;
    public bool nightSelected;

    /// Strength of rain, fog, blizzard and thunderstorm.
    public Vector4 weatherWeights;
    public double strikeAt = -1000;
    public float strikeSeed;
    public Vector2 strikeGround;

    /// The weather is there, but not seen.
    public bool VeilLifted
    {
        get;
        set
        {
            field = value;
            ShowVeil();
        }
    }

    /// 1 at night, 0 by day.
    public float Darkness => 1 - VillageView.Ramp(0, 0.48f, 0.25f - SunHeight);

    float SunHeight => (float)Math.Cos(2 * Math.PI * clock.timeOfDay);

    /// Publishes the colour of the sky and where the watched traveller stands.
    public void UpdateDaylight(double time, Vector2 viewer)
    {
        var sun = SunHeight;
        var dawn = VillageView.Ramp(0, 0.445f, 0.49f - sun);
        var day = VillageView.Ramp(0, 0.51f, -0.04f - sun);
        var morning = clock.timeOfDay < 0.5;
        var low = new Vector3(morning ? 0.81f : 0.89f, morning ? 0.56f : 0.55f, morning ? 0.42f : 0.26f) * dawn + new Vector3(0.23f, 0.32f, 0.56f);
        globals.Set("_QuarnSky", new Vector4(Vector3.Lerp(low, new(1.7f, 1.57f, 1.41f), day), Darkness));
        globals.Set("_QuarnViewer", new Vector4(viewer, (float)time, 0));
    }

    /// Chooses tonight's weather, lets it come and go, and lets lightning strike. A guest is told all that: `mayRoll` is false.
    public void UpdateNightSky(double dt, double time, bool preview, bool mayRoll, Vector2 feet)
    {
        var night = clock.NightSky;
        if (night && mayRoll && (preview || !nightSelected))
        {
            nightWeather = nightSelected ? (NightWeather)(((int)nightWeather + 1) % 4) : RolledWeather(dice.weather.Next(100));
            strikeAt = -1000;
            nextStrike = time + 2.5 + 2.5 * dice.weather.NextDouble();
        }
        if (!night || preview) thunder?.Stop();
        nightSelected = night;
        weatherWeights = night ? Nearer(weatherWeights, TonightsWeights(), (float)(0.75 * dt)) : Vector4.Zero;
        if (night && mayRoll && nightWeather == NightWeather.Thunderstorm && weatherWeights.W > 0.45f && time >= nextStrike) Strike(time, feet);
        var since = time - strikeAt;
        var flash = since is >= 0 and < FlashSeconds ? (float)(Math.Exp(-6 * since) * Math.Min(48 * since, 1)) * weatherWeights.W : 0;
        globals.Set("_QuarnAir", weatherWeights);
        globals.Set("_QuarnStrike", new Vector4(strikeGround, flash, strikeSeed));
        if (skyMaterial is null) return;
        ShowVeil();
        skyMaterial.Values.Set("_DriftClock", (float)(airSeed + time));
        ComputeOnly(weatherWeights, skyMaterial);
    }

    static void ComputeOnly(Vector4 weights, Material sky)
    {
        sky.SetKeyword("QUARN_WET", weights.X + weights.W > 0);
        sky.SetKeyword("QUARN_MIST", weights.Y + weights.Z > 0);
        sky.SetKeyword("QUARN_SNOW", weights.Z > 0);
        sky.SetKeyword("QUARN_STORM", weights.W > 0);
    }

    void ShowVeil()
    {
        if (weatherVeil is not { Exists: true }) return;
        weatherVeil.Enabled = airPicture!.Wanted = !VeilLifted && weatherWeights.LengthSquared() > 1e-5f;
    }

    /// The glows of this frame are added anew, charged altars before fireflies.
    public void BeginWildLights() => wildCount = 0;

    /// `strength` below 0 is a firefly's.
    public void AddWildLight(Vector2 at, float radius, float strength)
    {
        if (wildCount < wildLights.Length) wildLights[wildCount++] = new(at, radius, strength);
    }

    public void UpdateWildLights()
    {
        globals.Set("_QuarnWildLights", wildLights);
        globals.Set("_QuarnWildCount", wildCount);
    }

    public static NightWeather RolledWeather(int roll) => roll switch
    {
        < 32 => NightWeather.Rain,
        <= 60 => NightWeather.Fog,
        <= 82 => NightWeather.Blizzard,
        _ => NightWeather.Thunderstorm,
    };

    Vector4 TonightsWeights()
    {
        var fade = 1 - VillageView.Ramp(0, 0.49f, 0.38f - SunHeight);
        var weights = Vector4.Zero;
        weights[(int)nightWeather] = fade;
        return weights;
    }

    /// The bolt falls somewhere on the screen, and its thunder comes from there.
    void Strike(double time, Vector2 feet)
    {
        var side = dice.weather.Next(2) == 1 ? 1 : -1;
        var (dx, dy) = (side * (30 + 60 * dice.weather.NextSingle()), -26 + 66 * dice.weather.NextSingle());
        var seen = view.ToScreen(feet - view.cameraFocus);
        var half = view.ViewHalf;
        var x = Math.Clamp(dx + seen.X, -0.88f * half.X, 0.88f * half.X);
        var y = Math.Clamp(dy + seen.Y, -0.78f * half.Y, 0.85f * half.Y);
        strikeGround = view.cameraFocus + view.FromScreen(new(x, y));
        strikeAt = time;
        strikeSeed = 1 + 399 * dice.weather.NextSingle();
        if (thunder?.Clip is not null)
        {
            thunder.Pitch = 0.91f + 0.15f * dice.weather.NextSingle();
            thunder.Pan = 0.55f * x / half.X;
            thunder.Play(0.17 + 0.006 * Vector2.Distance(feet, strikeGround));
        }
        nextStrike = time + 9 + 10 * dice.weather.NextDouble();
    }

    /// A guest is told of a bolt; what is long past is silent.
    public void HearStrike(double at, double age, Vector2 feet)
    {
        strikeAt = at;
        if (age is >= 0 and < 0.9 && thunder?.Clip is not null) thunder.Play(0.17 + 0.006 * Vector2.Distance(feet, strikeGround));
    }

    static Vector4 Nearer(Vector4 value, Vector4 target, float most)
    {
        var way = target - value;
        return way.Length() <= most ? target : value + Vector4.Normalize(way) * most;
    }
}
