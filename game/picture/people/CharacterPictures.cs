using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// The drawings of a character for each state: standing and walking, in the six directions that are not mirrored.
static class CharacterPictures
{
    const int Breaths = 2, Steps = 10;

    /// At full speed; with this pace the drawn feet stand still on the floor.
    const float StepsPerSecond = 25;
    const float BreathsPerSecond = 1 / 1.2f;

    sealed class Known
    {
        public SpriteSheet? Crew;
        public SpriteFrames? Frames;
    }

    public static SpriteFrames Frames(App app) => app.State<Known>().Frames ??= Make(Crew(app));

    /// Somebody who lies on the floor.
    public static Sprite Fallen(App app) => Crew(app)["Fold2"];

    static SpriteSheet Crew(App app) => app.State<Known>().Crew ??= new(app.Resources, "Art/Crew");

    static SpriteFrames Make(SpriteSheet crew)
    {
        var frames = new SpriteFrames();
        foreach (var direction in (FacingDirection[])[FacingDirection.Down, FacingDirection.DownRight, FacingDirection.Right, FacingDirection.UpRight, FacingDirection.Up, FacingDirection.Left])
        {
            frames[$"Base Layer.Idle_{direction}"] = new([.. Enumerable.Range(0, Breaths).Select(breath => crew[$"Idle_{direction}{breath}"])], BreathsPerSecond);
            frames[$"Base Layer.Walk_{direction}"] = new([.. Enumerable.Range(0, Steps).Select(step => crew[$"Walk_{direction}{step}"])], StepsPerSecond);
        }
        return frames;
    }
}
