/*
 * Turns rows of letters into sprites once, when constructed, and hands them out as read-only
 * fields. Each picture goes through CutInk, which paints a texture pixel by pixel; the seal, boot
 * and paw pictures go through Shining, which also passes that texture to LetShine. The constructor
 * must store both parameters before the first picture, because the helpers read them. Nothing is
 * redrawn later, so users such as ItemUse all show the same sprite.
 */
namespace Pelmora.Village;

/// The small pictures that items leave on the ground and over people. Each has a texture of its own, since a texture
/// decides how its figures shine.
public sealed class ItemInks
{
    readonly VillageFigures figures;
    readonly int pixelsPerUnit;

    public ItemInks(VillageFigures figures, int pixelsPerUnit)
    {
        (this.figures, this.pixelsPerUnit) = (figures, pixelsPerUnit);
        waxSeal = Shining("Латунная скоба", "....s....", "...sws...", "..sw.ws..", ".sw...ws.", "sw.....ws", ".sw...ws.", "..sw.ws..", "...sws...", "....s....");
        bootPrint = Shining("След сапога", ".tt.", "tllt", "tltt", ".tt.", "....", ".tt.", ".lt.");
        // Same 4 by 7 grid as the whole print, with its last two rows unchanged, so the heel alone
        // lies where the heel of the full print would.
        bootHeel = Shining("Пятка", "....", "....", "....", "....", "....", ".tt.", ".lt.");
        pawPad = Shining("Подушечка лапы", ".....", ".....", ".....", ".....", ".tlt.", ".tlt.", "..t..");
        pawPrint = Shining("Волчий след", ".t.t.", "lt.lt", ".....", "tlt.t", ".tllt", ".tlt.", "..t..");
        trapSet = CutInk("Петля расставлена",
            ".......ddddd.....", ".....ddwwwwsdd...", "...ddss.....wsd..", "..ds.........ds..", ".ds..........sd..", "..dw........sd...",
            "...dww....dsd....", ".....swwwwsd.....", "....sdsddsd......", "..wss.....ssw....", ".swd.......d.sd..", "..d.........ddd..");
        trapClosing = CutInk("Петля затягивается",
            "....s.......s....", "....ds.....ss....", ".....wd...sd.....", "....ddwwwwwsd....", "....ds....ss.....",
            "....sws..wds.....", ".....wswssd......", ".....dwwsd.......", "...sssd.dssw.....", "..dsd.....ssd....");
        trapShut = CutInk("Петля стянулась",
            "..s...........s..", "..ds.........sd..", "...wds.....sdw...", "....dswd.wssd....", ".....sdwwwds.....",
            "......sddds......", ".....swd.dws.....", "...wsd.....dsw...", "..sdd.......dds..");
        chalkDust = CutInk("Мучная россыпь",
            ".......n..n...p......", "....p.n.nn.n.nn..n...", "..n..nn.np.nn.nn.....", ".n.nn.nn.nnn.np.nn..p", "..nn.pnn.nnnn.nnn.n..",
            "p..nn.nnnn.pnnn.nn...", "...n.np.nnn.nnn.n..n.", ".p..nn.nn.nn.pn...p..", ".....n..n.nn..n.n....", "........p...n........");
        flightBolt = CutInk("Тупой болт в полёте", ".w.........", ".sw......ds", "..wssssswwl", ".sd......ds", ".s.........");
    }

    public readonly Sprite waxSeal, bootPrint, bootHeel, pawPrint, pawPad, trapSet, trapClosing, trapShut, chalkDust, flightBolt;

    /// Prints and the seal over a target glow: both are looked for at night.
    Sprite Shining(string title, params ReadOnlySpan<string> rows)
    {
        var ink = CutInk(title, rows);
        figures.LetShine(ink.Texture);
        return ink;
    }

    /// A letter is a pixel; the first row is the top one.
    Sprite CutInk(string title, params ReadOnlySpan<string> rows)
    {
        var width = 0;
        foreach (var row in rows) width = Math.Max(width, row.Length);
        // Four bytes a pixel. The array starts as zeros, so a row shorter than the widest ends in
        // transparent pixels.
        var pixels = new byte[width * rows.Length * 4];
        for (var y = 0; y < rows.Length; y++)
            for (var x = 0; x < rows[y].Length; x++)
            {
                // A dot falls to the default and is transparent, and so does any letter not
                // listed: a mistyped one leaves a hole without an error.
                ReadOnlySpan<byte> ink = rows[y][x] switch
                {
                    'd' => [50, 40, 45, 255],
                    'l' => [224, 240, 185, 255],
                    'n' => [252, 245, 224, 255],
                    'p' => [239, 222, 188, 255],
                    's' => [113, 85, 66, 255],
                    't' => [133, 176, 142, 255],
                    'w' => [211, 175, 113, 255],
                    _ => [0, 0, 0, 0],
                };
                // Rows are stored bottom first, hence the flip. In the 9 by 9 seal the letter at
                // row 0, x 4 goes to byte ((9 - 1 - 0) * 9 + 4) * 4 = 304 of 324.
                ink.CopyTo(pixels.AsSpan(((rows.Length - 1 - y) * width + x) * 4));
            }
        var texture = Texture.FromPixels(width, rows.Length, pixels);
        figures.KeepColour(texture);
        return new(texture, pixelsPerUnit, title);
    }
}
