namespace Pelmora.Forge.Village;

/// The whole village from above, on which everything stands.
sealed class GroundPicture : Product
{
    public override IEnumerable<string> Inputs => ["assets/village/map.txt", "assets/village/ground.txt"];

    public override void Make(Output output)
    {
        var map = new Map();
        var picture = new Raster(map.Width, map.Height);
        picture.Draw(new Ground(map).Paint(0, 0, map.Width, map.Height), 0, 0);
        using var bitmap = picture.ToBitmap();
        output.Picture("QuarnFlat/Village/ground.png", bitmap);
    }
}
