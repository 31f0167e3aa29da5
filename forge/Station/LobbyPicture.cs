using SkiaSharp;

namespace Pelmora.Forge.Station;

/// The wide picture on top of the lobby.
sealed class LobbyPicture : Product
{
    public override void Make(Output output)
    {
        using var surface = SKSurface.Create(new SKImageInfo(2236, 440));
        Observatory.Strip(surface.Canvas, 2236, 440);
        output.Picture("UI/Observatory.png", surface);
    }
}
