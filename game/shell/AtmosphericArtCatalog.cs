using Pelmora.Engine;
using Pelmora.Engine.Audio;

namespace Pelmora.Shell;

/// Art that several parts of the station game share.
public sealed class AtmosphericArtCatalog
{
    const string Path = "Art/Atmospheric";

    /// One sound for each `PelmoraAudio.Cue`, in their order.
    public Clip?[] cues = [];

    public static void Register(Resources resources) => resources.Register(Path, () => new AtmosphericArtCatalog
    {
        cues = [.. Enum.GetNames<PelmoraAudio.Cue>().Select(cue => resources.Load<Clip>("Sounds/" + cue))],
    });

    public static AtmosphericArtCatalog? Load() => App.Current.Resources.Load<AtmosphericArtCatalog>(Path);
}
