using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// What each key does for a traveller. Rules, offers, touch buttons and the guide all read it here.
public static class Keys
{
    public const Key Left = Key.A, Right = Key.D, Up = Key.W, Down = Key.S;
    public const Key TurnLeft = Key.Q, TurnRight = Key.E;
    public const Key Interact = Key.Space, ChangeForm = Key.T, Torch = Key.F, Rescue = Key.R;
    public const Key PickUp = Key.Z, Drop = Key.B, Aim = Key.V, Use = Key.X;
    public const Key ChangeTrade = Key.Tab, Work = Key.G, Job = Key.M, Market = Key.Enter, Salvage = Key.F5;
    public const Key Guide = Key.F1, Companion = Key.F2, Watch = Key.F3, Rooms = Key.F4, Council = Key.C;
    public const Key SkipTime = Key.N, SkipWeather = Key.P;

    /// The companion's steps and pockets, at the other end of the keyboard.
    public const Key OtherLeft = Key.J, OtherRight = Key.L, OtherUp = Key.I, OtherDown = Key.K;
    public const Key NextPocket = Key.H, OtherPickUp = Key.U, OtherDrop = Key.Comma, OtherAim = Key.Y, OtherUse = Key.O;

    static readonly Dictionary<Key, string> caps = Enum.GetValues<Key>().ToDictionary(key => key, key => key switch
    {
        Key.Comma => ",", Key.Period => ".", Key.Slash => "/", Key.Semicolon => ";", Key.Quote => "'",
        Key.Minus => "-", Key.Equal => "=", Key.LeftBracket => "[", Key.RightBracket => "]",
        _ => key.ToString(),
    });

    /// What stands on the key.
    public static string Cap(Key key) => caps[key];

    /// The same for a sentence.
    public static string Word(Key key) => key == Key.Space ? "Пробел" : caps[key];
}
