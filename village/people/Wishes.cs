using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// Offline a wish is granted at once; a guest sends it, and the room server grants it to the guest's seat by the same rule.
public sealed class Wishes(QuarnVillage village)
{
    /// The keys of the acting traveller, where nothing lies over the village.
    public void Poll(Keyboard? keys)
    {
        if (keys is null) return;
        if (!village.PlainView)
        {
            village.Jobs.HandleVillageJobInput(keys);
            village.Bats.HandleMonsterInput(keys);
            village.Satchels.PollPockets(keys);
        }
        foreach (var wish in Wish.All)
        {
            if (wish.Key == Key.None || !keys.Pressed(KeyOf(wish))) continue;
            if (village.Online.NetGuest) village.Online.Ask(wish.Command);
            else wish.Grant(village, []);
        }
    }

    /// In the plain view E does not turn, so it is free for this.
    Key KeyOf(Wish wish) => village.PlainView && wish.Key == Keys.Interact ? Key.E : wish.Key;
}
