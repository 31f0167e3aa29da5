namespace Pelmora.Match;

/// The rooms that the code knows by name; others are named by their scenes.
public static class RoomId
{
    public const string MainHall = "main-hall";
    public const string Engineering = "engineering";
    public const string Security = "security";
    public const string Storage = "storage";
}
