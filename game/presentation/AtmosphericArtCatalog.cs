using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Shell;

namespace Pelmora.Presentation;

/// The art that several parts of a match share.
public sealed class AtmosphericArtCatalog
{
    const string Path = "Art/Atmospheric";

    /// By the number of the cue.
    public Clip?[] cues = [];

    public static AtmosphericArtCatalog? Load() => App.Current.Resources.Load<AtmosphericArtCatalog>(Path);

    public static void Register(App app) => app.Resources.Register(Path, () => new AtmosphericArtCatalog
    {
        cues = [.. Enum.GetNames<PelmoraAudio.Cue>().Select(name => app.Resources.Load<Clip>("Art/Cues/" + name))],
    });
}
