using SkiaSharp;

namespace Pelmora.Forge.Station;


/// What things are made of. Cloth takes the wearer's colour; what glows needs no light.
sealed record Stuff(SKColor Colour, float Shine = 0, float Glow = 0, bool Cloth = false)
{
    public static readonly Stuff
        Wool = new(Ink.Wool, Cloth: true), Felt = new(Ink.Felt), Leather = new(Ink.Leather, .15f), Hair = new(Ink.Hair, .10f),
        Birch = new(Ink.Birch, .05f, .25f), Blush = new(Ink.Blush, 0, .25f), Eye = new(Ink.Night, .6f),
        Brass = new(Ink.Brass, .9f), Enamel = new(Ink.Enamel, .25f), Iron = new(Ink.Grid, .3f), Hull = new(Ink.Hull, .2f),
        Oak = new(Ink.Oak, .08f), Paper = new(Ink.Wool.Mix(Ink.Oak, .35f)), Glass = new(Ink.Teal, .5f),
        Screen = new(Ink.Phosphor, .2f, 1), Algae = new(Ink.Phosphor.Mix(Ink.Enamel, .55f), .6f, .5f),
        Flame = new(Ink.Flame, 0, 1), Space = new(Ink.Deep.Mix(Ink.Haze, .4f), .3f, .8f),
        Floor = new(Ink.Stone);
}
