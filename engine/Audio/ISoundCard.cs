namespace Pelmora.Engine.Audio;

/// Asks the mixer for samples as long as it is open.
interface ISoundCard : IDisposable;
