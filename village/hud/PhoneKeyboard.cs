using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The keyboard on a handheld's screen, as the village uses it: for a line at the fire or a field of the room menu.
public sealed class PhoneKeyboard(HudKit kit, Devices input)
{
    bool phoneCouncil;

    ScreenKeyboard? Keys => kit.MobileTouchActive ? input.ScreenKeyboard : null;

    public bool Opened => Keys is { State: not WritingState.Closed };
    public bool ForCouncil => phoneCouncil && Opened;

    /// False where there is none; then somebody has to have keys of his own.
    public bool OpenPhoneKeyboard(string value, string label, int limit, bool code = false, bool council = false)
    {
        if (Keys is not { } keys) return false;
        keys.Open(value, label, limit, code);
        phoneCouncil = council;
        return true;
    }

    public void ClosePhoneKeyboard(bool council)
    {
        if (Opened && phoneCouncil == council) Keys!.Close();
    }

    /// Asked once a frame. True while it serves this purpose; `ended` in the last such frame, with the text unless the player has given up.
    public bool PollPhoneKeyboard(bool council, out bool ended, out string? text)
    {
        (ended, text) = (false, null);
        if (!Opened || phoneCouncil != council) return false;
        var keys = Keys!;
        if (keys.State is WritingState.Writing) return true;
        if (keys.State is WritingState.Done && keys.Text.Length > 0) text = keys.Text;
        keys.Close();
        return ended = true;
    }
}
