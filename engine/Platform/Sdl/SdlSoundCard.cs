/*
 * Plays the Mixer's sound through an SDL stream. Open starts the audio subsystem and the stream;
 * from then on SDL calls Ask for more, and Ask fills one reused buffer from the Mixer, block by
 * block. Dispose undoes Open's steps in reverse.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Pelmora.Engine.Audio;
using SDL;
using static SDL.SDL3;

namespace Pelmora.Engine.Platform.Sdl;

/// The machine's usual way to make sound heard.
sealed unsafe class SdlSoundCard : ISoundCard
{
    const int AtOnce = 1024;

    readonly Mixer mixer;
    readonly float[] pairs = new float[AtOnce * 2];
    /// <summary>
    /// Lets the native callback find this object, and keeps it from being collected while SDL holds
    /// the pointer.
    /// </summary>
    GCHandle self;
    SDL_AudioStream* stream;

    SdlSoundCard(Mixer mixer) => this.mixer = mixer;

    public bool Lost
    {
        get
        {
            int count;
            SDL_free(SDL_GetAudioPlaybackDevices(&count));
            return count == 0;
        }
    }

    /// None where there is no sound card: the game goes on in silence.
    public static SdlSoundCard? Open(Mixer mixer)
    {
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO)) return null;
        var card = new SdlSoundCard(mixer);
        card.self = GCHandle.Alloc(card);
        var wanted = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = 2, freq = mixer.SampleRate };
        card.stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &wanted, &Ask, GCHandle.ToIntPtr(card.self));
        if (card.stream is null || !SDL_ResumeAudioStreamDevice(card.stream))
        {
            card.Dispose();
            return null;
        }
        // While a sound server starts again, nobody may take the bare card away from it.
        SDL_SetHint(SDL_HINT_AUDIO_DRIVER, SDL_GetCurrentAudioDriver());
        return card;
    }

    public void Dispose()
    {
        // The stream goes first: once it is destroyed, no callback can come that would look up the
        // freed handle.
        if (stream is not null) SDL_DestroyAudioStream(stream);
        self.Free();
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Ask(nint owner, SDL_AudioStream* stream, int more, int total)
    {
        var card = (SdlSoundCard)GCHandle.FromIntPtr(owner).Target!;
        // A pair of floats takes 8 bytes, and a part counts as whole: 8196 bytes become 1025
        // pairs, mixed as 1024 and then 1.
        for (var pairs = (more + 7) / 8; pairs > 0; pairs -= AtOnce)
        {
            var some = card.pairs.AsSpan(0, Math.Min(pairs, AtOnce) * 2);
            card.mixer.Mix(some);
            fixed (float* first = some) SDL_PutAudioStreamData(stream, (nint)first, some.Length * sizeof(float));
        }
    }
}
