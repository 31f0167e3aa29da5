/*
 * Builds the hint texts once, when the class is first used, putting the word for a key into each,
 * so hints and key table can't drift apart.
 */
using static Pelmora.Village.Keys;

namespace Pelmora.Village;

/// Hints that name a key.
public static class KeyTexts
{
    /// <summary>
    /// Order matters: `ObserveOrWatch` embeds `Observe`, which would still be null if it were
    /// declared further down.
    /// </summary>
    public static readonly string
        Guide = $"{Word(Keys.Guide)}   Ремесло, снаряжение и управление",
        Switch = $"{Word(Companion)}   Сменить героя",
        CallCompanion = $"Вы ранены · {Word(Companion)} — позвать спутника",
        OwnVoice = $"{Word(Companion)}   У каждого свой голос",
        Observe = $"Наблюдение · {Word(Companion)} — другой житель",
        ObserveOrWatch = $"{Observe} · {Word(Watch)} — новый дозор",
        BeginWatch = $"{Word(Watch)} · начать дозор",
        NewWatch = $"{Word(Watch)}   Новый дозор",
        Ring = $"{Word(Keys.Council)}   Созвать сход",
        RingHere = $"{Word(Keys.Council)} · созвать сход",
        TakeForm = $"{Word(ChangeForm)}   Принять облик",
        SealFull = $"Печать полна · {Word(ChangeForm)} — принять облик",
        OpenTrade = $"{Word(Work)} у места работы открывает ремесло.",
        JobStep = $"{Word(Job)} · ";
}
