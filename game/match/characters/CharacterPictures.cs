/*
 * Draws one figure into a pixel buffer and offers it as the frames for standing and walking in
 * each direction. Frames keeps the result in the state of the app, so Make runs only while that
 * state has none, and later callers share the same SpriteFrames.
 */
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Match;

/// The drawings of a character for each state: standing and walking, in the six directions that are not mirrored.
static class CharacterPictures
{
    const int Width = 48, Height = 90;
    const float PixelsPerUnit = 95;

    sealed class Known { public SpriteFrames? Frames; }

    public static SpriteFrames Frames(App app) => app.State<Known>().Frames ??= Make();

    static SpriteFrames Make()
    {
        var pixels = new byte[Width * Height * 4];
        for (var y = 0; y < Height; y++)
            for (var x = 0; x < Width; x++)
            {
                var (across, up) = ((x + 0.5f) / Width * 2 - 1, (y + 0.5f) / Height);
                // The allowed half width falls from 1 at up 0 to 0.58 at up 0.7, then starts again
                // near 1 and rounds off to nothing at the top. Skipped pixels stay zero and so
                // transparent.
                if (Math.Abs(across) > (up > 0.7f ? MathF.Sqrt(1 - MathF.Pow((up - 0.7f) / 0.3f, 2)) : 1 - up * 0.6f)) continue;
                Color32 cloth = up > 0.7f ? new(0xE1, 0xBB, 0x7C) : up is > 0.4f and < 0.5f ? new(0x2B, 0x4F, 0x4B) : new(0xDD, 0xD2, 0xBC);
                (pixels[(y * Width + x) * 4], pixels[(y * Width + x) * 4 + 1], pixels[(y * Width + x) * 4 + 2], pixels[(y * Width + x) * 4 + 3]) =
                    (cloth.Red, cloth.Green, cloth.Blue, 255);
            }
        var texture = Texture.FromPixels(Width, Height, pixels);
        var sprite = new Sprite(texture, new(0, 0, Width, Height), new(0.5f, 0), PixelsPerUnit);
        var frames = new SpriteFrames();
        foreach (var direction in Enum.GetNames<FacingDirection>())
            foreach (var motion in (string[])["Idle_", "Walk_"]) frames[$"Base Layer.{motion}{direction}"] = new([sprite], 1);
        return frames;
    }
}
