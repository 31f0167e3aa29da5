using Hobrin.Presentation;
using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Plays on a handheld as somebody would who sees its screen: by fingers that touch what the HUD shows.
sealed class Fingers(TinyVillage tiny)
{
    const int Thumb = 1, Pointer = 7;

    readonly List<Vector2> route = [];

    /// A watch begins in a village built anew.
    public QuarnVillage Village => tiny.App.Scenes.First<QuarnVillage>()!;
    public QuarnTouchInput Input => Village.Touch!.Input;
    public Touchscreen Screen => tiny.App.Input.Touchscreen!;
    public Vector2 Hud => new Vector2(Input.Surface.Width, Input.Surface.Height) / Input.Scale;

    /// HUD units from the top left, as pixels of the screen.
    public Vector2 Place(Vector2 hud) => new(Input.Surface.X + hud.X * Input.Scale, Input.Surface.EndY - hud.Y * Input.Scale);

    public QuarnTouchInput.Button? Find(Predicate<QuarnTouchInput.Button> wanted)
    {
        for (var i = 0; i < Input.ButtonCount; i++)
            if (wanted(Input.GetButton(i))) return Input.GetButton(i);
        return null;
    }

    public void Tap(Vector2 hud)
    {
        var at = Place(hud);
        Screen.Press(Pointer, at);
        tiny.Tick(2);
        Screen.Release(Pointer, at);
        tiny.Tick(3);
    }

    /// Leafs through the pages until the button is there.
    public void Tap(Key key)
    {
        for (var page = 0; page < 6; page++)
        {
            if (Find(button => button.key == key) is { } button)
            {
                Tap(button.area.Center);
                return;
            }
            if (Find(static button => button.glyph == "more") is { } more) Tap(more.area.Center);
        }
        Assert.Fail($"No button stands for {key}.");
    }

    /// A finger for each button that is held.
    public void Hold(Key key, bool down)
    {
        if (!down) Screen.Release(100 + (int)key, default);
        else if (!Input.Down(key) && Find(button => button.key == key) is { } button) Screen.Press(100 + (int)key, Place(button.area.Center));
    }

    /// The thumb pulls the stick until the traveller is there.
    public void WalkTo(Vector2 target)
    {
        var (village, ring) = (Village, Input.StickOrigin);
        new TrailSearch(village.Ground).Find(village.Ground.Node(village.Cast.Acting.feet), target, 3, int.MaxValue, village.Ground.Blocked, route);
        Screen.Press(Thumb, Place(ring));
        tiny.Tick(2);
        foreach (var point in route.Append(target))
            for (var frames = 0; frames < 150; frames++)
            {
                var way = village.View.ToScreen(point - village.Cast.Acting.feet);
                if (way.Length() < 4) break;
                Screen.Move(Thumb, Place(ring + Vector2.Normalize(way) * QuarnTouchInput.Travel));
                tiny.Tick();
            }
        Screen.Release(Thumb, Place(ring));
        tiny.Tick(2);
    }
}
