namespace Pelmora.Engine.Audio;

/// Asks the mixer for samples as long as it is open.
interface ISoundCard : IDisposable
{
    /// Nobody hears it any more, as when the sound server has ended.
    bool Lost { get; }
}
