namespace Pelmora.Engine.Audio;

/// Says that somebody hears the game from here. It sits on the main camera, whose place counts for sounds with a place.
public sealed class Listener : Component;
