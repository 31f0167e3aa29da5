namespace Pelmora.Forge.Village;

/// Every colour of the drawings; the table below says which letter and which family.
enum Ink : byte
{
    None, Shade,
    Night, Plum, Bark, Timber, Log, Honey, Straw, Wheat, Paper, Snow,
    Dust, Sand,
    Pine, Fir, Leaf, Moss, Grass, Meadow, Sun,
    Deep, River, Shoal, Jade,
    Wine, Rowan, Clay, Coral,
    Slate, Stone, Ash,
    Tan, Skin,
    Indigo, Flax, Haze,
    Ember, Flame, Pane,
}

static class Inks
{
    /// Ink, its letter in the tables, its colour, and the next darker ink of its family.
    static readonly (Ink Ink, char Letter, uint Colour, Ink Darker)[] Table =
    [
        (Ink.None, '.', 0x00000000, Ink.None),
        (Ink.Shade, '%', 0x4A282127, Ink.Shade),

        (Ink.Night, 'k', 0xFF282127, Ink.Night),
        (Ink.Plum, 'K', 0xFF453743, Ink.Night),
        (Ink.Bark, 'b', 0xFF4E3A37, Ink.Plum),
        (Ink.Timber, 't', 0xFF705446, Ink.Bark),
        (Ink.Log, 'l', 0xFF9B7350, Ink.Timber),
        (Ink.Honey, 'h', 0xFFC1945F, Ink.Log),
        (Ink.Straw, 'y', 0xFFDFAD6B, Ink.Honey),
        (Ink.Wheat, 'Y', 0xFFF0C670, Ink.Straw),
        (Ink.Paper, 'p', 0xFFEFDEBC, Ink.Ash),
        (Ink.Snow, 'w', 0xFFFCF5E0, Ink.Paper),

        (Ink.Dust, 'd', 0xFFBB9C70, Ink.Log),
        (Ink.Sand, 'D', 0xFFD3B788, Ink.Dust),

        (Ink.Pine, 'P', 0xFF2F3D3C, Ink.Night),
        (Ink.Fir, 'F', 0xFF45573F, Ink.Pine),
        (Ink.Leaf, 'f', 0xFF637440, Ink.Fir),
        (Ink.Moss, 'G', 0xFF7B8A4C, Ink.Leaf),
        (Ink.Grass, 'g', 0xFF889452, Ink.Leaf),
        (Ink.Meadow, 'm', 0xFFA5A95C, Ink.Grass),
        (Ink.Sun, 'M', 0xFFCBC377, Ink.Meadow),

        (Ink.Deep, 'u', 0xFF33495A, Ink.Night),
        (Ink.River, 'v', 0xFF4A6E78, Ink.Deep),
        (Ink.Shoal, 'V', 0xFF74988F, Ink.River),
        (Ink.Jade, 'j', 0xFFA9CCA8, Ink.Shoal),

        (Ink.Wine, 'x', 0xFF6D3438, Ink.Plum),
        (Ink.Rowan, 'r', 0xFFA84C3D, Ink.Wine),
        (Ink.Clay, 'c', 0xFFD27B52, Ink.Rowan),
        (Ink.Coral, 'C', 0xFFE09468, Ink.Clay),

        (Ink.Slate, 's', 0xFF6A5F66, Ink.Plum),
        (Ink.Stone, 'S', 0xFF958A84, Ink.Slate),
        (Ink.Ash, 'a', 0xFFC1AD97, Ink.Stone),

        (Ink.Tan, 'n', 0xFFC98962, Ink.Log),
        (Ink.Skin, 'N', 0xFFEFBD90, Ink.Tan),

        (Ink.Indigo, 'i', 0xFF3F4A66, Ink.Night),
        (Ink.Flax, 'I', 0xFF6C86A2, Ink.Indigo),
        (Ink.Haze, 'H', 0xFF9DB4BD, Ink.Flax),

        (Ink.Ember, 'e', 0xFFE8843C, Ink.Rowan),
        (Ink.Flame, 'E', 0xFFFFD27A, Ink.Ember),
        (Ink.Pane, 'o', 0xFF5D7480, Ink.Deep),
    ];

    static readonly uint[] Colours = [.. Table.OrderBy(row => row.Ink).Select(row => row.Colour)];
    static readonly Ink[] Darkers = [.. Table.OrderBy(row => row.Ink).Select(row => row.Darker)];
    static readonly Ink[] Lighters = [.. Table.OrderBy(row => row.Ink).Select(row => Lighter(row.Ink))];
    static readonly Dictionary<char, Ink> Letters = Table.ToDictionary(row => row.Letter, row => row.Ink);

    /// The colour as alpha, red, green, blue.
    public static uint Argb(this Ink ink) => Colours[(int)ink];

    /// Moves along the ink's family: −1 one step into the shade, +1 one step into the light.
    public static Ink Toned(this Ink ink, int steps)
    {
        for (; steps < 0; steps++) ink = Darkers[(int)ink];
        for (; steps > 0; steps--) ink = Lighters[(int)ink];
        return ink;
    }

    /// Fire and lit glass keep their colour at night.
    public static bool IsGlow(this Ink ink) => ink is Ink.Ember or Ink.Flame or Ink.Pane;

    public static Ink Of(char letter) =>
        Letters.TryGetValue(letter, out var ink) ? ink : throw new FormatException($"No ink has the letter '{letter}'.");

    static Ink Lighter(Ink ink)
    {
        foreach (var row in Table)
            if (row.Darker == ink && row.Ink != ink) return row.Ink;
        return ink;
    }
}
