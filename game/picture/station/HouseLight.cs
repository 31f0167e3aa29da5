using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Gives the materials of a house the pictures of the mood. Both at once are only drawn while it changes.
/// Where a pixel of them is just one of the screen, nothing is smoothed: that is sharper and takes half the time.
public sealed class HouseLight : Component
{
    readonly List<(Material Material, Texture Calm, Texture Alarm)> lit = [];
    float shown = float.NaN;

    public float PixelsPerUnit { get; set; }

    /// Below the panes, if this house has one of its own: it keeps to the same pixels.
    public Material? Sky { get; set; }

    public void Add(Material material, Texture calm, Texture alarm)
    {
        lit.Add((material, calm, alarm));
        material.Values.Set("_Light", calm);
        material.Values.Set("_Alarm", alarm);
    }

    /// Where there is an atmosphere, an emergency can come; what it needs is there before.
    protected override void OnStart()
    {
        if (App.Graphics.Globals.Get(StationAtmosphere2D.Active).X == 0) return;
        foreach (var (_, _, alarm) in lit) App.Graphics.Expect(alarm);
    }

    protected override void OnLateUpdate()
    {
        var sharp = Camera.Main is { Orthographic: true } eye && Math.Abs(eye.PixelHeight / (2 * eye.Size * PixelsPerUnit) - 1) < 1e-5f;
        foreach (var (material, _, _) in lit) material.SetKeyword("STATION_SHARP", sharp);
        Sky?.SetKeyword("STATION_SHARP", sharp);

        var emergency = App.Graphics.Globals.Get(StationAtmosphere2D.Emergency).X;
        if (shown == emergency) return;
        shown = emergency;
        foreach (var (material, calm, alarm) in lit)
        {
            material.Values.Set("_Light", emergency < 1 ? calm : alarm);
            material.SetKeyword("STATION_CHANGES", emergency is > 0 and < 1);
        }
    }
}
