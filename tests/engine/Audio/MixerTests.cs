/*
 * Checks playback time by ticking a TestApp by hand, and the reading of WAV data from files that
 * the Wav helper builds in memory.
 */
using Pelmora.Engine.Audio;
using Xunit;

namespace Pelmora.Engine;

public class MixerTests
{
    [Fact]
    public void Without_a_sound_card_a_clip_lasts_as_long_as_it_would_sound()
    {
        using var test = new TestApp();
        var source = test.Scene.Create("bell").Add<SoundSource>();
        source.Clip = Clip.FromSamples(new float[Clip.UsualRate / 2]);
        Assert.Equal(0.5f, source.Clip.Length);
        source.Play(delay: 0.2);
        // The delay of 0.2 s and the clip of 0.5 s end at 0.7 s: 13 ticks reach 0.65 s, two more
        // reach 0.75 s.
        test.Tick(13, 0.05);
        Assert.True(source.Playing);
        test.Tick(2, 0.05);
        Assert.False(source.Playing);
        // Double pitch halves the clip to 0.25 s, which 6 ticks of 0.05 s outlast.
        source.Pitch = 2;
        source.Play();
        test.Tick(6, 0.05);
        Assert.False(source.Playing);
        source.Play();
        source.SceneObject.Active = false;
        Assert.False(source.Playing);
    }

    [Fact]
    public void Wav_files_tell_their_length_at_once_and_broken_ones_are_refused()
    {
        var reads = 0;
        Stream Open(byte[] file) { reads++; return new MemoryStream(file); }
        var good = Wav(channels: 2, rate: 44_100, frames: 4_410);
        var clip = Clip.FromWav(() => Open(good));
        // 4,410 frames at 44,100 a second are 0.1 s, learned from a single opening of the stream.
        Assert.Equal((0.1f, 1), (clip.Length, reads));
        // The cut file still announces 17,640 bytes of sound but ends long before; the next one
        // has no header at all.
        Assert.Throws<InvalidDataException>(() => Clip.FromWav(() => Open(good[..1000])));
        Assert.Throws<InvalidDataException>(() => Clip.FromWav(() => Open(new byte[100])));
    }

    static byte[] Wav(short channels, int rate, int frames)
    {
        var file = new MemoryStream();
        using var write = new BinaryWriter(file);
        var length = frames * channels * 2;
        // The RIFF size leaves out its own first 8 bytes: the 44 bytes of header less 8 make 36.
        write.Write("RIFF"u8); write.Write(36 + length); write.Write("WAVEfmt "u8); write.Write(16);
        write.Write((short)1); write.Write(channels); write.Write(rate); write.Write(rate * channels * 2); write.Write((short)(channels * 2)); write.Write((short)16);
        write.Write("data"u8); write.Write(length); write.Write(new byte[length]);
        return file.ToArray();
    }
}
