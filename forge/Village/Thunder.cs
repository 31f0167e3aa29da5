namespace Pelmora.Forge.Village;

/// Far thunder: a crack, then rolls that grow darker.
sealed class Thunder : Product
{
    const int Rate = 22050;

    public override void Make(Output output)
    {
        var (samples, dice) = (new float[(int)(4.5 * Rate)], new Dice(11));
        var (slow, slower) = (0.0, 0.0);
        for (var i = 0; i < samples.Length; i++)
        {
            var time = (double)i / Rate;
            var noise = dice.Between(-1, 1);
            slow += (noise - slow) * (0.02 + 0.25 * Math.Exp(-7 * time));
            slower += (slow - slower) * 0.035;
            var roll = 0.55 + 0.45 * Math.Sin(2 * Math.PI * (1.7 * time - 0.12 * time * time)) * Dice.Hills(time * 10, 0, 4, 45);
            var level = Math.Min(1, time / 0.02) * (0.8 * Math.Exp(-6 * time) + roll * Math.Exp(-0.75 * time));
            samples[i] = (float)(Math.Tanh(5 * slower + 1.2 * slow * Math.Exp(-4 * time)) * level * Math.Min(1, (4.5 - time) / 0.6));
        }
        output.Sound("QuarnFlat/Village/thunder.wav", samples, Rate);
    }
}
