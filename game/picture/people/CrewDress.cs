namespace Pelmora;

/// What one of the crew wears in a social match: cloth of a colour, a hat of another, and a white mark on the chest. Some cloths are nearly alike, the hats
/// are not: by them people are known from afar and from behind. The build reads this file, too: it draws the marks.
public sealed record CrewDress(string Cloth, string Hat, string Mark)
{
    /// By cosmetic index, one for each place in a match. A mark is told apart by its outline alone, drawn in a square of one unit around its middle.
    public static IReadOnlyList<CrewDress> All { get; } =
    [
        new("#95B6A4", "#3F9A5A", "M-.30,0 A.30,.30 0 1 1 .30,0 A.30,.30 0 1 1 -.30,0Z"),                                      // dot
        new("#D9947E", "#A82A48", "M-.46,-.15 H.46 V.15 H-.46Z"),                                                              // bar
        new("#A7ACC9", "#A95FCB", "M-.14,-.46 H.14 V-.14 H.46 V.14 H.14 V.46 H-.14 V.14 H-.46 V-.14 H-.14Z"),                  // cross
        new("#E9C781", "#F2A71B", "M-.47,0 A.47,.47 0 1 1 .47,0 A.47,.47 0 1 1 -.47,0Z M-.23,0 A.23,.23 0 1 0 .23,0 A.23,.23 0 1 0 -.23,0Z"), // ring
        new("#B5C0C2", "#F1E7D3", "M0,.42 L.48,-.14 V-.42 H.34 L0,-.02 L-.34,-.42 H-.48 V-.14Z"),                              // chevron
        new("#819CA7", "#1D4594", "M-.40,-.40 H.40 V.40 H-.40Z M-.17,-.17 V.17 H.17 V-.17Z"),                                  // square
    ];
}
