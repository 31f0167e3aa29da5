namespace Pelmora.Village;

/// What outlives the loading of the scene anew: who plays in the next watch, under which name, and what a guest has to be told.
public sealed class CarryOver
{
    /// A watch is to begin as soon as the village stands.
    public bool replayWatch;

    /// Two travellers, and whether one of them is the monster.
    public bool replayPair, replayDuel;
    public int replayJob, replayOtherJob;

    /// The traveller's name in shared villages.
    public string lobbyName = "Путник";

    /// A shared village is gone without its guest having left it.
    public bool lostVillage;

    /// The shaders of all weathers are made, or will be: they need not be asked for again.
    public bool expectsWeather;
}
