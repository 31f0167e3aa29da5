namespace Pelmora.Forge.Station;

/// What stands on the floor of the station.
sealed class Things : Product
{
    public override void Make(Output output)
    {
        var sheet = new Sheet(1024);
        foreach (var piece in Enum.GetValues<Piece>()) sheet.Add(piece.ToString(), Casts.Of(piece));
        sheet.Write(output, "Art/Things");
    }
}
