using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// The art that several parts of a match share. Drawings are unpacked when somebody first asks for them.
public sealed class AtmosphericArtCatalog(App app)
{
    const string Path = "Art/Atmospheric";
    const int Stages = 3;

    Material? palette;
    Sprite[]? falls, marks;
    SpriteSheet? portraits;
    Texture? portraitCloth, portraitHat;
    Clip?[]? sounds;

    /// How every participant moves.
    public SpriteFrames characterController => CharacterPictures.Frames(app);

    /// Dyes the cloth of participants and bodies in the "_SkinColor" of their renderer, and their hats in its "_HatColor".
    public Material paletteMaterial => palette ??= Palette();

    /// A body that falls: two drawings on the way, and the lying one.
    public Sprite[] folds => falls ??= Drawn("Art/Crew", "Fold", Stages);

    /// The mark on the chest, by cosmetic index.
    public Sprite[] identityMarks => marks ??= Drawn("Art/Marks", "Mark", CrewDress.All.Count);

    /// The short sounds, by the number of their cue.
    public Clip?[] cues => sounds ??= [.. Enum.GetNames<PelmoraAudio.Cue>().Select(name => app.Resources.Load<Clip>("Art/Cues/" + name))];

    public static AtmosphericArtCatalog? Load() => App.Current.Resources.Load<AtmosphericArtCatalog>(Path);

    public static void Register(App app) => app.Resources.Register(Path, () => new AtmosphericArtCatalog(app));

    /// A figure for the interface, as painted, and the same one of the cloth and of the hat alone, to be laid over it in the colours of their dyes.
    public (Sprite Painted, Sprite Cloth, Sprite Hat) Portrait(string pose)
    {
        var painted = (portraits ??= new(app.Resources, "Art/Portraits"))[pose];
        return (painted, Alone(portraitCloth ??= Picture("Art/PortraitsCloth")), Alone(portraitHat ??= Picture("Art/PortraitsHat")));

        Sprite Alone(Texture part) => new(part, painted.Rect, painted.Pivot, painted.PixelsPerUnit);
    }

    Sprite[] Drawn(string path, string name, int count)
    {
        var sheet = new SpriteSheet(app.Resources, path);
        return [.. Enumerable.Range(0, count).Select(i => sheet[name + i])];
    }

    Material Palette()
    {
        var made = app.Resources.Need<Material>("Art/Crew");
        Dye("_Cloth", "Art/CrewCloth");
        Dye("_Hat", "Art/CrewHat");
        return made;

        void Dye(string name, string path)
        {
            var picture = Picture(path);
            app.Graphics.Expect(picture);
            made.Values.Set(name, picture);
        }
    }

    Texture Picture(string path)
    {
        var picture = app.Resources.Need<Texture>(path);
        picture.Filter = Filter.Smooth;
        return picture;
    }
}
